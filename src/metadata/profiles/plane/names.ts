// What the settings of planes and QuadPlanes are called.
import { type NameTable, names, numbered, withNames, withoutNames } from "../../tables/nameTable"
import { MOTOR_PWM_TYPE_NAMES } from "../../tables/outputsNames"

/**
 * Numbers do not carry over to the short stage: 1 is RTL here but Circle in the short table, and 3
 * is Deploy Parachute here but Disable there.
 */
export const PLANE_LONG_FAILSAFE_ACTION_NAMES: NameTable = names(
  "0 Continue",
  "1 RTL",
  "2 Glide",
  "3 Deploy Parachute",
  "4 Auto",
  "5 AUTOLAND",
)

export const PLANE_SHORT_FAILSAFE_ACTION_NAMES: NameTable = names(
  "0 Circle / no change (if already in Auto, Guided or Loiter)",
  "1 Circle",
  "2 FBWA at zero throttle",
  "3 Disable",
  "4 FBWB",
)

export const PLANE_BATTERY_LOW_ACTION_NAMES: NameTable = names(
  "0 Warn only",
  "1 RTL",
  "2 Land",
  "3 Terminate",
  "4 QLand",
  "5 Parachute release",
  "6 Loiter to QLand",
  "7 AUTOLAND or RTL",
)

/**
 * Starts from the low-battery table and rewords entry 5, so an action added or renamed there shows
 * up here too, unless it is number 5.
 */
export const PLANE_BATTERY_CRITICAL_ACTION_NAMES: NameTable = withNames(
  PLANE_BATTERY_LOW_ACTION_NAMES,
  "5 Parachute",
)

/**
 * The numbers are the values stored in Q_FRAME_CLASS, not list positions. The gaps, such as 6 and
 * 8, have to stay, because closing them would attach the wrong frame to a stored value.
 */
export const QUADPLANE_FRAME_CLASS_NAMES: NameTable = names(
  "0 Undefined",
  "1 Quad",
  "2 Hexa",
  "3 Octa",
  "4 OctaQuad",
  "5 Y6",
  "7 Tri",
  "10 Tailsitter",
  "12 DodecaHexa",
  "14 Deca",
  "15 Scripting Matrix",
)

/**
 * Derived from the shared motor table with entry 9 left out, so other changes to that table reach
 * Q_M_PWM_TYPE as well.
 */
export const QUADPLANE_MOTOR_PWM_TYPE_NAMES: NameTable = withoutNames(MOTOR_PWM_TYPE_NAMES, 9)

export const QUADPLANE_TRANSITION_FAIL_ACTION_NAMES: NameTable = names("-1 Warn only", "0 QLand", "1 QRTL")

/**
 * The value is a mode and not a bitmask: 3 is a choice of its own, not 1 and 2 together.
 */
export const QUADPLANE_RTL_MODE_NAMES: NameTable = names(
  "0 Disabled",
  "1 Enabled (QRTL near home)",
  "2 VTOL approach",
  "3 QRTL always",
)

export const QUADPLANE_TILT_MOTOR_BIT_NAMES: NameTable = names(...numbered(0, 7, "Motor #", 1))

export const QUADPLANE_TILT_TYPE_NAMES: NameTable = names(
  "0 Continuous",
  "1 Binary",
  "2 Vectored Yaw",
  "3 Bicopter",
)

export const TAILSITTER_ENABLE_NAMES: NameTable = names("0 Disable", "1 Enable", "2 Enable Always")

export const TAILSITTER_INPUT_BIT_NAMES: NameTable = names("0 Plane Mode", "1 Body-frame Roll")

/**
 * The same table object as for the tilt motors, so an edit to one changes both.
 */
export const TAILSITTER_MOTOR_BIT_NAMES: NameTable = QUADPLANE_TILT_MOTOR_BIT_NAMES

/**
 * The numbers are bit positions: bits 0 and 2 together are stored as 1 + 4 = 5.
 */
export const TAILSITTER_GAIN_SCALING_BIT_NAMES: NameTable = names(
  "0 Throttle",
  "1 Attitude/Throttle",
  "2 Disk Theory",
  "3 Altitude correction",
)

/**
 * The numbering jumps from 19 to 100, so code that reads this table cannot treat it as a dense
 * list.
 */
export const AIRSPEED_TYPE_NAMES: NameTable = names(
  "0 None",
  "1 I2C-MS4525D0",
  "2 Analog",
  "3 I2C-MS5525",
  "4 I2C-MS5525 (0x76)",
  "5 I2C-MS5525 (0x77)",
  "6 I2C-SDP3X",
  "7 I2C-DLVR-5in",
  "8 DroneCAN",
  "9 I2C-DLVR-10in",
  "10 I2C-DLVR-20in",
  "11 I2C-DLVR-30in",
  "12 I2C-DLVR-60in",
  "13 NMEA water speed",
  "14 MSP",
  "15 ASP5033",
  "16 ExternalAHRS",
  "17 AUAV-10in",
  "18 AUAV-5in",
  "19 AUAV-30in",
  "100 SITL",
)

export const AIRSPEED_USE_NAMES: NameTable = names("0 Do not use", "1 Use", "2 Use when zero throttle")

export const AIRSPEED_SKIP_CAL_NAMES: NameTable = names(
  "0 Calibrate on startup",
  "1 Do not require offset calibration before flight",
  "2 Do not calibrate on startup",
)

/**
 * Choices 2 and 4 differ only in the mission item that marks the landing sequence.
 */
export const RTL_AUTOLAND_NAMES: NameTable = names(
  "0 Disabled",
  "1 Fly HOME then land (DO_LAND_START)",
  "2 Go directly to landing sequence (DO_LAND_START)",
  "3 Only for go-around",
  "4 Go directly to landing sequence (DO_RETURN_PATH_START)",
)

export const LAND_THEN_NEUTRAL_NAMES: NameTable = names(
  "0 Disabled",
  "1 Servos to neutral",
  "2 Servos to zero PWM",
)

export const LANDING_TYPE_NAMES: NameTable = names("0 Standard glide slope", "1 Deepstall")

/**
 * Bit positions again: Roll and Pitch give 1 + 2 = 3, all three axes give 7.
 */
export const FIXED_WING_AUTOTUNE_AXIS_BIT_NAMES: NameTable = names("0 Roll", "1 Pitch", "2 Yaw")

export const AUTOTUNE_OPTION_BIT_NAMES: NameTable = names(
  "0 Disable FLTD update by Autotune",
  "1 Disable FLTT update by Autotune",
)

export const PLANE_DISABLE_ENABLE_NAMES: NameTable = names("0 Disable", "1 Enable")
