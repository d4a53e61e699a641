// Time ranges in a log: how they are checked, narrowed and moved.
import { clamp } from "../../basics/numbers"
import type { Evidence } from "../../contracts/logChecks"
import type { TimeRange } from "../../contracts/logReview"

const ROUNDING_S = 0.000001

/** Never quite 0, so that a log of one moment still has a range. */
export function wholeLog(duration: number): TimeRange {
  return { start: 0, end: Math.max(0.001, duration) }
}

export function checkRange({ start, end }: TimeRange, duration: number): TimeRange {
  const inside = start >= 0 && end > start && end <= wholeLog(duration).end + ROUNDING_S
  if (!inside) throw new Error("时间区间须在日志时长内，且结束时间大于起始时间。")
  return { start, end }
}

/** Half as long, about the cursor as far as the ends of the log allow. */
export function zoomIn({ start, end }: TimeRange, duration: number, cursor: number): TimeRange {
  const width = (end - start) / 2
  const center = clamp(cursor, start, end)
  const from = Math.max(0, Math.min(duration - width, center - width / 2))
  return { start: from, end: from + width }
}

/** By half its length; `direction` is -1 or 1. */
export function pan({ start, end }: TimeRange, duration: number, direction: number): TimeRange {
  const width = end - start
  const from = Math.max(0, Math.min(duration - width, start + (direction * width) / 2))
  return { start: from, end: from + width }
}

/** With a second before and after it, so that its beginning and end can be seen. */
export function aroundEvidence({ start, end }: Pick<Evidence, "start" | "end">, duration: number): TimeRange {
  const range = {
    start: Math.max(0, (start ?? 0) - 1),
    end: Math.min(duration, (end ?? start ?? duration) + 1),
  }
  return range.end > range.start ? range : wholeLog(duration)
}
