// The noise analysis of a spectrum with other filter values in place of the recommended ones, and its chart.
// The page works this out itself, so that the chart follows an edit at once.
import type { AmplitudeScale, IdentifiedNoise, SpectrumResult } from "../../../contracts/spectrum"
import { LineChart } from "../../../ui/charts/LineChart"
import { predictFirstStage, predictPostFilter } from "../../engine/filters/predictPostFilter"
import { psdDisplayValue } from "../../engine/spectrumValues"
import { pointsOf } from "../analysis/pieces"
import { type FilterValues, notchValues } from "./noiseRules"

export const NOISE_CURVES = [
  ["amplitude", "稳健输入谱"],
  ["estimatedFirst", "静态基础陷波对照"],
  ["estimatedPost", "完整模型预测"],
] as const

export function withEditedValues(
  spectrum: SpectrumResult,
  noise: IdentifiedNoise,
  values: FilterValues,
): IdentifiedNoise {
  const prediction = predictPostFilter(spectrum, noise.filterContext, values)
  const stage = { ...notchValues(values), attenuation: noise.attenuation }
  const estimatedFirst = predictFirstStage(spectrum, noise.amplitude, stage)
  return { ...noise, prediction, estimatedFirst, estimatedPost: prediction.estimated }
}

export function paintNoiseChart(
  canvas: HTMLCanvasElement,
  { rate, sensor }: SpectrumResult,
  noise: IdentifiedNoise,
  scale: AmplitudeScale,
): void {
  const shown = (amplitudes: Float64Array) =>
    amplitudes.map(amplitude => psdDisplayValue(amplitude ** 2, scale))
  LineChart(
    canvas,
    NOISE_CURVES.map(([curve, label]) => ({ label, points: pointsOf(noise.frequency, shown(noise[curve])) })),
    {
      start: 0,
      end: rate / 2,
      xLabel: "频率 / Hz",
      yLabel: scale === "db" ? "dB" : `${sensor.unit}/√Hz`,
      cursor: noise.fundamental.frequency,
    },
  )
}
