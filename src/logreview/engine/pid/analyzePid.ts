// The whole analysis of one control loop. It works on the log's own clock; only the answer is brought to
// seconds from the log's start.
import { extent, mean } from "../../../basics/numbers"
import type { TimeRange } from "../../../contracts/logReview"
import type {
  ComponentSpectrum,
  LoopAnalysis,
  PidAnalysis,
  PidAnalysisOptions,
  PidOutline,
} from "../../../contracts/pidAnalysis"
import type { LogDocument } from "../LogDocument"
import { LogView } from "../LogView"
import { resolveLogRange } from "../times"
import { decimateMinMax, sampleRateOf, shiftCurve } from "../traces"
import { findIsolatedSteps, NO_STEPS } from "./isolatedSteps"
import { listSources, preferredSource, readLoop } from "./loopSources"
import { type AlignedSamples, hasJitter, haveSameUnit, type LogSignal } from "./signals"
import { overTime } from "./stepResponse"
import { NO_THROTTLE, throttleSpectrum } from "./throttleSpectrum"
import { CONTROLLER_PARAMETER, runPidToolbox, trackingErrors } from "./toolbox"
import { reviewTune } from "./tuneReview"
import { PID_WINDOW_SIZES } from "./windowSizes"

export function analyzePidRange(
  document: LogDocument,
  range: TimeRange,
  options: PidAnalysisOptions = {},
): PidAnalysis {
  const analysis = analyzePid(new LogView(document), resolveLogRange(document, range), options)
  // Only a full analysis has a toolbox, and only it holds times to move; the outline has none. The
  // range goes back as the caller gave it, not as it was resolved.
  return { ...("toolbox" in analysis ? shiftAnalysis(analysis, -document.start) : analysis), range }
}

function analyzePid(view: LogView, range: TimeRange, options: PidAnalysisOptions): PidOutline | LoopAnalysis {
  const sources = listSources(view)
  // The defaults apply only where an option is undefined. A source that is named but not in this
  // log is not replaced by the preferred one; it leads to the outline.
  const { source = preferredSource(view, sources), windowSize = 256 } = options
  if (source === undefined || !sources.includes(source)) return withoutLoop(sources)
  // Reached only once a source is found, so a log without a loop gives its outline even with a
  // window size that is not offered.
  if (!PID_WINDOW_SIZES.includes(windowSize)) throw new Error("无效 FFT 窗长。")

  const loop = readLoop(view, source, range)
  const { signals, samples, rate } = loop
  const unitsKnown = haveSameUnit(signals)
  const irregular = hasJitter(loop.targetTimes, rate)
  // A signal too short for a single window gives undefined and drops out here, so there may be
  // fewer spectra than curves.
  const spectra = signals.flatMap(signal => componentSpectrum(signal, windowSize) ?? [])
  // findIsolatedSteps counts in samples and compares target with actual, so it needs even spacing
  // and one common unit. Otherwise NO_STEPS stands in, and the advice, the step curve and the
  // warnings all follow from that.
  const steps = unitsKnown && !irregular ? findIsolatedSteps(samples, rate) : NO_STEPS
  return {
    sources,
    source,
    advice: reviewTune({
      ...steps,
      rateLoop: loop.rateLoop,
      samples: samples.t.length,
      duration: (samples.t.at(-1) ?? 0) - (samples.t[0] ?? 0),
      rate,
      unitsKnown,
      irregular,
      limited: loop.limited,
      changed: view.parameterChanges().some(({ id }) => CONTROLLER_PARAMETER.test(id)),
    }),
    toolbox: runPidToolbox(view, range, loop, windowSize, options),
    curves: signals.map(signal => ({ id: signal.id, unit: signal.unit, points: decimateMinMax(signal) })),
    spectra,
    warnings: [
      irregular &&
        "所选时间内存在采样间隙或不规则采样，分量频谱对时间抖动重采样，缺口处分段，不跨缺口拼接；旧孤立阶跃统计已禁用。",
      !spectra.length && "连续样本不足以完成 FFT 窗，请减小窗长或扩大区间。",
      !steps.peakResponses.length && "没有满足稳定目标条件的独立阶跃，未生成阶跃响应。",
    ].filter(warning => warning !== false),
    steps: overTime(steps.response, rate),
    stepCount: steps.peakResponses.length,
    sampleRate: rate,
    samples: samples.t.length,
    ...(unitsKnown && samples.t.length > 0 && errorFigures(samples)),
    targetCount: loop.targetTimes.length,
    actualCount: loop.actualCount,
  }
}

function withoutLoop(sources: readonly string[]): PidOutline {
  // The advice is still asked for without a loop, so reviewTune gets zeros and no steps instead of
  // measurements.
  const nothing = {
    samples: 0,
    duration: 0,
    rate: 0,
    unitsKnown: false,
    irregular: false,
    limited: false,
    changed: false,
  }
  return {
    sources,
    curves: [],
    spectra: [],
    warnings: ["没有 PID 或 RATE 数据。请启用相应 PID 日志后重新记录。"],
    steps: [],
    advice: reviewTune({ ...NO_STEPS, ...nothing }),
  }
}

function componentSpectrum(signal: LogSignal, windowSize: number): ComponentSpectrum | undefined {
  const { frequency, psd, windows } = throttleSpectrum(
    signal,
    sampleRateOf(signal.time),
    windowSize,
    NO_THROTTLE,
  )
  if (!windows) return undefined
  // The floor keeps an empty bin at -200 dB, where the logarithm of zero would be minus infinity.
  // A density of 0.01 becomes -20 dB here and 0.1 as the root below.
  const db = psd.map(density => 10 * Math.log10(Math.max(density, 1e-20)))
  return { id: signal.id, unit: signal.unit, frequency, density: psd.map(Math.sqrt), db, windows }
}

/**
 * Needs at least one sample, which the caller checks along with the units. Errors of 3 and -4 give
 * an rms of about 3.54 and a peak of 4, since the sign is dropped first.
 */
function errorFigures(samples: AlignedSamples): { readonly rms: number; readonly peakError: number } {
  const sizes = trackingErrors(samples).map(Math.abs)
  return { rms: Math.sqrt(mean(sizes.map(size => size * size))), peakError: extent(sizes)[1] }
}

function shiftAnalysis(analysis: LoopAnalysis, seconds: number): LoopAnalysis {
  const { spectrum, channels } = analysis.toolbox
  // The value of a heat column is moved like its start and end, so all three keep their distances.
  const heat = spectrum?.heat.map(column => ({
    ...column,
    start: column.start + seconds,
    end: column.end + seconds,
    value: column.value + seconds,
  }))
  // Copies are changed, not the analysis itself. Without a spectrum the spread adds nothing, and
  // the toolbox keeps what it had.
  return {
    ...analysis,
    curves: analysis.curves.map(curve => shiftCurve(curve, seconds)),
    toolbox: {
      ...analysis.toolbox,
      ...(spectrum && heat && { spectrum: { ...spectrum, heat } }),
      channels: channels.map(channel => shiftCurve(channel, seconds)),
    },
  }
}
