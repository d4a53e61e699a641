// When a log begins and ends. A single damaged record can carry any time at all, so times that lie far from
// all others are left out.
import { median } from "../../basics/numbers"
import type { TimeRange } from "../../contracts/logReview"
import type { ParsedLog } from "./ParsedLog"
import type { RecordList } from "./RecordList"
import { documentTimes } from "./times"

const DAY_S = 24 * 60 * 60
const MOST_SAMPLES = 100_000
/** Longer steps from record to record come from damage, or from logging that paused. */
export const LONGEST_SILENCE_S = 5
/** Between two silences, fewer records than this share of the log are damaged ones. */
const STRAY_SHARE = 1 / 100_000
/** In a short log that share is less than one record. There, so few are strays if they are a small part of it. */
const SHORT_LOG_STRAYS = { records: 10, share: 1 / 100 }

/** Both 0 when no record has a time. */
export function findTimeSpan(log: ParsedLog): TimeRange {
  if (log.span && log.span.end - log.span.start <= DAY_S) return log.span
  const timed = [...log.messagesByType.values()].filter(
    records => records.has("TimeUS") || records.has("TimeMS"),
  )
  const first = Math.floor(median(sampleTimes(timed))) - DAY_S
  const perSecond = countPerSecond(timed, first)
  const start = first + firstBusySecond(perSecond)
  const end = first + perSecond.length - firstBusySecond(perSecond.toReversed())
  return spanWithin(timed, start, end)
}

/** How many records each second has, for a day before and after the middle of the log. */
function countPerSecond(messages: readonly RecordList[], first: number): Uint32Array {
  const counts = new Uint32Array(2 * DAY_S + 1)
  for (const records of messages)
    for (const time of documentTimes(records)) {
      const second = Math.floor(time) - first
      if (second >= 0 && second < counts.length) counts[second] = (counts[second] as number) + 1
    }
  return counts
}

function firstBusySecond(perSecond: Uint32Array): number {
  const total = perSecond.reduce((sum, count) => sum + count, 0)
  const fewest = Math.max(
    STRAY_SHARE * total,
    Math.min(SHORT_LOG_STRAYS.records, SHORT_LOG_STRAYS.share * total),
  )
  let begin = 0
  let latest = 0
  let together = 0
  for (let second = 0; second < perSecond.length; second++) {
    const count = perSecond[second] as number
    if (!count) continue
    if (!together || second - latest > LONGEST_SILENCE_S) [begin, together] = [second, 0]
    latest = second
    together += count
    if (together >= fewest) return begin
  }
  return 0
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
