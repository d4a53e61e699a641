// How fast a copter turns for a stick position: the firmware's curve of one rate and one expo.

const LINEAR_FROM_EXPO = 0.95

/** `high` wins where the limits cross. */
export function clampNumber(value: number, low: number, high: number): number {
  return Math.min(Math.max(value, low), high)
}

export function rateExpoCurve(stick: number, rate: number, expo: number): number {
  const position = clampNumber(stick, -1, 1)
  if (expo >= LINEAR_FROM_EXPO) return rate * position
  return (rate * (1 - expo) * position) / (1 - expo * Math.abs(position))
}
