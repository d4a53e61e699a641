// Which vehicle a log comes from, and which release line, by the banner that the firmware writes into it.
import { logMessages, type ParsedLog } from "../engine/ParsedLog"

export type VersionBucket = "4.6" | "4.7"

const BANNER = /^(ArduCopter|ArduPlane|ArduRover|ArduSub|Blimp|AntennaTracker)\s+V?(\d+)\.(\d+)/

/** Banners that disagree leave the vehicle or the release open, each for itself. */
export function readVehicleIdentity(log: ParsedLog): {
  readonly vehicle: string
  readonly bucket?: VersionBucket
} {
  const vehicles = new Set<string>()
  const buckets = new Set<VersionBucket>()
  for (const message of logMessages(log)) {
    const [, vehicle, major, minor] = BANNER.exec(message) ?? []
    if (!vehicle) continue
    vehicles.add(vehicle)
    buckets.add(Number(major) > 4 || (Number(major) === 4 && Number(minor) >= 7) ? "4.7" : "4.6")
  }
  const [vehicle = ""] = vehicles
  const [bucket] = buckets
  return {
    vehicle: vehicles.size === 1 ? vehicle : "未知 / 冲突",
    ...(bucket && buckets.size === 1 ? { bucket } : {}),
  }
}
