// The control loops that a log can hold, and reading one of them. A loop is a PID message, or one axis of RATE.
import type { TimeRange } from "../../../contracts/logReview"
import type { LogView, ViewField } from "../LogView"
import { recordTimes } from "../times"
import { sampleRateOf } from "../traces"
import { haveSameUnit, keepComplete, scaledColumn } from "./signals"
import type { ControlLoop } from "./toolbox"

export type LoopSource = {
  readonly message: string
  readonly target: string
  readonly actual: string
  readonly terms: readonly string[]
}

const RATE_LOOPS = ["PIDR", "PIDP", "PIDY", "PIQR", "PIQP", "PIQY"]
export const PID_MESSAGES = [...RATE_LOOPS, "PIDS", "PIDA", "PIDN", "PIDE"]
export const RATE_AXES = ["R", "P", "Y"]

export function listSources(view: LogView): readonly string[] {
  const isLogged = (message: string) => view.rows(message).count > 0
  return [
    ...PID_MESSAGES.filter(isLogged),
    ...(isLogged("RATE") ? RATE_AXES.map(axis => `RATE.${axis}`) : []),
  ]
}

export function describeSource(source: string): LoopSource {
  const [message = "", axis] = source.split(".")
  return axis
    ? { message, target: `${axis}Des`, actual: axis, terms: [`${axis}Out`] }
    : { message, target: "Tar", actual: "Act", terms: ["Err", "P", "I", "D", "FF", "DFF"] }
}

/** The first whose target and actual value can be compared, or else the first. */
export function preferredSource(view: LogView, sources: readonly string[]): string | undefined {
  const comparable = sources.find(source => {
    const { message, target, actual } = describeSource(source)
    return haveSameUnit(declaredFields(view, message, [target, actual]))
  })
  return comparable ?? sources[0]
}

export type LoggedLoop = ControlLoop & {
  readonly rateLoop: boolean
  /** The controller ran into a limit. */
  readonly limited: boolean
  readonly targetTimes: Float64Array
  readonly actualCount: number
}

/** `range` stands on the log's own clock. */
export function readLoop(view: LogView, source: string, range: TimeRange): LoggedLoop {
  const { message, target, actual, terms } = describeSource(source)
  const records = view.rows(message, range)
  const times = recordTimes(records)
  const columns = declaredFields(view, message, [target, actual, ...terms]).map(
    ({ field, unit, factor }) => ({
      id: field,
      unit,
      values: scaledColumn(records, field, factor),
    }),
  )
  const signals = columns.map(({ id, unit, values }) => {
    const [time, value] = keepComplete(times, values)
    return { id, unit, time, value }
  })
  const valuesOf = (field: string) => columns.find(({ id }) => id === field)?.values ?? records.column(field)
  const timesOf = (field: string) => signals.find(({ id }) => id === field)?.time ?? new Float64Array(0)
  const [t, x, y] = keepComplete(times, valuesOf(target), valuesOf(actual))
  return {
    signals,
    samples: { t, x, y },
    rate: sampleRateOf(timesOf(target)),
    rateLoop: message === "RATE" || RATE_LOOPS.includes(message),
    limited: ["Limit", "Flags"].some(field => records.column(field).some(isLimited)),
    targetTimes: timesOf(target),
    actualCount: timesOf(actual).length,
  }
}

/** On the ground every controller is at its limit. There the vehicle holds its integral, and says so. */
const INTEGRAL_HELD = 8
const isLimited = (flags: number): boolean => flags > 0 && (flags & INTEGRAL_HELD) === 0

function declaredFields(view: LogView, message: string, names: readonly string[]): readonly ViewField[] {
  return names.flatMap(
    name => view.fields.find(({ type, field }) => type === message && field === name) ?? [],
  )
}
