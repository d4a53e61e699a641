// Every parameter that the program knows of a multicopter.
import { buildNetworkingDefinitions } from "../../families/network"
import { buildOsdElementDefinitions, buildOsdScreenDefinitions } from "../../families/osd"
import { buildPeripheralDefinitions } from "../../families/peripherals"
import {
  buildRcOptionDefinitions,
  buildRcReversedDefinitions,
  buildSerialPortDefinitions,
  buildServoOutputDefinitions,
} from "../../families/ports"
import { buildRcLogicDefinitions } from "../../families/rcLogic"
import type { Definitions } from "../../tables/definitions"
import { SERIAL_PORT_NOTES } from "../../tables/notes"
import { GPS } from "../gpsReceivers"
import { HARMONIC_NOTCHES, RATE_FILTERS, RATE_GAINS, SENSOR_FILTERS } from "./controller"
import { MSP_DISPLAY, OSD, VIDEO_TRANSMITTER } from "./display"
import { ACCELERATION_LIMITS, ACRO_RATES, FEEL_AND_LOITER, LOOP_AND_AUTOTUNE } from "./flightFeel"
import {
  AIRFRAME,
  GPS_DETAILS_AND_CAMERA,
  IMU_SELECTION,
  MOUNTING_AND_COMPASS,
  SERIAL_PASSTHROUGH,
} from "./hardware"
import { LOGGING, MOTOR_PROTOCOL, MOTORS_AND_SIGNALS } from "./outputs"
import { MODE_CHANNEL, MODE_SLOTS, RECEIVER, STICK_ENDPOINTS } from "./radio"
import { BATTERY, BATTERY_ACTIONS, BATTERY_LOW, FENCE, LINK_AND_EKF, RADIO_AND_ARMING } from "./safety"

/**
 * Merges the hand-written tables of this folder with definitions generated by the family builders
 * into one object keyed by parameter id. All of it runs once, when the module loads. The screen
 * numbers here drive both kinds of OSD definitions, so adding a 5 would generate elements and
 * screen settings for a fifth screen alike.
 */
const OSD_SCREENS = [1, 2, 3, 4]

/**
 * Order matters in two ways. If two tables hold the same id, the later spread wins, though the key
 * keeps the place of its first appearance; and code that walks the object meets the parameters in
 * this order. `map` calls each OSD builder with the screen number first and the array index
 * second, so a builder that gained an optional second parameter would receive 0 to 3 there.
 */
export const COPTER_PARAMETERS: Definitions = {
  ...AIRFRAME,
  ...buildPeripheralDefinitions(),
  ...MOUNTING_AND_COMPASS,
  ...buildRcOptionDefinitions(5, 16),
  ...buildRcReversedDefinitions(16),
  ...buildSerialPortDefinitions(SERIAL_PORT_NOTES),
  ...SERIAL_PASSTHROUGH,
  ...buildNetworkingDefinitions(),
  ...buildRcLogicDefinitions(),
  ...GPS,
  ...GPS_DETAILS_AND_CAMERA,
  ...OSD,
  ...Object.assign({}, ...OSD_SCREENS.map(buildOsdElementDefinitions)),
  ...Object.assign({}, ...OSD_SCREENS.map(buildOsdScreenDefinitions)),
  ...MSP_DISPLAY,
  ...VIDEO_TRANSMITTER,
  ...BATTERY,
  ...BATTERY_LOW,
  ...FENCE,
  ...BATTERY_ACTIONS,
  ...FEEL_AND_LOITER,
  ...MODE_SLOTS,
  ...MODE_CHANNEL,
  ...RADIO_AND_ARMING,
  ...LOOP_AND_AUTOTUNE,
  ...IMU_SELECTION,
  ...LINK_AND_EKF,
  ...RECEIVER,
  ...STICK_ENDPOINTS,
  ...ACRO_RATES,
  ...ACCELERATION_LIMITS,
  ...RATE_GAINS,
  ...RATE_FILTERS,
  ...MOTOR_PROTOCOL,
  ...SENSOR_FILTERS,
  ...HARMONIC_NOTCHES,
  ...MOTORS_AND_SIGNALS,
  ...buildServoOutputDefinitions(32),
  ...LOGGING,
}
