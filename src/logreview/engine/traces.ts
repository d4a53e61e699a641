// A trace is one value over time, in two typed arrays. Charts and analyses cut traces down or read them
// at any moment.
import { median } from "../../basics/numbers"
import type { SeriesPoint } from "../../contracts/logReview"
import { sortTrace } from "./sortTrace"

export type Trace = {
  /** Rises, and may repeat. */
  readonly time: Float64Array
  readonly value: Float64Array
}

/** Neighbours further apart say nothing about what lies between them. */
const LONGEST_BRIDGE_S = 1

/** Takes the pairs in which both numbers are finite, in time order. */
export function buildTrace(times: Float64Array, values: Float64Array): Trace {
  const time = new Float64Array(times.length)
  const value = new Float64Array(times.length)
  let size = 0
  let sorted = true
  for (let index = 0; index < times.length; index++) {
    const at = times[index] as number
    const reading = values[index] as number
    if (!Number.isFinite(at) || !Number.isFinite(reading)) continue
    if (size && at < (time[size - 1] as number)) sorted = false
    time[size] = at
    value[size++] = reading
  }
  const trace = { time: time.subarray(0, size), value: value.subarray(0, size) }
  return sorted ? trace : sortTrace(trace)
}

/** Nothing outside the trace, nor in a gap that is too long. */
export function sampleTrace(
  { time, value }: Trace,
  at: number,
  isBridged = (before: number, after: number): boolean => after - before <= LONGEST_BRIDGE_S,
): number | undefined {
  if (!time.length || !(at >= (time[0] as number)) || at > (time.at(-1) as number)) return undefined
  let low = 0
  let high = time.length - 1
  while (low + 1 < high) {
    const middle = (low + high) >> 1
    if ((time[middle] as number) <= at) low = middle
    else high = middle
  }
  const [before, after] = [time[low] as number, time[high] as number]
  const [from, to] = [value[low] as number, value[high] as number]
  if (before === at || low === high) return from
  if (!isBridged(before, after)) return undefined
  return from + ((to - from) * (at - before)) / (after - before)
}

/** In Hz, from the usual step between times; 0 when time never advances. */
export function sampleRateOf(times: Float64Array): number {
  const steps = times.subarray(1).map((time, index) => time - (times[index] as number))
  const step = median(steps.filter(each => each > 0))
  return step > 0 ? 1 / step : 0
}

/** As a share of the nominal step. */
const ALLOWED_JITTER = 0.15

/** Parts times wherever the step is not the nominal one, in seconds. Each run ends before its `end`. */
export function splitRuns(
  times: Float64Array,
  step: number,
): readonly (readonly [start: number, end: number])[] {
  return runsWhile(times, interval => Math.abs(interval - step) <= ALLOWED_JITTER * step)
}

/** Parts times wherever `goesOn` refuses the interval between two neighbours. */
export function runsWhile(
  times: Float64Array,
  goesOn: (interval: number) => boolean,
): readonly (readonly [start: number, end: number])[] {
  const runs: [number, number][] = []
  let start = 0
  for (let index = 1; index <= times.length; index++) {
    if (index < times.length && goesOn((times[index] as number) - (times[index - 1] as number))) continue
    runs.push([start, index])
    start = index
  }
  return runs
}

/** The lowest and the highest point of every stretch, and both ends, so that no spike gets lost. */
export function decimateSeries(trace: Trace, target: number): SeriesPoint[] {
  const count = trace.time.length
  if (count <= target) return pointsOf(trace)
  const width = count / Math.max(1, Math.floor((target - 2) / 2))
  const kept = [0]
  for (let start = 0; start < count; start += width) {
    const [lowest, highest] = extremes(trace.value, Math.floor(start), Math.min(count, start + width))
    kept.push(Math.min(lowest, highest), Math.max(lowest, highest))
  }
  kept.push(count - 1)
  return kept.map(index => pointAt(trace, index))
}

/** As above, but the two end points take no part in the search. */
export function decimateMinMax(trace: Trace, target = 1600): SeriesPoint[] {
  const count = trace.time.length
  if (count <= target) return pointsOf(trace)
  const width = (count - 2) / Math.max(1, Math.floor((target - 2) / 2))
  const kept = [0]
  for (let start = 1; start < count - 1; start += width) {
    const end = Math.min(count - 1, Math.floor(start + width))
    if (Math.floor(start) >= end) continue
    const [lowest, highest] = extremes(trace.value, Math.floor(start), end)
    const rises = (trace.time[lowest] as number) < (trace.time[highest] as number)
    kept.push(...(rises ? [lowest, highest] : [highest, lowest]))
  }
  kept.push(count - 1)
  return kept.map(index => pointAt(trace, index))
}

/** Evenly chosen points, both ends among them. */
export function decimateUniform<Point>(points: readonly Point[], count: number): readonly Point[] {
  if (points.length <= count) return points
  const step = (points.length - 1) / (count - 1)
  return Array.from({ length: count }, (_, index) => points[Math.round(index * step)] as Point)
}

/** The first positions of the smallest and of the largest value from `start` up to, not including, `end`. */
function extremes(values: Float64Array, start: number, end: number): [lowest: number, highest: number] {
  let lowest = start
  let highest = start
  for (let index = start + 1; index < end; index++) {
    if ((values[index] as number) < (values[lowest] as number)) lowest = index
    if ((values[index] as number) > (values[highest] as number)) highest = index
  }
  return [lowest, highest]
}

function pointAt({ time, value }: Trace, index: number): SeriesPoint {
  return [time[index] as number, value[index] as number]
}

function pointsOf(trace: Trace): SeriesPoint[] {
  return Array.from(trace.time, (_, index) => pointAt(trace, index))
}

/** The same curve, so many seconds later. */
export function shiftCurve<Curve extends { readonly points: readonly SeriesPoint[] }>(
  curve: Curve,
  seconds: number,
): Curve {
  return { ...curve, points: curve.points.map(([time, value]) => [time + seconds, value]) }
}
