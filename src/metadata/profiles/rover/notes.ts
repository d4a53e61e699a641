// Advice for rovers and boats. One list serves every definition that it is about.
type Notes = readonly string[]

/**
 * Goes to all three starter presets, so the wording has to hold for rover, boat and balance bot
 * alike.
 */
export const ROVER_STARTER_PRESET_CAUTIONS: Notes = [
  "FRAME_CLASS selects the vehicle type (ground rover, boat, or balance bot) and takes effect after a reboot.",
  "This only selects the vehicle class — finish motor/steering, sensor, and tuning setup afterward.",
  "A pre-apply snapshot is captured automatically so you can roll back to the previous setup if needed.",
]

/**
 * The range MODE1–MODE6 has to match the slots that the drive-mode definitions generate.
 */
export const ROVER_MODE_CHANNEL_NOTES: Notes = [
  "The RC channel that selects the active drive mode via MODE1–MODE6.",
  "Rover defaults this to channel 8; match it to the switch wired on the transmitter.",
]

export const STEERING_TUNING_NOTES: Notes = [
  "Steering-rate controller gains. Raise P until the rover tracks heading crisply without weaving, then add I to remove steady-state error.",
]

/**
 * Covers more than its steering counterpart: the feed-forward, the stop speed and SPEED_MAX carry
 * it as well.
 */
export const SPEED_TUNING_NOTES: Notes = [
  "Throttle/speed controller gains converting a target ground speed into throttle. Tune after the steering loop is stable.",
]

export const CRUISE_NOTES: Notes = [
  "CRUISE_SPEED with CRUISE_THROTTLE establishes the speed↔throttle relationship the speed controller feeds forward from. Set them from a real flat-ground run.",
]

export const SAILING_NOTES: Notes = [
  "SAIL_ENABLE turns the sailing functions on. SAIL_ANGLE_MIN and SAIL_ANGLE_MAX are the ends of the mainsheet's travel, SAIL_ANGLE_IDEAL is the best angle to the wind, and SAIL_NO_GO_ANGLE how close to the wind the boat can sail.",
  "SAIL_HEEL_MAX caps heel via the ATC_SAIL_* heel PID. SAIL_WNDSPD_MIN motors below that apparent wind speed (if a motor is fitted). SAIL_XTRACK_MAX defines the tacking corridor; SAIL_LOIT_RADIUS sizes the loiter circle in sailing modes.",
]

export const SAIL_HEEL_PID_NOTES: Notes = [
  "Heel-angle PID controller (ATC_SAIL_*) used in auto sail-trim modes to keep heel below SAIL_HEEL_MAX. Base AC_PID library does not document gain ranges, so only the source-documented slew limit and filter carry editor bounds.",
]

/**
 * The numbers quoted here repeat the name tables: 3 and 4 come from WIND_VANE_TYPE_NAMES, 1 and 2
 * from WIND_VANE_CALIBRATION_NAMES. A change there has to be carried over by hand.
 */
export const WIND_VANE_NOTES: Notes = [
  "WNDVN_TYPE selects the direction sensor (3=Analog, 4=NMEA, etc.) and WNDVN_SPEED_TYPE the speed sensor. An analog vane is scaled by WNDVN_DIR_PIN, WNDVN_DIR_V_MIN, WNDVN_DIR_V_MAX and WNDVN_DIR_OFS.",
  "Set WNDVN_CAL=1 (direction) or 2 (speed) to start calibration. Filters (WNDVN_DIR_FILT / WNDVN_SPEED_FILT / WNDVN_TRUE_FILT) take a frequency in Hz; -1 disables the filter.",
]

/**
 * Attached to the NAVL1_* definitions as well as to WP_ACCEL, WP_JERK and ATC_TURN_MAX_G, which is
 * why the text speaks of both generations of firmware. Someone reading it beside one group may not
 * have the parameters of the other.
 */
export const ROVER_NAVIGATION_NOTES: Notes = [
  "WP_ACCEL and WP_JERK shape speed changes between waypoints in Auto; on older firmware the L1 controller (NAVL1_*) sets how sharply the rover returns to its track.",
  "Raise NAVL1_PERIOD if the rover weaves on a straight leg; lower it (carefully) for tighter corners. ATC_TURN_MAX_G caps cornering lateral g.",
]
