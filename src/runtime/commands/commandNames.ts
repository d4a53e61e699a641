// Commands and their results, as messages to the user name them.
import { MAV_CMD, MAV_RESULT } from "../../protocol/enumerations"

const COMMAND_NAMES: ReadonlyMap<number, string> = new Map(
  (
    [
      "PREFLIGHT_CALIBRATION",
      "PREFLIGHT_REBOOT_SHUTDOWN",
      "PREFLIGHT_STORAGE",
      "SET_MESSAGE_INTERVAL",
      "REQUEST_MESSAGE",
      "DO_MOTOR_TEST",
      "DO_START_MAG_CAL",
      "DO_ACCEPT_MAG_CAL",
      "DO_CANCEL_MAG_CAL",
      "ACCELCAL_VEHICLE_POS",
      "UAVCAN_GET_NODE_INFO",
    ] as const
  ).map(name => [MAV_CMD[name], name]),
)

const RESULT_NAMES: ReadonlyMap<number, string> = new Map(
  Object.entries(MAV_RESULT).map(([name, value]) => [value, name]),
)

export function commandLabel(command: number): string {
  return COMMAND_NAMES.get(command) ?? `COMMAND(${command})`
}

export function commandResultName(result: number): string {
  return RESULT_NAMES.get(result) ?? `UNKNOWN(${result})`
}
