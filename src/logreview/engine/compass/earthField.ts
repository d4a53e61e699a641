// The earth's magnetic field at a place, from the same coarse grid that the vehicle navigates by.
import MagneticFieldTables from "../../../../data/earth/magnetic-field.json"
import { toRadians } from "../../../basics/numbers"
import type { Vector } from "../vectors"

const GRID_STEP_DEGREES = 10

/** North, east and down, in mG. */
export function lookupEarthField(latitude: number, longitude: number): Vector {
  // Written as a negation so that NaN is refused too. The upper limits are excluded because
  // interpolation also reads the next row and column.
  if (!(latitude >= -90 && latitude < 90 && longitude >= -180 && longitude < 180))
    throw new Error("GPS 位置超出 WMM 查表范围。")
  // Rows count from -90 degrees and columns from -180, so latitude 41.5 is row 13.15.
  const row = (latitude + 90) / GRID_STEP_DEGREES
  const column = (longitude + 180) / GRID_STEP_DEGREES
  // Interpolates along the longitude within two rows, then between these rows.
  const read = (grid: readonly (readonly number[])[]) =>
    interpolate(row, index => interpolate(column, place => grid[index]?.[place] ?? 0))
  const declination = toRadians(read(MagneticFieldTables.declination_table))
  const inclination = toRadians(read(MagneticFieldTables.inclination_table))
  const intensity = read(MagneticFieldTables.intensity_table) * 1000
  const level = intensity * Math.cos(inclination)
  return [level * Math.cos(declination), level * Math.sin(declination), intensity * Math.sin(inclination)]
}

/**
 * Position 13.15 takes 0.85 of value 13 and 0.15 of value 14.
 */
function interpolate(position: number, valueAt: (index: number) => number): number {
  const below = Math.floor(position)
  return valueAt(below) * (1 - (position - below)) + valueAt(below + 1) * (position - below)
}
