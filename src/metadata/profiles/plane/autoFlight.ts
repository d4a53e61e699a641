// How a plane flies by itself: height and speed, tracks, missions and landings.

import { type Definitions, definitions } from "../../tables/definitions"
import { DISABLED_ENABLED_NAMES } from "../../tables/outputsNames"
import { LAND_THEN_NEUTRAL_NAMES, LANDING_TYPE_NAMES, RTL_AUTOLAND_NAMES } from "./names"
import {
  AUTO_LANDING_NOTES,
  L1_NAVIGATION_NOTES,
  MISSION_GEOMETRY_NOTES,
  TECS_LANDING_NOTES,
  TECS_NOTES,
  TECS_TAKEOFF_NOTES,
} from "./notes"

// biome-ignore format: one definition a line
export const TECS: Definitions = definitions("tecs", [
  ["TECS_CLMB_MAX", "Maximum Climb Rate", { range: [0.1, 20], step: 0.1 }, "Fastest climb (m/s) that the aircraft can hold at full throttle and cruise airspeed."],
  ["TECS_SINK_MIN", "Minimum Sink Rate", { range: [0.1, 10], step: 0.1 }, "Sink rate (m/s) at idle throttle and cruise airspeed."],
  ["TECS_SINK_MAX", "Maximum Descent Rate", { range: [0, 20], step: 0.1 }, "Fastest descent (m/s) that the controller asks for. Keep it within what the airframe can do without overspeeding."],
  ["TECS_TIME_CONST", "Controller Time Constant", { range: [3, 10], step: 0.2 }, "Time constant (s) of the speed and height loops. Lower follows demands faster, higher is calmer."],
  ["TECS_THR_DAMP", "Throttle Damping", { range: [0.1, 1], step: 0.1 }, "Damping on throttle changes. Raise it when speed and height swing."],
  ["TECS_PTCH_DAMP", "Pitch Damping", { range: [0.1, 1], step: 0.1 }, "Damping on pitch changes. Raise it when the pitch hunts."],
  ["TECS_INTEG_GAIN", "Integrator Gain", { range: [0, 0.5], step: 0.02 }, "How quickly lasting speed and height errors are trimmed away."],
  ["TECS_SPDWEIGHT", "Speed/Height Weighting", { range: [0, 2], step: 0.1 }, "Pitch/throttle mix for height vs airspeed errors. 0 = pitch holds altitude, 2 = pitch holds airspeed (gliders), 1 = blended."],
  ["TECS_PITCH_MAX", "Maximum Auto Pitch Up", { range: [0, 45], step: 1 }, "Highest pitch angle (deg) in automatic throttle modes. 0 uses the attitude limit."],
  ["TECS_PITCH_MIN", "Maximum Auto Pitch Down", { range: [-45, 0], step: 1 }, "Lowest pitch angle (deg) in automatic throttle modes. 0 uses the attitude limit."],
  ["TECS_RLL2THR", "Bank-Angle Throttle Compensation", { range: [5, 30], step: 1 }, "Gain from bank angle to throttle to offset drag in turns. Roughly 10× the sink rate (m/s) caused by a 45° turn."],
  ["TECS_VERT_ACC", "Vertical Acceleration Limit", { unit: "m/s/s", range: [1, 10], step: 0.5 }, "Vertical acceleration that the controller may use to correct height and speed."],
  ["TECS_HGT_OMEGA", "Height Filter Frequency", { unit: "rad/s", range: [1, 5], step: 0.05 }, "How far the height estimate trusts the barometer over the accelerometers. Higher follows the barometer more."],
  ["TECS_SPD_OMEGA", "Speed Filter Frequency", { unit: "rad/s", range: [0.5, 2], step: 0.05 }, "How far the speed estimate trusts the airspeed sensor over the accelerometers. Higher follows the sensor more."],
  ["TECS_HDEM_TCONST", "Height Demand Time Constant", { unit: "s", range: [1, 5], step: 0.2 }, "Time constant of the filter that smooths height demands."],
  ["TECS_PTCH_FF_V0", "Pitch Feed-Forward Baseline Airspeed", { unit: "m/s", range: [5, 50], step: 0.1 }, "Airspeed at which the pitch feed-forward adds nothing."],
  ["TECS_PTCH_FF_K", "Pitch Feed-Forward Gain", { range: [-5, 0], step: 0.05 }, "Gain (negative) for the pitch feed-forward from airspeed. 0 disables; tune against gentle altitude pulses at cruise."],
], { notes: TECS_NOTES })

// biome-ignore format: one definition a line
export const TECS_LANDING: Definitions = definitions("tecs-landing", [
  ["TECS_LAND_ARSPD", "Landing Approach Airspeed", { unit: "m/s", range: [-1, 127], step: 1 }, "Target airspeed (m/s) during landing approach. Negative targets the midpoint between AIRSPEED_MIN and AIRSPEED_CRUISE (a slower approach than cruise)."],
  ["TECS_LAND_THR", "Landing Cruise Throttle", { unit: "%", range: [-1, 100], step: 0.1 }, "Cruise throttle (%) during landing approach. -1 inherits TRIM_THROTTLE."],
  ["TECS_LAND_DAMP", "Landing Pitch Controller Damping", { range: [0.1, 1], step: 0.1 }, "Pitch damping during the flare."],
  ["TECS_LAND_PMAX", "Landing Maximum Pitch", { unit: "deg", range: [-5, 40], step: 1 }, "Highest pitch angle during the final stage of a landing."],
  ["TECS_LAND_TCONST", "Landing Time Constant", { unit: "s", range: [1, 5], step: 0.2 }, "Time constant used in the landing approach in place of the cruise one."],
  ["TECS_LAND_TDAMP", "Landing Throttle Damping", { range: [0, 1], step: 0.1 }, "Throttle damping during landing. 0 inherits TECS_THR_DAMP."],
  ["TECS_LAND_IGAIN", "Landing Integrator Gain", { range: [0, 0.5], step: 0.02 }, "Integrator gain during landing. 0 inherits TECS_INTEG_GAIN."],
  ["TECS_LAND_PDAMP", "Landing Pitch Damping", { range: [0, 1], step: 0.1 }, "Pitch damping during landing. 0 inherits TECS_PTCH_DAMP."],
  ["TECS_APPR_SMAX", "Approach Maximum Sink Rate", { unit: "m/s", range: [0, 20], step: 0.1 }, "Fastest descent during the landing approach. 0 uses TECS_SINK_MAX."],
  ["TECS_FLARE_HGT", "Flare Holdoff Height", { unit: "m", range: [0, 15], step: 0.1 }, "Height below which the flare holds its sink rate instead of following the slope."],
], { notes: TECS_LANDING_NOTES })

// biome-ignore format: one definition a line
export const TECS_TAKEOFF: Definitions = definitions("tecs-takeoff", [
  ["TECS_TKOFF_IGAIN", "Takeoff Integrator Gain", { range: [0, 0.5], step: 0.02 }, "Integrator gain used during takeoff. 0 inherits TECS_INTEG_GAIN."],
], { notes: TECS_TAKEOFF_NOTES })

// biome-ignore format: one definition a line
export const NAVIGATION: Definitions = definitions("navigation", [
  ["NAVL1_PERIOD", "L1 Control Period", { range: [1, 60], step: 1 }, "How sharply the aircraft turns onto its track (s). Lower is tighter."],
  ["NAVL1_DAMPING", "L1 Damping Ratio", { range: [0.6, 1], step: 0.05 }, "Damping of the path tracking. Raise it when the aircraft overshoots its track."],
  ["NAVL1_XTRACK_I", "L1 Crosstrack Integrator", { range: [0, 0.1], step: 0.01 }, "How quickly a lasting distance from the track is trimmed away."],
  ["NAVL1_LIM_BANK", "Loiter Bank Angle Limit", { range: [0, 89], step: 1 }, "Bank angle (deg) at which a loiter circle is widened at sea level. 0 switches the limit off."],
], { notes: L1_NAVIGATION_NOTES })

// biome-ignore format: one definition a line
export const MISSION: Definitions = definitions("mission", [
  ["WP_RADIUS", "Waypoint Radius", { range: [1, 32767], step: 1 }, "Distance (m) from a waypoint at which the aircraft begins its turn to the next."],
  ["WP_MAX_RADIUS", "Waypoint Maximum Radius", { range: [0, 32767], step: 1 }, "If non-zero, a waypoint is only marked reached within this distance (m); 0 also accepts passing the perpendicular."],
  ["WP_LOITER_RAD", "Loiter Radius", { range: [-32767, 32767], step: 1 }, "Default loiter circle radius (m). Negative loiters counter-clockwise."],
  ["RTL_RADIUS", "RTL Loiter Radius", { range: [-32767, 32767], step: 1 }, "Loiter radius (m) used during RTL. 0 uses WP_LOITER_RAD; negative loiters counter-clockwise."],
  ["RTL_AUTOLAND", "RTL Auto Land", { names: RTL_AUTOLAND_NAMES }, "Whether RTL goes on to an automatic landing, and by which way."],
], { notes: MISSION_GEOMETRY_NOTES })

// biome-ignore format: one definition a line
export const LANDING: Definitions = definitions("landing", [
  ["LAND_TYPE", "Auto-Landing Type", { names: LANDING_TYPE_NAMES }, "How an automatic landing brings the aircraft down."],
  ["LAND_SLOPE_RCALC", "Slope Re-calc Threshold", { range: [0, 5], step: 0.5 }, "Height error (m) seen by the rangefinder above which the glide slope is worked out again."],
  ["LAND_ABORT_DEG", "Auto-Abort Slope Threshold", { range: [0, 90], step: 0.1 }, "Steepness (deg) by which a corrected glide slope may exceed the planned one before the landing is broken off and flown again."],
  ["LAND_PITCH_DEG", "Landing Flare Pitch", { range: [-20, 20], step: 10 }, "Pitch angle (deg) held in the flare."],
  ["LAND_FLARE_ALT", "Flare Altitude", { range: [0, 30], step: 0.1 }, "Height (m) at which the aircraft levels out for touchdown."],
  ["LAND_FLARE_SEC", "Flare Time", { range: [0, 10], step: 0.1 }, "Seconds before touchdown, at the present sink rate, at which the flare begins."],
  ["LAND_PF_ALT", "Pre-Flare Altitude", { range: [0, 30], step: 0.1 }, "Height (m) at which the aircraft slows down for the flare."],
  ["LAND_PF_SEC", "Pre-Flare Time", { range: [0, 10], step: 0.1 }, "Seconds before touchdown at which the aircraft slows down for the flare."],
  ["LAND_PF_ARSPD", "Pre-Flare Airspeed", { range: [0, 30], step: 0.1 }, "Airspeed (m/s) between pre-flare and flare. 0 keeps the approach airspeed."],
  ["LAND_THR_SLEW", "Landing Throttle Slew", { range: [0, 500], step: 1 }, "Throttle change percent per second during an automatic landing (values < 50 not recommended)."],
  ["LAND_DISARMDELAY", "Landing Disarm Delay", { range: [0, 127], step: 1 }, "Seconds after a completed landing before automatic disarm (0 disables)."],
  ["LAND_THEN_NEUTRL", "Servos After Landing", { names: LAND_THEN_NEUTRAL_NAMES }, "What the servos do once the aircraft has landed and disarmed."],
  ["LAND_ABORT_THR", "Abort Landing via Throttle", { names: DISABLED_ENABLED_NAMES }, "Allow a landing abort to be triggered by raising the throttle stick to ≥ 90%."],
  ["LAND_FLAP_PERCNT", "Landing Flap Percentage", { range: [0, 100], step: 1 }, "Flap (%) applied during approach and flare of an automatic landing."],
  ["LAND_FLARE_AIM", "Flare Aim Adjustment", { range: [0, 100], step: 1 }, "How far (%) the aim point is moved ahead to make up for the distance flown in the flare."],
  ["LAND_WIND_COMP", "Headwind Compensation", { range: [0, 100], step: 1 }, "Share (%) of the headwind that is added to the approach airspeed."],
], { notes: AUTO_LANDING_NOTES })
