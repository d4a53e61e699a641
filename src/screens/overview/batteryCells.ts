// How many cells the battery has in series. The vehicle's own setting counts first, then what the user says, then
// a guess from the voltage before the flight.
import { clamp, isFiniteNumber } from "../../basics/numbers"
import type { OverviewReading } from "../../contracts/pages"
import { numberOf } from "./readings"

/** No cell is charged beyond this. */
const FULL_CELL_V = 4.25
const MAX_CELLS = 16
/** OSD_CELL_COUNT: the display is told not to show the voltage of a cell. */
const NO_CELLS = -1

export type KnownCells = {
  readonly manual?: number
  readonly inferred?: number
  /** What the last reading alone would mean. */
  readonly latest?: { readonly count: number; readonly observedAt: number | undefined }
}

/**
 * The highest voltage counts that two readings in a row bear out: the first may fall into the plugging in, and a single
 * one may be too high. Without a battery, which reads "missing", the next one is guessed anew, as the vehicle may go on
 * living from its USB cable.
 */
export function guessCells(cells: KnownCells, voltage: OverviewReading): KnownCells {
  const { inferred, latest, ...others } = cells
  const totalV = numberOf(voltage)
  if (totalV === undefined) return voltage.state === "missing" ? others : cells
  const { observedAt } = voltage
  if (latest?.observedAt === observedAt) return cells
  const count = inferCells(totalV)
  const borneOut = latest && Math.max(inferred ?? 0, Math.min(count, latest.count))
  return { ...cells, latest: { count, observedAt }, ...(borneOut && { inferred: borneOut }) }
}

function inferCells(totalV: number): number {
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
