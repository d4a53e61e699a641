// Who is there? A vehicle presents itself with every heartbeat: its kind, its mode, armed or not.
import { readonlySet } from "../../basics/snapshotStore"
import type { MessageOf } from "../../contracts/messages"
import type {
  SystemStatus,
  UnsupportedAutopilot,
  VehicleIdentity,
  VehicleKind,
} from "../../contracts/vehicle"
import { copterModeName, planeModeName, roverModeName, subModeName } from "../../metadata/tables/flightModes"
import { MAV_AUTOPILOT, MAV_MODE_FLAG, MAV_TYPE } from "../../protocol/enumerations"

export type Heartbeat = MessageOf<"HEARTBEAT">

/**
 * The four sets share no type, so the order in which vehicleKindOf asks them doesn't matter.
 */
const COPTER_TYPES = readonlySet<number>([
  MAV_TYPE.QUADROTOR,
  MAV_TYPE.COAXIAL,
  MAV_TYPE.HELICOPTER,
  MAV_TYPE.HEXAROTOR,
  MAV_TYPE.OCTOROTOR,
  MAV_TYPE.TRICOPTER,
  MAV_TYPE.DODECAROTOR,
  MAV_TYPE.DECAROTOR,
])
/**
 * VTOL airframes count as planes, so their mode numbers are read through planeModeName.
 */
const PLANE_TYPES = readonlySet<number>([
  MAV_TYPE.FIXED_WING,
  MAV_TYPE.VTOL_TAILSITTER_DUOROTOR,
  MAV_TYPE.VTOL_TAILSITTER_QUADROTOR,
  MAV_TYPE.VTOL_TILTROTOR,
  MAV_TYPE.VTOL_FIXEDROTOR,
  MAV_TYPE.VTOL_TAILSITTER,
  MAV_TYPE.VTOL_TILTWING,
  MAV_TYPE.VTOL_RESERVED5,
])
const ROVER_TYPES = readonlySet<number>([MAV_TYPE.GROUND_ROVER, MAV_TYPE.SURFACE_BOAT])
const SUB_TYPES = readonlySet<number>([MAV_TYPE.SUBMARINE])

/**
 * A GENERIC vehicle without the stabilise bit is in none of the sets and ends as Unknown, like any
 * other type they don't list.
 */
function vehicleKindOf({ vehicleType, baseMode }: Heartbeat): VehicleKind {
  // Before 4.4, a copter calls itself generic until it is given a frame. So does the firmware of CAN nodes, which
  // has nothing to stabilise.
  if (vehicleType === MAV_TYPE.GENERIC && (baseMode & MAV_MODE_FLAG.STABILIZE_ENABLED) !== 0)
    return "ArduCopter"
  if (COPTER_TYPES.has(vehicleType)) return "ArduCopter"
  if (PLANE_TYPES.has(vehicleType)) return "ArduPlane"
  if (ROVER_TYPES.has(vehicleType)) return "ArduRover"
  return SUB_TYPES.has(vehicleType) ? "ArduSub" : "Unknown"
}

/**
 * Keyed by each VehicleKind, so a new kind doesn't compile until it has a name function. For
 * Unknown, the mode number is read as a copter's.
 */
const MODE_NAMES: Readonly<Record<VehicleKind, (mode: number) => string>> = {
  ArduCopter: copterModeName,
  ArduPlane: planeModeName,
  ArduRover: roverModeName,
  ArduSub: subModeName,
  Unknown: copterModeName,
}

/** By MAV_STATE. */
const SYSTEM_STATUS_NAMES: readonly SystemStatus[] = [
  "uninit",
  "boot",
  "calibrating",
  "standby",
  "active",
  "critical",
  "emergency",
  "poweroff",
  "flight-termination",
]

/**
 * The firmware is a fixed text and isn't derived from heartbeat.autopilot, so the caller must have
 * sorted out other autopilots before. Armed is one bit of baseMode: 209 is 128 + 64 + 16 + 1 and
 * contains SAFETY_ARMED (128), while 81 doesn't.
 */
export function decodeVehicleIdentity(
  heartbeat: Heartbeat,
  systemId: number,
  componentId: number,
): VehicleIdentity {
  const vehicle = vehicleKindOf(heartbeat)
  // Spreading false adds nothing, so on other vehicles isHelicopter is absent, not false.
  return {
    firmware: "ArduPilot",
    vehicle,
    ...(heartbeat.vehicleType === MAV_TYPE.HELICOPTER && { isHelicopter: true }),
    systemId,
    componentId,
    armed: (heartbeat.baseMode & MAV_MODE_FLAG.SAFETY_ARMED) !== 0,
    flightMode: MODE_NAMES[vehicle](heartbeat.customMode),
    systemStatus: systemStatusName(heartbeat.systemStatus),
  }
}

export function systemStatusName(state: number): SystemStatus {
  // The state is the index: 4 gives "active", while 9 or more lies outside the list and gives
  // "unknown".
  return SYSTEM_STATUS_NAMES[state] ?? "unknown"
}

/** Ground stations, gimbals and the like send heartbeats too, but fly nothing. */
export function isAutopilot(heartbeat: Heartbeat): boolean {
  return heartbeat.autopilot !== MAV_AUTOPILOT.INVALID
}

export function describeUnsupportedAutopilot(autopilot: number): UnsupportedAutopilot {
  return { autopilot, label: autopilot === MAV_AUTOPILOT.PX4 ? "PX4" : `MAV_AUTOPILOT ${autopilot}` }
}
