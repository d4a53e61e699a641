// What the settings of underwater vehicles are called.
import { type NameTable, names, numbered } from "../../tables/nameTable"

/**
 * Gives the words for the numeric values of the Sub's settings. Each entry is one string, the
 * value first and its label after the first space, so "2 Vectored 6DOF" labels the value 2. The
 * number is written out and does not follow from the position, which lets a table leave gaps. The
 * long table of button functions mixes such strings with runs produced by series and numbered. The
 * tables are not interchangeable, because the same action has different numbers in different
 * settings: disarming is 0 in the terrain failsafe but 2 in the battery failsafe.
 */
export const SUB_FRAME_CONFIG_NAMES: NameTable = names(
  "0 BlueROV1",
  "1 Vectored",
  "2 Vectored 6DOF",
  "3 Vectored 6DOF 90°",
  "4 SimpleROV-3",
  "5 SimpleROV-4",
  "6 SimpleROV-5",
  "7 Custom",
)

/**
 * These are the choices of WP_YAW_BEHAVIOR in the navigation definitions.
 */
export const SUB_WP_YAW_BEHAVIOR_NAMES: NameTable = names(
  "0 Never change yaw",
  "1 Face next waypoint",
  "2 Face next waypoint except RTL",
  "3 Face along GPS course",
  "4 Correct crosstrack error",
)

/**
 * There is no "Disabled" here: 0 already disarms the vehicle, unlike the 0 of the tables below.
 */
export const SUB_TERRAIN_FAILSAFE_ACTIONS: NameTable = names("0 Disarm", "1 Hold Position", "2 Surface")

/**
 * The value 1 is skipped, so the entries must not be renumbered to close the gap. Here 0 still
 * warns; it does not mean "Disabled".
 */
export const SUB_BATTERY_FAILSAFE_ACTIONS: NameTable = names(
  "0 Warn only",
  "2 Disarm",
  "3 Enter surface mode",
)

/**
 * Surface mode is 2 here, but 3 for the battery and 4 for the ground station.
 */
export const SUB_LEAK_FAILSAFE_ACTIONS: NameTable = names("0 Disabled", "1 Warn only", "2 Enter surface mode")

/**
 * Warning is the strongest reaction on offer; no entry changes the mode or disarms.
 */
export const SUB_ENCLOSURE_FAILSAFE_ACTIONS: NameTable = names("0 Disabled", "1 Warn only")

/**
 * The only failsafe table here that offers depth hold, which puts surface mode at 4.
 */
export const SUB_GCS_FAILSAFE_ACTIONS: NameTable = names(
  "0 Disabled",
  "1 Warn only",
  "2 Disarm",
  "3 Enter depth hold mode",
  "4 Enter surface mode",
)

/**
 * Same entries as the crash check table below, but a table of its own, so that either setting can
 * gain a value without changing the other.
 */
export const SUB_PILOT_INPUT_FAILSAFE_ACTIONS: NameTable = names("0 Disabled", "1 Warn only", "2 Disarm")

/**
 * Values match the pilot input table above, and disarming is again 2.
 */
export const SUB_CRASH_CHECK_ACTIONS: NameTable = names("0 Disabled", "1 Warn only", "2 Disarm")

/** What a joystick button can do, under the firmware's own names. */
export const SUB_BUTTON_FUNCTION_NAMES: NameTable = names(
  "0 Disabled",
  "1 shift",
  "2 arm_toggle",
  "3 arm",
  "4 disarm",
  "5 mode_manual",
  "6 mode_stabilize",
  "7 mode_depth_hold",
  "8 mode_poshold",
  "9 mode_auto",
  "10 mode_circle",
  "11 mode_guided",
  "12 mode_acro",
  "13 mode_surftrak",
  "21 mount_center",
  "22 mount_tilt_up",
  "23 mount_tilt_down",
  "24 camera_trigger",
  "25 camera_source_toggle",
  "26 mount_pan_right",
  "27 mount_pan_left",
  "31 lights1_cycle",
  "32 lights1_brighter",
  "33 lights1_dimmer",
  "34 lights2_cycle",
  "35 lights2_brighter",
  "36 lights2_dimmer",
  "41 gain_toggle",
  "42 gain_inc",
  "43 gain_dec",
  "44 trim_roll_inc",
  "45 trim_roll_dec",
  "46 trim_pitch_inc",
  "47 trim_pitch_dec",
  "48 input_hold_set",
  "49 roll_pitch_toggle",
  ...series(51, [1, 2, 3], "relay", ["on", "off", "toggle"]),
  ...series(61, [1, 2, 3], "actuator", ["inc", "dec", "min", "max", "center"]),
  ...series(76, [1, 2, 3], "actuator", ["min_momentary", "max_momentary", "min_toggle", "max_toggle"]),
  ...numbered(91, 96, "custom_#", 1),
  ...series(101, [4], "relay", ["on", "off", "toggle"]),
  ...numbered(104, 107, "relay_#_momentary", 1),
  ...numbered(108, 111, "script_#", 1),
  ...series(112, [4, 5, 6], "actuator", [
    "min",
    "max",
    "center",
    "inc",
    "dec",
    "min_momentary",
    "max_momentary",
    "min_toggle",
    "max_toggle",
  ]),
)

/** Every action of the first device, then every action of the next, one value after the other. */
function series(
  first: number,
  devices: readonly number[],
  kind: string,
  actions: readonly string[],
): string[] {
  // The list is flattened before it is numbered, so the index runs on across devices. With first
  // 51, devices 1 to 3 and on, off, toggle, relay_1_on is 51, relay_1_toggle is 53, relay_2_on is
  // 54 and relay_3_toggle is 59. Adding or moving an action shifts every value after it, and a
  // longer run can reach the next one: the 15 actuator entries from 61 end at 75, right before the
  // run that starts at 76. This must stay a function declaration, since the table above calls it
  // while the module loads, before this point is reached.
  return devices
    .flatMap(device => actions.map(action => `${kind}_${device}_${action}`))
    .map((name, index) => `${first + index} ${name}`)
}
