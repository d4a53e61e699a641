// Which column of the reference tables speaks about the connected vehicle, and about one of its parameters.
import type { TableReference } from "../contracts/reference"
import type { RuntimeSnapshot } from "../contracts/vehicle"
import { workbookContextFromFirmware } from "../metadata/workbook"
import { readParameterValue } from "./snapshotReaders"

type Vehicle = Pick<RuntimeSnapshot, "vehicle" | "hardware" | "parameters">

/** Nothing for vehicles and releases that are not documented. */
export function vehicleReference({ vehicle, hardware }: Vehicle): TableReference | undefined {
  const reference = workbookContextFromFirmware(vehicle?.vehicle, hardware.board?.firmwareVersion)
  return reference && vehicle?.isHelicopter ? { ...reference, isHelicopter: true } : reference
}

/** The monitor of a battery decides what its other parameters mean. */
export function parameterReference(vehicle: Vehicle, id: string): TableReference | undefined {
  const reference = vehicleReference(vehicle)
  const battery = /^BATT[2-9A-G]?_/.exec(id)?.[0]
  if (!reference || battery === undefined) return reference
  const monitor = readParameterValue(vehicle, `${battery}MONITOR`)
  return monitor === undefined ? reference : { ...reference, monitor }
}
