// What a system does to each frequency, measured from what went in and what came out. Coherence tells how much
// of the output the input explains; where it is low, no phase is claimed.
import { extent, toDegrees } from "../../../basics/numbers"
import type { TransferFunctionEstimate } from "../../../contracts/pidAnalysis"
import { countWindows, windowedFft } from "../fft"
import { delayMs } from "../filters/filterResponse"
import type { AlignedSamples } from "./signals"

const LEAST_COHERENCE = 0.5
/** As a share of the strongest input: anything weaker is rounding. */
const LEAST_INPUT_POWER = 1e-8

export function estimateTransferFunction(
  runs: readonly AlignedSamples[],
  rate: number,
  windowSize: number,
): TransferFunctionEstimate {
  const { windows, input, output, crossRe, crossIm } = crossSpectra(runs, windowSize)
  const resolution = rate / windowSize
  const frequency = input.map((_, bin) => bin * resolution)
  const unknown = () => frequency.map(() => Number.NaN)
  const [gain, phase, coherence] = [unknown(), unknown(), unknown()]
  const [, strongest] = extent(input)
  input.forEach((power, bin) => {
    const [re, im, answer] = [crossRe[bin] as number, crossIm[bin] as number, output[bin] as number]
    if (windows < 2 || !(power > LEAST_INPUT_POWER * strongest && answer > 0)) return
    const explained = Math.min(1, (re * re + im * im) / (power * answer))
    coherence[bin] = explained
    gain[bin] = 20 * Math.log10(Math.max(1e-15, Math.hypot(re, im) / power))
    if (explained < LEAST_COHERENCE) return
    const angle = toDegrees(Math.atan2(im, re))
    const before = phase[bin - 1] ?? Number.NaN
    phase[bin] = Number.isNaN(before) ? angle : angle + 360 * Math.round((before - angle) / 360)
  })
  return {
    windows,
    frequency,
    gain,
    phase,
    coherence,
    delay: phase.map((angle, bin) => delayMs(angle, bin * resolution)),
    groupDelay: phase.map((angle, bin) => delayMs(angle - (phase[bin - 1] ?? Number.NaN), resolution)),
  }
}

/** Summed over all windows: the power of both signals, and the output times the input's conjugate. */
function crossSpectra(runs: readonly AlignedSamples[], size: number) {
  const zeros = () => new Float64Array(size / 2 + 1)
  const [input, output, crossRe, crossIm] = [zeros(), zeros(), zeros(), zeros()]
  let windows = 0
  for (const run of runs)
    for (let window = 0; window < countWindows(run.t.length, size); window++, windows++) {
      const start = (window * size) / 2
      const x = windowedFft(run.x.subarray(start, start + size), size, true)
      const y = windowedFft(run.y.subarray(start, start + size), size, true)
      for (let bin = 0; bin < input.length; bin++) {
        const [xRe, xIm] = [x.re[bin] as number, x.im[bin] as number]
        const [yRe, yIm] = [y.re[bin] as number, y.im[bin] as number]
        input[bin] = (input[bin] as number) + xRe * xRe + xIm * xIm
        output[bin] = (output[bin] as number) + yRe * yRe + yIm * yIm
        crossRe[bin] = (crossRe[bin] as number) + yRe * xRe + yIm * xIm
        crossIm[bin] = (crossIm[bin] as number) + yIm * xRe - yRe * xIm
      }
    }
  return { windows, input, output, crossRe, crossIm }
}
