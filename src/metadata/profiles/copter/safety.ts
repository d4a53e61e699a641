// Battery, failsafes, fence and arming of a multicopter.
import { type Definitions, definitions } from "../../tables/definitions"
import {
  BATTERY_ARMING_NOTES,
  BATTERY_CAPACITY_NOTES,
  BATTERY_MONITOR_NOTES,
  BATTERY_THRESHOLD_NOTES,
  BATTERY_VOLTAGE_SOURCE_NOTES,
  DISARM_DELAY_NOTES,
  FAILSAFE_ADVANCED_NOTES,
  THROTTLE_FAILSAFE_NOTES,
} from "../../tables/notes"
import { DISABLED_ENABLED_NAMES } from "../../tables/outputsNames"
import {
  ARMING_CHECK_BIT_NAMES,
  ARMING_REQUIRE_NAMES,
  ARMING_RUDDER_NAMES,
  ARMING_SKIP_CHECK_BIT_NAMES,
  BATTERY_FAILSAFE_ACTION_NAMES,
  BATTERY_MONITOR_NAMES,
  BATTERY_VOLTAGE_SOURCE_NAMES,
  EKF_FAILSAFE_ACTION_NAMES,
  FAILSAFE_OPTION_BIT_NAMES,
  FENCE_ACTION_NAMES,
  FENCE_AUTO_ENABLE_NAMES,
  FENCE_TYPE_BIT_NAMES,
  GCS_FAILSAFE_NAMES,
  THROTTLE_FAILSAFE_NAMES,
} from "../../tables/safetyNames"

// biome-ignore format: one definition a line
export const BATTERY: Definitions = definitions("power", [
  ["BATT_MONITOR", "Battery Monitor", { range: [0, 29], names: BATTERY_MONITOR_NAMES, reboot: true, notes: BATTERY_MONITOR_NOTES }, "What measures the battery's voltage and current."],
  ["BATT_CAPACITY", "Battery Capacity", { unit: "mAh", range: [0], step: 1, notes: BATTERY_CAPACITY_NOTES }, "Capacity of the full battery, from which the remaining percentage is worked out."],
  ["BATT_ARM_VOLT", "Arm Voltage Threshold", { unit: "V", range: [0], step: 0.1, notes: BATTERY_ARMING_NOTES }, "Lowest battery voltage at which the vehicle may be armed."],
  ["BATT_ARM_MAH", "Arm Capacity Threshold", { unit: "mAh", range: [0], step: 1, notes: BATTERY_ARMING_NOTES }, "Smallest remaining capacity at which the vehicle may be armed."],
  ["DISARM_DELAY", "Auto Disarm Delay", { unit: "s", range: [0, 127], step: 1, notes: DISARM_DELAY_NOTES }, "Seconds on the ground at zero throttle after which the motors are disarmed. 0 turns this off."],
])

// biome-ignore format: one definition a line
export const BATTERY_LOW: Definitions = definitions("failsafe", [
  ["BATT_FS_VOLTSRC", "Failsafe Voltage Source", { range: [0, 1], names: BATTERY_VOLTAGE_SOURCE_NAMES, notes: BATTERY_VOLTAGE_SOURCE_NOTES }, "Which voltage the battery failsafe compares with its limits."],
  ["BATT_LOW_VOLT", "Low Battery Voltage", { unit: "V", range: [0], step: 0.1, notes: BATTERY_THRESHOLD_NOTES }, "Voltage below which the low-battery failsafe starts."],
  ["BATT_LOW_MAH", "Low Battery Capacity", { unit: "mAh", range: [0], step: 1, notes: BATTERY_THRESHOLD_NOTES }, "Remaining capacity below which the low-battery failsafe starts."],
  ["BATT_LOW_TIMER", "Low Battery Hold Time", { unit: "s", range: [0, 120], step: 1, notes: FAILSAFE_ADVANCED_NOTES }, "How long the voltage must stay below a limit before the failsafe starts."],
])

// biome-ignore format: one definition a line
export const BATTERY_ACTIONS: Definitions = definitions("failsafe", [
  ["BATT_FS_LOW_ACT", "Low Battery Failsafe Action", { range: [0, 7], names: BATTERY_FAILSAFE_ACTION_NAMES }, "What the vehicle does when the battery is low."],
  ["BATT_CRT_VOLT", "Critical Battery Voltage", { unit: "V", range: [0], step: 0.1, notes: BATTERY_THRESHOLD_NOTES }, "Voltage below which the critical-battery failsafe starts."],
  ["BATT_CRT_MAH", "Critical Battery Capacity", { unit: "mAh", range: [0], step: 1, notes: BATTERY_THRESHOLD_NOTES }, "Remaining capacity below which the critical-battery failsafe starts."],
  ["BATT_FS_CRT_ACT", "Critical Battery Action", { range: [0, 7], names: BATTERY_FAILSAFE_ACTION_NAMES }, "What the vehicle does when the battery is critically low."],
])

// biome-ignore format: one definition a line
export const RADIO_AND_ARMING: Definitions = definitions("failsafe", [
  ["FS_THR_ENABLE", "Throttle Failsafe", { range: [0, 7], names: THROTTLE_FAILSAFE_NAMES }, "What the vehicle does when the receiver loses the transmitter."],
  ["FS_THR_VALUE", "Throttle Failsafe PWM", { unit: "µs", range: [910, 1100], step: 1, notes: THROTTLE_FAILSAFE_NOTES }, "Throttle PWM below which the radio counts as lost."],
  ["RC_FS_TIMEOUT", "RC Failsafe Timeout", { unit: "s", range: [0.1, 10], step: 0.1, notes: FAILSAFE_ADVANCED_NOTES }, "Seconds without RC input after which the radio counts as lost."],
  ["FS_OPTIONS", "Advanced Failsafe Options", { range: [0, 65535], step: 1, names: FAILSAFE_OPTION_BIT_NAMES, bits: true, notes: FAILSAFE_ADVANCED_NOTES }, "Exceptions to the failsafes, such as finishing a mission that is under way."],
  ["ARMING_CHECK", "Pre-arm checks", { range: [0, 1048575], step: 1, names: ARMING_CHECK_BIT_NAMES, bits: true }, "Which pre-arm safety checks must pass before the vehicle will arm. \"All checks\" (bit 0) runs every check; clear it to pick individual checks. Disabling checks is a flight-safety risk — only do so deliberately on the bench."],
  ["ARMING_SKIPCHK", "Pre-arm checks to skip", { range: [0, 1048575], step: 1, names: ARMING_SKIP_CHECK_BIT_NAMES, bits: true }, "Which pre-arm safety checks to SKIP before arming (ArduPilot 4.7+, replaces ARMING_CHECK). A set bit disables that check; leave at 0 to run every check. Skipping checks is a flight-safety risk — only do so deliberately on the bench."],
  ["ARMING_REQUIRE", "Arming required (legacy)", { range: [0, 2], names: ARMING_REQUIRE_NAMES }, "Legacy ArduCopter parameter — removed in modern Copter firmware because motors always require arming on a multirotor (you cannot disarm and have motors spin). Retained for defensive coverage on very old (pre-4.0) builds. Modern firmware will not report this param. Plane and Rover still expose it."],
  ["ARMING_RUDDER", "Rudder arm/disarm", { range: [0, 2], names: ARMING_RUDDER_NAMES }, "Whether holding the yaw stick to a side arms and disarms the vehicle."],
])

// biome-ignore format: one definition a line
export const LINK_AND_EKF: Definitions = definitions("failsafe", [
  ["FS_GCS_ENABLE", "GCS Failsafe", { range: [0, 7], names: GCS_FAILSAFE_NAMES, notes: FAILSAFE_ADVANCED_NOTES }, "What the vehicle does when the ground station falls silent."],
  ["FS_EKF_ACTION", "EKF Failsafe Action", { range: [0, 3], names: EKF_FAILSAFE_ACTION_NAMES, notes: FAILSAFE_ADVANCED_NOTES }, "What the vehicle does when the position estimate is no longer reliable."],
  ["FS_EKF_THRESH", "EKF Failsafe Threshold", { range: [0, 1], step: 0.1, notes: FAILSAFE_ADVANCED_NOTES }, "How large the estimator's errors may grow before the EKF failsafe starts. Lower reacts earlier."],
])

// biome-ignore format: one definition a line
export const FENCE: Definitions = definitions("fence", [
  ["FENCE_ENABLE", "Fence", { names: DISABLED_ENABLED_NAMES }, "Enable the geofence. Fences can also be enabled and disabled from an RC switch or over MAVLink, but those changes are not saved."],
  ["FENCE_TYPE", "Fence Type", { names: FENCE_TYPE_BIT_NAMES, bits: true }, "Which fences are active, as a set of independent limits. Max-altitude, circle and polygon fences take effect as soon as they are configured; the min-altitude fence only arms once that altitude has been reached."],
  ["FENCE_ACTION", "Fence Action", { names: FENCE_ACTION_NAMES }, "What the vehicle does when it crosses the fence."],
  ["FENCE_RADIUS", "Fence Radius", { unit: "m", range: [30, 10000] }, "Radius of the circular fence around home."],
  ["FENCE_ALT_MAX", "Fence Maximum Altitude", { unit: "m", range: [10, 1000] }, "Highest altitude that the fence allows."],
  ["FENCE_ALT_MIN", "Fence Minimum Altitude", { unit: "m", range: [-100, 100] }, "Lowest altitude that the fence allows."],
  ["FENCE_MARGIN", "Fence Margin", { unit: "m", range: [1, 10] }, "Distance that the vehicle keeps from the fence so as not to cross it."],
  ["FENCE_AUTOENABLE", "Fence Auto-Enable", { range: [0, 3], names: FENCE_AUTO_ENABLE_NAMES }, "Whether the fence switches itself on with arming or take-off."],
])
