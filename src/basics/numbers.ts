// Small arithmetic that many need.

export const isFiniteNumber = (value: unknown): value is number => Number.isFinite(value)

/** `high` wins where the limits cross. */
export function clamp(value: number, low: number, high: number): number {
  return Math.min(Math.max(value, low), high)
}

/** For an even count the upper of the two middle values; 0 for none. */
export function median(values: Iterable<number>): number {
  const sorted = Float64Array.from(values).sort()
  return sorted[sorted.length >> 1] ?? 0
}

/** 0 for none. */
export function mean(values: ArrayLike<number>): number {
  let sum = 0
  for (let index = 0; index < values.length; index++) sum += values[index] as number
  return values.length ? sum / values.length : 0
}

/** From first to last, both included. */
export const wholeNumbers = (first: number, last: number): number[] =>
  Array.from({ length: last - first + 1 }, (_, index) => first + index)

/** Rounds to a number of decimal places. */
export function rounded(value: number, decimals: number): number {
  const scale = 10 ** decimals
  return Math.round(value * scale) / scale
}

/** Halves go up as they are written: 16.805 becomes 16.81, although the nearest double lies below it. */
export const toHundredths = (value: number): number => Math.round(Number((value * 100).toPrecision(12))) / 100

/** Of no values, the smallest is infinitely large and the largest infinitely small. */
export function extent(values: ArrayLike<number>): readonly [min: number, max: number] {
  let [min, max] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY]
  for (let index = 0; index < values.length; index++) {
    const value = values[index] as number
    if (value < min) min = value
    if (value > max) max = value
  }
  return [min, max]
}

/** The same angle in degrees, from -180 to 180. */
export function shortestTurn(degrees: number): number {
  return onCompass(degrees + 180) - 180
}

/** The same angle in degrees, from 0 to 360, however often it has turned. */
export const onCompass = (degrees: number): number => ((degrees % 360) + 360) % 360

export const toRadians = (degrees: number): number => (degrees * Math.PI) / 180

export const toDegrees = (radians: number): number => (radians * 180) / Math.PI
