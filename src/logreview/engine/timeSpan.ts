// When a log begins and ends. A single damaged record can carry any time at all, so times that lie far from
// all others are left out.
import type { TimeRange } from "../../contracts/logReview"
import type { ParsedLog } from "./ParsedLog"
import type { RecordList } from "./RecordList"
import { documentTimes, median } from "./times"

const DAY_S = 24 * 60 * 60
const MOST_SAMPLES = 100_000

/** Both 0 when no record has a time. */
export function findTimeSpan(log: ParsedLog): TimeRange {
  const timed = [...log.messagesByType.values()].filter(
    records => records.has("TimeUS") || records.has("TimeMS"),
  )
  const span = log.span ?? spanWithin(timed, Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY)
  if (span.end - span.start <= DAY_S) return span
  const middle = median(sampleTimes(timed))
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

/** Enough of all times to know their middle to the day. */
function sampleTimes(messages: readonly RecordList[]): readonly number[] {
  const total = messages.reduce((sum, records) => sum + records.count, 0)
  const stride = Math.ceil(total / MOST_SAMPLES)
  return messages.flatMap(records => [...documentTimes(records.every(stride))]).filter(Number.isFinite)
}
