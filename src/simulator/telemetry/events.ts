// What befalls the vehicle, one step at a time: its battery runs low and then critical, the radio is lost for
// one step, and the position estimate fails for one. Each story is told once and only goes forward.
import type { MavlinkMessage } from "../../contracts/messages"
import { MAV_SEVERITY } from "../../protocol/enumerations"
import type { ParameterSet } from "../parameters/parameterSets"
import { notice } from "../Reply"

/**
 * Plays a scripted series of mishaps without keeping anything between calls: `runDemoScriptTick`
 * takes the last state and the parameters and returns a new state with the messages due, so the
 * caller must hand that state back next time. Four story functions run in turn, and a later one
 * sees what an earlier one has just changed. Progress lives in the stage fields, and each of them
 * moves on by at most one stage per step.
 */
export type DemoScriptState = {
  readonly tickCount: number
  readonly batteryVoltageV: number
  readonly batteryRemainingPercent: number
  readonly batterySagStage: "nominal" | "low" | "critical" | "landed"
  readonly rcLinkStage: "healthy" | "dropping" | "recovered"
  readonly ekfStage: "idle" | "fired" | "cleared"
}

export const INITIAL_SCRIPT_STATE: DemoScriptState = {
  tickCount: 0,
  batteryVoltageV: 16.42,
  batteryRemainingPercent: 72,
  batterySagStage: "nominal",
  rcLinkStage: "healthy",
  ekfStage: "idle",
}

const SAG_PER_TICK_V = 0.18
const PERCENT_PER_TICK = 4
const RADIO_LOST_AT_TICK = 3
const EKF_FAILS_AT_TICK = 4

/**
 * Fields in `next` overwrite the state and the rest stay, so `[{}]` means no change and nothing
 * said.
 */
type Change = readonly [next: Partial<DemoScriptState>, said?: MavlinkMessage]

/** The state after one more step, and what the vehicle says about it. */
export function runDemoScriptTick(
  before: DemoScriptState,
  parameters: ParameterSet,
): { readonly state: DemoScriptState; readonly messages: readonly MavlinkMessage[] } {
  // Counted before the stories run, so the first call is tick 1 and the radio is lost on the
  // third.
  let state: DemoScriptState = { ...before, tickCount: before.tickCount + 1 }
  const messages: MavlinkMessage[] = []
  // The battery drains before it is judged, so that a threshold is noticed in the very step that
  // reaches it.
  for (const story of [drainBattery, judgeBattery, dropRadio, upsetEkf]) {
    const [next, said] = story(state, parameters)
    state = { ...state, ...next }
    if (said) messages.push(said)
  }
  return { state, messages }
}

/**
 * Voltage stops exactly on the critical threshold, which is why `judgeBattery` compares with `<=`.
 * With the fallback thresholds, tick 12 brings 14.26 V and 24 % (low), tick 15 would bring 13.72 V
 * but is held at 13.8 V (critical), and tick 16 lands.
 */
function drainBattery(state: DemoScriptState, parameters: ParameterSet): Change {
  if (state.batterySagStage === "landed") return [{}]
  return [
    {
      batteryVoltageV: Math.max(state.batteryVoltageV - SAG_PER_TICK_V, criticalVolt(parameters)),
      batteryRemainingPercent: Math.max(state.batteryRemainingPercent - PERCENT_PER_TICK, 5),
    },
  ]
}

function judgeBattery(state: DemoScriptState, parameters: ParameterSet): Change {
  const { batterySagStage: stage, batteryVoltageV: volt } = state
  if (stage === "nominal" && volt <= (parameters.get("BATT_LOW_VOLT") ?? 14.4))
    return [{ batterySagStage: "low" }, notice("Battery 1 low: switch to land soon.", MAV_SEVERITY.WARNING)]
  if (stage === "low" && volt <= criticalVolt(parameters))
    return [
      { batterySagStage: "critical" },
      notice("Battery 1 critical: land immediately.", MAV_SEVERITY.CRITICAL),
    ]
  if (stage === "critical")
    return [{ batterySagStage: "landed" }, notice("Landed safely. Battery sag held at critical threshold.")]
  return [{}]
}

function dropRadio({ rcLinkStage, tickCount }: DemoScriptState): Change {
  if (rcLinkStage === "healthy" && tickCount === RADIO_LOST_AT_TICK)
    return [{ rcLinkStage: "dropping" }, notice("RC link lost: failsafe triggered.", MAV_SEVERITY.WARNING)]
  // The stage was set one step earlier, so the loss lasts from tick 3 to tick 4. Until then
  // `radio` in samples.ts reports no channels.
  if (rcLinkStage === "dropping") return [{ rcLinkStage: "recovered" }, notice("RC link recovered.")]
  return [{}]
}

function upsetEkf({ ekfStage, tickCount }: DemoScriptState, parameters: ParameterSet): Change {
  if (ekfStage === "idle" && tickCount === EKF_FAILS_AT_TICK) {
    const text = `EKF variance: FS_EKF_ACTION=${parameters.get("FS_EKF_ACTION") ?? 1} engaged.`
    return [{ ekfStage: "fired" }, notice(text, MAV_SEVERITY.WARNING)]
  }
  return ekfStage === "fired" ? [{ ekfStage: "cleared" }, notice("EKF variance cleared.")] : [{}]
}

const criticalVolt = (parameters: ParameterSet): number => parameters.get("BATT_CRT_VOLT") ?? 13.8
