// Which column of the reference tables speaks about a vehicle, by the texts with which it introduces itself.
import type { TableReference } from "../contracts/reference"

/** The first "<major>.<minor>" that is a word of its own: 4.6.3 and V4.7.1 have one, 4.6rc1 has none. */
const RELEASE = /(?:^|\D)(\d+)\.(\d+)\b/

/** For writing: only firmware 4 is documented, so any other gives no context. */
export function workbookContextFromFirmware(
  vehicleName: string | undefined,
  firmwareVersion: string | undefined,
): TableReference | undefined {
  const release = releaseOf(firmwareVersion)
  return release?.major === 4 ? nearestWorkbookContext(vehicleName, firmwareVersion) : undefined
}

/** For explaining: the documented release that comes closest to any firmware. */
export function nearestWorkbookContext(
  vehicleName: string | undefined,
  firmwareVersion: string | undefined,
): TableReference | undefined {
  const vehicle = (["Copter", "Plane"] as const).find(name => vehicleName?.includes(name))
  const release = releaseOf(firmwareVersion)
  if (!vehicle || !release) return undefined
  const isNewer = release.major > 4 || (release.major === 4 && release.minor >= 7)
  return { vehicle, version: isNewer ? "4.7" : "4.6" }
}

/** The name under which the flight controller settings know it. */
export const firmwareReferenceBucket = nearestWorkbookContext

/** The name under which the tuning screens know it. */
export const tuningWorkbookContext = nearestWorkbookContext

function releaseOf(firmwareVersion: string | undefined): { major: number; minor: number } | undefined {
  const [, major, minor] = RELEASE.exec(firmwareVersion ?? "") ?? []
  return major === undefined ? undefined : { major: Number(major), minor: Number(minor) }
}
