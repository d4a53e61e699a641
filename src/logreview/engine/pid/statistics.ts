// Many values in a few numbers, and how they are spread.
import { extent } from "../../../basics/numbers"
import type { SummaryStatistics } from "../../../contracts/pidAnalysis"

const HISTOGRAM_BINS = 40

export function summarizeValues(values: Float64Array): SummaryStatistics {
  const count = values.length
  if (!count) return { count, bins: [] }
  const [min, max] = extent(values)
  let [sum, squares, sizes, deviations] = [0, 0, 0, 0]
  for (const value of values) {
    sum += value
    squares += value * value
    sizes += Math.abs(value)
  }
  const mean = sum / count
  const shares = new Float64Array(HISTOGRAM_BINS)
  for (const value of values) {
    deviations += (value - mean) ** 2
    const bin = binOf(value, min, max, HISTOGRAM_BINS)
    shares[bin] = (shares[bin] as number) + 1
  }
  return {
    count,
    mean,
    std: Math.sqrt(deviations / count),
    rms: Math.sqrt(squares / count),
    mae: sizes / count,
    p95: values.map(Math.abs).sort()[Math.floor(0.95 * (count - 1))] as number,
    min,
    max,
    bins: Array.from(shares, (share, bin) => ({
      x: binCentre(bin, min, max, HISTOGRAM_BINS),
      probability: share / count,
    })),
  }
}

/** Among equal bins from `min` to `max`. The outer ones take what lies beyond them. */
export function binOf(value: number, min: number, max: number, bins: number): number {
  return Math.max(0, Math.min(bins - 1, Math.floor(((value - min) / (max - min || 1)) * bins)))
}

export function binCentre(bin: number, min: number, max: number, bins: number): number {
  return min + ((bin + 0.5) * (max - min)) / bins
}
