// The mean spectrum of a vibration over a stretch of flight, and how it changed on the way. Overlapping
// windows are measured one by one; no window reaches across a gap in the samples.
import type { TimeRange } from "../../contracts/logReview"
import type {
  Axis,
  AxisValues,
  HeatmapFrame,
  SensorStream,
  SpectrogramFrame,
  SpectrumResult,
} from "../../contracts/spectrum"
import { addTo } from "./addTo"
import { computePeriodogram } from "./fft"
import type { ReportProgress } from "./ParsedLog"
import { summarizeSensor } from "./sensorStreams"
import { groupByRate, type RateGroup } from "./spectrumGroups"

const SMALLEST_WINDOW = 32
const LARGEST_WINDOW = 8192
const MOST_SPECTROGRAM_FRAMES = 240
/** The heat map's densities of all axes together. */
const MOST_HEATMAP_VALUES = 2 * 1024 * 1024
const WINDOWS_PER_REPORT = 16
const AXES: readonly Axis[] = ["x", "y", "z"]

export function computeWelchSpectrum(
  stream: SensorStream,
  range: TimeRange,
  windowSize = 256,
  report?: ReportProgress,
): SpectrumResult {
  // Zero and negative sizes fail here too, since their logarithm is -Infinity or NaN, neither of
  // which is an integer.
  const isPowerOfTwo = Number.isInteger(Math.log2(windowSize))
  if (!isPowerOfTwo || windowSize < SMALLEST_WINDOW || windowSize > LARGEST_WINDOW)
    throw new Error("FFT 窗长须为 32–8192 的二次幂。")
  if (!Number.isFinite(range.start) || !Number.isFinite(range.end) || range.end <= range.start)
    throw new Error("请选择有效的分析时间区间。")

  // The cast holds because groupByRate throws rather than return an empty list. Its first group
  // has the most windows; the others appear only in the warning.
  const [group, ...others] = groupByRate(stream, range, windowSize) as [RateGroup, ...RateGroup[]]
  // Groups collect their segments by rising rate, but the frames below must follow in time order.
  const members = [...group.members].sort((one, other) => one.segment.time - other.segment.time)
  // Each segment counts once in this mean, however many windows it has.
  const rate = members.reduce((sum, { segment }) => sum + segment.rate, 0) / members.length
  const resolution = rate / windowSize
  // Bins run from 0 Hz to one step below half the rate: at 1000 Hz and 256 samples, 128 bins of
  // 3.90625 Hz end at 496.09375 Hz.
  const bins = windowSize / 2
  const total = group.windows
  // Rounding up keeps the frame limit: 1000 windows give a stride of 5 and so 200 frames.
  const spectrogramStride = Math.max(1, Math.ceil(total / MOST_SPECTROGRAM_FRAMES))
  const heatmap = new HeatmapBuilder(bins, total)
  const spectrogram: SpectrogramFrame[] = []
  const sum = emptyAxes(bins)
  let done = 0

  for (const { segment, first, windows } of members) {
    heatmap.closeFrame()
    // Each window starts half a window after the one before: with 256 samples, at first, first +
    // 128, first + 256.
    const start = (window: number) => first + (window * windowSize) / 2
    for (let window = 0; window < windows; window++) {
      // Needs fresh arrays for every window, because the spectrogram and the open heat map frame
      // keep references to them.
      const psd = emptyAxes(bins)
      for (const axis of AXES) {
        const samples = segment[axis].subarray(start(window), start(window) + windowSize)
        const { power, binHz } = computePeriodogram(samples, segment.rate)
        resample(power, resolution / binHz, segment.rate, psd[axis])
        addTo(sum[axis], psd[axis])
      }
      const from = segment.time + start(window) / segment.rate
      const time = from + windowSize / 2 / segment.rate
      // Tested before `done` rises, so the first window is always kept. The count runs on across
      // segments.
      if (done % spectrogramStride === 0) spectrogram.push({ time, psd })
      heatmap.add({ time, start: from, end: from + windowSize / segment.rate, psd })
      done++
      if (done % WINDOWS_PER_REPORT === 0) report?.(done, total)
    }
  }
  report?.(total, total)
  return {
    sensor: summarizeSensor(stream),
    windowSize,
    windows: total,
    rate,
    resolution,
    frequency: Float64Array.from({ length: bins }, (_, bin) => bin * resolution),
    psd: divided(sum, total),
    spectrogram,
    heatmap: heatmap.finish(),
    warnings: others.length ? [mixedRatesWarning(rate, total, others)] : [],
  }
}

/**
 * Power per bin becomes density on the common frequencies. `step`: how many of the window's own bins lie
 * between two of them, which is 1 but for slightly different rates.
 */
function resample(power: Float64Array, step: number, rate: number, density: Float64Array): void {
  // A position between two bins is interpolated: step 1.005 puts bin 100 near 100.5, about halfway
  // between bins 100 and 101. Positions past the last bin leave the density at 0.
  const last = power.length - 1
  for (let bin = 0; bin < density.length; bin++) {
    const position = bin * step
    const below = Math.floor(position)
    if (below > last) break
    const lower = power[below] as number
    const upper = power[Math.min(below + 1, last)] as number
    density[bin] = (lower + (upper - lower) * (position - below)) / rate
  }
}

/** Averages neighbouring windows, so that the map of a long flight still fits through to the screen. */
class HeatmapBuilder {
  readonly #frames: HeatmapFrame[] = []
  readonly #windowsPerFrame: number
  #open: HeatmapFrame[] = []

  constructor(bins: number, windows: number) {
    // The lower bound of 256 frames outranks the value limit: 4096 bins would allow only 170. With
    // 128 bins the cap of 2048 applies, and 5000 windows then go 3 to a frame.
    const frames = Math.max(256, Math.min(2048, Math.floor(MOST_HEATMAP_VALUES / (AXES.length * bins))))
    this.#windowsPerFrame = Math.max(1, Math.ceil(windows / frames))
  }

  add(window: HeatmapFrame): void {
    // A full frame stays open until the next window arrives, so the last one depends on `finish`.
    if (this.#open.length === this.#windowsPerFrame) this.closeFrame()
    this.#open.push(window)
  }

  /** Called between segments too, since a frame must not span a gap. */
  closeFrame(): void {
    const [first] = this.#open
    const last = this.#open.at(-1)
    // With nothing open this does nothing, which makes the call before the first segment harmless.
    if (!first || !last) return
    const sum = emptyAxes(first.psd.x.length)
    for (const { psd } of this.#open) for (const axis of AXES) addTo(sum[axis], psd[axis])
    const time = this.#open.reduce((total, each) => total + each.time, 0) / this.#open.length
    // Spans from the first window's start to the last one's end, so neighbouring frames within a
    // segment overlap by half a window.
    this.#frames.push({ time, start: first.start, end: last.end, psd: divided(sum, this.#open.length) })
    this.#open = []
  }

  finish(): readonly HeatmapFrame[] {
    this.closeFrame()
    return this.#frames
  }
}

function emptyAxes(bins: number): AxisValues {
  return { x: new Float64Array(bins), y: new Float64Array(bins), z: new Float64Array(bins) }
}

function divided({ x, y, z }: AxisValues, count: number): AxisValues {
  const divide = (values: Float64Array) => values.map(value => value / count)
  return { x: divide(x), y: divide(y), z: divide(z) }
}

function mixedRatesWarning(rate: number, windows: number, others: readonly RateGroup[]): string {
  const list = others.map(other => `${other.rate.toFixed(2)} Hz / ${other.windows} 窗`).join("、")
  const chosen = `当前采用有效窗口最多的 ${rate.toFixed(2)} Hz 组（${windows} 窗）`
  return `存在 ${others.length + 1} 组不同采样率，${chosen}；其余 ${list} 未混合。可缩小时间区间查看其他组。`
}
