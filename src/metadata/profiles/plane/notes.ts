// Advice for planes and QuadPlanes. One list serves every definition that it is about.
type Notes = readonly string[]

/**
 * The snapshot sentence is a promise about the step that applies a preset. The list is plain text
 * and captures nothing itself, so the sentence has to change if that step does.
 */
export const QUADPLANE_FRAME_PRESET_CAUTIONS: Notes = [
  "These set the QuadPlane VTOL motor layout (Q_FRAME_CLASS / Q_FRAME_TYPE) and only apply when QuadPlane is enabled (Q_ENABLE=1). Pure fixed-wing planes have no frame class.",
  "Changing the QuadPlane frame reconfigures VTOL motor mixing and takes effect after a reboot.",
  "A pre-apply snapshot is captured automatically so you can roll back to the previous setup if needed.",
]

/**
 * ArduPilot hides the other Q_ parameters while Q_ENABLE is 0, which is why the frame selections
 * are looked at again after enabling.
 */
export const QUADPLANE_ENABLE_NOTES: Notes = [
  "Set Q_ENABLE to 1 only on QuadPlane airframes (VTOL hybrids with lift motors).",
  "After enabling QuadPlane, reboot the autopilot and re-review the Q_FRAME_CLASS and Q_FRAME_TYPE selections before flight.",
]

/**
 * Attached to both Q_FRAME_CLASS and Q_FRAME_TYPE, so the wording has to fit either one.
 */
export const QUADPLANE_FRAME_NOTES: Notes = [
  "These Q_FRAME_* values only apply when Q_ENABLE is set; pure fixed-wing builds can leave them at their defaults.",
  "After changing QuadPlane geometry, reboot and re-verify the lift-motor mapping with props removed.",
]

/**
 * TECS acts through pitch and throttle, so its tuning rests on a pitch loop that already follows
 * its target well.
 */
export const TECS_NOTES: Notes = [
  "TECS is the total-energy controller that holds speed and height together in the automatic throttle modes.",
  "Tune it last, one value at a time, with a fresh snapshot saved.",
]

/**
 * With AIRSPEED_MIN 12 and AIRSPEED_CRUISE 18, a negative TECS_LAND_ARSPD gives a target of 15
 * m/s. The sentinels cannot be folded into one rule: 0 in TECS_LAND_TDAMP means the cruise value,
 * while 0 in TECS_LAND_THR is a real zero throttle.
 */
export const TECS_LANDING_NOTES: Notes = [
  "TECS_LAND_* tune TECS only during the auto-landing state machine — the cruise tuning above is not touched. Sentinels differ per param: TECS_LAND_THR -1 inherits TRIM_THROTTLE; TECS_LAND_TDAMP / IGAIN / PDAMP inherit their cruise gain at 0 (NOT -1 — a negative there is a real negative gain); a negative TECS_LAND_ARSPD targets the midpoint of AIRSPEED_MIN..AIRSPEED_CRUISE.",
  "Tune the landing at a safe altitude first, one value per flight.",
]

/**
 * With TECS_INTEG_GAIN at 0.3, a take-off gain of 0 therefore acts as 0.3 and does not switch the
 * integrator off.
 */
export const TECS_TAKEOFF_NOTES: Notes = [
  "The take-off integrator works apart from the cruise integrator.",
  "Default 0 inherits TECS_INTEG_GAIN. Raise if the aircraft consistently undershoots the takeoff climb target.",
]

export const L1_NAVIGATION_NOTES: Notes = [
  "NAVL1_PERIOD decides how sharply the aircraft turns onto its track; lower is tighter.",
  "Raise NAVL1_PERIOD if the aircraft weaves or overshoots tracks; increase NAVL1_DAMPING in 0.05 steps for path-tracking overshoot.",
]

/**
 * The size of the number is the radius and its sign the direction: -60 is a 60 m circle flown
 * counter-clockwise. Negative values are therefore valid input.
 */
export const MISSION_GEOMETRY_NOTES: Notes = [
  "These set when a waypoint counts as reached, how wide the aircraft loiters, and what it does at home after RTL.",
  "WP_LOITER_RAD / RTL_RADIUS sign sets the loiter direction (negative = counter-clockwise). WP_MAX_RADIUS of 0 lets the aircraft pass a waypoint at any distance once it flies past the perpendicular.",
]

/**
 * The flare starts at whichever limit is met first. Sinking at 2 m/s with LAND_FLARE_SEC 2, the
 * time limit is met at 4 m, ahead of a LAND_FLARE_ALT of 3.
 */
export const AUTO_LANDING_NOTES: Notes = [
  "An automatic landing follows a glide slope, slows down in the pre-flare and levels out in the flare.",
  "LAND_FLARE_ALT, LAND_FLARE_SEC and LAND_PITCH_DEG shape the flare; try them at a safe altitude first.",
]

/**
 * With FLAP_1_SPEED 16 and FLAP_2_SPEED 13, an airspeed of 15 calls for FLAP_1_PERCNT and one of
 * 12 for FLAP_2_PERCNT.
 */
export const CONTROL_MIXING_NOTES: Notes = [
  "The mixing gains tie one control to another; the flap schedule lowers flaps as the airspeed falls.",
  "KFF_RDDRMIX is the one most often raised. FLAP_1_PERCNT and FLAP_2_PERCNT deploy below their own speeds.",
]

/**
 * The units differ between the names: 15 m/s is 15 in AIRSPEED_CRUISE but 1500 in TRIM_ARSPD_CM.
 */
export const AIRSPEED_NOTES: Notes = [
  "ARSPD_USE must be on before these speeds have any effect.",
  "AIRSPEED_MIN/MAX/CRUISE are the modern ArduPlane names; older firmware reports the same values as ARSPD_FBW_MIN/ARSPD_FBW_MAX/TRIM_ARSPD_CM (TRIM_ARSPD_CM is in cm/s). Whichever your firmware uses is what is shown.",
]

/**
 * The older pitch name differs by a factor of 100: 2.5 degrees is 2.5 in PTCH_TRIM_DEG and 250 in
 * TRIM_PITCH_CD.
 */
export const PLANE_CRUISE_NOTES: Notes = [
  "Cruise throttle, throttle limits and slew rate bound the power in forward flight; PTCH_TRIM_DEG (TRIM_PITCH_CD in centidegrees on older firmware) is the pitch of level flight.",
  "Set TRIM_THROTTLE to the throttle that holds level flight at cruise airspeed.",
]

/**
 * Saving works differently from QAUTOTUNE, which keeps its gains when the aircraft disarms with
 * the switch still on.
 */
export const FIXED_WING_AUTOTUNE_NOTES: Notes = [
  "Switch to AUTOTUNE in the air and move the sticks hard, one axis at a time, until the gains settle.",
  "AUTOTUNE_LEVEL sets aggressiveness (1 = softest, 10 = most aggressive; 6 is recommended for most planes; 0 keeps RMAX/TCONST and tunes only PIDs). Save a known-good snapshot first. The tuned gains are written when you leave AUTOTUNE mode.",
]

export const FIXED_WING_RATE_GAIN_NOTES: Notes = [
  "These gains move the control surfaces; the lift motors of a QuadPlane have their own, Q_A_RAT_*.",
  "Change them in small steps, or let AUTOTUNE find them.",
]

export const FIXED_WING_ATTITUDE_NOTES: Notes = [
  "RLL2SRV_* and PTCH2SRV_* set how quickly the aircraft takes up an attitude; the bank and pitch limits bound it.",
  "Lower the time constant for a crisper response.",
]

export const VTOL_RATE_GAIN_NOTES: Notes = [
  "Q_A_RAT_* gains act only while the lift motors run.",
  "Change them in small steps and keep roll and pitch close to each other.",
]

/**
 * The angle loop hands a target rate to the rate loop, so raising its gain over an unstable rate
 * loop makes the oscillation worse.
 */
export const VTOL_ANGLE_GAIN_NOTES: Notes = [
  "Raise the angle gains only once the rate gains are stable.",
  "They have no effect in fixed-wing flight.",
]

/**
 * Covers target, error and D filters as well as the slew limits, and zero is not equally valid for
 * them: the target filter ranges start at 5 Hz for roll and pitch and at 1 Hz for yaw, while a
 * slew limit of 0 means disabled.
 */
export const VTOL_FILTER_NOTES: Notes = [
  "Stronger filtering smooths the motors but delays the controller.",
  "Treat zero carefully: some ArduPilot filter parameters use zero to disable that specific filter path.",
]

export const QUADPLANE_MOTOR_NOTES: Notes = [
  "Q_M_* settings do for the lift motors what MOT_* settings do on a multicopter.",
  "Check them with the propellers off.",
]

/**
 * Belongs to the Q_M_PWM_TYPE row, while the rest of the lift-motor group relies on the general
 * motor notes. DShot sends throttle as a digital value, so there are no pulse endpoints for an ESC
 * to learn.
 */
export const QUADPLANE_DSHOT_NOTES: Notes = [
  "DShot-based lift-motor protocols do not use the analog all-at-once PWM ESC calibration flow.",
  "After changing the protocol, check every lift motor again with the propellers off.",
]

export const VTOL_POSITION_NOTES: Notes = [
  "Q_P_* and Q_WP_* shape position hold and the VTOL legs of a mission.",
  "Tighten them gradually.",
]

export const VTOL_ASSIST_NOTES: Notes = [
  "Assist is a safety net for the wing, not a way to fly slower.",
  "Set Q_ASSIST_SPEED to a safe margin above the airframe stall speed and verify assist engagement on a controlled transition before relying on it.",
]

/**
 * The Q_AUTOTUNE_* rows sit in the assist group, whose own notes say nothing about tuning, so each
 * of them names this list itself.
 */
export const QUADPLANE_AUTOTUNE_NOTES: Notes = [
  "Assign QAUTOTUNE to a switch and engage it in QHOVER or QLOITER. Keep the switch on while you land and disarm to save the gains; switch it off before to discard them.",
  "Q_AUTOTUNE_AXES selects the axes.",
]

export const SOARING_NOTES: Notes = [
  "SOAR_ENABLE lets the aircraft estimate thermals and circle in them. It works in FBWB, CRUISE, AUTO and LOITER.",
  "SOAR_VSPEED starts the circling, SOAR_Q1, SOAR_Q2 and SOAR_R tune the estimate, SOAR_POLAR_* describe the glider, and SOAR_ALT_MIN, SOAR_ALT_MAX and SOAR_ALT_CUTOFF bound the height.",
]

export const ADSB_NOTES: Notes = [
  "ADSB_TYPE 0 switches ADS-B off entirely.",
  "When the device transmits, identity and size must match the aircraft's registration.",
]

/**
 * Each stage has its own limits, so a warning can be reported without any evasion being flown.
 */
export const ADSB_AVOIDANCE_NOTES: Notes = [
  "AVD_ENABLE switches avoidance on. The warn limits (AVD_W_*) only report, the fail limits (AVD_F_*) act.",
  "AVD_F_ACTION is the evasion, AVD_F_RCVRY what follows it.",
]

export const BOARD_ORIENTATION_NOTES: Notes = [
  "If the board orientation changes, repeat accelerometer calibration before flight.",
]

/**
 * Shown with both the short and the long action, hence the explanation of how the two stages
 * differ.
 */
export const PLANE_FAILSAFE_ACTION_NOTES: Notes = [
  "Plane failsafes have separate short and long stages. The short stage is intended to be recoverable; the long stage is the actual recovery action.",
  "Glide is generally safer than Continue on fixed-wing builds without a reliable return path; choose a recovery that matches the airframe.",
]

export const PLANE_FAILSAFE_TIMEOUT_NOTES: Notes = [
  "Plane failsafe timeouts are in seconds. Tighten them only after confirming that the receiver/GCS link can tolerate the configured value without nuisance triggers.",
  "After a change, switch the transmitter off on the bench and watch both stages.",
]

/**
 * The threshold has to lie between the lowest stick position and what the receiver sends on signal
 * loss. With a stick minimum of 1000 and a loss output of 900, 950 separates the two.
 */
export const PLANE_THROTTLE_FAILSAFE_NOTES: Notes = [
  "THR_FAILSAFE / THR_FS_VALUE on Plane are the equivalents of FS_THR_ENABLE / FS_THR_VALUE on Copter.",
  "After a change, switch the transmitter off on the bench and check that the failsafe starts.",
]
