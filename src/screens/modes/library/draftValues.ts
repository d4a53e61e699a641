// Values that are typed but not yet written, and how they lie over those of the vehicle.
import type { RuntimeSnapshot } from "../../../contracts/vehicle"
import { readRoundedParameter } from "../../../parameters/snapshotReaders"

/** By parameter id, in the order of writing. */
export type DraftValues = Readonly<Record<string, string>>
export type ParameterSource = Pick<RuntimeSnapshot, "parameters">

/** A draft that is no number hides the vehicle's value. An empty one doesn't. */
export function readThroughDrafts(
  snapshot: ParameterSource,
  drafts: DraftValues,
  id: string,
): number | undefined {
  const draft = drafts[id]
  if (!draft) return readRoundedParameter(snapshot, id)
  return Number.isFinite(Number(draft)) ? Number(draft) : undefined
}
