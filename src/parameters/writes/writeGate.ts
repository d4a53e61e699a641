// When parameters may be written at all. The first reason that holds is the one that is told.
import type { TransportStatus } from "../../contracts/link"
import type { ParameterSyncStatus } from "../../contracts/parameters"
import type { VehicleIdentity } from "../../contracts/vehicle"
import type { WorkbookState } from "../../metadata/workbookData"

export type ParameterWriteBlock = {
  readonly code: "NOT_CONNECTED" | "RESOURCE_BUSY" | "ARMED" | "CALIBRATION_BUSY"
  readonly reason: string
}

export type ParameterWriteSituation = {
  readonly connection: TransportStatus
  readonly vehicle: VehicleIdentity | undefined
  readonly vehicleInDoubt?: boolean
  readonly sync: ParameterSyncStatus
  readonly guidedActionActive: boolean
  readonly motorTestActive: boolean
  /** Without the reference tables nobody can tell a wrong value. */
  readonly reference: WorkbookState
}

export function parameterWriteBlock(situation: ParameterWriteSituation): ParameterWriteBlock | undefined {
  const { connection, vehicle, sync, guidedActionActive, motorTestActive, reference } = situation
  if (connection.kind !== "connected")
    return { code: "NOT_CONNECTED", reason: "Parameter writes require an active vehicle connection." }
  if (!vehicle)
    return { code: "NOT_CONNECTED", reason: "Parameter writes require an identified vehicle heartbeat." }
  if (situation.vehicleInDoubt)
    return {
      code: "NOT_CONNECTED",
      reason: "Parameter writes wait for the silent vehicle to identify itself again.",
    }
  if (sync !== "complete")
    return { code: "RESOURCE_BUSY", reason: "Parameter writes require a completed parameter sync." }
  if (vehicle.armed)
    return { code: "ARMED", reason: "Parameter writes are blocked while the vehicle is armed." }
  if (guidedActionActive || motorTestActive)
    return {
      code: "CALIBRATION_BUSY",
      reason: "Parameter writes are blocked while another guided action or motor test is active.",
    }
  if (reference.phase === "loading")
    return { code: "RESOURCE_BUSY", reason: "Parameter writes wait for the parameter reference to load." }
  if (reference.phase === "failed")
    return {
      code: "RESOURCE_BUSY",
      reason: `Parameter writes are blocked: the parameter reference did not load (${reference.reason}).`,
    }
  return undefined
}

export const parameterWriteBlockReason = (situation: ParameterWriteSituation): string | undefined =>
  parameterWriteBlock(situation)?.reason
