// What a switch of the transmitter can do.
import type { ParameterOption } from "../../contracts/profiles"
import { type NameTable, names, optionsFromTable, withoutNames } from "./nameTable"

/**
 * Each entry is the value, a space, then the label. Other code here refers to entries by number: 1
 * is taken out for the RC logic, 94 can have levels, and the common functions are a set of
 * numbers, so renumbering an entry means changing those too. Entry 0 stays first because the
 * picker takes the first option as its empty choice. Numbers may have gaps, as between 5 and 7.
 */
export const RC_AUX_FUNCTION_NAMES: NameTable = names(
  "0 Do Nothing",
  "1 Reversed",
  "2 FLIP Mode",
  "3 Simple Mode",
  "4 RTL",
  "5 Save Trim",
  "7 Save WP",
  "9 Camera Trigger",
  "10 RangeFinder Enable",
  "11 Fence Enable",
  "13 Super Simple Mode",
  "14 Acro Trainer",
  "15 Sprayer Enable",
  "16 AUTO Mode",
  "17 AUTOTUNE Mode",
  "18 LAND Mode",
  "19 Gripper",
  "21 Parachute Enable",
  "22 Parachute Release",
  "23 Parachute 3pos",
  "24 Auto Mission Reset",
  "25 AttCon Feed Forward",
  "26 AttCon Accel Limits",
  "27 Retract Mount1",
  "28 Relay1 On/Off",
  "29 Landing Gear",
  "30 Lost Copter Sound",
  "31 Motor Emergency Stop",
  "32 Motor Interlock",
  "33 BRAKE Mode",
  "34 Relay2 On/Off",
  "35 Relay3 On/Off",
  "36 Relay4 On/Off",
  "37 THROW Mode",
  "38 ADSB Avoidance Enable",
  "39 PrecLoiter Enable",
  "40 Proximity Avoidance Enable",
  "41 ArmDisarm (4.1 and lower)",
  "42 SMARTRTL Mode",
  "43 InvertedFlight Enable",
  "44 Winch Enable",
  "45 Winch Control",
  "46 RC Override Enable",
  "47 User Function 1",
  "48 User Function 2",
  "49 User Function 3",
  "52 ACRO Mode",
  "55 GUIDED Mode",
  "56 LOITER Mode",
  "57 FOLLOW Mode",
  "58 Clear Waypoints",
  "60 ZigZag Mode",
  "61 ZigZag SaveWP",
  "62 Compass Learn",
  "65 GPS Disable",
  "66 Relay5 On/Off",
  "67 Relay6 On/Off",
  "68 STABILIZE Mode",
  "69 POSHOLD Mode",
  "70 ALTHOLD Mode",
  "71 FLOWHOLD Mode",
  "72 CIRCLE Mode",
  "73 DRIFT Mode",
  "75 SurfaceTrackingUpDown",
  "76 STANDBY Mode",
  "78 RunCam Control",
  "79 RunCam OSD Control",
  "80 VisOdom Align",
  "81 Disarm",
  "83 ZigZag Auto",
  "84 AirMode",
  "85 Generator",
  "90 EKF Source Set",
  "94 VTX Power",
  "99 AUTO RTL",
  "100 KillIMU1",
  "101 KillIMU2",
  "102 Camera Mode Toggle",
  "103 EKF lane switch attempt",
  "104 EKF yaw reset",
  "105 GPS Disable Yaw",
  "109 use Custom Controller",
  "110 KillIMU3",
  "111 Loweheiser starter",
  "112 SwitchExternalAHRS",
  "113 Retract Mount2",
  "151 TURTLE Mode",
  "152 SIMPLE heading reset",
  "153 ArmDisarm (4.2 and higher)",
  "154 ArmDisarm with AirMode  (4.2 and higher)",
  "158 Optflow Calibration",
  "159 Force IS_Flying",
  "161 Turbine Start(heli)",
  "162 FFT Tune",
  "163 Mount Yaw Lock",
  "164 Pause Stream Logging",
  "165 Arm/Emergency Motor Stop",
  "166 Camera Record Video",
  "167 Camera Zoom",
  "168 Camera Manual Focus",
  "169 Camera Auto Focus",
  "171 Calibrate Compasses",
  "172 Battery MPPT Enable",
  "174 Camera Image Tracking",
  "175 Camera Lens",
  "177 Mount LRF enable",
  "178 FlightMode Pause/Resume",
  "180 Test autotuned gains after tune is complete",
  "182 AHRS AutoTrim",
  "185 Mount Roll/Pitch Lock",
  "186 Mount POI Lock",
  "187 EKF Reset",
  "212 Mount1 Roll",
  "213 Mount1 Pitch",
  "214 Mount1 Yaw",
  "215 Mount2 Roll",
  "216 Mount2 Pitch",
  "217 Mount2 Yaw",
  "218 Loweheiser throttle",
  "219 Transmitter Tuning",
)

// biome-ignore format: a plain list of numbers
const COMMON_RC_AUX_FUNCTIONS: ReadonlySet<number> = new Set([
  2, 3, 4, 5, 7, 9, 10, 11, 13, 14, 16, 17, 18, 21, 22, 28, 31, 32, 33, 34, 35, 36, 37, 39, 42, 52, 55, 56, 65, 68, 69,
  70, 72, 76, 81, 84, 94, 99, 151, 153, 154, 165, 166,
])

/** What a row of the RC logic can switch: every function but "Reversed". */
export const RC_LOGIC_FUNCTION_OPTIONS: readonly ParameterOption[] = optionsFromTable(
  withoutNames(RC_AUX_FUNCTION_NAMES, 1),
)

/** What a row of the RC logic watches, as its two lowest option bits say. */
export const RcLogicTermSource = {
  Range: 0,
  Link: 1,
  Condition: 2,
  0: "Range",
  1: "Link",
  2: "Condition",
} as const

/**
 * Holds values from the name table; 94 is "VTX Power". Being listed here is independent of being a
 * common function, though 94 is both.
 */
const LEVEL_CAPABLE_FUNCTIONS: ReadonlySet<number> = new Set([94])

/** Whether a row of the RC logic can set this function to one of several levels. */
export const isLevelCapableFunction = (auxFunction: number): boolean =>
  LEVEL_CAPABLE_FUNCTIONS.has(auxFunction)

/**
 * Digits compare as numbers, so a "Relay10" would follow "Relay6" instead of landing between
 * "Relay1" and "Relay2". Case and accents are ignored, which lets "ACRO Mode" and "Acro Trainer"
 * stand together; labels that differ only in these keep their table order. One collator serves
 * every comparison, since building one is costly.
 */
const byLabel = new Intl.Collator("en", { numeric: true, sensitivity: "base" })

/** All functions as a picker shows them: nothing, the common ones, then the others, each part by name. */
export function buildRcAuxFunctionOptions(): ParameterOption[] {
  // The first option is split off before sorting, or "Do Nothing" would end up among the other
  // names. "Reversed" stays among the rest here, unlike in the options for the RC logic.
  const [nothing, ...others] = optionsFromTable(RC_AUX_FUNCTION_NAMES)
  // Called once with true and once with false, this puts each remaining option into exactly one
  // part. The filter makes a new array, so sorting in place leaves the list intact for the second
  // call. The common part begins with "ACRO Mode" (52), "Acro Trainer" (14) and "AirMode" (84), by
  // label and not by value.
  const part = (common: boolean) =>
    others
      .filter(option => COMMON_RC_AUX_FUNCTIONS.has(option.value) === common)
      .sort((a, b) => byLabel.compare(a.label, b.label))
  // The check keeps an undefined entry out of the list should the table have no options. The array
  // is built anew on each call, so a caller that reorders it does not disturb the next one.
  return [...(nothing ? [nothing] : []), ...part(true), ...part(false)]
}
