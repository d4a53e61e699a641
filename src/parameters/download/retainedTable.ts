// The table that stays when a link is lost, so that the same vehicle's download can go on later.
import type { RetainedParameterTable } from "../../contracts/parameters"
import type { VehicleIdentity } from "../../contracts/vehicle"
import type { ParameterTable } from "../ParameterTable"

const RESUME_WINDOW_MS = 600_000

export const staleLinkKey = ({ systemId, componentId, firmware, vehicle }: VehicleIdentity): string =>
  `${systemId}:${componentId}:${firmware}:${vehicle}`

export const retainTable = (
  vehicle: VehicleIdentity,
  { countedNames: downloaded, total }: ParameterTable,
  sinceMs: number,
): RetainedParameterTable => ({ key: staleLinkKey(vehicle), sinceMs, vehicle, downloaded, total })

/** Only an unfinished download goes on. A finished table may have changed since: it is read anew. */
export const canResumeStaleLink = (
  retained: RetainedParameterTable | undefined,
  vehicle: VehicleIdentity,
  nowMs: number,
): boolean =>
  retained !== undefined &&
  retained.key === staleLinkKey(vehicle) &&
  retained.downloaded < retained.total &&
  nowMs - retained.sinceMs <= RESUME_WINDOW_MS
