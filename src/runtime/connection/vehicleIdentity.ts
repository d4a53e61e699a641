// Who is there? A vehicle presents itself with every heartbeat: its kind, its mode, armed or not.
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

const KIND_BY_TYPE: ReadonlyMap<number, VehicleKind> = new Map([
  [MAV_TYPE.QUADROTOR, "ArduCopter"],
  [MAV_TYPE.COAXIAL, "ArduCopter"],
  [MAV_TYPE.HELICOPTER, "ArduCopter"],
  [MAV_TYPE.HEXAROTOR, "ArduCopter"],
  [MAV_TYPE.OCTOROTOR, "ArduCopter"],
  [MAV_TYPE.TRICOPTER, "ArduCopter"],
  [MAV_TYPE.DODECAROTOR, "ArduCopter"],
  [MAV_TYPE.DECAROTOR, "ArduCopter"],
  [MAV_TYPE.FIXED_WING, "ArduPlane"],
  [MAV_TYPE.VTOL_TAILSITTER_DUOROTOR, "ArduPlane"],
  [MAV_TYPE.VTOL_TAILSITTER_QUADROTOR, "ArduPlane"],
  [MAV_TYPE.VTOL_TILTROTOR, "ArduPlane"],
  [MAV_TYPE.VTOL_FIXEDROTOR, "ArduPlane"],
  [MAV_TYPE.VTOL_TAILSITTER, "ArduPlane"],
  [MAV_TYPE.VTOL_TILTWING, "ArduPlane"],
  [MAV_TYPE.VTOL_RESERVED5, "ArduPlane"],
  [MAV_TYPE.GROUND_ROVER, "ArduRover"],
  [MAV_TYPE.SURFACE_BOAT, "ArduRover"],
  [MAV_TYPE.SUBMARINE, "ArduSub"],
])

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

export function decodeVehicleIdentity(
  heartbeat: Heartbeat,
  systemId: number,
  componentId: number,
): VehicleIdentity {
  const vehicle = KIND_BY_TYPE.get(heartbeat.vehicleType) ?? "Unknown"
  return {
    firmware: "ArduPilot",
    vehicle,
    systemId,
    componentId,
    armed: (heartbeat.baseMode & MAV_MODE_FLAG.SAFETY_ARMED) !== 0,
    flightMode: MODE_NAMES[vehicle](heartbeat.customMode),
    systemStatus: systemStatusName(heartbeat.systemStatus),
  }
}

export function systemStatusName(state: number): SystemStatus {
  return SYSTEM_STATUS_NAMES[state] ?? "unknown"
}

export function isArduPilotHeartbeat(heartbeat: Heartbeat): boolean {
  return heartbeat.autopilot === MAV_AUTOPILOT.ARDUPILOTMEGA
}

/** Ground stations, gimbals and the like send heartbeats too, but fly nothing. */
export function isAutopilot(heartbeat: Heartbeat): boolean {
  return heartbeat.autopilot !== MAV_AUTOPILOT.INVALID
}

export function describeUnsupportedAutopilot(autopilot: number): UnsupportedAutopilot {
  return { autopilot, label: autopilot === MAV_AUTOPILOT.PX4 ? "PX4" : `MAV_AUTOPILOT ${autopilot}` }
}
