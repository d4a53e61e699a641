// How far a download is, as plain records.
import type { ParameterPackState, ParameterSyncState } from "../../contracts/parameters"
import type { VehicleIdentity } from "../../contracts/vehicle"
import type { ParameterTable } from "../ParameterTable"

export const idleParameterSyncState = (): ParameterSyncState => ({
  status: "idle",
  downloaded: 0,
  total: 0,
  duplicateFrames: 0,
})

export const idleParameterPackState = (): ParameterPackState => ({
  phase: "idle",
  bytesReceived: 0,
  totalBytes: 0,
  withDefaults: false,
})

export const targetOf = (vehicle: VehicleIdentity | undefined): Partial<ParameterSyncState> =>
  vehicle ? { targetSystemId: vehicle.systemId, targetComponentId: vehicle.componentId } : {}

/** After one more value. A table that was complete stays so, even when the vehicle now has more parameters. */
export function countedSync(
  { progress: _, completedAtMs, ...sync }: ParameterSyncState,
  { total, countedNames: downloaded }: ParameterTable,
  isNew: boolean,
  nowMs: number,
): ParameterSyncState {
  const isComplete = sync.status === "complete" || (total > 0 && downloaded >= total)
  return {
    ...sync,
    status: isComplete ? "complete" : "streaming",
    downloaded,
    total,
    duplicateFrames: sync.duplicateFrames + (isNew ? 0 : 1),
    ...(total > 0 && { progress: Math.min(downloaded / total, 1) }),
    ...(isComplete && { completedAtMs: completedAtMs ?? nowMs }),
  }
}
