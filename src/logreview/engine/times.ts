// Time ranges, and the two ways to read a record's time. Both give seconds on the log's own clock, and NaN
// for a record without time. They differ only where TimeUS stands but holds no finite number.
import type { TimeRange } from "../../contracts/logReview"
import type { RecordList } from "./RecordList"

/** Either end may be open. */
export type OpenRange = { readonly start?: number; readonly end?: number }

/** What the analyses go by: milliseconds serve where microseconds are missing or no number. */
export function recordTimes(records: RecordList): Float64Array {
  const times = scaled(records.column("TimeUS"), 1e6)
  if (!records.has("TimeMS")) return times
  const fallback = millisecondTimes(records)
  return times.map((time, index) => (Number.isNaN(time) ? (fallback[index] as number) : time))
}

/** What the document and its views go by: milliseconds serve only messages without microseconds. */
export function documentTimes(records: RecordList): Float64Array {
  return records.has("TimeUS") ? scaled(records.column("TimeUS"), 1e6) : millisecondTimes(records)
}

/** In the GPS messages of Copter 3.1 and 3.2, TimeMS is the satellites' time of the week, and T the log's own. */
function millisecondTimes(records: RecordList): Float64Array {
  return scaled(records.column(records.has("Week") && records.has("T") ? "T" : "TimeMS"), 1e3)
}

function scaled(values: Float64Array, perSecond: number): Float64Array {
  for (let index = 0; index < values.length; index++) values[index] = (values[index] as number) / perSecond
  return values
}

export function timeInRange(time: number, range: OpenRange): boolean {
  return !Number.isNaN(time) && !(time < (range.start ?? time)) && !(time > (range.end ?? time))
}

export function validateTimeRange({ start, end }: OpenRange): void {
  const broken =
    (start !== undefined && !Number.isFinite(start)) ||
    (end !== undefined && !Number.isFinite(end)) ||
    (start !== undefined && end !== undefined && start >= end)
  if (broken) throw new Error("请选择有效的起止时间，结束时间须大于开始时间。")
}

/** From seconds since the log's start to the log's own clock. */
export function resolveLogRange(log: TimeRange, range: TimeRange): TimeRange {
  validateTimeRange(range)
  if (range.start < 0 || range.end > log.end - log.start + 0.001) throw new Error("分析区间超出日志时长。")
  return { start: log.start + range.start, end: log.start + range.end }
}
