// Parameters that are really whole numbers (choices, counts) may arrive as floats.
import type { ParameterEntry } from "../../contracts/parameters"

export type WholeValues = ReadonlyMap<string, number>

export function readWholeValues(parameters: readonly ParameterEntry[]): WholeValues {
  return new Map(parameters.map(({ id, value }) => [id, Math.round(value)]))
}
