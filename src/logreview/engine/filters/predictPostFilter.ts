// What is left of a measured spectrum behind the filters: each window passes the chain as it stood at that moment.
import type { FilterContext, PostFilterPrediction, SpectrumResult } from "../../../contracts/spectrum"
import { butterworthLowpassMagnitude, CascadeMeter, notchAttenuation } from "./biquads"
import { buildFilterModel, chainsAt } from "./filterModel"
import { robustAmplitudeOf, summedDensity } from "./spectralPeaks"

/** `overrides`: parameter values to try in place of the logged ones. */
export function predictPostFilter(
  spectrum: SpectrumResult,
  context: FilterContext | undefined,
  overrides?: ReadonlyMap<string, number>,
): PostFilterPrediction {
  const { spectrogram, frequency, rate } = spectrum
  const totalWindows = spectrogram.length
  const refuse = (reason: string, sources: readonly string[] = []): PostFilterPrediction => ({
    available: false,
    warnings: [reason],
    estimated: new Float64Array(0),
    windows: 0,
    totalWindows,
    sources,
  })
  if (!context) return refuse("缺少日志滤波模型上下文，未生成完整预计滤波后曲线。")
  const model = buildFilterModel(context, spectrum.sensor, rate, overrides)
  const { sources, parameters } = model
  if (!model.available) return refuse(model.warnings.join("；"), sources)

  const meter = new CascadeMeter(rate, frequency)
  const logTimes = spectrogram.map(({ time }) => context.start + time)
  const chains = chainsAt(model, rate, logTimes)
  let gain: Float64Array | undefined
  const filtered = spectrogram.flatMap((frame, index) => {
    const chain = chains[index]
    if (!chain) return []
    if (chain !== chains[index - 1]) gain = meter.amplitude(chain)
    return [summedDensity(frame).map((density, bin) => density * (gain?.[bin] as number) ** 2)]
  })
  const windows = filtered.length
  if (!windows) return refuse("所选窗口缺少完整动态跟踪数据，未生成完整预计滤波后曲线。", sources)
  const skipped = totalWindows - windows
  return {
    available: true,
    warnings: skipped ? [`${skipped} 个窗口缺少动态跟踪数据，预计曲线只使用 ${windows} 个完整窗口。`] : [],
    estimated: robustAmplitudeOf(filtered, frequency.length),
    windows,
    totalWindows,
    sources,
    parameters,
  }
}

export type FirstStage = Readonly<Record<"lowpass" | "centre" | "bandwidth" | "attenuation", number>>

/** The amplitude behind the low-pass and one notch that stands still: what the whole model is compared with. */
export function predictFirstStage(
  { frequency, rate }: SpectrumResult,
  amplitude: Float64Array,
  { lowpass, centre, bandwidth, attenuation }: FirstStage,
): Float64Array {
  return frequency.map((hertz, bin) => {
    const notch = notchAttenuation(hertz, rate, centre, bandwidth, attenuation)
    return (amplitude[bin] as number) * Math.sqrt(butterworthLowpassMagnitude(hertz, rate, lowpass) * notch)
  })
}
