// Single parameters out of a snapshot of the vehicle.
import type { ParameterEntry } from "../contracts/parameters"

type Parameters = { readonly parameters: readonly ParameterEntry[] }

/**
 * Names must match exactly, and the first entry wins if a name occurs twice.
 */
export const selectParameterById = ({ parameters }: Parameters, id: string): ParameterEntry | undefined =>
  parameters.find(entry => entry.id === id)

/**
 * The result has the length and order of `ids`, with undefined where a parameter is missing, so
 * callers can match by position.
 */
export const selectParametersByIds = (
  snapshot: Parameters,
  ids: readonly string[],
): readonly (ParameterEntry | undefined)[] => ids.map(id => selectParameterById(snapshot, id))

/**
 * A stored 0 comes back as 0; only a missing entry gives undefined.
 */
export const readParameterValue = (snapshot: Parameters, id: string): number | undefined =>
  selectParameterById(snapshot, id)?.value

export const readRoundedParameter = ({ parameters }: Parameters, id: string): number | undefined =>
  roundedParameterValue(parameters, id)

export function roundedParameterValue(
  parameters: readonly { readonly id: string; readonly value: number }[],
  id: string,
): number | undefined {
  const entry = parameters.find(candidate => candidate.id === id)
  // Tests the entry, not its value, so a stored 0 isn't taken for missing. Halves round upwards:
  // 2.5 gives 3, -2.5 gives -2.
  return entry && Math.round(entry.value)
}

export const describeFrameClassValues = (frameClasses: readonly number[]): string =>
  frameClasses.length === 1
    ? `FRAME_CLASS ${frameClasses[0]}`
    : `FRAME_CLASS values ${frameClasses.join(", ")}`
