// How an underwater vehicle is steered: frame, joystick, depth and attitude.
import { type DefinitionRow, type Definitions, definitions } from "../../tables/definitions"
import { optionsFromTable } from "../../tables/nameTable"
import { SUB_BUTTON_FUNCTION_NAMES, SUB_FRAME_CONFIG_NAMES, SUB_WP_YAW_BEHAVIOR_NAMES } from "./names"
import {
  SUB_BUTTON_NOTES,
  SUB_DEPTH_CONTROLLER_NOTES,
  SUB_FRAME_CONFIG_NOTES,
  SUB_JOYSTICK_GAIN_NOTES,
  SUB_SURFACE_DEPTH_NOTES,
} from "./notes"

/** Joystick buttons count from 0. */
const JOYSTICK_BUTTONS = 32

/**
 * Makes two rows a button, 64 in all, from BTN0_FUNCTION and BTN0_SFUNCTION to BTN31_SFUNCTION.
 * Each callback returns a pair of rows, and flat() turns the 32 pairs into the single list that
 * definitions takes. The options of the rows are empty because the choices and notes are the same
 * for all of them and are given once, as the last argument. The plain and the shifted function
 * therefore offer the same actions, including "shift" itself. The numbers in the parameter names
 * start at 0, and the titles use the same number, so BTN0 is "Button 0", not "Button 1".
 */
export const JOYSTICK_BUTTON_DEFINITIONS: Definitions = definitions(
  "joystick",
  Array.from({ length: JOYSTICK_BUTTONS }, (_, button): DefinitionRow[] => [
    [`BTN${button}_FUNCTION`, `Button ${button} Function`, {}, `Action bound to joystick button ${button}.`],
    [
      `BTN${button}_SFUNCTION`,
      `Button ${button} Shifted Function`,
      {},
      `Action bound to joystick button ${button} while the shift button is held.`,
    ],
  ]).flat(),
  { options: optionsFromTable(SUB_BUTTON_FUNCTION_NAMES), notes: SUB_BUTTON_NOTES },
)

// biome-ignore format: one definition a line
export const FRAME: Definitions = definitions("frame", [
  ["FRAME_CONFIG", "Frame Configuration", { names: SUB_FRAME_CONFIG_NAMES, reboot: true, notes: SUB_FRAME_CONFIG_NOTES }, "Thruster layout of the Sub. Set this according to your vehicle/motor configuration."],
])

// biome-ignore format: one definition a line
export const JOYSTICK: Definitions = definitions("joystick", [
  ["JS_GAIN_DEFAULT", "Joystick Default Gain", { range: [0.1, 1], step: 0.01, notes: SUB_JOYSTICK_GAIN_NOTES }, "Default gain at boot; must be within [JS_GAIN_MIN, JS_GAIN_MAX]."],
  ["JS_GAIN_MAX", "Joystick Max Gain", { range: [0.2, 1], step: 0.01, notes: SUB_JOYSTICK_GAIN_NOTES }, "Highest selectable gain step."],
  ["JS_GAIN_MIN", "Joystick Min Gain", { range: [0.1, 0.8], step: 0.01, notes: SUB_JOYSTICK_GAIN_NOTES }, "Lowest selectable gain step."],
  ["JS_GAIN_STEPS", "Joystick Gain Steps", { range: [1, 10], step: 1 }, "Number of gain increments between min and max (1 = always use JS_GAIN_DEFAULT)."],
  ["JS_THR_GAIN", "Joystick Throttle Gain", { range: [0.5, 4], step: 0.1 }, "Scalar applied to the throttle channel; scaled with the current joystick gain."],
  ["JS_LIGHTS_STEPS", "Lights Brightness Steps", { unit: "PWM", range: [1, 10], step: 1 }, "Number of brightness steps between minimum and maximum light output."],
])

// biome-ignore format: one definition a line
export const PILOT: Definitions = definitions("pilot", [
  ["PILOT_SPEED_UP", "Ascend Speed", { unit: "cm/s", range: [20, 500], step: 10 }, "Maximum vertical ascending speed the pilot may request."],
  ["PILOT_SPEED_DN", "Descend Speed", { unit: "cm/s", range: [0, 500], step: 10 }, "Maximum vertical descending speed the pilot may request; 0 = use PILOT_SPEED_UP."],
  ["PILOT_SPEED", "Horizontal Speed", { unit: "cm/s", range: [10, 500], step: 10 }, "Maximum horizontal speed the pilot may request."],
  ["PILOT_ACCEL_Z", "Vertical Acceleration", { unit: "cm/s/s", range: [50, 500], step: 10 }, "Vertical acceleration used when the pilot controls the depth."],
  ["PILOT_THR_FILT", "Throttle Filter Cutoff", { unit: "Hz", range: [0, 10], step: 0.5 }, "Throttle filter cutoff frequency, active whenever altitude control is inactive; 0 = disable."],
  ["SURFACE_DEPTH", "Surface Depth", { unit: "cm", range: [-100, 0], step: 1, notes: SUB_SURFACE_DEPTH_NOTES }, "Depth the external pressure sensor reads when the vehicle is considered at the surface."],
  ["SURFACE_MAX_THR", "Surface Maximum Throttle", { range: [0, 1], step: 0.01 }, "Maximum upward throttle near the surface; throttle scales linearly from full to this value as the vehicle approaches the surface (attenuation starts 1 m from surface)."],
])

// biome-ignore format: one definition a line
export const DEPTH: Definitions = definitions("depth", [
  ["PSC_D_POS_P", "Depth Position P", { range: [0.5, 4], step: 0.01 }, "Vertical position controller P gain (modern name; older firmware: PSC_POSZ_P)."],
  ["PSC_POSZ_P", "Depth Position P (legacy)", { range: [0.5, 4], step: 0.01 }, "Legacy name for the vertical position P gain; modern firmware reports PSC_D_POS_P."],
  ["PSC_D_VEL_P", "Depth Velocity P", { range: [1, 10], step: 0.1 }, "Vertical velocity controller P gain (modern name; older firmware: PSC_VELZ_P)."],
  ["PSC_D_VEL_I", "Depth Velocity I", { range: [0, 10], step: 0.1 }, "Vertical velocity controller I gain (modern name; older firmware: PSC_VELZ_I)."],
  ["PSC_D_VEL_D", "Depth Velocity D", { range: [0, 2], step: 0.01 }, "Vertical velocity controller D gain (modern name; older firmware: PSC_VELZ_D)."],
  ["PSC_D_VEL_IMAX", "Depth Velocity IMAX", { range: [1, 10], step: 0.1 }, "Maximum integrator authority of the vertical velocity loop."],
  ["PSC_D_VEL_FLTE", "Depth Velocity Error Filter", { range: [0, 100], step: 1 }, "Low-pass filter on the vertical velocity error (Hz)."],
  ["PSC_D_VEL_FLTD", "Depth Velocity D Filter", { range: [0, 100], step: 1 }, "Low-pass filter on the vertical velocity derivative term (Hz)."],
  ["PSC_VELZ_P", "Depth Velocity P (legacy)", { range: [1, 10], step: 0.1 }, "Legacy name for the vertical velocity P gain; modern firmware reports PSC_D_VEL_P."],
  ["PSC_VELZ_I", "Depth Velocity I (legacy)", { range: [0, 10], step: 0.1 }, "Legacy name for the vertical velocity I gain; modern firmware reports PSC_D_VEL_I."],
  ["PSC_VELZ_D", "Depth Velocity D (legacy)", { range: [0, 2], step: 0.01 }, "Legacy name for the vertical velocity D gain; modern firmware reports PSC_D_VEL_D."],
  ["PSC_D_ACC_P", "Depth Accel P", { range: [0.01, 0.25], step: 0.001 }, "Vertical acceleration controller P gain (modern name; older firmware: PSC_ACCZ_P)."],
  ["PSC_D_ACC_I", "Depth Accel I", { range: [0, 0.5], step: 0.001 }, "Vertical acceleration controller I gain (modern name; older firmware: PSC_ACCZ_I)."],
  ["PSC_D_ACC_D", "Depth Accel D", { range: [0, 0.1], step: 0.001 }, "Vertical acceleration controller D gain (modern name; older firmware: PSC_ACCZ_D)."],
  ["PSC_D_ACC_IMAX", "Depth Accel IMAX", { range: [0, 1], step: 0.01 }, "Maximum integrator authority of the vertical acceleration loop."],
  ["PSC_D_ACC_FLTT", "Depth Accel Target Filter", { range: [0, 50], step: 1 }, "Low-pass filter on the wanted vertical acceleration (Hz)."],
  ["PSC_D_ACC_FLTE", "Depth Accel Error Filter", { range: [0, 100], step: 1 }, "Low-pass filter on the vertical acceleration error (Hz)."],
  ["PSC_D_ACC_FLTD", "Depth Accel D Filter", { range: [0, 100], step: 1 }, "Low-pass filter on the vertical acceleration derivative term (Hz)."],
  ["PSC_D_ACC_SMAX", "Depth Accel Slew Limit", { range: [0, 100], step: 0.1 }, "Slew-rate limit of the vertical acceleration loop (0 = disabled)."],
  ["PSC_ACCZ_P", "Depth Accel P (legacy)", { range: [0.01, 0.25], step: 0.001 }, "Legacy name for the vertical acceleration P gain; modern firmware reports PSC_D_ACC_P."],
  ["PSC_ACCZ_I", "Depth Accel I (legacy)", { range: [0, 0.5], step: 0.001 }, "Legacy name for the vertical acceleration I gain; modern firmware reports PSC_D_ACC_I."],
  ["PSC_ACCZ_D", "Depth Accel D (legacy)", { range: [0, 0.1], step: 0.001 }, "Legacy name for the vertical acceleration D gain; modern firmware reports PSC_D_ACC_D."],
  ["PSC_JERK_D", "Depth Jerk Limit", { range: [1, 50], step: 1 }, "Jerk limit for the vertical kinematic input shaping (m/s/s/s). Modern name; older firmware: PSC_JERK_Z."],
  ["PSC_JERK_Z", "Depth Jerk Limit (legacy)", { range: [1, 50], step: 1 }, "Legacy name for the vertical jerk limit; modern firmware reports PSC_JERK_D."],
], { notes: SUB_DEPTH_CONTROLLER_NOTES })

// biome-ignore format: one definition a line
export const NAVIGATION: Definitions = definitions("navigation", [
  ["WPNAV_SPEED", "Waypoint Speed (legacy, cm/s)", { unit: "cm/s", range: [20, 1000], step: 10 }, "Legacy ArduSub <4.5 name in cm/s. Modern firmware reports WP_SPD in m/s."],
  ["WP_SPD", "Waypoint Speed", { unit: "m/s", range: [0.1, 20], step: 0.1 }, "Horizontal target speed between waypoints."],
  ["WPNAV_SPEED_UP", "Waypoint Ascend Speed (legacy, cm/s)", { unit: "cm/s", range: [10, 1000], step: 10 }, "Legacy ArduSub <4.5 name in cm/s. Modern firmware reports WP_SPD_UP in m/s."],
  ["WP_SPD_UP", "Waypoint Ascend Speed", { unit: "m/s", range: [0.1, 10], step: 0.1 }, "Ascending target speed between waypoints."],
  ["WPNAV_SPEED_DN", "Waypoint Descend Speed (legacy, cm/s)", { unit: "cm/s", range: [10, 500], step: 10 }, "Legacy ArduSub <4.5 name in cm/s. Modern firmware reports WP_SPD_DN in m/s."],
  ["WP_SPD_DN", "Waypoint Descend Speed", { unit: "m/s", range: [0.1, 10], step: 0.1 }, "Descending target speed between waypoints."],
  ["WPNAV_ACCEL", "Waypoint Acceleration (legacy, cm/s²)", { unit: "cm/s²", range: [50, 500], step: 10 }, "Legacy ArduSub <4.5 name in cm/s². Modern firmware reports WP_ACC in m/s²."],
  ["WP_ACC", "Waypoint Acceleration", { unit: "m/s²", range: [0.5, 5], step: 0.1 }, "Horizontal acceleration between waypoints."],
  ["WPNAV_RADIUS", "Waypoint Radius (legacy, cm)", { unit: "cm", range: [10, 1000], step: 10 }, "Legacy ArduSub <4.5 name in cm. Modern firmware reports WP_RADIUS_M in m."],
  ["WP_RADIUS_M", "Waypoint Radius", { unit: "m", range: [0.05, 10], step: 0.05 }, "Acceptance radius for completing a waypoint."],
  ["WP_YAW_BEHAVIOR", "Mission Yaw Behavior", { names: SUB_WP_YAW_BEHAVIOR_NAMES }, "Where the vehicle points while it flies a mission."],
  ["XTRACK_ANG_LIM", "Crosstrack Angle Limit", { unit: "deg", range: [10, 90], step: 1 }, "Largest angle at which the vehicle steers back toward the line between two waypoints."],
])
