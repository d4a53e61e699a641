// How a loop would answer a step, worked out from ordinary flying. In each stretch of two seconds the output is
// divided by the input, frequency by frequency (Wiener deconvolution); that gives the answer to an impulse, and
// its running sum the answer to a step.
import { extent, mean } from "../../../basics/numbers"
import type { SeriesPoint } from "../../../contracts/logReview"
import type { DeconvolutionSettings, StepMetrics, StepResponse } from "../../../contracts/pidAnalysis"
import { inverseFftReal, nextPowerOfTwo, windowedFft } from "../fft"
import { type AlignedSamples, sliceSamples } from "./signals"

const SEGMENT_S = 2
export const RESPONSE_S = 0.5
const SHORTEST_SEGMENT = 8
const LARGEST_FFT = 32768
const MOST_SHOWN_SEGMENTS = 40

const NO_METRICS: StepMetrics = {
  steady: null,
  peak: null,
  peakMs: null,
  overshoot: null,
  riseMs: null,
  settlingMs: null,
}

export function deconvolveStepResponse(
  runs: readonly AlignedSamples[],
  rate: number,
  settings: DeconvolutionSettings,
): StepResponse {
  const length = Math.round(RESPONSE_S * rate)
  const candidates = cutSegments(runs, Math.round(SEGMENT_S * rate))
  const kept = candidates
    .map(segment => respond(segment, length, settings))
    .filter(each => each !== undefined)
  const count = kept.length
  const moments = Array.from({ length: count ? length : 0 }, (_, index) =>
    Float64Array.from(kept, response => response[index] as number).sort(),
  )
  const rank = (index: number) => Float64Array.from(moments, sorted => sorted[index] as number)
  const average = Float64Array.from(moments, mean)
  const stride = Math.max(1, Math.ceil(count / MOST_SHOWN_SEGMENTS))
  return {
    method: "Wiener deconvolution · 2 s / 50% overlap · 500 ms",
    count,
    candidates: candidates.length,
    rejected: candidates.length - count,
    mean: overTime(average, rate),
    low: overTime(rank(Math.floor(0.1 * (count - 1))), rate),
    high: overTime(rank(Math.ceil(0.9 * (count - 1))), rate),
    segments: kept.filter((_, index) => index % stride === 0).map(response => overTime(response, rate)),
    metrics: count ? measureStep(average, rate) : NO_METRICS,
    normalized: settings.normalize,
  }
}

export function overTime(response: Float64Array, rate: number): readonly SeriesPoint[] {
  return Array.from(response, (value, index) => [index / rate, value])
}

/** The mean of a response's last fifth. */
export function steadyValue(response: Float64Array): number {
  return mean(response.subarray(Math.floor(0.8 * response.length)))
}

/** They overlap by half. */
function cutSegments(runs: readonly AlignedSamples[], length: number): readonly AlignedSamples[] {
  if (length < SHORTEST_SEGMENT || nextPowerOfTwo(length) > LARGEST_FFT) return []
  const segments: AlignedSamples[] = []
  for (const run of runs)
    for (let start = 0; start + length <= run.t.length; start += Math.floor(length / 2))
      segments.push(sliceSamples(run, start, start + length))
  return segments
}

/** Nothing for a segment that tells too little. */
function respond(
  { x, y }: AlignedSamples,
  length: number,
  settings: DeconvolutionSettings,
): Float64Array | undefined {
  const [lowest, highest] = extent(x)
  if (highest - lowest < Math.max(settings.minInput, 1e-9) || Math.max(highest, -lowest) > settings.maxInput)
    return undefined
  const impulse = impulseResponse(x, smoothed(y, settings.smoothing), settings.regularization)
  // Regularisation spreads the impulse to both sides of zero, and what lies before zero stands at the end.
  // Without that part, the faster a loop is, the more of its answer would be missing.
  let sum = impulse.subarray(-length).reduce((total, value) => total + value, 0)
  const response = impulse.slice(0, length).map(value => {
    sum += value
    return sum
  })
  const scale = settings.normalize ? Math.abs(steadyValue(response)) : 1
  return scale >= 0.05 && response.every(Number.isFinite) ? response.map(value => value / scale) : undefined
}

function smoothed(values: Float64Array, radius: number): Float64Array {
  if (!radius) return values
  return values.map((_, index) => mean(values.subarray(Math.max(0, index - radius), index + radius + 1)))
}

function impulseResponse(input: Float64Array, output: Float64Array, regularization: number): Float64Array {
  const size = nextPowerOfTwo(input.length)
  const [x, y] = [windowedFft(input, size), windowedFft(output, size)]
  const power = x.re.map((re, bin) => re * re + (x.im[bin] as number) ** 2)
  const floor = regularization * extent(power)[1]
  for (let bin = 0; bin < size; bin++) {
    const [xRe, xIm] = [x.re[bin] as number, x.im[bin] as number]
    const [yRe, yIm] = [y.re[bin] as number, y.im[bin] as number]
    const divisor = (power[bin] as number) + floor
    y.re[bin] = (yRe * xRe + yIm * xIm) / divisor
    y.im[bin] = (yIm * xRe - yRe * xIm) / divisor
  }
  return inverseFftReal(y)
}

function measureStep(response: Float64Array, rate: number): StepMetrics {
  const toMs = (samples: number) => (samples / rate) * 1000
  const [, peak] = extent(response)
  const reaches = (level: number) => response.findIndex(value => value >= level)
  const settled = response.findLastIndex(value => Math.abs(value - 1) > 0.05) + 1
  return {
    steady: steadyValue(response),
    peak,
    peakMs: toMs(response.indexOf(peak)),
    overshoot: Math.max(0, peak - 1) * 100,
    riseMs: peak >= 0.9 ? toMs(reaches(0.9) - reaches(0.1)) : null,
    settlingMs: toMs(response.length - 1 - settled) >= 50 ? toMs(settled) : null,
  }
}
