// What rovers and underwater vehicles are told in the same words.
import { BOARD_ORIENTATION_OPTIONS } from "../tables/boardRotations"
import { type Definitions, definitions } from "../tables/definitions"
import {
  OSD_CHANNEL_NAMES,
  OSD_SWITCH_METHOD_NAMES,
  OSD_TYPE_NAMES,
  VTX_ENABLE_NAMES,
} from "../tables/displayNames"
import {
  DISABLED_ENABLED_NAMES,
  LOG_BACKEND_NAMES,
  LOG_DISARMED_NAMES,
  RSSI_TYPE_NAMES,
} from "../tables/outputsNames"
import {
  ARMING_CHECK_BIT_NAMES,
  ARMING_SKIP_CHECK_BIT_NAMES,
  BATTERY_MONITOR_NAMES,
  BATTERY_VOLTAGE_SOURCE_NAMES,
} from "../tables/safetyNames"

// biome-ignore format: one definition a line
export const MOUNTING_AND_COMPASS: Definitions = definitions("sensors", [
  ["AHRS_ORIENTATION", "Board Orientation", { range: [0, 102], options: BOARD_ORIENTATION_OPTIONS }, "Mounting orientation of the flight controller in the vehicle."],
  ["COMPASS_USE", "Use Compass 1", { names: DISABLED_ENABLED_NAMES }, "Whether the first compass is used for the heading."],
  ["COMPASS_USE2", "Use Compass 2", { names: DISABLED_ENABLED_NAMES }, "Whether the second compass is used for the heading."],
  ["COMPASS_USE3", "Use Compass 3", { names: DISABLED_ENABLED_NAMES }, "Whether the third compass is used for the heading."],
])

// biome-ignore format: one definition a line
export const SIGNAL_STRENGTH: Definitions = definitions("radio", [
  ["RSSI_TYPE", "RSSI Type", { names: RSSI_TYPE_NAMES }, "Where the receiver's signal strength is read from."],
])

// biome-ignore format: one definition a line
export const VIDEO_TRANSMITTER: Definitions = definitions("vtx", [
  ["VTX_ENABLE", "VTX Control", { names: VTX_ENABLE_NAMES }, "Let the autopilot control the video transmitter."],
])

// biome-ignore format: one definition a line
export const OSD: Definitions = definitions("osd", [
  ["OSD_TYPE", "OSD Backend", { names: OSD_TYPE_NAMES }, "What draws the on-screen display."],
  ["OSD_CHAN", "OSD Screen Channel", { names: OSD_CHANNEL_NAMES }, "RC channel that switches between OSD screens."],
  ["OSD_SW_METHOD", "OSD Switch Method", { names: OSD_SWITCH_METHOD_NAMES }, "How the switch channel selects an OSD screen."],
])

// biome-ignore format: one definition a line
export const BATTERY: Definitions = definitions("power", [
  ["BATT_MONITOR", "Battery Monitor", { names: BATTERY_MONITOR_NAMES, reboot: true }, "What measures the battery's voltage and current."],
  ["BATT_CAPACITY", "Battery Capacity", { range: [0, 100000], step: 50 }, "Pack capacity in mAh."],
  ["BATT_ARM_VOLT", "Arming Voltage", { range: [0, 60], step: 0.1 }, "Lowest battery voltage (V) at which the vehicle may be armed."],
  ["BATT_FS_VOLTSRC", "Failsafe Voltage Source", { names: BATTERY_VOLTAGE_SOURCE_NAMES }, "Which voltage the battery failsafe compares with its limits."],
])

// biome-ignore format: one definition a line
export const ARMING_AND_VOLTAGES: Definitions = definitions("failsafe", [
  ["ARMING_CHECK", "Pre-arm checks", { range: [0, 1048575], step: 1, names: ARMING_CHECK_BIT_NAMES, bits: true }, "Which pre-arm safety checks must pass before the vehicle will arm. \"All checks\" (bit 0) runs every check; clear it to pick individual checks. Disabling checks is a safety risk — only do so deliberately on the bench."],
  ["ARMING_SKIPCHK", "Pre-arm checks to skip", { range: [0, 1048575], step: 1, names: ARMING_SKIP_CHECK_BIT_NAMES, bits: true }, "Which pre-arm safety checks to SKIP before arming (ArduPilot 4.7+, replaces ARMING_CHECK). A set bit disables that check; leave at 0 to run every check. Skipping checks is a safety risk — only do so deliberately on the bench."],
  ["BATT_LOW_VOLT", "Low Voltage", { range: [0, 60], step: 0.1 }, "Voltage (V) below which the low-battery failsafe starts."],
  ["BATT_CRT_VOLT", "Critical Voltage", { range: [0, 60], step: 0.1 }, "Voltage (V) below which the critical-battery failsafe starts."],
])

// biome-ignore format: one definition a line
export const LOGGING: Definitions = definitions("logging", [
  ["LOG_BACKEND_TYPE", "Log Backend", { names: LOG_BACKEND_NAMES }, "Where the onboard log is written."],
  ["LOG_BITMASK", "Log Bitmask", { range: [0, 4294967295], step: 1 }, "Bitmask of the data groups written to the onboard log."],
  ["LOG_DISARMED", "Log While Disarmed", { range: [0, 3], names: LOG_DISARMED_NAMES }, "Whether the log also runs while the vehicle is disarmed."],
])
