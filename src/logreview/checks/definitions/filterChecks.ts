// What shakes the sensors, and what the filters on board make of it: modelled from the parameters, and measured
// where the log has both sides of them.
import { errorText } from "../../../basics/errorText"
import { ARDUPILOT_WEB_TOOL_SOURCES } from "../../../basics/outsideAddresses"
import type { CheckOutcome, CheckSource, Evidence } from "../../../contracts/logChecks"
import type { Axis, SensorIdentity, SpectralPeak, SpectrumResult } from "../../../contracts/spectrum"
import { buildFilterContext } from "../../engine/filterContext"
import { computeFilterModelResponse } from "../../engine/filters/filterResponse"
import { predictPostFilter } from "../../engine/filters/predictPostFilter"
import { findSpectralPeaks, robustAmplitude } from "../../engine/filters/spectralPeaks"
import { largestWindow } from "../../engine/largestWindow"
import { measureFilterDelay } from "../../engine/pid/filterDelay"
import {
  extractSensorStreams,
  loadSensor,
  type StoredStream,
  summarizeSensor,
} from "../../engine/sensorStreams"
import { resolveLogRange } from "../../engine/times"
import { computeWelchSpectrum } from "../../engine/welchSpectrum"
import type { AnalysisContext } from "../AnalysisContext"
import { CATEGORIES, formatCheckNumber as number, skipOutcome } from "../checkDefinition"
import {
  advancedEvidence,
  advancedOutcome,
  defineAdvancedChecks,
  type Finding,
  longestArmedSpan,
  nothingOf,
} from "./advancedKit"

/**
 * When the spectrum of a sensor could not be computed, `result` is absent and `error` holds the
 * reason. The sensor is kept either way, so that a failure can still be reported under its label.
 */
type AdvancedSpectrumEntry = {
  readonly sensor: SensorIdentity
  readonly result?: SpectrumResult
  readonly error: string
}

const FILTER_REVIEW_SOURCE: CheckSource = {
  title: "ArduPilot Filter Review",
  url: `${ARDUPILOT_WEB_TOOL_SOURCES}/FilterReview`,
}

const AXES: readonly Axis[] = ["x", "y", "z"]
const DELAY_FREQUENCIES_HZ = [10, 30, 60, 100]
/**
 * Both windows are counted in samples, not in seconds.
 */
const MODEL_WINDOW = 1024
const MEASURING_WINDOW = 256
const LEAST_COHERENCE = 0.8
const MOST_PEAKS = 4

export const FILTER_CHECKS = defineAdvancedChecks(CATEGORIES.filters, FILTER_REVIEW_SOURCE, [
  [
    "spectrum.coverage",
    "哪些高频采样可以进行频谱分析？",
    "复用 Batch/Raw 解码与 Welch 算法；采样缺口不拼接，不同采样率分组。",
    checkCoverage,
  ],
  [
    "spectrum.peaks",
    "陀螺仪与加速度计有哪些明显谱峰？",
    "各传感器和三轴独立寻找局部谱峰，显示频率和幅值密度；谱峰不直接等同机械故障。",
    checkPeaks,
  ],
  [
    "filter.prediction",
    "当前双组动态滤波链预计怎样衰减噪声？",
    "复用低通、两组谐波陷波及实际动态跟踪；只对确认滤波前的数据估算。",
    checkPrediction,
  ],
  [
    "filter.model-delay",
    "参数模型预测的相位和群延迟是多少？",
    "复用官方数字滤波系数与0.05 Hz展开相位；这是滤波链模型，不包含传感器/调度/执行器延迟。",
    checkModelDelay,
  ],
  [
    "filter.measured-delay",
    "能否从同步滤波前后数据测出延迟？",
    "逐轴匹配同一物理陀螺仪，要求重叠时段、采样率和相位对齐；频点只报告相干度≥0.8且至少两个窗口的结果。",
    checkMeasuredDelay,
  ],
])

function checkCoverage(context: AnalysisContext): CheckOutcome {
  const spectra = advancedSpectra(context)
  // A sensor without a spectrum still gets its line, with the error as the reason, so the total in
  // the summary matches the sources listed.
  const findings = spectra.map(({ sensor, result, error }): Finding => {
    if (!result) return nothingOf(sensor.label, error)
    const detail = `采样率 ${number(result.rate)} Hz；窗长 ${result.windowSize}；分辨率 ${number(result.resolution)} Hz`
    const item = advancedEvidence(context, sensor.label, result.windows, "窗", detail)
    // The figures here are for the sensor as a whole, so X merely serves as the axis to link to.
    // When no link is found, spreading undefined adds nothing and the evidence stands without one.
    return { evidence: [{ ...item, ...sensorFieldLink(context, sensor, "x") }], limitations: result.warnings }
  })
  const summary = `可计算 ${spectra.filter(({ result }) => result).length} / ${spectra.length} 个采样源。`
  return advancedOutcome(context, summary, [
    { limitations: advancedSensorStreams(context).warnings },
    ...findings,
  ])
}

function checkPeaks(context: AnalysisContext): CheckOutcome {
  const evidence = computedSpectra(context).flatMap(result =>
    AXES.flatMap(axis =>
      strongestPeaks(result, result.psd[axis].map(Math.sqrt)).map(
        ({ frequency, amplitude, ratio, width }) => {
          const { sensor } = result
          const detail = `幅值密度 ${number(amplitude)} ${sensor.unit}/√Hz；峰/谷幅值比 ${number(ratio)} 倍；宽度 ${number(width)} Hz`
          const item = advancedEvidence(
            context,
            `${sensor.label} / ${axis.toUpperCase()}`,
            frequency,
            "Hz",
            detail,
          )
          return { ...item, ...sensorFieldLink(context, sensor, axis) }
        },
      ),
    ),
  )
  const caution = "宽峰、混叠和没有突出峰不能证明机械健康；没有通用的安全谱峰幅值。"
  return advancedOutcome(context, "各采样源突出谱峰；需结合工况核对来源。", [{ evidence }], caution)
}

function checkPrediction(context: AnalysisContext): CheckOutcome {
  // Only gyro data taken before the filters may go into the model. Data from behind them has been
  // attenuated already, and the filters would be counted twice.
  const gyros = computedSpectra(context).filter(
    ({ sensor }) => sensor.sensor === "gyro" && sensor.stage === "pre",
  )
  const findings = gyros.map((result): Finding => {
    const { label } = result.sensor
    const { available, warnings, estimated, windows, totalWindows } = predictPostFilter(
      result,
      filterContext(context),
    )
    if (!available) return nothingOf(label, warnings.join("；"))
    // These peaks come from one combined curve for the sensor, not from each axis as in
    // checkPeaks. `bin` then picks the same frequency out of `estimated`, so both arrays must
    // share one frequency grid.
    const evidence = strongestPeaks(result, robustAmplitude(result)).map(({ frequency, amplitude, bin }) => {
      // A tenth of the amplitude gives -20 dB. The floor of 1e-30 turns an estimate of zero into
      // -600 dB, where the logarithm would otherwise give minus infinity.
      const decibels = 20 * Math.log10(Math.max((estimated[bin] as number) / amplitude, 1e-30))
      const detail = `模型在 ${number(frequency)} Hz 的预计幅值比；${windows}/${totalWindows} 动态评估窗`
      return advancedEvidence(context, label, decibels, "dB", detail)
    })
    return { evidence, limitations: warnings }
  })
  const caution = "预计衰减不是实测降噪；不会自动将候选峰当作电机基频或写入滤波参数。"
  return advancedOutcome(context, "双组动态滤波链的模型衰减。", findings, caution)
}

function checkModelDelay(context: AnalysisContext): CheckOutcome {
  const { streams, range } = onLogClock(context)
  const model = computeFilterModelResponse(filterContext(context), streams, range, MODEL_WINDOW)
  // There is one model for the whole check, so without it the check is skipped outright instead of
  // noting a gap for a single sensor.
  if (!model.available) return skipOutcome(model.warnings.join("；"))
  // Each frequency yields two entries, the phase delay with its spread over the windows and the
  // group delay. `index` is valid for all these arrays because they run parallel to `frequency`.
  const evidence = delayPoints(model).flatMap(({ index, hertz, delay }) => {
    const spread = `${number(model.delayMin[index])}–${number(model.delayMax[index])}`
    return [
      advancedEvidence(context, model.sensor, delay, "ms", `模型相位延迟 @ ${hertz} Hz；范围 ${spread} ms`),
      advancedEvidence(
        context,
        model.sensor,
        model.groupDelay[index] as number,
        "ms",
        `模型群延迟 @ ${hertz} Hz`,
      ),
    ]
  })
  const summary = `模型使用 ${model.windows}/${model.totalWindows} 个有效窗。`
  return advancedOutcome(context, summary, [{ evidence, limitations: model.warnings }])
}

function checkMeasuredDelay(context: AnalysisContext): CheckOutcome {
  const { streams, range } = onLogClock(context)
  // Each axis is measured by itself, so one that has no usable pair reports its diagnostics and
  // leaves the other two standing.
  const findings = AXES.map((axis): Finding => {
    const question = { range, logStart: context.doc.start, axis, windowSize: MEASURING_WINDOW }
    const { filter, filterDiagnostics } = measureFilterDelay(streams, question)
    // Coherence averaged over a single window is 1 whatever the signals are, so the threshold
    // below would let anything through. Two windows are the least for which it says something.
    if (!filter || filter.response.windows < 2)
      return nothingOf(axis.toUpperCase(), filterDiagnostics.join("；"))
    const { input, output, response } = filter
    const evidence = delayPoints(response).flatMap(({ index, hertz, delay }) => {
      const coherence = response.coherence[index] as number
      const detail = `实测相位延迟 @ ${hertz} Hz；相干度 ${number(coherence)}；${response.windows} 窗`
      // A missing or NaN coherence fails this comparison as well, and the frequency is dropped. An
      // axis can thus end with no evidence at all, which the caution below explains.
      return coherence >= LEAST_COHERENCE
        ? [advancedEvidence(context, `${input} → ${output}`, delay, "ms", detail)]
        : []
    })
    return { evidence }
  })
  const caution = "只报告指定频点中具有高相干度的结果；无结果可能是缺少同步信号、激励不足或相干度不够。"
  return advancedOutcome(context, "同步滤波前后实测延迟。", findings, caution)
}

/** For each of the frequencies that are reported, the first point at or above it, if that has a delay. */
function delayPoints(response: { readonly frequency: Float64Array; readonly delay: Float64Array }) {
  return DELAY_FREQUENCIES_HZ.flatMap(wanted => {
    // If the points end at 75 Hz, looking for 100 Hz gives -1, the delay at that index is
    // undefined, and the NaN made of it drops the entry. With points at 8 and 12 Hz, 10 Hz is
    // answered by the one at 12, and 12 is the frequency shown.
    const index = response.frequency.findIndex(hertz => hertz >= wanted)
    const delay = response.delay[index] ?? Number.NaN
    return Number.isNaN(delay) ? [] : [{ index, hertz: number(response.frequency[index]), delay }]
  })
}

function strongestPeaks(
  { frequency, resolution }: SpectrumResult,
  amplitude: Float64Array,
): readonly SpectralPeak[] {
  // `amplitude` must have one value for each entry of `frequency`. Sorting goes by prominence, not
  // by height, so a tall point on a broad hump can lose its place to a smaller peak that stands
  // out more.
  return findSpectralPeaks(frequency, amplitude, resolution)
    .toSorted((one, other) => other.prominence - one.prominence)
    .slice(0, MOST_PEAKS)
}

/** Batches cannot be plotted; their headers at least show when they were taken. */
function sensorFieldLink(
  context: AnalysisContext,
  { source, sensor, instance }: SensorIdentity,
  axis: Axis,
): Pick<Evidence, "groupKey" | "field"> | undefined {
  if (source === "batch") {
    // The first ISBH stream serves for every batch sensor. Without one, `headers` is undefined and
    // so is the link.
    const [headers] = context.list(["ISBH"])
    return headers && { groupKey: headers.group.key, field: "smp_rate" }
  }
  // The message is named in capitals and the field in mixed case, so one prefix yields both: GYR
  // with GyrX, or ACC with AccX.
  const prefix = sensor === "gyro" ? "Gyr" : "Acc"
  const stream = context.list([prefix.toUpperCase()]).find(each => Number(each.instance) === instance)
  return stream && { groupKey: stream.group.key, field: prefix + axis.toUpperCase() }
}

/**
 * Segment times in here count from the start of the log. The result is shared between the checks,
 * so callers must not alter it.
 */
function advancedSensorStreams(context: AnalysisContext) {
  return context.memoized("sensors", () => extractSensorStreams(context.doc.log, context.doc.start))
}

function filterContext(context: AnalysisContext) {
  return context.memoized("filterContext", () => buildFilterContext(context.doc))
}

/** The model and the measurement go by the log's own clock. */
function onLogClock(context: AnalysisContext) {
  // Streams and segments are copied before the start is added. Shifting the shared ones in place
  // would add it again on the next call, since two checks come through here, and would move the
  // samples away from the range that advancedSpectra uses.
  const streams = advancedSensorStreams(context).sensors.map(
    (stream): StoredStream => ({
      ...stream,
      segments: stream.segments.map(segment => ({ ...segment, time: segment.time + context.doc.start })),
    }),
  )
  return { streams, range: resolveLogRange(context.doc, longestArmedSpan(context)) }
}

/** The samples of one sensor at a time are in memory. */
function advancedSpectra(context: AnalysisContext): readonly AdvancedSpectrumEntry[] {
  return context.memoized("spectra", () =>
    advancedSensorStreams(context).sensors.map(sensor => {
      // The window is fitted to the longest unbroken segment, because samples are not joined
      // across gaps.
      const windowSize = largestWindow(summarizeSensor(sensor).maxSegmentSamples)
      // The catch sits inside the loop so that one unreadable sensor costs only its own spectrum.
      // The entry keeps the `sensor` it was given, not the loaded one, so the samples are not held
      // on to through it.
      try {
        return {
          sensor,
          result: computeWelchSpectrum(loadSensor(sensor), longestArmedSpan(context), windowSize),
          error: "",
        }
      } catch (error) {
        return { sensor, error: errorText(error, String(error)) }
      }
    }),
  )
}

function computedSpectra(context: AnalysisContext): readonly SpectrumResult[] {
  // Failed sensors drop out silently here. Their errors are reported by checkCoverage alone.
  return advancedSpectra(context).flatMap(({ result }) => result ?? [])
}
