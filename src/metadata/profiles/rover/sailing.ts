// Sailboats and their wind vanes.
import { type Definitions, definitions } from "../../tables/definitions"
import { DISABLED_ENABLED_NAMES } from "../../tables/outputsNames"
import {
  WIND_SPEED_SENSOR_TYPE_NAMES,
  WIND_VANE_CALIBRATION_NAMES,
  WIND_VANE_PIN_NAMES,
  WIND_VANE_TYPE_NAMES,
} from "./names"
import { SAIL_HEEL_PID_NOTES, SAILING_NOTES, WIND_VANE_NOTES } from "./notes"

// biome-ignore format: one definition a line
export const SAILING: Definitions = definitions("sailing", [
  ["SAIL_ENABLE", "Enable Sailboat", { names: DISABLED_ENABLED_NAMES, reboot: true, notes: SAILING_NOTES }, "Turn on the sailing functions of a sailboat."],
  ["SAIL_ANGLE_MIN", "Sail Min Angle", { unit: "deg", range: [0, 90], step: 1, notes: SAILING_NOTES }, "Mainsheet tight, angle between centerline and boom."],
  ["SAIL_ANGLE_MAX", "Sail Max Angle", { unit: "deg", range: [0, 90], step: 1, notes: SAILING_NOTES }, "Mainsheet loose, angle between centerline and boom. For direct-control rotating masts, the rotation angle at SERVOx_MAX/_MIN; this value can exceed 90 degrees if the linkages can physically rotate the mast past that angle."],
  ["SAIL_ANGLE_IDEAL", "Sail Ideal Angle", { unit: "deg", range: [0, 90], step: 1, notes: SAILING_NOTES }, "Angle between the sail and the apparent wind at which the sail pulls best."],
  ["SAIL_HEEL_MAX", "Sailing Maximum Heel Angle", { unit: "deg", range: [0, 90], step: 1, notes: SAILING_NOTES }, "Heel angle that the sail controller tries not to exceed."],
  ["SAIL_NO_GO_ANGLE", "Sailing No-Go Zone Angle", { unit: "deg", range: [0, 90], step: 1, notes: SAILING_NOTES }, "Closest angle to the true wind at which the boat can still sail."],
  ["SAIL_WNDSPD_MIN", "Sailboat Minimum Wind Speed", { unit: "m/s", range: [0, 5], step: 0.1, notes: SAILING_NOTES }, "Apparent wind speed below which the boat uses its motor instead, if it has one."],
  ["SAIL_XTRACK_MAX", "Sailing Max Cross Track Error", { unit: "m", range: [5, 25], step: 1, notes: SAILING_NOTES }, "The sailboat will tack when it reaches this cross-track error, defining a corridor 2x this value wide; 0 disables."],
  ["SAIL_LOIT_RADIUS", "Sailing Loiter Radius", { unit: "m", range: [0, 20], step: 1, notes: SAILING_NOTES }, "Radius of the circle in which the boat loiters under sail."],
  ["ATC_SAIL_P", "Sail Heel P", { step: 0.001, notes: SAIL_HEEL_PID_NOTES }, "Proportional gain of the sail-heel controller."],
  ["ATC_SAIL_I", "Sail Heel I", { step: 0.001, notes: SAIL_HEEL_PID_NOTES }, "Integral gain of the sail-heel controller."],
  ["ATC_SAIL_D", "Sail Heel D", { step: 0.001, notes: SAIL_HEEL_PID_NOTES }, "Derivative gain of the sail-heel controller."],
  ["ATC_SAIL_FF", "Sail Heel FF", { step: 0.001, notes: SAIL_HEEL_PID_NOTES }, "Sail output given directly for the wanted heel angle, before any correction."],
  ["ATC_SAIL_IMAX", "Sail Heel IMAX", { step: 0.01, notes: SAIL_HEEL_PID_NOTES }, "Most that the integral term may add to the sail output."],
  ["ATC_SAIL_FLTT", "Sail Heel Target Filter", { unit: "Hz", step: 0.1, notes: SAIL_HEEL_PID_NOTES }, "Low-pass filter on the wanted heel angle."],
  ["ATC_SAIL_FLTE", "Sail Heel Error Filter", { unit: "Hz", step: 0.1, notes: SAIL_HEEL_PID_NOTES }, "Low-pass filter on the heel error."],
  ["ATC_SAIL_FLTD", "Sail Heel D Filter", { unit: "Hz", step: 0.1, notes: SAIL_HEEL_PID_NOTES }, "Low-pass filter on the derivative term of the sail-heel controller."],
  ["ATC_SAIL_SMAX", "Sail Heel Slew Limit", { range: [0, 200], step: 0.5, notes: SAIL_HEEL_PID_NOTES }, "Upper limit on the slew rate from the combined sail-heel P and D terms (0 = disabled)."],
])

// biome-ignore format: one definition a line
export const WIND_VANE: Definitions = definitions("windvane", [
  ["WNDVN_TYPE", "Wind Vane Type", { names: WIND_VANE_TYPE_NAMES, reboot: true, notes: WIND_VANE_NOTES }, "Sensor that reports the wind direction."],
  ["WNDVN_DIR_PIN", "Wind Vane Direction Pin", { range: [-1, 127], names: WIND_VANE_PIN_NAMES, notes: WIND_VANE_NOTES }, "Analog input pin of the wind vane's direction signal."],
  ["WNDVN_DIR_V_MIN", "Wind Vane Voltage Minimum", { unit: "V", range: [0, 5], step: 0.01, notes: WIND_VANE_NOTES }, "Lowest voltage that the wind vane gives. When using pin 103, the maximum value of the parameter is 3.3V."],
  ["WNDVN_DIR_V_MAX", "Wind Vane Voltage Maximum", { unit: "V", range: [0, 5], step: 0.01, notes: WIND_VANE_NOTES }, "Highest voltage that the wind vane gives. When using pin 103, the maximum value of the parameter is 3.3V."],
  ["WNDVN_DIR_OFS", "Wind Vane Headwind Offset", { unit: "deg", range: [0, 360], step: 1, notes: WIND_VANE_NOTES }, "Angle that the wind vane reports when the wind comes from straight ahead."],
  ["WNDVN_DIR_FILT", "Wind Vane Direction Filter", { unit: "Hz", step: 0.1, notes: WIND_VANE_NOTES }, "Low-pass filter on the wind direction; a value of -1 disables the filter."],
  ["WNDVN_CAL", "Wind Vane Calibration", { names: WIND_VANE_CALIBRATION_NAMES, notes: WIND_VANE_NOTES }, "Start wind vane calibration by setting this to 1 (direction) or 2 (speed)."],
  ["WNDVN_DIR_DZ", "Wind Vane Deadzone", { unit: "deg", range: [0, 360], step: 1, notes: WIND_VANE_NOTES }, "Gap in the wind vane's travel where it gives no reading."],
  ["WNDVN_SPEED_MIN", "Wind Vane Cutoff Wind Speed", { unit: "m/s", range: [0, 5], step: 0.1, notes: WIND_VANE_NOTES }, "Wind speed below which the wind direction is not trusted."],
  ["WNDVN_SPEED_TYPE", "Wind Speed Sensor Type", { names: WIND_SPEED_SENSOR_TYPE_NAMES, reboot: true, notes: WIND_VANE_NOTES }, "Sensor that reports the wind speed."],
  ["WNDVN_SPEED_PIN", "Wind Speed Sensor Pin", { range: [-1, 127], names: WIND_VANE_PIN_NAMES, notes: WIND_VANE_NOTES }, "Analog input pin of the wind speed signal."],
  ["WNDVN_TEMP_PIN", "Wind Speed Temp Pin", { range: [-1, 127], names: WIND_VANE_PIN_NAMES, notes: WIND_VANE_NOTES }, "Wind speed sensor analog temperature input pin for the Modern Devices Wind Sensor rev. p; set to -1 to disable temperature readings."],
  ["WNDVN_SPEED_OFS", "Wind Speed Voltage Offset", { unit: "V", range: [0, 3.3], step: 0.01, notes: WIND_VANE_NOTES }, "Voltage that the wind speed sensor gives in still air."],
  ["WNDVN_SPEED_FILT", "Wind Speed Filter", { unit: "Hz", step: 0.1, notes: WIND_VANE_NOTES }, "Low-pass filter on the apparent wind speed; a value of -1 disables the filter."],
  ["WNDVN_TRUE_FILT", "True Wind Filter", { unit: "Hz", step: 0.1, notes: WIND_VANE_NOTES }, "Low-pass filter on the true wind; a value of -1 disables the filter."],
])
