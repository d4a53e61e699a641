// One spectrum request: the chosen stream, and beside it the same sensor on the other side of the filters.

import { errorText } from "../../basics/errorText"
import type { SpectrumArguments, SpectrumReply } from "../../contracts/logReview"
import type { SpectrumResult } from "../../contracts/spectrum"
import type { ReportProgress } from "./ParsedLog"
import { computeWelchSpectrum } from "./welchSpectrum"

/** A comparison that fails leaves its reason; the spectrum itself stays good. */
export function computeSpectrumReply(args: SpectrumArguments, report: ReportProgress): SpectrumReply {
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
