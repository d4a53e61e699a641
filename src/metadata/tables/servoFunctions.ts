// What a servo output of the flight controller can drive.
import { type NameTable, nameOf, names, numbered } from "./nameTable"

/**
 * In a numbered run the last argument is the number shown for the first code: 82 is Motor 9 and 85
 * is Motor 12. The three motor runs must agree with MOTOR_FUNCTIONS below, or an output's label
 * and its motor number would differ.
 */
export const SERVO_FUNCTION_NAMES: NameTable = names(
  "-1 GPIO",
  "0 Disabled",
  "1 RCPassThru",
  "2 Flap",
  "3 Flap Auto",
  "4 Aileron",
  "6 Mount Yaw",
  "7 Mount Pitch",
  "8 Mount Roll",
  "9 Mount Deploy/Retract",
  "10 Camera Trigger",
  "12 Mount2 Yaw",
  "13 Mount2 Pitch",
  "14 Mount2 Roll",
  "15 Mount2 Deploy/Retract",
  "16 Differential Spoiler 1",
  "17 Differential Spoiler 2",
  "19 Elevator",
  "21 Rudder",
  "22 Sprayer Pump",
  "23 Sprayer Spinner",
  "24 Flaperon Left",
  "25 Flaperon Right",
  "26 Ground Steering",
  "27 Parachute Release",
  "28 Gripper",
  "29 Landing Gear",
  "30 Engine Run Enable (ICE kill switch)",
  "31 Rotor Head Speed",
  "32 Tail Rotor Speed",
  ...numbered(33, 40, "Motor #", 1),
  "41 Motor Tilt",
  "45 Tilt Motor Rear",
  "46 Tilt Motor Rear Left",
  "47 Tilt Motor Rear Right",
  ...numbered(51, 66, "RCPassThru#", 1),
  "70 Throttle",
  "71 Tracker Yaw",
  "72 Tracker Pitch",
  "73 Throttle Left",
  "74 Throttle Right",
  "75 Tilt Motor Left",
  "76 Tilt Motor Right",
  "77 Elevon Left",
  "78 Elevon Right",
  "79 VTail Left",
  "80 VTail Right",
  "81 Boost Engine Throttle",
  ...numbered(82, 85, "Motor #", 9),
  "88 Winch",
  "89 Main Sail",
  "90 Camera ISO",
  "91 Camera Aperture",
  "92 Camera Focus",
  "93 Camera Shutter Speed",
  ...numbered(94, 109, "Script #", 1),
  ...numbered(120, 123, "NeoPixel #", 1),
  ...numbered(140, 155, "RCIN#Scaled", 1),
  ...numbered(160, 179, "Motor #", 13),
)

/** Runs of functions that drive numbered motors: first function, last function, first motor. */
const MOTOR_FUNCTIONS = [
  [33, 40, 1],
  [82, 85, 9],
  [160, 179, 13],
] as const

/**
 * A negative function can have a name too: -1 gives GPIO.
 */
export const servoFunctionName = (servoFunction?: number): string =>
  nameOf(SERVO_FUNCTION_NAMES, servoFunction, "Function")

/** The motor that an output with this function drives, or nothing. */
export function motorNumberForServoFunction(servoFunction?: number): number | undefined {
  // A fraction must stop here, since 33.5 lies within the first run and would come out as motor
  // 1.5.
  if (servoFunction === undefined || !Number.isInteger(servoFunction)) return undefined
  // Both ends belong to the run, and the runs do not overlap, so at most one matches.
  const run = MOTOR_FUNCTIONS.find(([first, last]) => servoFunction >= first && servoFunction <= last)
  // The offset within the run is added to its first motor: 84 - 82 + 9 = 11. Outside the runs, as
  // for 41, the result is undefined and not 0.
  return run && servoFunction - run[0] + run[2]
}
