// What the runtime refuses, and why. Two screens send messages of their own, the flight planner and positioning:
// each may send only what belongs to it, and only to the connected vehicle.
import type { MavlinkMessage, MavlinkMessageType } from "../contracts/messages"
import type { RuntimeSnapshot, VehicleIdentity } from "../contracts/vehicle"
import { isLinkUp } from "../parameters/drafts/toolGate"
import { massStorageSupport } from "../parameters/mavftp/massStorageSupport"
import { MAV_CMD } from "../protocol/enumerations"

/** Those without a name here have none in the program: MAVLink calls them as the notes say. */
export const FLIGHT_PLANNER_COMMANDS: ReadonlySet<number> = new Set([
  MAV_CMD.DO_SET_MODE,
  400, // COMPONENT_ARM_DISARM
  22, // NAV_TAKEOFF
  21, // NAV_LAND
  20, // NAV_RETURN_TO_LAUNCH
  178, // DO_CHANGE_SPEED
  179, // DO_SET_HOME
  189, // DO_LAND_START
  300, // MISSION_START
  193, // DO_PAUSE_CONTINUE
  224, // DO_SET_MISSION_CURRENT
  410, // GET_HOME_POSITION
])

export const FLIGHT_PLANNER_MESSAGES: ReadonlySet<MavlinkMessageType> = new Set([
  "MISSION_REQUEST_LIST",
  "MISSION_REQUEST_INT",
  "MISSION_COUNT",
  "MISSION_ITEM_INT",
  "MISSION_ITEM",
  "MISSION_ACK",
  "MISSION_CLEAR_ALL",
  "MISSION_SET_CURRENT",
  "MANUAL_CONTROL",
  "RC_CHANNELS_OVERRIDE",
])

export const POSITIONING_MESSAGES: ReadonlySet<MavlinkMessageType> = new Set([
  "GPS_RTCM_DATA",
  "OPEN_DRONE_ID_BASIC_ID",
  "OPEN_DRONE_ID_SELF_ID",
  "OPEN_DRONE_ID_OPERATOR_ID",
  "OPEN_DRONE_ID_SYSTEM",
  "OPEN_DRONE_ID_SYSTEM_UPDATE",
  "TIMESYNC",
])

const GPS_FRESH_MS = 5000
const FIX_3D = 3

type Target = Pick<VehicleIdentity, "systemId" | "componentId">

/** Why the flight planner may not send this, or nothing. */
export function refuseFlightPlannerMessage(message: MavlinkMessage, vehicle: Target): string | undefined {
  if (message.type === "COMMAND_LONG") {
    const { command, targetSystem, targetComponent } = message
    const isForVehicle = targetSystem === vehicle.systemId && targetComponent === vehicle.componentId
    return isForVehicle && FLIGHT_PLANNER_COMMANDS.has(command) ? undefined : "不允许的飞行规划命令。"
  }
  if (!FLIGHT_PLANNER_MESSAGES.has(message.type)) return "不允许的飞行规划消息。"
  if ("target_system" in message) {
    const { target_system, target_component } = message
    if (target_system !== vehicle.systemId || target_component !== vehicle.componentId)
      return "飞行规划目标不匹配。"
  }
  if (message.type === "MANUAL_CONTROL" && message.target !== vehicle.systemId) return "操控目标不匹配。"
  return undefined
}

/** Why the positioning screen may not send this, or nothing. A Remote ID module is a component of its own. */
export function refusePositioningMessage(message: MavlinkMessage, vehicle: Target): string | undefined {
  if (!POSITIONING_MESSAGES.has(message.type)) return "不允许发送此定位消息。"
  if ("target_system" in message && message.target_system !== vehicle.systemId) return "定位消息目标不匹配。"
  return undefined
}

/** Without a position in space the vehicle can't know the direction of the magnetic field. */
export function refuseFixedYawCalibration(snapshot: RuntimeSnapshot, nowMs: number): string | undefined {
  if (!isLinkUp(snapshot)) return "请先连接飞控。"
  const { fakeGpsActive, gpsReceiver } = snapshot.liveVerification
  const hasFix = !fakeGpsActive && (gpsReceiver.fixType ?? 0) >= FIX_3D
  const isFresh = gpsReceiver.lastSeenAtMs !== undefined && nowMs - gpsReceiver.lastSeenAtMs <= GPS_FRESH_MS
  return hasFix && isFresh ? undefined : "大机体校准需要有效且持续更新的 3D GPS 定位。"
}

export function refuseMassStorage(snapshot: RuntimeSnapshot): string | undefined {
  if (!isLinkUp(snapshot) || !snapshot.vehicle) return "请先连接飞控。"
  return massStorageSupport(snapshot.hardware.board?.firmwareVersionParts) || undefined
}
