// Sensors, displays, receiver, battery, failsafes and logs of a plane.

import { type Definitions, definitions } from "../../tables/definitions"
import {
  CELL_COUNT_NAMES,
  OSD_CHANNEL_NAMES,
  OSD_SWITCH_METHOD_NAMES,
  OSD_TYPE_NAMES,
  VTX_ENABLE_NAMES,
} from "../../tables/displayNames"
import { PLANE_MODE_NAMES } from "../../tables/flightModes"
import {
  BATTERY_CAPACITY_NOTES,
  BATTERY_MONITOR_NOTES,
  BATTERY_THRESHOLD_NOTES,
  BATTERY_VOLTAGE_SOURCE_NOTES,
  LOG_BACKEND_NOTES,
  LOG_BITMASK_NOTES,
  LOG_FILE_NOTES,
  MODE_CHANNEL_NOTES,
  MSP_OSD_NOTES,
  OSD_SWITCH_NOTES,
  OSD_TYPE_NOTES,
  RC_LINK_NOTES,
  RSSI_CHANNEL_NOTES,
  RSSI_TYPE_NOTES,
  VTX_ENABLE_NOTES,
  VTX_FREQUENCY_NOTES,
  VTX_OPTIONS_NOTES,
  VTX_POWER_NOTES,
} from "../../tables/notes"
import {
  LOG_BACKEND_NAMES,
  MODE_CHANNEL_NAMES,
  RC_OPTION_BIT_NAMES,
  RSSI_TYPE_NAMES,
} from "../../tables/outputsNames"
import {
  BATTERY_MONITOR_NAMES,
  BATTERY_VOLTAGE_SOURCE_NAMES,
  PLANE_ARMING_CHECK_BIT_NAMES,
  PLANE_ARMING_SKIP_CHECK_BIT_NAMES,
} from "../../tables/safetyNames"
import {
  PLANE_BATTERY_CRITICAL_ACTION_NAMES,
  PLANE_BATTERY_LOW_ACTION_NAMES,
  PLANE_LONG_FAILSAFE_ACTION_NAMES,
  PLANE_SHORT_FAILSAFE_ACTION_NAMES,
} from "./names"
import {
  BOARD_ORIENTATION_NOTES,
  PLANE_FAILSAFE_ACTION_NOTES,
  PLANE_FAILSAFE_TIMEOUT_NOTES,
  PLANE_THROTTLE_FAILSAFE_NOTES,
} from "./notes"

// biome-ignore format: one definition a line
export const ARMING: Definitions = definitions("failsafe", [
  ["ARMING_CHECK", "Pre-arm checks", { range: [0, 1048575], step: 1, names: PLANE_ARMING_CHECK_BIT_NAMES, bits: true }, "Which pre-arm safety checks must pass before the vehicle will arm. \"All checks\" (bit 0) runs every check; clear it to pick individual checks. Disabling checks is a flight-safety risk — only do so deliberately on the bench."],
  ["ARMING_SKIPCHK", "Pre-arm checks to skip", { range: [0, 1048575], step: 1, names: PLANE_ARMING_SKIP_CHECK_BIT_NAMES, bits: true }, "Which pre-arm safety checks to SKIP before arming (ArduPilot 4.7+, replaces ARMING_CHECK). A set bit disables that check; leave at 0 to run every check. Skipping checks is a flight-safety risk — only do so deliberately on the bench."],
])

// biome-ignore format: one definition a line
export const SENSORS: Definitions = definitions("sensors", [
  ["AHRS_ORIENTATION", "Board Orientation", { range: [0, 102], reboot: true, notes: BOARD_ORIENTATION_NOTES }, "Mounting orientation of the flight controller, as the number of a standard rotation."],
  ["AHRS_TRIM_X", "Board Roll Trim (X)", { range: [-0.1745, 0.1745], step: 0.0001, unit: "rad" }, "Roll angle between the board and the level aircraft."],
  ["AHRS_TRIM_Y", "Board Pitch Trim (Y)", { range: [-0.1745, 0.1745], step: 0.0001, unit: "rad" }, "Pitch angle between the board and the level aircraft."],
  ["COMPASS_USE", "Use Compass 1", { range: [0, 1] }, "Whether the first compass is used for the heading."],
  ["COMPASS_USE2", "Use Compass 2", { range: [0, 1] }, "Whether the second compass is used for the heading."],
  ["COMPASS_USE3", "Use Compass 3", { range: [0, 1] }, "Whether the third compass is used for the heading."],
])

// biome-ignore format: one definition a line
export const OSD: Definitions = definitions("osd", [
  ["OSD_TYPE", "OSD Backend", { names: OSD_TYPE_NAMES, reboot: true, notes: OSD_TYPE_NOTES }, "What draws the on-screen display: a chip on the board, or the digital video system."],
  ["OSD_CHAN", "OSD Screen Channel", { names: OSD_CHANNEL_NAMES, notes: OSD_SWITCH_NOTES }, "RC channel that switches between OSD screens."],
  ["OSD_SW_METHOD", "OSD Switch Method", { names: OSD_SWITCH_METHOD_NAMES, notes: OSD_SWITCH_NOTES }, "How the switch channel selects an OSD screen."],
  ["MSP_OPTIONS", "MSP Options", { range: [0, 15], step: 1, notes: MSP_OSD_NOTES }, "Bitmask that adjusts how the autopilot talks to MSP displays."],
  ["MSP_OSD_NCELLS", "MSP Cell Count", { names: CELL_COUNT_NAMES, notes: MSP_OSD_NOTES }, "Number of battery cells reported to MSP displays for the average cell voltage."],
])

// biome-ignore format: one definition a line
export const VIDEO_TRANSMITTER: Definitions = definitions("vtx", [
  ["VTX_ENABLE", "VTX Control", { names: VTX_ENABLE_NAMES, notes: VTX_ENABLE_NOTES }, "Let the autopilot control the video transmitter."],
  ["VTX_FREQ", "VTX Frequency", { range: [0, 6000], step: 1, unit: "MHz", notes: VTX_FREQUENCY_NOTES }, "Frequency on which the video transmitter sends."],
  ["VTX_POWER", "VTX Power", { range: [0, 5000], step: 1, unit: "mW", notes: VTX_POWER_NOTES }, "Transmit power asked of the video transmitter."],
  ["VTX_MAX_POWER", "VTX Max Power", { range: [0, 5000], step: 1, unit: "mW", notes: VTX_POWER_NOTES }, "Highest transmit power that the video transmitter may be set to."],
  ["VTX_OPTIONS", "VTX Advanced Options", { range: [0, 255], step: 1, notes: VTX_OPTIONS_NOTES }, "Bitmask of pit mode and protocol details of the video transmitter control."],
])

// biome-ignore format: one definition a line
export const BATTERY: Definitions = definitions("power", [
  ["BATT_MONITOR", "Battery Monitor", { names: BATTERY_MONITOR_NAMES, reboot: true, notes: BATTERY_MONITOR_NOTES }, "What measures the battery's voltage and current."],
  ["BATT_CAPACITY", "Battery Capacity", { range: [0], step: 1, unit: "mAh", notes: BATTERY_CAPACITY_NOTES }, "Capacity of the full battery, from which the remaining percentage is worked out."],
])

// biome-ignore format: one definition a line
export const FAILSAFES: Definitions = definitions("failsafe", [
  ["BATT_LOW_VOLT", "Low Battery Voltage", { range: [0], step: 0.1, unit: "V", notes: BATTERY_THRESHOLD_NOTES }, "Voltage below which the low-battery failsafe starts."],
  ["BATT_LOW_MAH", "Low Battery Capacity", { range: [0], step: 1, unit: "mAh", notes: BATTERY_THRESHOLD_NOTES }, "Remaining capacity below which the low-battery failsafe starts."],
  ["BATT_FS_LOW_ACT", "Low Battery Failsafe Action", { names: PLANE_BATTERY_LOW_ACTION_NAMES }, "What the aircraft does when the battery is low."],
  ["BATT_CRT_VOLT", "Critical Battery Voltage", { range: [0], step: 0.1, unit: "V", notes: BATTERY_THRESHOLD_NOTES }, "Voltage below which the critical-battery failsafe starts."],
  ["BATT_CRT_MAH", "Critical Battery Capacity", { range: [0], step: 1, unit: "mAh", notes: BATTERY_THRESHOLD_NOTES }, "Remaining capacity below which the critical-battery failsafe starts."],
  ["BATT_FS_CRT_ACT", "Critical Battery Action", { names: PLANE_BATTERY_CRITICAL_ACTION_NAMES }, "What the aircraft does when the battery is critically low."],
  ["BATT_FS_VOLTSRC", "Failsafe Voltage Source", { names: BATTERY_VOLTAGE_SOURCE_NAMES, notes: BATTERY_VOLTAGE_SOURCE_NOTES }, "Which voltage the battery failsafe compares with its limits."],
  ["FS_LONG_ACTN", "Long Failsafe Action", { names: PLANE_LONG_FAILSAFE_ACTION_NAMES, notes: PLANE_FAILSAFE_ACTION_NOTES }, "What the aircraft does when radio or ground station stay lost."],
  ["FS_SHORT_ACTN", "Short Failsafe Action", { names: PLANE_SHORT_FAILSAFE_ACTION_NAMES, notes: PLANE_FAILSAFE_ACTION_NOTES }, "What the aircraft does at first when the radio is lost."],
  ["FS_LONG_TIMEOUT", "Long Failsafe Timeout", { range: [1, 300], step: 0.5, unit: "s", notes: PLANE_FAILSAFE_TIMEOUT_NOTES }, "Seconds of lost radio or ground station before the long failsafe starts."],
  ["FS_SHORT_TIMEOUT", "Short Failsafe Timeout", { range: [1, 100], step: 0.5, unit: "s", notes: PLANE_FAILSAFE_TIMEOUT_NOTES }, "Seconds of lost radio before the short failsafe starts."],
  ["THR_FAILSAFE", "Throttle Failsafe", { range: [0, 2], step: 1, notes: PLANE_THROTTLE_FAILSAFE_NOTES }, "Whether a throttle value below THR_FS_VALUE counts as a lost radio: 0 no, 1 yes, 2 yes, but without starting the failsafe."],
  ["THR_FS_VALUE", "Throttle Failsafe PWM", { range: [925, 2200], step: 1, unit: "µs", notes: PLANE_THROTTLE_FAILSAFE_NOTES }, "Throttle PWM below which the radio counts as lost."],
])

// biome-ignore format: one definition a line
export const RECEIVER: Definitions = definitions("radio", [
  ["RC_OPTIONS", "Receiver Options", { names: RC_OPTION_BIT_NAMES, bits: true, notes: RC_LINK_NOTES }, "Details of how receiver input is read and checked."],
  ["RSSI_TYPE", "RSSI Source", { names: RSSI_TYPE_NAMES, notes: RSSI_TYPE_NOTES }, "Where the receiver's signal strength is read from."],
  ["RSSI_CHANNEL", "RSSI Channel", { range: [0, 16], step: 1, notes: RSSI_CHANNEL_NOTES }, "RC channel on which the receiver reports its signal strength."],
  ["RSSI_CHAN_LOW", "RSSI Low PWM", { range: [0, 2000], step: 1, unit: "µs", notes: RSSI_CHANNEL_NOTES }, "PWM that stands for no signal."],
  ["RSSI_CHAN_HIGH", "RSSI High PWM", { range: [0, 2000], step: 1, unit: "µs", notes: RSSI_CHANNEL_NOTES }, "PWM that stands for full signal."],
])

// biome-ignore format: one definition a line
export const FLIGHT_MODES: Definitions = definitions("modes", [
  ["FLTMODE_CH", "Flight Mode Channel", { names: MODE_CHANNEL_NAMES, notes: MODE_CHANNEL_NOTES }, "RC channel whose position selects the flight mode."],
  ["FLTMODE1", "Flight Mode 1", { names: PLANE_MODE_NAMES }, "Mode assigned to the first switch position."],
  ["FLTMODE2", "Flight Mode 2", { names: PLANE_MODE_NAMES }, "Mode assigned to the second switch position."],
  ["FLTMODE3", "Flight Mode 3", { names: PLANE_MODE_NAMES }, "Mode assigned to the third switch position."],
  ["FLTMODE4", "Flight Mode 4", { names: PLANE_MODE_NAMES }, "Mode assigned to the fourth switch position."],
  ["FLTMODE5", "Flight Mode 5", { names: PLANE_MODE_NAMES }, "Mode assigned to the fifth switch position."],
  ["FLTMODE6", "Flight Mode 6", { names: PLANE_MODE_NAMES }, "Mode assigned to the sixth switch position."],
])

// biome-ignore format: one definition a line
export const LOGGING: Definitions = definitions("logging", [
  ["LOG_BACKEND_TYPE", "Log Backend", { names: LOG_BACKEND_NAMES, reboot: true, notes: LOG_BACKEND_NOTES }, "Where the onboard log is written."],
  ["LOG_BITMASK", "Log Bitmask", { range: [0, 4294967295], notes: LOG_BITMASK_NOTES }, "Bitmask of the data groups written to the onboard log."],
  ["LOG_FILE_DSRMROT", "Rotate Log on Disarm", { range: [0, 1], notes: LOG_FILE_NOTES }, "Close the log at disarming, so that each flight gets a file of its own."],
  ["LOG_FILE_MB_FREE", "Minimum Free Space", { range: [0, 8192], step: 1, unit: "MB", notes: LOG_FILE_NOTES }, "Space kept free on the card. Old logs are deleted to make room."],
  ["LOG_DISARMED", "Log While Disarmed", { range: [0, 3], notes: LOG_FILE_NOTES }, "Whether the log also runs while the aircraft is disarmed."],
])
