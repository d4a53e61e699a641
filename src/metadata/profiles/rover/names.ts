// What the settings of rovers, boats and wind vanes are called.
import { type NameTable, names } from "../../tables/nameTable"
import { RANGEFINDER_PIN_NAMES } from "../../tables/peripheralNames"

/**
 * Each string holds the value, a space and then the label. The starter presets write 1, 2 and 3 to
 * FRAME_CLASS, so these numbers have to agree with them.
 */
export const ROVER_FRAME_CLASS_NAMES: NameTable = names("0 Undefined", "1 Rover", "2 Boat", "3 BalanceBot")

export const PILOT_STEER_TYPE_NAMES: NameTable = names(
  "0 Default",
  "1 Two paddles (input separately)",
  "2 Direction reversed when backing up",
  "3 Direction unchanged when backing up",
)

export const ROVER_BATTERY_FAILSAFE_ACTION_NAMES: NameTable = names(
  "0 Warn only",
  "1 RTL",
  "2 Hold",
  "3 SmartRTL",
  "4 SmartRTL or Hold",
  "5 Terminate",
  "6 Loiter or Hold",
)

/**
 * Not interchangeable with the battery table above: 0 reads "Nothing" instead of "Warn only", and
 * 3 reads "SmartRTL or RTL" instead of "SmartRTL".
 */
export const ROVER_FAILSAFE_ACTION_NAMES: NameTable = names(
  "0 Nothing",
  "1 RTL",
  "2 Hold",
  "3 SmartRTL or RTL",
  "4 SmartRTL or Hold",
  "5 Terminate",
  "6 Loiter or Hold",
)

export const ROVER_THROTTLE_FAILSAFE_NAMES: NameTable = names(
  "0 Disabled",
  "1 Enabled",
  "2 Enabled Continue with Mission in Auto",
)

/**
 * The same table object under a second name, so an edit to the throttle names shows up here too.
 */
export const ROVER_GCS_FAILSAFE_NAMES: NameTable = ROVER_THROTTLE_FAILSAFE_NAMES

export const ROVER_CRASH_CHECK_NAMES: NameTable = names("0 Disabled", "1 Hold", "2 HoldAndDisarm")

export const ROVER_EKF_FAILSAFE_ACTION_NAMES: NameTable = names("0 Disabled", "1 Hold", "2 ReportOnly")

/**
 * The values jump from 4 to 10, so a position in the list says nothing about the value. The
 * numbers also differ from the speed sensors below, where 3 is the RPM library and not "Analog".
 */
export const WIND_VANE_TYPE_NAMES: NameTable = names(
  "0 None",
  "1 Heading when armed",
  "2 RC input offset heading when armed",
  "3 Analog",
  "4 NMEA",
  "10 SITL true",
  "11 SITL apparent",
)

export const WIND_SPEED_SENSOR_TYPE_NAMES: NameTable = names(
  "0 None",
  "1 Airspeed library",
  "2 Modern Devices Wind Sensor",
  "3 RPM library",
  "4 NMEA",
  "10 SITL true",
  "11 SITL apparent",
)

export const WIND_VANE_CALIBRATION_NAMES: NameTable = names(
  "0 None",
  "1 Calibrate direction",
  "2 Calibrate speed",
)

/** The same pins as for a rangefinder; -1 switches the reading off. */
export const WIND_VANE_PIN_NAMES: NameTable = RANGEFINDER_PIN_NAMES
