// How a rover drives: steering, speed and waypoints.
import { type Definitions, definitions } from "../../tables/definitions"
import { DISABLED_ENABLED_NAMES } from "../../tables/outputsNames"
import { PILOT_STEER_TYPE_NAMES, ROVER_FRAME_CLASS_NAMES } from "./names"
import { CRUISE_NOTES, ROVER_NAVIGATION_NOTES, SPEED_TUNING_NOTES, STEERING_TUNING_NOTES } from "./notes"

// biome-ignore format: one definition a line
export const DRIVE: Definitions = definitions("drive", [
  ["FRAME_CLASS", "Vehicle Class", { names: ROVER_FRAME_CLASS_NAMES, reboot: true }, "Base vehicle type — ground rover, boat, or balance bot. Selects the motor/steering mixing model."],
  ["CRUISE_SPEED", "Cruise Speed", { range: [0, 100], step: 0.1, notes: CRUISE_NOTES }, "Speed (m/s) at which the vehicle normally travels in automatic modes."],
  ["CRUISE_THROTTLE", "Cruise Throttle", { range: [0, 100], step: 1, notes: CRUISE_NOTES }, "Throttle percentage that produces CRUISE_SPEED on flat ground."],
  ["PILOT_STEER_TYPE", "Pilot Steer Type", { names: PILOT_STEER_TYPE_NAMES }, "How the pilot's sticks steer a skid-steered vehicle, forward and in reverse."],
])

// biome-ignore format: one definition a line
export const MOTORS: Definitions = definitions("motors", [
  ["MOT_THR_MIN", "Throttle Minimum", { range: [0, 100], step: 1 }, "Throttle percentage at which the motors begin to move the vehicle."],
  ["MOT_THR_MAX", "Throttle Maximum", { range: [0, 100], step: 1 }, "Highest throttle percentage that the motors may be given."],
  ["MOT_SLEWRATE", "Throttle Slew Rate", { range: [0, 1000], step: 1 }, "Maximum throttle change per second (% / s); 0 = no limit."],
  ["MOT_PWM_TYPE", "Motor PWM Type", { range: [0, 8] }, "Signal that the flight controller sends to the motor drivers."],
])

// biome-ignore format: one definition a line
export const STEERING: Definitions = definitions("steering", [
  ["ATC_STR_RAT_P", "Steering Rate P", { range: [0, 2], step: 0.001, notes: STEERING_TUNING_NOTES }, "Proportional gain of the steering-rate controller."],
  ["ATC_STR_RAT_I", "Steering Rate I", { range: [0, 2], step: 0.001, notes: STEERING_TUNING_NOTES }, "Integral gain of the steering-rate controller."],
  ["ATC_STR_RAT_D", "Steering Rate D", { range: [0, 0.5], step: 0.001, notes: STEERING_TUNING_NOTES }, "Derivative gain of the steering-rate controller."],
  ["ATC_STR_RAT_FF", "Steering Rate FF", { range: [0, 3], step: 0.001 }, "Steering output given directly for the wanted turn rate, before any correction."],
  ["ATC_STR_RAT_IMAX", "Steering Rate IMAX", { range: [0, 1], step: 0.01 }, "Most that the integral term may add to the steering output."],
  ["ATC_STR_RAT_MAX", "Steering Rate Max", { range: [0, 1000], step: 1 }, "Maximum commanded steering rate (deg/s); 0 = no limit."],
  ["ATC_STR_ANG_P", "Steering Angle P", { range: [0, 10], step: 0.01 }, "Turn rate asked for per degree of heading error."],
  ["ATC_STR_RAT_FLTT", "Steering Rate Target Filter", { range: [0, 100], step: 0.1, notes: STEERING_TUNING_NOTES }, "Low-pass filter on the wanted turn rate (Hz)."],
  ["ATC_STR_RAT_FLTE", "Steering Rate Error Filter", { range: [0, 100], step: 0.1, notes: STEERING_TUNING_NOTES }, "Low-pass filter on the turn-rate error (Hz)."],
  ["ATC_STR_RAT_FLTD", "Steering Rate D Filter", { range: [0, 100], step: 0.1, notes: STEERING_TUNING_NOTES }, "Low-pass filter on the derivative term of the steering controller (Hz)."],
  ["ATC_STR_RAT_SMAX", "Steering Rate Slew Limit", { range: [0, 200], step: 0.5, notes: STEERING_TUNING_NOTES }, "Upper limit on the slew rate from the combined steering P and D terms (0 = disabled)."],
  ["ATC_STR_ACC_MAX", "Steering Accel Max", { range: [0, 1000], step: 0.1 }, "Maximum steering angular acceleration (deg/s/s); 0 = no limit."],
  ["ATC_STR_DEC_MAX", "Steering Decel Max", { range: [0, 1000], step: 0.1 }, "Maximum steering angular deceleration (deg/s/s); 0 = no limit."],
])

// biome-ignore format: one definition a line
export const SPEED: Definitions = definitions("speed", [
  ["ATC_SPEED_P", "Speed P", { range: [0, 2], step: 0.001, notes: SPEED_TUNING_NOTES }, "Proportional gain of the speed controller."],
  ["ATC_SPEED_I", "Speed I", { range: [0, 2], step: 0.001, notes: SPEED_TUNING_NOTES }, "Integral gain of the speed controller."],
  ["ATC_SPEED_D", "Speed D", { range: [0, 0.5], step: 0.001, notes: SPEED_TUNING_NOTES }, "Derivative gain of the speed controller."],
  ["ATC_SPEED_IMAX", "Speed IMAX", { range: [0, 1], step: 0.01 }, "Most that the integral term may add to the throttle."],
  ["ATC_ACCEL_MAX", "Acceleration Max", { range: [0, 10], step: 0.1 }, "Maximum commanded acceleration (m/s/s); 0 = no limit."],
  ["ATC_DECEL_MAX", "Deceleration Max", { range: [0, 10], step: 0.1 }, "Maximum commanded deceleration (m/s/s); 0 = use ATC_ACCEL_MAX."],
  ["ATC_BRAKE", "Brake Enable", { names: DISABLED_ENABLED_NAMES }, "Let the speed controller run the motors backwards to slow down."],
  ["ATC_SPEED_FF", "Speed FF", { range: [0, 0.5], step: 0.001, notes: SPEED_TUNING_NOTES }, "Throttle given directly for the wanted speed, before any correction."],
  ["ATC_SPEED_FLTT", "Speed Target Filter", { range: [0, 100], step: 0.1, notes: SPEED_TUNING_NOTES }, "Low-pass filter on the wanted speed (Hz)."],
  ["ATC_SPEED_FLTE", "Speed Error Filter", { range: [0, 100], step: 0.1, notes: SPEED_TUNING_NOTES }, "Low-pass filter on the speed error (Hz)."],
  ["ATC_SPEED_FLTD", "Speed D Filter", { range: [0, 100], step: 0.1, notes: SPEED_TUNING_NOTES }, "Low-pass filter on the derivative term of the speed controller (Hz)."],
  ["ATC_SPEED_SMAX", "Speed Slew Limit", { range: [0, 200], step: 0.5, notes: SPEED_TUNING_NOTES }, "Upper limit on the slew rate from the combined speed P and D terms (0 = disabled)."],
  ["ATC_STOP_SPEED", "Stop Speed", { range: [0, 0.5], step: 0.01, notes: SPEED_TUNING_NOTES }, "Motor output is zeroed once vehicle speed falls below this value (m/s)."],
  ["SPEED_MAX", "Maximum Speed", { range: [0, 30], step: 0.1, notes: SPEED_TUNING_NOTES }, "Maximum speed (m/s) at full throttle; 0 = estimate from CRUISE_SPEED/CRUISE_THROTTLE."],
])

// biome-ignore format: one definition a line
export const NAVIGATION: Definitions = definitions("navigation", [
  ["WP_SPEED", "Waypoint Speed", { range: [0, 100], step: 0.1 }, "Target speed (m/s) between waypoints in Auto; 0 = use CRUISE_SPEED."],
  ["WP_RADIUS", "Waypoint Radius", { range: [0, 100], step: 0.1 }, "Distance (m) from a waypoint at which it counts as reached."],
  ["WP_OVERSHOOT", "Waypoint Overshoot (legacy)", { range: [0, 10], step: 0.1 }, "Legacy Rover <4.3 cross-track overshoot allowance (m). Removed in 4.3 s-curve refactor; modern firmware shapes corners with WP_ACCEL / WP_JERK instead."],
  ["TURN_RADIUS", "Turn Radius", { range: [0, 10], step: 0.1 }, "Tightest turn (m) that the vehicle can make at low speed."],
  ["TURN_MAX_G", "Turn Max G (legacy)", { range: [0.1, 10], step: 0.1 }, "Legacy Rover <4.3 name. Modern firmware reports ATC_TURN_MAX_G (same unit g, same range)."],
  ["NAVL1_PERIOD", "L1 Period (legacy)", { range: [1, 60], step: 1, notes: ROVER_NAVIGATION_NOTES }, "Legacy Rover <4.3 L1-nav-controller period (s). L1 nav was retired in 4.3 in favor of the s-curve kinematic path planner — no direct replacement; tune WP_ACCEL / WP_JERK instead."],
  ["NAVL1_DAMPING", "L1 Damping (legacy)", { range: [0.6, 1], step: 0.05, notes: ROVER_NAVIGATION_NOTES }, "Legacy Rover <4.3 L1-nav-controller damping. L1 nav was retired in 4.3; tune the s-curve planner (WP_ACCEL/JERK) instead."],
  ["NAVL1_XTRACK_I", "L1 Crosstrack Integrator (legacy)", { range: [0, 0.1], step: 0.01, notes: ROVER_NAVIGATION_NOTES }, "Legacy Rover <4.3 L1 crosstrack-integrator gain. L1 nav was retired in 4.3 — crosstrack is now controlled by the s-curve planner."],
  ["WP_ACCEL", "Waypoint Acceleration", { range: [0, 100], step: 0.1, notes: ROVER_NAVIGATION_NOTES }, "Acceleration (m/s/s) used between waypoints; 0 = use ATC_ACCEL_MAX."],
  ["WP_JERK", "Waypoint Jerk", { range: [0, 100], step: 0.1, notes: ROVER_NAVIGATION_NOTES }, "Rate of change of acceleration (m/s/s/s) between waypoints; 0 = same as acceleration."],
  ["ATC_TURN_MAX_G", "Turn Max G", { range: [0.1, 10], step: 0.01, notes: ROVER_NAVIGATION_NOTES }, "Maximum cornering lateral acceleration (g). Modern AR_AttitudeControl name; older firmware reports TURN_MAX_G with the same unit and range."],
])
