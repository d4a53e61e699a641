// Which column of the reference tables speaks about the connected vehicle, and about one of its parameters.
import type { TableReference } from "../contracts/reference"
import type { RuntimeSnapshot, VehicleIdentity } from "../contracts/vehicle"
import { workbookContextFromFirmware } from "../metadata/workbook"
import { readParameterValue } from "./snapshotReaders"

type Vehicle = Pick<RuntimeSnapshot, "vehicle" | "hardware" | "parameters">

/** Nothing for vehicles and releases that are not documented. */
export const vehicleReference = ({ vehicle, hardware }: Vehicle): TableReference | undefined =>
  forAirframe(workbookContextFromFirmware(vehicle?.vehicle, hardware.board?.firmwareVersion), vehicle)

/** A helicopter's controllers are documented apart from those of multicopters. */
export const forAirframe = (
  reference: TableReference | undefined,
  vehicle: VehicleIdentity | undefined,
): TableReference | undefined =>
  reference && vehicle?.isHelicopter ? { ...reference, isHelicopter: true } : reference

/** The monitor of a battery decides what its other parameters mean. */
export function parameterReference(vehicle: Vehicle, id: string): TableReference | undefined {
  const reference = vehicleReference(vehicle)
  const battery = /^BATT[2-9A-G]?_/.exec(id)?.[0]
  if (!reference || battery === undefined) return reference
  const monitor = readParameterValue(vehicle, `${battery}MONITOR`)
  return monitor === undefined ? reference : { ...reference, monitor }
}
