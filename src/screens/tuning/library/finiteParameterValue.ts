// The library counts a parameter only while it holds a number.
import type { RuntimeSnapshot } from "../../../contracts/vehicle"
import { selectParameterById } from "../../../parameters/snapshotReaders"

export type WithParameters = Pick<RuntimeSnapshot, "parameters">

export function finiteParameterValue(snapshot: WithParameters, id: string): number | undefined {
  const value = selectParameterById(snapshot, id)?.value
  return Number.isFinite(value) ? value : undefined
}
