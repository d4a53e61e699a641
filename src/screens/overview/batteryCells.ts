// How many cells the battery has in series. The vehicle's own setting counts first, then what the user says, then
// a guess from the first voltage.
import { clamp, isFiniteNumber } from "../../basics/numbers"

/** No cell is charged beyond this. */
const FULL_CELL_V = 4.25
const MAX_CELLS = 16
/** OSD_CELL_COUNT: the display is told not to show the voltage of a cell. */
const NO_CELLS = -1

export type KnownCells = { readonly manual?: number; readonly inferred?: number }

export function inferCells(totalV: number): number {
  return clamp(Math.ceil(totalV / FULL_CELL_V), 1, MAX_CELLS)
}

export function isCellCount(count: unknown): count is number {
  return isFiniteNumber(count) && Number.isInteger(count) && count >= 1 && count <= MAX_CELLS
}

export function cellsInUse(
  osdCellCount: number | undefined,
  { manual, inferred }: KnownCells,
): number | undefined {
  if (osdCellCount === NO_CELLS) return undefined
  const isSet = osdCellCount !== undefined && Number.isInteger(osdCellCount) && osdCellCount > 0
  return isSet ? osdCellCount : (manual ?? inferred)
}
