// The figures of one control loop: its errors, its step and frequency response, its spectrum, and what stands
// around it (sticks, outputs, filters, parameters). A piece that the log cannot give is left out; the rest goes on.
import { extent, wholeNumbers } from "../../../basics/numbers"
import { withoutUndefined } from "../../../basics/records"
import type { NumericField, TimeRange } from "../../../contracts/logReview"
import type {
  AmplitudeBin,
  ChannelStatistics,
  DeconvolutionSettings,
  PidToolboxOptions,
  PidToolboxResult,
  SignalSpectrum,
  StickStatistics,
} from "../../../contracts/pidAnalysis"
import { buildFilterContext } from "../filterContext"
import { computeFilterModelResponse } from "../filters/filterResponse"
import { type LogView, listNumericFields } from "../LogView"
import { extractSensorStreams } from "../sensorStreams"
import { decimateMinMax, sampleRateOf } from "../traces"
import { measureFilterDelay } from "./filterDelay"
import {
  type AlignedSamples,
  estimateLatency,
  extractSignal,
  hasJitter,
  haveSameUnit,
  type LogSignal,
  makeInterpolatingSampler,
  readSignal,
  resampleUniform,
} from "./signals"
import { binCentre, binOf, summarizeValues } from "./statistics"
import { deconvolveStepResponse } from "./stepResponse"
import { findThrottle, type Throttle } from "./throttle"
import { NO_THROTTLE, throttleSpectrum } from "./throttleSpectrum"
import { estimateTransferFunction } from "./transferFunction"

export type ControlLoop = {
  /** The target, the actual value, then the controller's terms. */
  readonly signals: readonly LogSignal[]
  readonly samples: AlignedSamples
  /** In Hz; 0 when it is not known. */
  readonly rate: number
}

/** A badly tuned vehicle shakes up to some 20 times a second. Slower records make a calm response of that. */
const LOWEST_TURN_RATE_HZ = 50
const AMPLITUDE_BINS = 10
const STICK_BINS = 20
const CHANNEL_POINTS = 400
const CHANNEL_MESSAGES = ["RCIN", "RCOU", "ESC"]
const INSTANCE_FIELDS = ["I", "Instance"]
export const CONTROLLER_PARAMETER = /^(ATC_|Q_A_|RLL_RATE_|PTCH_RATE_|YAW_RATE_)/
const SURROUNDING_PARAMETER = /^(INS_GYRO_FILTER|INS_HNTCH|RCMAP_|RC\d+_|SERVO\d+_FUNCTION)/

/** `range` and all times of the answer stand on the log's own clock. */
export function runPidToolbox(
  view: LogView,
  range: TimeRange,
  loop: ControlLoop,
  windowSize: number,
  options: PidToolboxOptions = {},
): PidToolboxResult {
  const { signals, samples, rate } = loop
  const { spectrumField, stickField, channelStatistics = true } = options
  const settings = readSettings(options)
  const unitsCompatible = haveSameUnit(signals)
  const runs = resampleUniform(samples, rate)
  const responds = unitsCompatible && rate > 0
  const step = responds ? deconvolveStepResponse(runs, rate, settings) : undefined
  const errors = unitsCompatible ? trackingErrors(samples) : new Float64Array(0)
  const throttle = findThrottle(view, range, options)
  const analysed = spectrumField ? extractSignal(view, spectrumField, range) : signals[1]
  const fields = listNumericFields(view)
  const loggedParameters = view.document.parameters
    .filter(({ name }) => CONTROLLER_PARAMETER.test(name) || SURROUNDING_PARAMETER.test(name))
    .map(({ name, value, changes }) => ({ name, value, changes }))

  const warnings = [
    rate > 0 &&
      hasJitter(samples.t, rate) &&
      "存在时间抖动：新分析线性插值到等间隔网格；超过1.75个采样间隔或倒序时分段，不填补丢样。旧孤立阶跃仍保持严格采样判定。",
    !unitsCompatible &&
      "目标/实际单位缺失或不一致：停用误差、归一化响应和闭环传递函数。请使用保留机型信息及 UNIT/FMTU 定义的完整日志。",
    responds &&
      signals[0]?.unit === "deg/s" &&
      rate < LOWEST_TURN_RATE_HZ &&
      `记录只有 ${Math.round(rate)} Hz，看不到更快的振荡和超调，阶跃响应不可信。请在“日志记录”中为 LOG_BITMASK 勾选“高刷新率姿态数据”后重飞。`,
    step?.count === 0 && "未找到完整且有足够输入变化的 2 秒片段；扩大区间、降低激励阈值或补录日志。",
    step !== undefined && step.count < 3 && "反卷积有效片段少于 3 个，结果仅供观察。",
    !throttle.at && "当前区间没有可用的 ThO 或油门通道 PWM 数据。",
    loggedParameters.some(({ changes }) => changes > 0) &&
      "日志期间控制/滤波参数发生变化，跨变化区间的结果不能代表单一配置。",
  ].filter(warning => warning !== false)
  return withoutUndefined({
    version: 1 as const,
    unitsCompatible,
    unit: signals[0]?.unit ?? "",
    frequencyAnalysis: true as const,
    warnings,
    error: summarizeValues(
      errors.filter((_, index) => Math.abs(samples.x[index] as number) <= settings.maxInput),
    ),
    input: summarizeValues(samples.x),
    actual: summarizeValues(samples.y),
    amplitude: amplitudeBins(loop, errors, responds ? runs : [], settings.maxInput),
    stick: stickField
      ? stickStatistics(extractSignal(view, stickField, range), samples, unitsCompatible)
      : undefined,
    step,
    response: responds ? estimateTransferFunction(runs, rate, windowSize) : undefined,
    spectrum: analysed && signalSpectrum(analysed, windowSize, throttle),
    ...examineFilters(view, range, windowSize, options),
    channels: channelStatistics ? describeChannels(view, fields, range) : [],
    loggedParameters,
    fields,
    throttleSource: throttle.source,
    settings: { ...settings, windowSize },
    segments: runs.length,
  })
}

export function trackingErrors({ x, y }: AlignedSamples): Float64Array {
  return x.map((target, index) => target - (y[index] as number))
}

function readSettings(options: PidToolboxOptions): DeconvolutionSettings {
  const { minInput = 20, maxInput = 2000, regularization = 0.001, smoothing = 0, normalize = false } = options
  if (!(minInput >= 0 && maxInput > minInput && Number.isFinite(maxInput)))
    throw new Error("输入幅值上下限无效。")
  if (!(regularization >= 1e-8 && regularization <= 1)) throw new Error("正则化应在 0.00000001–1 之间。")
  if (![0, 1, 2, 4].includes(smoothing)) throw new Error("平滑半径无效。")
  return { minInput, maxInput, regularization, smoothing, normalize }
}

function amplitudeBins(
  { samples, rate }: ControlLoop,
  errors: Float64Array,
  runs: readonly AlignedSamples[],
  maxInput: number,
): readonly AmplitudeBin[] {
  return wholeNumbers(1, AMPLITUDE_BINS).map(bin => {
    const [low, high] = [(maxInput * (bin - 1)) / AMPLITUDE_BINS, (maxInput * bin) / AMPLITUDE_BINS]
    const inside = errors.filter((_, index) => {
      const size = Math.abs(samples.x[index] as number)
      return size >= low && (size < high || (size === high && bin === AMPLITUDE_BINS))
    })
    return { low, high, ...summarizeValues(inside), latency: estimateLatency(runs, rate, low, high) ?? null }
  })
}

function signalSpectrum(
  signal: LogSignal,
  windowSize: number,
  throttle: Throttle,
): SignalSpectrum | undefined {
  const rate = sampleRateOf(signal.time)
  if (!rate) return undefined
  const spectrum = throttleSpectrum(signal, rate, windowSize, throttle.at ?? NO_THROTTLE, throttle.range)
  return { ...spectrum, id: signal.id, unit: signal.unit, rate }
}

function examineFilters(
  { document }: LogView,
  range: TimeRange,
  windowSize: number,
  { filterAxis: axis, modelAnalysis = true }: PidToolboxOptions,
): Pick<PidToolboxResult, "filter" | "filterModel" | "filterDiagnostics"> {
  if (!axis) return { filterDiagnostics: [] }
  if (!["x", "y", "z"].includes(axis)) throw new Error("无效滤波轴。")
  const { sensors } = extractSensorStreams(document.log, 0)
  const measured = measureFilterDelay(sensors, { range, logStart: document.start, axis, windowSize })
  if (!modelAnalysis) return measured
  const filterModel = computeFilterModelResponse(buildFilterContext(document), sensors, range, windowSize)
  return { ...measured, filterModel }
}

function describeChannels(
  view: LogView,
  fields: readonly NumericField[],
  range: TimeRange,
): readonly ChannelStatistics[] {
  return fields
    .filter(({ type, field }) => CHANNEL_MESSAGES.includes(type) && !INSTANCE_FIELDS.includes(field))
    .map(field => {
      const signal = readSignal(view, field, range)
      const points = decimateMinMax(signal, CHANNEL_POINTS)
      return { id: signal.id, unit: signal.unit, ...summarizeValues(signal.value), points }
    })
}

/** What the loop was asked for, and what it did, at each position of a stick. */
function stickStatistics(
  stick: LogSignal,
  { t, x, y }: AlignedSamples,
  comparable: boolean,
): StickStatistics {
  const [min, max] = stick.value.length ? extent(stick.value) : [0, 1]
  const rate = sampleRateOf(stick.time)
  const stickAt = makeInterpolatingSampler(stick, rate ? Math.min(0.1, 2 / rate) : 0)
  const sums = Array.from({ length: STICK_BINS }, () => ({ count: 0, target: 0, actual: 0, error: 0 }))
  t.forEach((time, index) => {
    const position = stickAt(time)
    const sum = position === undefined ? undefined : sums[binOf(position, min, max, STICK_BINS)]
    if (!sum) return
    const [target, actual] = [x[index] as number, y[index] as number]
    sum.count++
    sum.target += target
    sum.actual += actual
    sum.error += Math.abs(target - actual)
  })
  return {
    id: stick.id,
    unit: stick.unit,
    bins: sums.map(({ count, target, actual, error }, bin) => ({
      x: binCentre(bin, min, max, STICK_BINS),
      count,
      target: count ? target / count : null,
      actual: count ? actual / count : null,
      error: count && comparable ? error / count : null,
    })),
  }
}
