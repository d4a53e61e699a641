// Advice for underwater vehicles. One list serves every definition that it is about.
type Notes = readonly string[]

/**
 * Shown with FRAME_CONFIG, whose definition also carries the reboot flag that the second note
 * explains.
 */
export const SUB_FRAME_CONFIG_NOTES: Notes = [
  "FRAME_CONFIG must match the physical thruster layout. Vectored frames give full horizontal control; 6DOF adds independent vertical/lateral control.",
  "Reboot the autopilot after changing the frame configuration.",
]

/**
 * Handed to starterPresets once for the whole list of presets, so the wording has to fit every
 * thruster layout.
 */
export const SUB_STARTER_PRESET_CAUTIONS: Notes = [
  "Changing FRAME_CONFIG reconfigures thruster mixing and takes effect after a reboot.",
  "This only selects the thruster layout — finish joystick, sensor, and tuning setup afterward.",
  "A pre-apply snapshot is captured automatically so you can roll back to the previous setup if needed.",
]

/**
 * Attached to the default, maximum and minimum gain, but not to JS_GAIN_STEPS.
 */
export const SUB_JOYSTICK_GAIN_NOTES: Notes = [
  "JS_GAIN_DEFAULT is the throttle/thruster authority applied at the default gain step. Pilots step between JS_GAIN_MIN and JS_GAIN_MAX in JS_GAIN_STEPS increments from the controller.",
]

/**
 * Negative means below the water: -10 is 10 cm down, and the definition allows -100 to 0.
 */
export const SUB_SURFACE_DEPTH_NOTES: Notes = [
  'SURFACE_DEPTH is the depth (cm, negative) treated as "at the surface" for arming and surface-failsafe logic.',
]

/**
 * The "function 1" in the second note is the "1 shift" entry of SUB_BUTTON_FUNCTION_NAMES; the two
 * must agree.
 */
export const SUB_BUTTON_NOTES: Notes = [
  "A Sub has no RC mode switch — modes and in-dive actions (arm/disarm, mount, lights, gain, actuators, relays) are bound to joystick buttons via BTNn_FUNCTION.",
  'BTNn_SFUNCTION is the alternate action used while the "shift" button (function 1) is held.',
]

/**
 * Goes to the whole depth group, both the modern and the legacy names, so the text has to explain
 * the two families.
 */
export const SUB_DEPTH_CONTROLLER_NOTES: Notes = [
  "The vertical (depth) position controller used by Depth Hold and Auto: an outer position loop feeds a velocity loop feeds an acceleration loop.",
  "ArduPilot renamed this family — modern firmware reports PSC_D_POS/VEL/ACC_* (and PSC_JERK_D); older firmware reports PSC_POSZ/VELZ/ACCZ_* (and PSC_JERK_Z). Whichever your firmware uses is what is shown. Tune the inner (accel) loop first.",
]

/**
 * Reaches the rate gains, filters and limits through rateLoop in the attitude definitions; the
 * angle gains do not carry it.
 */
export const SUB_RATE_GAIN_NOTES: Notes = [
  "Sub attitude rate-controller gains. Tune in a stable hover (Depth Hold) after the frame configuration and thruster directions are confirmed.",
]
