// How fast a copter turns for a stick position: the firmware's curve of one rate and one expo.
import { clamp } from "../../basics/numbers"

const LINEAR_FROM_EXPO = 0.95

export function rateExpoCurve(stick: number, rate: number, expo: number): number {
  const position = clamp(stick, -1, 1)
  if (expo >= LINEAR_FROM_EXPO) return rate * position
  return (rate * (1 - expo) * position) / (1 - expo * Math.abs(position))
}
