// When a log begins and ends. A single damaged record can carry any time at all, so times that lie far from
// all others are left out.
import type { TimeRange } from "../../contracts/logReview"
import type { ParsedLog } from "./ParsedLog"
import type { RecordList } from "./RecordList"
import { documentTimes, median } from "./times"

const DAY_S = 24 * 60 * 60

/** Both 0 when no record has a time. */
export function findTimeSpan(log: ParsedLog): TimeRange {
  const timed = [...log.messagesByType.values()].filter(
    records => records.has("TimeUS") || records.has("TimeMS"),
  )
  const span = log.span ?? spanWithin(timed, Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY)
  if (span.end - span.start <= DAY_S) return span
  const middle = median(allTimes(timed))
  return spanWithin(timed, middle - DAY_S, middle + DAY_S)
}

function spanWithin(messages: readonly RecordList[], earliest: number, latest: number): TimeRange {
  let start = Number.POSITIVE_INFINITY
  let end = Number.NEGATIVE_INFINITY
  for (const records of messages) {
    for (const time of documentTimes(records)) {
      if (!(time >= earliest && time <= latest)) continue
      if (time < start) start = time
      if (time > end) end = time
    }
  }
  return start <= end ? { start, end } : { start: 0, end: 0 }
}

function allTimes(messages: readonly RecordList[]): Float64Array {
  const times = new Float64Array(messages.reduce((sum, records) => sum + records.count, 0))
  let count = 0
  for (const records of messages) {
    for (const time of documentTimes(records)) if (Number.isFinite(time)) times[count++] = time
  }
  return times.subarray(0, count)
}
