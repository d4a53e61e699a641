// Sensors, receiver, display, battery, failsafes and logs of a rover.
import { type Definitions, definitions } from "../../tables/definitions"
import { DISABLED_ENABLED_NAMES } from "../../tables/outputsNames"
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
  ["GPS_TYPE", "GPS 1 Type", { range: [0, 25] }, "Driver for the first GPS receiver."],
  ["GPS_TYPE2", "GPS 2 Type", { range: [0, 25] }, "Driver for the second GPS receiver."],
])

// biome-ignore format: one definition a line
export const RECEIVER: Definitions = definitions("radio", [
  ["RCMAP_ROLL", "Steering Channel", { range: [1, 16], step: 1 }, "RC channel mapped to steering."],
  ["RCMAP_THROTTLE", "Throttle Channel", { range: [1, 16], step: 1 }, "RC channel mapped to throttle."],
])

// biome-ignore format: one definition a line
export const FAILSAFES: Definitions = definitions("failsafe", [
  ["BATT_FS_LOW_ACT", "Low Battery Action", { names: ROVER_BATTERY_FAILSAFE_ACTION_NAMES }, "What the vehicle does when the battery is low."],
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
export const LOG_ROTATION: Definitions = definitions("logging", [
  ["LOG_FILE_DSRMROT", "Rotate Log On Disarm", { names: DISABLED_ENABLED_NAMES }, "Close the log at disarming, so that each drive gets a file of its own."],
])
