// One profile for each vehicle firmware.
// To support another, add a folder beside this file that exports its VehicleMetadata, and list it here.
import type { VehicleFirmware, VehicleMetadata } from "../../contracts/profiles"
import { COPTER_METADATA } from "./copter"
import { PLANE_METADATA } from "./plane"
import { ROVER_METADATA } from "./rover"
import { SUB_METADATA } from "./sub"

export { COPTER_47_OVERRIDES } from "./copter/overrides47"
export { COPTER_METADATA, PLANE_METADATA, ROVER_METADATA, SUB_METADATA }

export const PROFILES: Readonly<Record<VehicleFirmware, VehicleMetadata>> = {
  ArduCopter: COPTER_METADATA,
  ArduPlane: PLANE_METADATA,
  ArduRover: ROVER_METADATA,
  ArduSub: SUB_METADATA,
}
