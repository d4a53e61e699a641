// Whether a logged unit is the one that a check counts in, under another name or by a known factor.
import { UNKNOWN_UNITS } from "../engine/fieldUnits"

/** By the unit asked for: other texts for the same unit. */
const UNIT_ALIASES: ReadonlyMap<string, readonly string[]> = new Map([
  ["m/s^2", ["m/s/s", "m/s^2"]],
  ["deg", ["deg", "degheading"]],
  ["mG", ["mgauss", "mg"]],
  // The firmware counts satellites in "satellites".
  ["1", ["1", "ratio", "count", "bitmask", "instance", "enum", "%/100", "satellites"]],
  ["µs", ["µs", "us"]],
  ["bytes", ["bytes", "byte", "b"]],
  ["degC", ["degc", "c", "°c"]],
  ["Wh", ["w.h", "wh"]],
  ["mAh", ["mah"]],
])

const CONVERSIONS: readonly (readonly [wanted: string, logged: readonly string[], factor: number])[] = [
  ["deg", ["rad"], 180 / Math.PI],
  ["deg/s", ["rad/s"], 180 / Math.PI],
  ["mG", ["µt"], 10],
  ["mG", ["gauss", "g"], 1000],
  ["mAh", ["ah", "a.h"], 1000],
]

/** What a logged value is multiplied by. Nothing when the units don't go together. */
export function unitFactor(logged: string, wanted: string): number | undefined {
  if (UNKNOWN_UNITS.has(logged)) return 1
  const unit = normalizeUnitText(logged)
  if (unit === normalizeUnitText(wanted) || UNIT_ALIASES.get(wanted)?.includes(unit)) return 1
  return CONVERSIONS.find(([target, units]) => target === wanted && units.includes(unit))?.[2]
}

/** The Greek mu becomes the micro sign: both look alike. */
export function normalizeUnitText(unit: string): string {
  return unit.replaceAll("\u03bc", "\u00b5").replaceAll("²", "^2").replaceAll(" ", "").toLowerCase()
}
