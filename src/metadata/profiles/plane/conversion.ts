// How a QuadPlane changes between hover and forward flight: transitions, tiltrotors, tailsitters.

import { type Definitions, definitions } from "../../tables/definitions"
import {
  PLANE_DISABLE_ENABLE_NAMES,
  QUADPLANE_RTL_MODE_NAMES,
  QUADPLANE_TILT_MOTOR_BIT_NAMES,
  QUADPLANE_TILT_TYPE_NAMES,
  QUADPLANE_TRANSITION_FAIL_ACTION_NAMES,
  TAILSITTER_ENABLE_NAMES,
  TAILSITTER_GAIN_SCALING_BIT_NAMES,
  TAILSITTER_INPUT_BIT_NAMES,
  TAILSITTER_MOTOR_BIT_NAMES,
} from "./names"

// biome-ignore format: one definition a line
export const TRANSITION: Definitions = definitions("vtol-transition", [
  ["Q_TRANSITION_MS", "Transition Time", { range: [500, 30000], step: 100, unit: "ms" }, "Time over which the lift motors fade out once the aircraft has reached its minimum airspeed."],
  ["Q_TRANS_DECEL", "Transition Deceleration", { range: [0.2, 5], step: 0.1, unit: "m/s²" }, "Deceleration used to plan the approach to a VTOL landing."],
  ["Q_TRANS_FAIL", "Transition Failure Time", { range: [0, 20], step: 1, unit: "s" }, "Longest time that a transition to forward flight may take. 0 disables the check."],
  ["Q_TRANS_FAIL_ACT", "Transition Failure Action", { names: QUADPLANE_TRANSITION_FAIL_ACTION_NAMES }, "What the aircraft does when a transition takes too long."],
  ["Q_RTL_MODE", "VTOL RTL Mode", { names: QUADPLANE_RTL_MODE_NAMES }, "Whether RTL ends with a VTOL landing, and how it gets there."],
])

// biome-ignore format: one definition a line
export const TILTROTOR: Definitions = definitions("vtol-tiltrotor", [
  ["Q_TILT_ENABLE", "Enable Tiltrotor", { names: PLANE_DISABLE_ENABLE_NAMES, reboot: true }, "Turn on the tiltrotor functions."],
  ["Q_TILT_MASK", "Tilting Motors", { names: QUADPLANE_TILT_MOTOR_BIT_NAMES, bits: true }, "Motors that tilt forward for forward flight."],
  ["Q_TILT_TYPE", "Tilt Mechanism", { names: QUADPLANE_TILT_TYPE_NAMES }, "How the tilt servos move and whether they steer the yaw."],
  ["Q_TILT_MAX", "Maximum VTOL Tilt", { range: [20, 80], step: 1, unit: "deg" }, "Forward tilt up to which the motors still count as lift motors."],
  ["Q_TILT_RATE_UP", "Tilt Rate Up", { range: [10, 300], step: 1, unit: "deg/s" }, "How fast the motors tilt toward vertical."],
  ["Q_TILT_RATE_DN", "Tilt Rate Down", { range: [0, 300], step: 1, unit: "deg/s" }, "How fast the motors tilt toward forward flight. 0 uses Q_TILT_RATE_UP."],
  ["Q_TILT_YAW_ANGLE", "Vectored Yaw Angle", { range: [0, 30], step: 1, unit: "deg" }, "How far the motors tilt back beyond vertical to steer the yaw."],
  ["Q_TILT_FIX_ANGLE", "Forward-Flight Tilt Steering", { range: [0, 30], step: 1, unit: "deg" }, "How far the motors tilt from forward to steer in forward flight."],
  ["Q_TILT_FIX_GAIN", "Forward-Flight Tilt Gain", { range: [0, 1], step: 0.01 }, "How strongly the tilt steers in forward flight."],
  ["Q_TILT_WING_FLAP", "Tilt Angle as Flap", { range: [0, 15], step: 1, unit: "deg" }, "Tilt that is used as flap on aircraft whose wing tilts with the motors."],
])

// biome-ignore format: one definition a line
export const TAILSITTER: Definitions = definitions("vtol-tailsitter", [
  ["Q_TAILSIT_ENABLE", "Enable Tailsitter", { names: TAILSITTER_ENABLE_NAMES, reboot: true }, "Turn on the tailsitter functions. \"Enable Always\" also stabilises in forward flight with the motors alone."],
  ["Q_TAILSIT_ANGLE", "Transition Angle to Forward Flight", { range: [5, 80], step: 1, unit: "deg" }, "Pitch angle at which the transition to forward flight is complete."],
  ["Q_TAILSIT_ANG_VT", "Transition Angle to Hover", { range: [0, 80], step: 1, unit: "deg" }, "Pitch angle at which the transition to hover is complete. 0 uses Q_TAILSIT_ANGLE."],
  ["Q_TAILSIT_INPUT", "Tailsitter Stick Input", { names: TAILSITTER_INPUT_BIT_NAMES, bits: true }, "How the sticks act while the aircraft hovers on its tail."],
  ["Q_TAILSIT_RLL_MX", "Maximum Hover Roll Angle", { range: [0, 80], step: 1, unit: "deg" }, "Largest roll angle in hover. 0 uses Q_ANGLE_MAX."],
  ["Q_TAILSIT_MOTMX", "Motors in Forward Flight", { names: TAILSITTER_MOTOR_BIT_NAMES, bits: true }, "Motors that keep running in forward flight."],
  ["Q_TAILSIT_VFGAIN", "Vectored Thrust Gain, Forward Flight", { range: [0, 1], step: 0.01 }, "How strongly vectored thrust steers in forward flight."],
  ["Q_TAILSIT_VHGAIN", "Vectored Thrust Gain, Hover", { range: [0, 1], step: 0.01 }, "How strongly vectored thrust steers in hover."],
  ["Q_TAILSIT_VHPOW", "Vectored Thrust Power", { range: [0, 4], step: 0.1 }, "How much more the vectored thrust steers when the pitch error is large."],
  ["Q_TAILSIT_GSCMAX", "Maximum Gain Scaling", { range: [1, 5], step: 0.1 }, "Largest factor by which surface gains are raised at low throttle or speed."],
  ["Q_TAILSIT_GSCMIN", "Minimum Gain Scaling", { range: [0.1, 1], step: 0.1 }, "Smallest factor to which surface gains are lowered at high throttle or speed."],
  ["Q_TAILSIT_GSCMSK", "Gain Scaling Methods", { names: TAILSITTER_GAIN_SCALING_BIT_NAMES, bits: true }, "What the surface gains are scaled by."],
  ["Q_TAILSIT_RAT_FW", "Transition Rate to Forward Flight", { range: [10, 500], step: 1, unit: "deg/s" }, "How fast the nose goes down in the transition to forward flight."],
  ["Q_TAILSIT_RAT_VT", "Transition Rate to Hover", { range: [10, 500], step: 1, unit: "deg/s" }, "How fast the nose comes up in the transition to hover."],
  ["Q_TAILSIT_THR_VT", "Transition Throttle to Hover", { range: [-1, 100], step: 1, unit: "%" }, "Throttle held in the transition to hover. -1 uses the hover throttle."],
  ["Q_TAILSIT_VT_R_P", "Hover Surface Roll Gain", { range: [0, 2], step: 0.01 }, "How strongly the control surfaces help with roll in hover."],
  ["Q_TAILSIT_VT_P_P", "Hover Surface Pitch Gain", { range: [0, 2], step: 0.01 }, "How strongly the control surfaces help with pitch in hover."],
  ["Q_TAILSIT_VT_Y_P", "Hover Surface Yaw Gain", { range: [0, 2], step: 0.01 }, "How strongly the control surfaces help with yaw in hover."],
])
