// The gains that an AutoTune flight changes: reading them before, telling afterwards which axes it has saved, and
// putting them back to what the firmware starts with.
import { deepFreeze } from "../../../basics/snapshotStore"
import { finiteParameterValue, type WithParameters } from "./finiteParameterValue"

/**
 * By parameter id. A gain that could not be read has no entry, which is different from 0.
 */
export type AutotuneGains = Readonly<Record<string, number>>

export type AutotuneGainComparison = {
  readonly changedAxes: readonly string[]
  readonly unchangedAxes: readonly string[]
  /** Every axis that was flown has new gains. */
  readonly complete: boolean
}

export type AutotuneGainReset = { readonly id: string; readonly from: number; readonly to: number }

/**
 * The bits add up to a mask: 5 means roll and yaw.
 */
export const AUTOTUNE_AXIS_BITS = deepFreeze({ ROLL: 1, PITCH: 2, YAW: 4, YAW_D: 8 } as const)

/**
 * The D gain of yaw has a bit of its own, so a mask with YAW alone neither reads nor resets it.
 */
export const AUTOTUNE_AXES = deepFreeze([
  {
    bit: AUTOTUNE_AXIS_BITS.ROLL,
    label: "Roll",
    paramIds: ["ATC_RAT_RLL_P", "ATC_RAT_RLL_I", "ATC_RAT_RLL_D", "ATC_ANG_RLL_P"],
  },
  {
    bit: AUTOTUNE_AXIS_BITS.PITCH,
    label: "Pitch",
    paramIds: ["ATC_RAT_PIT_P", "ATC_RAT_PIT_I", "ATC_RAT_PIT_D", "ATC_ANG_PIT_P"],
  },
  {
    bit: AUTOTUNE_AXIS_BITS.YAW,
    label: "Yaw",
    paramIds: ["ATC_RAT_YAW_P", "ATC_RAT_YAW_I", "ATC_ANG_YAW_P"],
  },
  { bit: AUTOTUNE_AXIS_BITS.YAW_D, label: "Yaw D", paramIds: ["ATC_RAT_YAW_D"] },
])

export const AUTOTUNE_GAIN_DEFAULTS: AutotuneGains = deepFreeze({
  ATC_RAT_RLL_P: 0.135,
  ATC_RAT_RLL_I: 0.135,
  ATC_RAT_RLL_D: 0.0036,
  ATC_ANG_RLL_P: 4.5,
  ATC_RAT_PIT_P: 0.135,
  ATC_RAT_PIT_I: 0.135,
  ATC_RAT_PIT_D: 0.0036,
  ATC_ANG_PIT_P: 4.5,
  ATC_RAT_YAW_P: 0.18,
  ATC_RAT_YAW_I: 0.018,
  ATC_RAT_YAW_D: 0,
  ATC_ANG_YAW_P: 4.5,
})

const axesOf = (axisMask: number) => AUTOTUNE_AXES.filter(({ bit }) => (axisMask & bit) !== 0)

/**
 * The tolerance is relative, because the vehicle's single-precision 0.135 is not exactly the 0.135
 * written here. For that value it is 1.35e-7. The floor of 1e-6 keeps it above zero when both are
 * near 0.
 */
const gainsNearlyEqual = (a: number, b: number): boolean =>
  Math.abs(a - b) <= Math.max(Math.abs(a), Math.abs(b), 1e-6) * 1e-6

export function readAutotuneGains(snapshot: WithParameters, axisMask: number): AutotuneGains {
  const gains: Record<string, number> = {}
  for (const id of axesOf(axisMask).flatMap(axis => axis.paramIds)) {
    const value = finiteParameterValue(snapshot, id)
    if (value !== undefined) gains[id] = value
  }
  return gains
}

/**
 * `saved` should have been read with a mask that covers `axisMask`: a gain missing on either side
 * never counts as changed.
 */
export function compareAutotuneGains(
  saved: AutotuneGains,
  snapshot: WithParameters,
  axisMask: number,
): AutotuneGainComparison {
  const current = readAutotuneGains(snapshot, axisMask)
  const hasChanged = (id: string) => {
    const [before, now] = [saved[id], current[id]]
    return before !== undefined && now !== undefined && !gainsNearlyEqual(before, now)
  }
  const changedAxes: string[] = []
  const unchangedAxes: string[] = []
  for (const { label, paramIds } of axesOf(axisMask)) {
    // One changed gain is enough for its axis. An axis without readable gains ends up among the
    // unchanged.
    if (paramIds.some(hasChanged)) changedAxes.push(label)
    else unchangedAxes.push(label)
  }
  // The first condition keeps an empty mask from counting as complete.
  return { changedAxes, unchangedAxes, complete: changedAxes.length > 0 && unchangedAxes.length === 0 }
}

/**
 * Lists only what differs from the defaults and writes nothing itself.
 */
export function autotuneGainsToReset(snapshot: WithParameters, axisMask: number): AutotuneGainReset[] {
  return Object.entries(readAutotuneGains(snapshot, axisMask)).flatMap(([id, from]) => {
    const to = AUTOTUNE_GAIN_DEFAULTS[id]
    // Compared with undefined, because the default of ATC_RAT_YAW_D is 0 and has to be restored
    // too.
    return to === undefined || gainsNearlyEqual(from, to) ? [] : { id, from, to }
  })
}

/**
 * Follows the order of AUTOTUNE_AXES, so 5 gives "Roll, Yaw". Bits outside the table are ignored,
 * and 16 gives "none" just as 0 does.
 */
export function describeAxisMask(axisMask: number): string {
  const labels = axesOf(axisMask).map(axis => axis.label)
  return labels.join(", ") || "none"
}
