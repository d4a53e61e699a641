// Soaring in thermals, and keeping clear of other aircraft.

import { type Definitions, definitions } from "../../tables/definitions"
import {
  ADSB_EMITTER_TYPE_NAMES,
  ADSB_LATERAL_OFFSET_NAMES,
  ADSB_LENGTH_WIDTH_NAMES,
  ADSB_LOGGING_NAMES,
  ADSB_LONGITUDINAL_OFFSET_NAMES,
  ADSB_OPTION_BIT_NAMES,
  ADSB_RF_CAPABILITY_BIT_NAMES,
  ADSB_RF_SELECT_BIT_NAMES,
  ADSB_TYPE_NAMES,
  AVOIDANCE_FAIL_ACTION_NAMES,
  AVOIDANCE_RECOVERY_NAMES,
  AVOIDANCE_WARN_ACTION_NAMES,
} from "./adsbNames"
import { PLANE_DISABLE_ENABLE_NAMES } from "./names"
import { ADSB_AVOIDANCE_NOTES, ADSB_NOTES, SOARING_NOTES } from "./notes"

// biome-ignore format: one definition a line
export const SOARING: Definitions = definitions("soaring", [
  ["SOAR_ENABLE", "Enable Soaring", { names: PLANE_DISABLE_ENABLE_NAMES }, "Let the aircraft look for thermals and circle in them."],
  ["SOAR_VSPEED", "Thermal Trigger", { range: [0, 10], step: 0.1, unit: "m/s" }, "Rate of climb of the air above which the aircraft begins to circle."],
  ["SOAR_Q1", "Thermal Strength Noise", { range: [0.0001, 0.01], step: 0.0001 }, "How quickly the estimated strength of a thermal may change."],
  ["SOAR_Q2", "Thermal Position Noise", { range: [0.01, 1], step: 0.01 }, "How quickly the estimated place and size of a thermal may change."],
  ["SOAR_R", "Measurement Noise", { range: [0.01, 1], step: 0.01 }, "How noisy the measured climb of the air is taken to be. Higher follows it more slowly."],
  ["SOAR_DIST_AHEAD", "First Guess Distance", { range: [0, 100], step: 1, unit: "m" }, "How far ahead the centre of a new thermal is assumed."],
  ["SOAR_MIN_THML_S", "Minimum Thermalling Time", { range: [0, 600], step: 1, unit: "s" }, "Time that the aircraft stays in a thermal before it may leave."],
  ["SOAR_MIN_CRSE_S", "Minimum Cruising Time", { range: [0, 600], step: 1, unit: "s" }, "Time that the aircraft cruises before it may enter the next thermal."],
  ["SOAR_POLAR_CD0", "Zero-Lift Drag", { range: [0.005, 0.5], step: 0.001 }, "Drag coefficient of the aircraft without lift, for its glide polar."],
  ["SOAR_POLAR_B", "Induced Drag", { range: [0.005, 0.05], step: 0.001 }, "Factor of the drag caused by lift, for the glide polar."],
  ["SOAR_POLAR_K", "Wing Loading Factor", { range: [20, 400], step: 1, unit: "m²/s²" }, "Ties airspeed to lift: weight over half the air density times the wing area."],
  ["SOAR_ALT_MAX", "Maximum Soaring Altitude", { range: [0, 5000], step: 1, unit: "m" }, "Height above home at which the aircraft leaves a thermal."],
  ["SOAR_ALT_MIN", "Minimum Soaring Altitude", { range: [0, 1000], step: 1, unit: "m" }, "Height above home below which the aircraft stops soaring and climbs with its motor."],
  ["SOAR_ALT_CUTOFF", "Motor Cut-Off Altitude", { range: [0, 5000], step: 1, unit: "m" }, "Height above home at which the motor stops and gliding begins."],
  ["SOAR_MAX_DRIFT", "Maximum Drift", { range: [-1, 1000], step: 1, unit: "m" }, "How far the wind may carry a circling aircraft from where it entered the thermal. -1 disables the limit."],
  ["SOAR_MAX_RADIUS", "Maximum Distance", { range: [-1, 1000], step: 1, unit: "m" }, "How far from home a thermal may take the aircraft. -1 disables the limit."],
  ["SOAR_THML_BANK", "Thermalling Bank Angle", { range: [20, 50], step: 1, unit: "deg" }, "Bank angle held while circling."],
  ["SOAR_THML_ARSPD", "Thermalling Airspeed", { range: [0, 50], step: 0.1, unit: "m/s" }, "Airspeed held while circling. 0 uses the cruise airspeed."],
  ["SOAR_CRSE_ARSPD", "Soaring Cruise Airspeed", { range: [-1, 50], step: 0.1, unit: "m/s" }, "Airspeed between thermals. 0 uses the cruise airspeed, -1 works out the best one."],
  ["SOAR_THML_FLAP", "Thermalling Flap", { range: [0, 100], step: 1, unit: "%" }, "Flap applied while circling."],
], { notes: SOARING_NOTES })

// biome-ignore format: one definition a line
export const ADSB: Definitions = definitions("adsb", [
  ["ADSB_TYPE", "ADS-B Device", { names: ADSB_TYPE_NAMES, reboot: true }, "Type of the ADS-B transceiver connected."],
  ["ADSB_LIST_MAX", "Traffic List Size", { range: [1, 100], step: 1, reboot: true }, "Number of other aircraft that are tracked at most."],
  ["ADSB_LIST_RADIUS", "Traffic List Radius", { range: [0, 100000], step: 1, unit: "m" }, "Distance within which other aircraft are tracked. 0 tracks all."],
  ["ADSB_ICAO_ID", "ICAO Address", { range: [-1, 16777215], step: 1 }, "Identification of this aircraft. 0 makes up an address, -1 leaves the device's own."],
  ["ADSB_EMIT_TYPE", "Emitter Category", { names: ADSB_EMITTER_TYPE_NAMES }, "What kind of aircraft the transponder reports."],
  ["ADSB_LEN_WIDTH", "Aircraft Size", { names: ADSB_LENGTH_WIDTH_NAMES }, "Length and width that the transponder reports."],
  ["ADSB_OFFSET_LAT", "GPS Lateral Offset", { names: ADSB_LATERAL_OFFSET_NAMES }, "How far the GPS antenna sits from the centre line."],
  ["ADSB_OFFSET_LON", "GPS Longitudinal Offset", { names: ADSB_LONGITUDINAL_OFFSET_NAMES }, "Whether the sensor itself corrects for the antenna's place along the fuselage."],
  ["ADSB_RF_SELECT", "RF Select", { names: ADSB_RF_SELECT_BIT_NAMES, bits: true }, "Whether the transceiver listens, transmits, or both."],
  ["ADSB_SQUAWK", "Squawk Code", { range: [0, 7777], step: 1 }, "Transponder code given by air traffic control, four digits from 0 to 7."],
  ["ADSB_RF_CAPABLE", "RF Capability", { names: ADSB_RF_CAPABILITY_BIT_NAMES, bits: true }, "Which ADS-B signals the device can receive and send."],
  ["ADSB_LIST_ALT", "Traffic List Altitude", { range: [0, 32767], step: 1, unit: "m" }, "Height difference within which other aircraft are tracked. 0 tracks all."],
  ["ADSB_OPTIONS", "ADS-B Options", { names: ADSB_OPTION_BIT_NAMES, bits: true }, "Special functions of the ADS-B device."],
  ["ADSB_LOG", "ADS-B Logging", { names: ADSB_LOGGING_NAMES }, "Which other aircraft are written to the onboard log."],
], { notes: ADSB_NOTES })

// biome-ignore format: one definition a line
export const AVOIDANCE: Definitions = definitions("adsb", [
  ["AVD_ENABLE", "Enable Avoidance", { range: [0, 1] }, "Keep clear of other aircraft reported by ADS-B."],
  ["AVD_F_ACTION", "Fail Action", { names: AVOIDANCE_FAIL_ACTION_NAMES }, "What the aircraft does when another one comes within the fail distance."],
  ["AVD_W_ACTION", "Warn Action", { names: AVOIDANCE_WARN_ACTION_NAMES }, "What the aircraft does when another one comes within the warn distance."],
  ["AVD_F_RCVRY", "Recovery", { names: AVOIDANCE_RECOVERY_NAMES }, "What the aircraft does once the other one is clear."],
  ["AVD_OBS_MAX", "Maximum Obstacles", { range: [0], step: 1 }, "Number of other aircraft that are watched at most."],
  ["AVD_W_TIME", "Warn Time", { range: [0], step: 1, unit: "s" }, "How far ahead a close encounter is predicted for the warning."],
  ["AVD_F_TIME", "Fail Time", { range: [0], step: 1, unit: "s" }, "How far ahead a close encounter is predicted for the evasion."],
  ["AVD_W_DIST_XY", "Warn Distance (horizontal)", { range: [0], step: 1, unit: "m" }, "Horizontal distance that starts the warning."],
  ["AVD_F_DIST_XY", "Fail Distance (horizontal)", { range: [0], step: 1, unit: "m" }, "Horizontal distance that starts the evasion."],
  ["AVD_W_DIST_Z", "Warn Distance (vertical)", { range: [0], step: 1, unit: "m" }, "Height difference that starts the warning."],
  ["AVD_F_DIST_Z", "Fail Distance (vertical)", { range: [0], step: 1, unit: "m" }, "Height difference that starts the evasion."],
  ["AVD_F_ALT_MIN", "Minimum Avoidance Altitude", { range: [0], step: 1, unit: "m" }, "Height above home below which the aircraft does not evade."],
], { notes: ADSB_AVOIDANCE_NOTES })
