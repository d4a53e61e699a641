// Which parts of the selected time count as flight: those in which the log says that the vehicle was armed.
import type { AnalysisScope } from "../../contracts/logChecks"
import type { TimeRange } from "../../contracts/logReview"
import type { LogDocument } from "../engine/LogDocument"
import { recordsOf } from "../engine/ParsedLog"
import { recordTimes } from "../engine/times"
import type { ParameterTimeline } from "./ParameterTimeline"

type ArmState = { readonly time: number; readonly armed: boolean }

/** Messages that tell the arm state, the better one first. */
const ARM_MESSAGES: readonly (readonly [message: string, field: string, disarmed: number, armed: number])[] =
  [
    ["ARM", "ArmState", 0, 1],
    ["EV", "Id", 11, 10],
  ]

const EVENT_TAKE_OFF = 28

/** `armedFromStart`: no record says that the log begins armed, but everything else does. */
type FoundScope = {
  readonly scope: AnalysisScope
  readonly terminalArmed: boolean
  readonly armedFromStart: boolean
}

export function findScope(
  document: LogDocument,
  parameters: ParameterTimeline,
  range: TimeRange,
  armedOnly: boolean,
): FoundScope {
  const recorded = readArmStates(document)
  const armedFromStart = beginsArmed(document, parameters, recorded)
  const states = armedFromStart ? [{ time: 0, armed: true }, ...recorded] : recorded
  const ordered = states.every((state, index) => state.time >= (states[index - 1]?.time ?? state.time))
  const armed = ordered ? armedIntervals(states, range, document.end - document.start) : []
  const [first] = states
  const known = ordered && first !== undefined && (first.time <= range.start || armed.length > 0)
  const terminalArmed = states.at(-1)?.armed ?? false
  const scopeOf = (mode: AnalysisScope["mode"], note: string) => ({
    scope: { mode, armed, note },
    terminalArmed,
    armedFromStart,
  })
  if (!armedOnly) return scopeOf("selection", "使用所选完整区间，包含地面记录。")
  if (!known) return scopeOf("unknown", "所选区间解锁状态不完整，使用完整区间筛查，结果可能包含地面记录。")
  const before = first.time > range.start ? "首条状态之前的未知时段未纳入飞行检查。" : ""
  return scopeOf("armed", `飞行相关检查限于已记录的解锁区间；解锁不等于已起飞。${before}`)
}

/** A vehicle that logs only while it is armed opens the file too late for the record of that arming. */
function beginsArmed(
  document: LogDocument,
  parameters: ParameterTimeline,
  [first]: readonly ArmState[],
): boolean {
  if (parameters.atOrFirst("LOG_DISARMED", 0) !== 0) return false
  return first ? !first.armed : tookOff(document)
}

/** A copter logs the event. A plane logs all the time whether it flies. */
function tookOff({ log }: LogDocument): boolean {
  return (
    recordsOf(log, "EV").column("Id").includes(EVENT_TAKE_OFF) ||
    recordsOf(log, "STAT").column("isFlying").includes(1)
  )
}

/** Each state lasts until the next one, the last one until the log ends. */
function armedIntervals(
  states: readonly ArmState[],
  range: TimeRange,
  duration: number,
): readonly TimeRange[] {
  return states.flatMap(({ time, armed }, index) => {
    const end = states[index + 1]?.time ?? duration
    if (!armed || end <= range.start || time >= range.end) return []
    return [{ start: Math.max(range.start, time), end: Math.min(range.end, end) }]
  })
}

function readArmStates(document: LogDocument): readonly ArmState[] {
  for (const [message, field, disarmed, armed] of ARM_MESSAGES) {
    const records = recordsOf(document.log, message)
    const values = records.column(field)
    const states = Array.from(recordTimes(records), (time, index) => ({
      time: time - document.start,
      value: values[index],
    }))
      .filter(({ time, value }) => !Number.isNaN(time) && (value === disarmed || value === armed))
      .map(({ time, value }) => ({ time, armed: value === armed }))
    if (states.length) return states
  }
  return []
}
