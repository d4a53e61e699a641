// Measures how long the gyro's filters delay one axis. That takes samples from before and from behind the
// filters at the very same moments; blocks that merely take turns tell nothing of the phase.
// Streams and range stand on the log's own clock.
import type { TimeRange } from "../../../contracts/logReview"
import type { FilterDelayMeasurement } from "../../../contracts/pidAnalysis"
import type { Axis } from "../../../contracts/spectrum"
import { compareGyros } from "../filters/filterResponse"
import { findOtherStage } from "../sensorIdentity"
import { lastSampleTime, type StoredSegment, type StoredStream, segmentsInRange } from "../sensorStreams"
import { splitRuns } from "../traces"
import { type AlignedSamples, keepComplete, sliceSamples } from "./signals"
import { estimateTransferFunction } from "./transferFunction"

export type DelayQuestion = {
  readonly range: TimeRange
  /** Where the times in the diagnostics count from. */
  readonly logStart: number
  readonly axis: Axis
  /**
   * In samples. It is both the FFT window and the least number of pairs that an overlap must
   * yield.
   */
  readonly windowSize: number
}

/**
 * The filter is absent when no pair of streams could be matched. Diagnostics may come with a
 * measurement as well, since they also describe the blocks and the sensors tried before.
 */
export type MeasuredDelay = {
  readonly filter?: FilterDelayMeasurement
  readonly filterDiagnostics: readonly string[]
}

type Overlap = TimeRange & { readonly before: StoredSegment; readonly behind: StoredSegment }
/**
 * The rate is that of the first overlap that could be used; the others had to lie within 1% of it.
 */
type Pairing = { readonly runs: readonly AlignedSamples[]; readonly rate: number }

/**
 * Tries the gyros in the order of compareGyros and answers with the first whose samples pair up;
 * the notes of those that failed before it are kept. The sort works on the filtered copy, so the
 * caller's list keeps its order.
 */
export function measureFilterDelay(streams: readonly StoredStream[], question: DelayQuestion): MeasuredDelay {
  const { range, logStart, axis, windowSize } = question
  const notes: string[] = []
  for (const input of streams
    .filter(({ sensor, stage }) => sensor === "gyro" && stage === "pre")
    .sort(compareGyros)) {
    const output = findOtherStage(streams, input)
    if (!output) continue
    const [before, behind] = [segmentsInRange(input, range), segmentsInRange(output, range)]
    notes.push(
      `${input.label}：${describeBlocks(before, logStart)}；${output.label}：${describeBlocks(behind, logStart)}。`,
    )
    const pairing = pairStreams(before, behind, question)
    if (typeof pairing === "string") {
      notes.push(pairing)
      continue
    }
    const { runs, rate } = pairing
    const response = estimateTransferFunction(runs, rate, windowSize)
    // The response is still returned in this case; the note is what tells the reader to doubt it.
    if (response.windows < 2) notes.push("对齐数据不足两个 FFT 窗，不能可靠估计相位或延迟。")
    const named = ({ label }: StoredStream) => `${label} / ${axis.toUpperCase()}`
    const aligned = runs.reduce((sum, { t }) => sum + t.length, 0)
    const filter = { input: named(input), output: named(output), unit: input.unit, rate, aligned, response }
    return { filter, filterDiagnostics: notes }
  }
  // No notes means that no unfiltered gyro stream had a counterpart, as each pair found leaves at
  // least its description.
  if (!notes.length)
    notes.push("当前日志缺少可确认属于同一陀螺仪的滤波前后数据，请检查记录阶段和传感器元数据。")
  return { filterDiagnostics: notes }
}

function describeBlocks(segments: readonly StoredSegment[], logStart: number): string {
  const [first] = segments
  if (!first) return "0 块"
  const [from, to] = [first.time, lastSampleTime(first)].map(time => (time - logStart).toFixed(3))
  return `${segments.length} 块，首块 ${from}–${to} s`
}

/** Or the reason why no samples go together. */
function pairStreams(
  inputs: readonly StoredSegment[],
  outputs: readonly StoredSegment[],
  { range, axis, windowSize }: DelayQuestion,
): Pairing | string {
  // The checks run from the coarsest to the finest, so the reason returned names the first
  // condition that failed.
  if (!inputs.length || !outputs.length) return "当前区间缺少滤波前或滤波后数据块。"
  const overlaps = findOverlaps(inputs, outputs, range)
  if (!overlaps.length)
    return "滤波前后 Batch/Raw 数据没有重叠采样时段。FFT 可分别计算频谱，但不能据此计算实测相位或滤波延迟；记录间隔不是滤波延迟。请使用同时段记录的滤波前后信号。"
  const matched = overlaps.filter(({ before, behind }) => isSameRate(behind.rate, before.rate))
  if (!matched.length) return "重叠数据的采样率差异超过 1%，无法直接配对计算延迟。"

  const read = axisReader(axis)
  const runs: AlignedSamples[] = []
  let rate: number | undefined
  for (const overlap of matched) {
    const own = overlap.before.rate
    // The time test spares reading segments that cannot fill a window: 256 samples at 1000 Hz span
    // 255 periods, or 0.255 s.
    if (!isSameRate(own, rate ?? own) || overlap.end - overlap.start < (windowSize - 1) / own) continue
    const pairs = pairSamples(overlap, read(overlap.before), read(overlap.behind))
    if (pairs.t.length < windowSize) continue
    // Set only after an overlap has passed every test, so one that is too short cannot fix the
    // rate for the rest.
    rate ??= own
    for (const [start, end] of splitRuns(pairs.t, 1 / rate)) runs.push(sliceSamples(pairs, start, end))
  }
  return rate ? { runs, rate } : "重叠数据未满足时间对齐或 FFT 连续窗长要求；可尝试缩短窗长或扩大区间。"
}

function findOverlaps(inputs: readonly StoredSegment[], outputs: readonly StoredSegment[], range: TimeRange) {
  const overlaps: Overlap[] = []
  for (const before of inputs)
    for (const behind of outputs) {
      const start = Math.max(before.time, behind.time, range.start)
      const end = Math.min(lastSampleTime(before), lastSampleTime(behind), range.end)
      // Blocks that merely touch at one moment do not count as overlapping.
      if (end > start) overlaps.push({ start, end, before, behind })
    }
  return overlaps
}

function isSameRate(rate: number, reference: number): boolean {
  // The limit is relative to the reference: against 1000 Hz, 1010 still passes and 1011 does not.
  return Math.abs(rate - reference) <= 0.01 * reference
}

/** A long segment may overlap many short ones, and is read only once. */
function axisReader(axis: Axis): (segment: StoredSegment) => Float64Array {
  const known = new Map<StoredSegment, Float64Array>()
  return segment => {
    const values = known.get(segment) ?? segment.read()[axis]
    known.set(segment, values)
    return values
  }
}

/** Two samples go together when they lie within a quarter of a period. */
function pairSamples({ start, end, before, behind }: Overlap, input: Float64Array, output: Float64Array) {
  // The first sample at or after the start: with a block from 10 s at 1000 Hz and a start of
  // 10.0025 s, 2.5 rounds up to 3.
  const first = Math.max(0, Math.ceil((start - before.time) * before.rate))
  // The nanosecond keeps a last sample that rounding puts just behind the end. The subarray shares
  // memory with the values kept by axisReader, so it must not be written to.
  const inputs = input.subarray(first, Math.floor((end + 1e-9 - before.time) * before.rate) + 1)
  const times = inputs.map((_, index) => before.time + (first + index) / before.rate)
  const outputs = times.map(time => {
    const partner = Math.round((time - behind.time) * behind.rate)
    // The distance is taken from the partner's own time, as the two blocks may start at different
    // fractions of a period. At 1000 Hz the limit is 0.25 ms.
    const near = Math.abs(time - behind.time - partner / behind.rate) <= 0.25 / before.rate
    // A partner before or behind the block reads as undefined and becomes NaN, just like one too
    // far away, which marks the pair as incomplete for keepComplete.
    return (near ? output[partner] : undefined) ?? Number.NaN
  })
  const [t, x, y] = keepComplete(times, inputs, outputs)
  return { t, x, y }
}
