// Sensors, receiver, display, battery, failsafes and logs of a rover.

import { BOARD_ORIENTATION_OPTIONS } from "../../tables/boardRotations"
import { type Definitions, definitions } from "../../tables/definitions"
import {
  OSD_CHANNEL_NAMES,
  OSD_SWITCH_METHOD_NAMES,
  OSD_TYPE_NAMES,
  VTX_ENABLE_NAMES,
} from "../../tables/displayNames"
import {
  DISABLED_ENABLED_NAMES,
  LOG_BACKEND_NAMES,
  LOG_DISARMED_NAMES,
  RSSI_TYPE_NAMES,
} from "../../tables/outputsNames"
import {
  ARMING_CHECK_BIT_NAMES,
  ARMING_SKIP_CHECK_BIT_NAMES,
  BATTERY_MONITOR_NAMES,
  BATTERY_VOLTAGE_SOURCE_NAMES,
} from "../../tables/safetyNames"
import {
  ROVER_BATTERY_FAILSAFE_ACTION_NAMES,
  ROVER_CRASH_CHECK_NAMES,
  ROVER_EKF_FAILSAFE_ACTION_NAMES,
  ROVER_FAILSAFE_ACTION_NAMES,
  ROVER_GCS_FAILSAFE_NAMES,
  ROVER_THROTTLE_FAILSAFE_NAMES,
} from "./names"

// biome-ignore format: one definition a line
export const SENSORS: Definitions = definitions("sensors", [
  ["AHRS_ORIENTATION", "Board Orientation", { range: [0, 102], options: BOARD_ORIENTATION_OPTIONS }, "Mounting orientation of the flight controller in the vehicle."],
  ["COMPASS_USE", "Use Compass 1", { names: DISABLED_ENABLED_NAMES }, "Whether the first compass is used for the heading."],
  ["COMPASS_USE2", "Use Compass 2", { names: DISABLED_ENABLED_NAMES }, "Whether the second compass is used for the heading."],
  ["COMPASS_USE3", "Use Compass 3", { names: DISABLED_ENABLED_NAMES }, "Whether the third compass is used for the heading."],
  ["GPS_TYPE", "GPS 1 Type", { range: [0, 25] }, "Driver for the first GPS receiver."],
  ["GPS_TYPE2", "GPS 2 Type", { range: [0, 25] }, "Driver for the second GPS receiver."],
])

// biome-ignore format: one definition a line
export const RECEIVER: Definitions = definitions("radio", [
  ["RSSI_TYPE", "RSSI Type", { names: RSSI_TYPE_NAMES }, "Where the receiver's signal strength is read from."],
  ["RCMAP_ROLL", "Steering Channel", { range: [1, 16], step: 1 }, "RC channel mapped to steering."],
  ["RCMAP_THROTTLE", "Throttle Channel", { range: [1, 16], step: 1 }, "RC channel mapped to throttle."],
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
export const FAILSAFES: Definitions = definitions("failsafe", [
  ["ARMING_CHECK", "Pre-arm checks", { range: [0, 1048575], step: 1, names: ARMING_CHECK_BIT_NAMES, bits: true }, "Which pre-arm safety checks must pass before the vehicle will arm. \"All checks\" (bit 0) runs every check; clear it to pick individual checks. Disabling checks is a safety risk — only do so deliberately on the bench."],
  ["ARMING_SKIPCHK", "Pre-arm checks to skip", { range: [0, 1048575], step: 1, names: ARMING_SKIP_CHECK_BIT_NAMES, bits: true }, "Which pre-arm safety checks to SKIP before arming (ArduPilot 4.7+, replaces ARMING_CHECK). A set bit disables that check; leave at 0 to run every check. Skipping checks is a safety risk — only do so deliberately on the bench."],
  ["BATT_LOW_VOLT", "Low Voltage", { range: [0, 60], step: 0.1 }, "Voltage (V) below which the low-battery failsafe starts."],
  ["BATT_FS_LOW_ACT", "Low Battery Action", { names: ROVER_BATTERY_FAILSAFE_ACTION_NAMES }, "What the vehicle does when the battery is low."],
  ["BATT_CRT_VOLT", "Critical Voltage", { range: [0, 60], step: 0.1 }, "Voltage (V) below which the critical-battery failsafe starts."],
  ["BATT_FS_CRT_ACT", "Critical Battery Action", { names: ROVER_BATTERY_FAILSAFE_ACTION_NAMES }, "What the vehicle does when the battery is critically low."],
  ["FS_ACTION", "Failsafe Action", { names: ROVER_FAILSAFE_ACTION_NAMES }, "What the vehicle does when the radio or the ground station is lost."],
  ["FS_THR_ENABLE", "Throttle Failsafe", { names: ROVER_THROTTLE_FAILSAFE_NAMES }, "Whether a lost radio starts the failsafe."],
  ["FS_THR_VALUE", "Throttle Failsafe PWM", { range: [910, 1100], step: 1 }, "Throttle PWM below this value triggers the failsafe."],
  ["FS_TIMEOUT", "Failsafe Timeout", { range: [0.1, 30], step: 0.1 }, "Seconds a failsafe condition must persist before the action fires."],
  ["FS_GCS_ENABLE", "GCS Failsafe", { names: ROVER_GCS_FAILSAFE_NAMES }, "Whether a silent ground station starts the failsafe."],
  ["FS_CRASH_CHECK", "Crash Check Action", { names: ROVER_CRASH_CHECK_NAMES }, "What the vehicle does when it seems to have run into something."],
  ["FS_EKF_ACTION", "EKF Failsafe Action", { names: ROVER_EKF_FAILSAFE_ACTION_NAMES }, "What the vehicle does when the position estimate is no longer reliable."],
])

// biome-ignore format: one definition a line
export const LOGGING: Definitions = definitions("logging", [
  ["LOG_BACKEND_TYPE", "Log Backend", { names: LOG_BACKEND_NAMES }, "Where the onboard log is written."],
  ["LOG_BITMASK", "Log Bitmask", { range: [0, 4294967295], step: 1 }, "Bitmask of the data groups written to the onboard log."],
  ["LOG_FILE_DSRMROT", "Rotate Log On Disarm", { names: DISABLED_ENABLED_NAMES }, "Close the log at disarming, so that each drive gets a file of its own."],
  ["LOG_DISARMED", "Log While Disarmed", { range: [0, 3], names: LOG_DISARMED_NAMES }, "Whether the log also runs while the vehicle is disarmed."],
])
