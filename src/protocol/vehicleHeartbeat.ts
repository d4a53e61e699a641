// Whose heartbeat is that of a vehicle? Much else on a link runs ArduPilot's software and presents itself alike.
import type { MessageOf } from "../contracts/messages"
import { MAV_AUTOPILOT, MAV_TYPE } from "./enumerations"
import { frameEnd, headerAt, messageIdAt, PAYLOAD_START, START_BYTE, soundFrameAt } from "./frame"
import { decodeMessagePayload, MAVLINK_MESSAGE_IDS } from "./messageCatalogue"

const AUTOPILOT_COMPONENT = 1
const OTHER_DEVICES: ReadonlySet<number> = new Set([
  MAV_TYPE.ANTENNA_TRACKER,
  MAV_TYPE.GCS,
  MAV_TYPE.ONBOARD_CONTROLLER,
  MAV_TYPE.GIMBAL,
  MAV_TYPE.ADSB,
  MAV_TYPE.CAMERA,
  MAV_TYPE.CHARGING_STATION,
  MAV_TYPE.FLARM,
  MAV_TYPE.SERVO,
  MAV_TYPE.ODID,
  MAV_TYPE.BATTERY,
  MAV_TYPE.PARACHUTE,
  MAV_TYPE.LOG,
  MAV_TYPE.OSD,
  MAV_TYPE.IMU,
  MAV_TYPE.GPS,
  MAV_TYPE.WINCH,
])

export function isVehicleType(vehicleType: number, componentId: number): boolean {
  // A copter without a frame calls itself generic, and so does a peripheral.
  if (vehicleType === MAV_TYPE.GENERIC) return componentId === AUTOPILOT_COMPONENT
  return !OTHER_DEVICES.has(vehicleType)
}

export const isArduPilotHeartbeat = ({ autopilot }: Pick<MessageOf<"HEARTBEAT">, "autopilot">): boolean =>
  autopilot === MAV_AUTOPILOT.ARDUPILOTMEGA

/** The system id of the first ArduPilot vehicle whose heartbeat is in this packet of whole frames. */
export function vehicleSystemIn(packet: Uint8Array): number | undefined {
  for (let at = 0; packet[at] === START_BYTE; at = frameEnd(packet, at)) {
    if (messageIdAt(packet, at) !== MAVLINK_MESSAGE_IDS.HEARTBEAT || frameEnd(packet, at) > packet.length)
      continue
    if (!soundFrameAt(packet, at)) continue
    const payload = packet.subarray(at + PAYLOAD_START, at + PAYLOAD_START + (packet[at + 1] ?? 0))
    const message = decodeMessagePayload(MAVLINK_MESSAGE_IDS.HEARTBEAT, payload)
    const { systemId, componentId } = headerAt(packet, at)
    if (message?.type !== "HEARTBEAT" || !isArduPilotHeartbeat(message)) continue
    if (isVehicleType(message.vehicleType, componentId)) return systemId
  }
  return undefined
}
