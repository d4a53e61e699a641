// Which vehicle a log comes from, and which release line, by the banner that the firmware writes into it.
import type { ReleaseLine } from "../../contracts/reference"
import { documentedLine } from "../../metadata/releases"
import { logMessages, type ParsedLog } from "../engine/ParsedLog"

const BANNER = /^(ArduCopter|ArduPlane|ArduRover|ArduSub|Blimp|AntennaTracker)\s+V?(\d+)\.(\d+)/

/** Banners that disagree leave the vehicle or the release open, each for itself. */
export function readVehicleIdentity(log: ParsedLog): {
  readonly vehicle: string
  readonly bucket?: ReleaseLine
} {
  const vehicles = new Set<string>()
  const buckets = new Set<ReleaseLine>()
  for (const message of logMessages(log)) {
    const [, vehicle, major, minor] = BANNER.exec(message) ?? []
    if (!vehicle) continue
    vehicles.add(vehicle)
    buckets.add(documentedLine({ major: Number(major), minor: Number(minor) }))
  }
  const [vehicle = ""] = vehicles
  const [bucket] = buckets
  return {
    vehicle: vehicles.size === 1 ? vehicle : "未知 / 冲突",
    ...(bucket && buckets.size === 1 ? { bucket } : {}),
  }
}
