// What stands out of a spectrum, and stays: an amplitude that short bursts don't move, and its peaks.
import { clamp } from "../../../basics/numbers"
import type { SpectralPeak, SpectrogramFrame } from "../../../contracts/spectrum"

/** Below this the vehicle moves; it does not vibrate. */
const LOWEST_PEAK_HZ = 10

/** The sum of the three axes' densities in each bin. */
export function summedDensity({ psd }: SpectrogramFrame): Float64Array {
  return psd.x.map((x, bin) => x + (psd.y[bin] as number) + (psd.z[bin] as number))
}

/** An amplitude density: the median over time of the three axes together, smoothed a little. */
export function robustAmplitude(spectrum: {
  readonly frequency: Float64Array
  readonly spectrogram: readonly SpectrogramFrame[]
}): Float64Array {
  return robustAmplitudeOf(spectrum.spectrogram.map(summedDensity), spectrum.frequency.length)
}

/** The same, from the summed density of each frame. */
export function robustAmplitudeOf(frames: readonly Float64Array[], bins: number): Float64Array {
  const overTime = new Float64Array(frames.length)
  const rough = new Float64Array(bins).map((_, bin) => {
    for (let frame = 0; frame < frames.length; frame++) overTime[frame] = frames[frame]?.[bin] as number
    return Math.sqrt(lowerMedian(overTime) / 3)
  })
  return rough.map((value, bin) => ((rough[bin - 1] ?? value) + 2 * value + (rough[bin + 1] ?? value)) / 4)
}

/** Sorts the values where they stand. 0 for none. */
export function lowerMedian(values: Float64Array): number {
  return values.sort()[(values.length - 1) >> 1] ?? 0
}

/** The lowest frequency first. */
export function findSpectralPeaks(
  frequencies: Float64Array,
  amplitudes: Float64Array,
  resolution: number,
): readonly SpectralPeak[] {
  const hertz = (bin: number) => frequencies[bin] as number
  const level = (bin: number) => amplitudes[bin] as number
  const last = amplitudes.length - 1
  const upTo = Math.min(1500, hertz(last))
  const reference = amplitudes.reduce(
    (most, value, bin) => (hertz(bin) > 30 && hertz(bin) < upTo ? Math.max(most, value) : most),
    0,
  )
  /** Where the flank towards `valley` falls to `foot`. */
  const edge = (peak: number, valley: number, foot: number) => {
    const step = Math.sign(valley - peak)
    let bin = peak + step
    while (bin !== valley && level(bin) > foot) bin += step
    const above = bin - step
    const share = (level(above) - foot) / (level(above) - level(bin) || 1)
    const crossing = hertz(above) + (hertz(bin) - hertz(above)) * share
    return clamp(crossing, Math.min(hertz(bin), hertz(peak)), Math.max(hertz(bin), hertz(peak)))
  }

  const peaks: SpectralPeak[] = []
  for (let bin = 2; bin <= last - 2; bin++) {
    const [frequency, amplitude] = [hertz(bin), level(bin)]
    const isTop = amplitude >= level(bin - 1) && amplitude > level(bin + 1) && amplitude > 1e-12
    if (!isTop || frequency <= LOWEST_PEAK_HZ) continue
    const reach = Math.max(3, Math.round((0.4 * frequency) / resolution))
    const left = firstMinimum(amplitudes, Math.max(1, bin - reach), bin - 1)
    const right = firstMinimum(amplitudes, bin + 1, Math.min(last, bin + reach))
    const floor = Math.max(level(left), level(right))
    const height = amplitude - floor
    const ratio = amplitude / Math.max(floor, 1e-20)
    if (ratio < 1.5 || height < 0.07 * reference || hertz(left) <= LOWEST_PEAK_HZ) continue
    const foot = floor + 0.02 * height
    const [start, end] = [edge(bin, left, foot), edge(bin, right, foot)]
    const prominence = height / Math.max(reference, 1e-20)
    peaks.push({ frequency, start, end, width: end - start, prominence, ratio, amplitude, floor, bin })
  }
  return peaks
}

/** From `first` to `last`, both included. */
function firstMinimum(values: Float64Array, first: number, last: number): number {
  let lowest = first
  for (let index = first + 1; index <= last; index++)
    if ((values[index] as number) < (values[lowest] as number)) lowest = index
  return lowest
}
