// Gain, phase and delay of the modelled filters, as the mean over a stretch of flight in which the notches move.
// Streams and range stand on the log's own clock here, like the data that the notches follow.
import { mean } from "../../../basics/numbers"
import type { TimeRange } from "../../../contracts/logReview"
import type { FilterContext, FilterModelResponse } from "../../../contracts/spectrum"
import { type StoredSegment, type StoredStream, segmentsInRange } from "../sensorStreams"
import { layWindows } from "../spectrumGroups"
import { CascadeMeter, type Section } from "./biquads"
import { buildFilterModel, chainsAt, refuseModel } from "./filterModel"

/** Fine enough to follow the phase through a narrow notch. It is never made coarser for speed. */
const GRID_STEP_HZ = 0.05
/**
 * With steps of 0.05 Hz this reaches 16 kHz, enough for a rate of 32 kHz.
 */
const LARGEST_GRID = 320_000
/**
 * Grid points times windows. At 1000 Hz the grid has 10,000 points, which leaves room for 8000
 * windows.
 */
const MOST_EVALUATIONS = 80_000_000
/** The answer keeps every point up to here, and about `THINNED_POINTS` of the whole grid beyond. */
const LAST_FINE_POINT = 2000
const THINNED_POINTS = 2048
const STAGE_ORDER = ["pre", "post", "unknown"]

export function computeFilterModelResponse(
  context: FilterContext,
  streams: readonly StoredStream[],
  range: TimeRange,
  windowSize: number,
): FilterModelResponse {
  // `filter` returns a new array, so sorting it leaves the caller's streams in their order.
  const [gyro] = streams.filter(({ sensor }) => sensor === "gyro").sort(compareGyros)
  if (!gyro) return refuseModel("缺少陀螺仪采样率记录，无法计算数字滤波响应。")
  const segments = segmentsInRange(gyro, range)
  if (!segments.length) return refuseModel("所选区间没有陀螺仪采样记录。")
  const rate = mean(segments.map(segment => segment.rate))
  // Each segment is held against the mean, not against its neighbour: around 1000 Hz, 990 and 1010
  // still pass. One rate must serve all, since the sections and the grid are computed from it.
  if (segments.some(segment => Math.abs(segment.rate - rate) > 0.01 * rate))
    return refuseModel("区间内采样率变化超过 1%，请缩小区间后建立滤波模型。")
  const model = buildFilterModel(context, gyro, rate)
  if (!model.available) return model

  const { sources, parameters } = model
  const refuse = (reason: string) => ({ ...refuseModel(reason), sources, parameters })
  // Windows are laid within each segment, so none of them spans a gap between two segments.
  const instants = segments.flatMap(segment => windowCentres(segment, range, windowSize))
  if (!instants.length) return refuse("所选区间的连续陀螺仪样本不足一个 FFT 窗，无法选取模型评估时刻。")
  const points = Math.ceil(rate / 2 / GRID_STEP_HZ)
  // Counts every window, although windows that share a chain are evaluated once. The real work can
  // therefore be far less than this bound.
  if (points > LARGEST_GRID || points * instants.length > MOST_EVALUATIONS)
    return refuse("所选区间的精细滤波模型计算量过大，请缩小区间或增大 FFT 窗长；未降低官方相位计算精度。")
  // Windows without a known notch place drop out here. `instants` keeps them, so that the answer
  // can tell how many were left out.
  const chains = chainsAt(model, rate, instants).filter(chain => chain !== undefined)
  if (!chains.length) return refuse("所选区间没有完整动态跟踪数据；未跨越遥测缺口计算滤波模型。")

  const skipped = instants.length - chains.length
  return {
    available: true,
    warnings: skipped
      ? [`${skipped} / ${instants.length} 个评估窗缺少完整跟踪数据，已排除；均值仅代表有效窗口。`]
      : [],
    sources,
    parameters,
    sensor: gyro.label,
    rate,
    filterVersion: model.version ?? null,
    windows: chains.length,
    totalWindows: instants.length,
    ...responseCurves(chains, rate, points),
  }
}

/** The first sensor before the others, and raw samples before batches. */
export function compareGyros(one: StoredStream, other: StoredStream): number {
  // A difference of 0 hands over to the next criterion. The sensor number weighs most: filtered
  // samples of gyro 0 come before raw ones of gyro 1.
  return (
    (one.physicalInstance ?? one.instance) - (other.physicalInstance ?? other.instance) ||
    STAGE_ORDER.indexOf(one.stage) - STAGE_ORDER.indexOf(other.stage) ||
    Number(one.source === "batch") - Number(other.source === "batch")
  )
}

/** A phase in degrees at a frequency, or its change over a span of frequencies, as a delay in ms. */
export function delayMs(phase: number, hertz: number): number {
  // A lag of 90° at 80 Hz is a quarter of a 12.5 ms period, so 3.125 ms. At 0 Hz a phase says
  // nothing about time, hence NaN.
  return hertz > 0 ? (-phase / (360 * hertz)) * 1000 : Number.NaN
}

/**
 * Neighbouring windows overlap by half. With 1024 samples and `first` at 0, the centres fall on
 * samples 512, 1024 and 1536, which the rate turns into seconds after the segment's start.
 */
function windowCentres(segment: StoredSegment, range: TimeRange, windowSize: number): readonly number[] {
  const { first, windows } = layWindows(segment, range, windowSize)
  return Array.from(
    { length: windows },
    (_, window) => segment.time + (first + ((window + 1) * windowSize) / 2) / segment.rate,
  )
}

function responseCurves(chains: readonly (readonly Section[])[], rate: number, points: number) {
  const grid = Float64Array.from({ length: points }, (_, index) => index * GRID_STEP_HZ)
  const { amplitude, phase, lowest, highest } = averageResponses(chains, new CascadeMeter(rate, grid), points)
  const stride = Math.max(1, Math.ceil(points / THINNED_POINTS))
  // At 1000 Hz the stride is 5: every point up to 100 Hz stays, then one in each 0.25 Hz. The last
  // point is kept whatever the stride.
  const kept = [...grid.keys()].filter(
    index => index <= LAST_FINE_POINT || index % stride === 0 || index === points - 1,
  )
  const thinned = (values: Float64Array) => Float64Array.from(kept, index => values[index] as number)
  const delays = (phases: Float64Array) =>
    Float64Array.from(kept, index => delayMs(phases[index] as number, grid[index] as number))
  // Delay has the opposite sign of phase, so the highest phase gives the least delay. Group delay
  // takes its difference on the full grid before thinning; across a thinned gap the fixed step
  // would be wrong. Its first point has no predecessor and is NaN. The gain's floor stops at -600
  // dB, which avoids the logarithm of 0.
  return {
    frequency: thinned(grid),
    gain: thinned(amplitude).map(value => 20 * Math.log10(Math.max(value, 1e-30))),
    phase: thinned(phase),
    phaseMin: thinned(lowest),
    phaseMax: thinned(highest),
    delay: delays(phase),
    delayMin: delays(highest),
    delayMax: delays(lowest),
    groupDelay: Float64Array.from(kept, index =>
      delayMs((phase[index] as number) - (phase[index - 1] ?? Number.NaN), GRID_STEP_HZ),
    ),
  }
}

/**
 * Averages amplitudes and unwrapped phases separately, not the complex responses. Wrapped phases
 * would not do: the mean of 179° and -179° is 0°.
 */
function averageResponses(chains: readonly (readonly Section[])[], meter: CascadeMeter, points: number) {
  const amplitude = new Float64Array(points)
  const phase = new Float64Array(points)
  const lowest = new Float64Array(points).fill(Number.POSITIVE_INFINITY)
  const highest = new Float64Array(points).fill(Number.NEGATIVE_INFINITY)
  const uses = new Map<readonly Section[], number>()
  // Counts by the identity of the list, not its content. This relies on `chainsAt` handing out the
  // same list while the notches stand still.
  for (const chain of chains) uses.set(chain, (uses.get(chain) ?? 0) + 1)
  for (const [chain, count] of uses) {
    // The meter overwrites these arrays on its next call, so they must be added up before the loop
    // goes on.
    const response = meter.cascadeResponse(chain)
    const share = count / chains.length
    for (let index = 0; index < points; index++) {
      const angle = response.phase[index] as number
      amplitude[index] = (amplitude[index] as number) + share * (response.amplitude[index] as number)
      phase[index] = (phase[index] as number) + share * angle
      // The extremes ignore the share: a chain used in a single window widens the band as much as
      // a frequent one.
      if (angle < (lowest[index] as number)) lowest[index] = angle
      if (angle > (highest[index] as number)) highest[index] = angle
    }
  }
  return { amplitude, phase, lowest, highest }
}
