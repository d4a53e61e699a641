// One spectrum request: the chosen stream with its noise, and beside it the same sensor on the other side of the filters.

import { errorText } from "../../basics/errorText"
import type { SpectrumArguments, SpectrumReply } from "../../contracts/logReview"
import type { SpectrumResult } from "../../contracts/spectrum"
import { analyzeNoise } from "./filters/analyzeNoise"
import type { ReportProgress } from "./ParsedLog"
import { computeWelchSpectrum } from "./welchSpectrum"

export function computeSpectrumReply(args: SpectrumArguments, report: ReportProgress): SpectrumReply {
  const spectra = computeSpectra(args, report)
  return { ...spectra, noise: analyzeNoise(spectra, args.noiseContext, args.filterContext) }
}

/** A comparison that fails leaves its reason; the spectrum itself stays good. */
function computeSpectra(args: SpectrumArguments, report: ReportProgress): Omit<SpectrumReply, "noise"> {
  const { sensor, comparison, range, windowSize } = args
  if (!comparison)
    return { ...computeWelchSpectrum(sensor, range, windowSize, report), comparisonWarning: "" }
  const result = computeWelchSpectrum(sensor, range, windowSize, (done, total) => report(done, 2 * total))
  try {
    const second: SpectrumResult = computeWelchSpectrum(comparison, range, windowSize, (done, total) =>
      report(total + done, 2 * total),
    )
    return { ...result, comparison: second, comparisonWarning: "" }
  } catch (error) {
    return { ...result, comparisonWarning: `配对采样无法计算：${errorText(error, String(error))}` }
  }
}
