// Which column of the reference tables speaks about a vehicle, by the texts with which it introduces itself.
import type { TableReference } from "../contracts/reference"
import { documentedLine, versionIn } from "./releases"

/** For writing: only firmware 4 is documented, so any other gives no context. */
export function workbookContextFromFirmware(
  vehicleName: string | undefined,
  firmwareVersion: string | undefined,
): TableReference | undefined {
  const isDocumented = versionIn(firmwareVersion)?.major === 4
  return isDocumented ? nearestWorkbookContext(vehicleName, firmwareVersion) : undefined
}

/** For explaining: the documented release that comes closest to any firmware. */
export function nearestWorkbookContext(
  vehicleName: string | undefined,
  firmwareVersion: string | undefined,
): TableReference | undefined {
  const vehicle = (["Copter", "Plane"] as const).find(name => vehicleName?.includes(name))
  const firmware = versionIn(firmwareVersion)
  return vehicle && firmware && { vehicle, version: documentedLine(firmware) }
}

/** The name under which the flight controller settings know it. */
export const firmwareReferenceBucket = nearestWorkbookContext

/** The name under which the tuning screens know it. */
export const tuningWorkbookContext = nearestWorkbookContext
