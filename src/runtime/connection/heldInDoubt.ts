// While a vehicle is silent, or has come back and not yet named its board, nobody knows who listens on the link.
// Until then nothing leaves that could change a vehicle: what was meant for one would reach another. Everything
// that this program sends to a vehicle is judged here, and what is not named is held back.
// Questions pass, and so does whatever stops, releases or brings down: that can't wait.
import type { MavlinkMessage, MavlinkMessageType } from "../../contracts/messages"
import type { VehicleKind } from "../../contracts/vehicle"
import { decodeFtpPayload } from "../../parameters/mavftp/payload"
import { MAV_CMD, MAV_FTP_OPCODE } from "../../protocol/enumerations"

export const HELD_IN_DOUBT = "飞控通信中断，尚未确认仍是同一架飞控，操作未发送。请待通信恢复后重试。"

const HARMLESS_MESSAGES: ReadonlySet<MavlinkMessageType> = new Set([
  "HEARTBEAT",
  // An answer: only a calibration that has asked for a posture hears it.
  "COMMAND_ACK",
  "PARAM_REQUEST_LIST",
  "PARAM_REQUEST_READ",
  "LOG_REQUEST_LIST",
  "LOG_REQUEST_DATA",
  "LOG_REQUEST_END",
  "MISSION_REQUEST_LIST",
  "MISSION_REQUEST_INT",
  "MISSION_ACK",
])

const FILE_CHANGES: ReadonlySet<number> = new Set([
  MAV_FTP_OPCODE.CREATE_FILE,
  MAV_FTP_OPCODE.WRITE_FILE,
  MAV_FTP_OPCODE.REMOVE_FILE,
  MAV_FTP_OPCODE.CREATE_DIRECTORY,
  MAV_FTP_OPCODE.REMOVE_DIRECTORY,
  MAV_FTP_OPCODE.OPEN_FILE_WO,
  MAV_FTP_OPCODE.TRUNCATE_FILE,
  MAV_FTP_OPCODE.RENAME,
])

type CommandTest = (params: readonly number[], kind: VehicleKind | undefined) => boolean

const always: CommandTest = () => true
const allZero: CommandTest = params => params.every(param => param === 0)
const firstZero: CommandTest = ([first]) => first === 0

/** In these modes a vehicle holds its place, comes home or lands. */
const REFUGE_MODES: Partial<Record<VehicleKind, readonly number[]>> = {
  ArduCopter: [5, 6, 9, 16, 17, 21], // LOITER, RTL, LAND, POSHOLD, BRAKE, SMART_RTL
  ArduPlane: [11, 12, 19, 20, 21], // RTL, LOITER, QLOITER, QLAND, QRTL
}

/** The commands that pass, and with which parameters. */
const PASSING_COMMANDS: ReadonlyMap<number, CommandTest> = new Map<number, CommandTest>([
  [MAV_CMD.REQUEST_MESSAGE, always],
  [MAV_CMD.SET_MESSAGE_INTERVAL, always],
  [MAV_CMD.REQUEST_AUTOPILOT_CAPABILITIES, always],
  [MAV_CMD.DO_SEND_BANNER, always],
  [MAV_CMD.RUN_PREARM_CHECKS, always],
  [MAV_CMD.UAVCAN_GET_NODE_INFO, always],
  [410, always], // GET_HOME_POSITION
  // Stops and releases
  [MAV_CMD.DO_MOTOR_TEST, ([, , throttle]) => throttle === 0],
  [MAV_CMD.PREFLIGHT_CALIBRATION, allZero],
  [MAV_CMD.DO_CANCEL_MAG_CAL, always],
  [MAV_CMD.DO_ACCEPT_MAG_CAL, always],
  [MAV_CMD.CAN_FORWARD, firstZero],
  [400, firstZero], // COMPONENT_ARM_DISARM
  // A pilot in need
  [20, always], // NAV_RETURN_TO_LAUNCH
  [21, always], // NAV_LAND
  [189, always], // DO_LAND_START
  [193, firstZero], // DO_PAUSE_CONTINUE
  [MAV_CMD.DO_SET_MODE, ([, mode = -1], kind) => (kind && REFUGE_MODES[kind]?.includes(mode)) ?? false],
])

/** 0 hands a lower channel back to the radio, 65534 an upper one, and 65535 leaves it alone. */
const RELEASED: readonly unknown[] = [0, 65534, 65535]

export function isHeldInDoubt(message: MavlinkMessage, kind: VehicleKind | undefined): boolean {
  switch (message.type) {
    case "COMMAND_LONG":
      return !PASSING_COMMANDS.get(message.command)?.(message.params, kind)
    case "FILE_TRANSFER_PROTOCOL":
      return FILE_CHANGES.has(decodeFtpPayload(message.payload).opcode)
    case "RC_CHANNELS_OVERRIDE":
      return Object.entries(message).some(([name, value]) => /^chan/.test(name) && !RELEASED.includes(value))
    default:
      return !HARMLESS_MESSAGES.has(message.type)
  }
}
