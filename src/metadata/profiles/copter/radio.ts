// Receiver and flight modes of a multicopter.
import { type DefinitionRow, type Definitions, definitions } from "../../tables/definitions"
import { COPTER_MODE_NAMES } from "../../tables/flightModes"
import { names } from "../../tables/nameTable"
import {
  MODE_CHANNEL_NOTES,
  RC_ENDPOINT_NOTES,
  RC_LINK_NOTES,
  RC_MAP_NOTES,
  RSSI_CHANNEL_NOTES,
  RSSI_TYPE_NOTES,
} from "../../tables/notes"
import { MODE_CHANNEL_NAMES, RC_OPTION_BIT_NAMES, RSSI_TYPE_NAMES } from "../../tables/outputsNames"

/**
 * Builds the tables that describe a multicopter's receiver and flight-mode parameters, once, when
 * the module loads. Each row holds a parameter name, a label, options and a description. Two
 * tables are written out by hand; the other two are generated from word lists, where a word's
 * place in the list supplies the number in the parameter name. The numbers in the protocol names
 * below are bit positions, since RC_PROTOCOLS uses them with bits set: SBUS and CRSF together are
 * 8 + 512 = 520. The numbering jumps from 16 to 18, so a number can't be inferred from an entry's
 * place.
 */
const RC_PROTOCOL_BIT_NAMES = names(
  "0 All (auto-detect)",
  "1 PPM",
  "2 IBUS",
  "3 SBUS",
  "4 SBUS (non-inverted)",
  "5 DSM",
  "6 SUMD",
  "7 SRXL",
  "8 SRXL2",
  "9 CRSF",
  "10 ST24",
  "11 FPort",
  "12 FPort2",
  "13 FastSBUS",
  "14 DroneCAN",
  "15 Ghost",
  "16 MAVLink Radio",
  "18 SITL UDP",
)

/**
 * Order and length both matter: the six words yield FLTMODE1 to FLTMODE6, and moving one would
 * attach its description to a different parameter.
 */
const POSITIONS = ["first", "second", "third", "fourth", "fifth", "sixth"]

/**
 * The index starts at 0 and the parameters at 1, hence the + 1: "third" has index 2 and gives
 * FLTMODE3. The slots share one table of mode names.
 */
export const MODE_SLOTS: Definitions = definitions(
  "modes",
  POSITIONS.map((position, index) => [
    `FLTMODE${index + 1}`,
    `Flight Mode ${index + 1}`,
    { names: COPTER_MODE_NAMES },
    `Mode assigned to the ${position} switch position.`,
  ]),
)

// biome-ignore format: one definition a line
export const MODE_CHANNEL: Definitions = definitions("modes", [
  ["FLTMODE_CH", "Flight Mode Channel", { range: [0, 16], names: MODE_CHANNEL_NAMES, notes: MODE_CHANNEL_NOTES }, "RC channel whose position selects the flight mode."],
  ["MODE_CH", "Legacy Mode Channel", { range: [0, 16], names: MODE_CHANNEL_NAMES, notes: ["Prefer FLTMODE_CH when both parameters are present on the target.", ...MODE_CHANNEL_NOTES] }, "Former name of the flight-mode channel, still reported by some firmware."],
])

// biome-ignore format: one definition a line
export const RECEIVER: Definitions = definitions("radio", [
  ["RCMAP_ROLL", "Roll Channel Map", { range: [1, 16], step: 1, reboot: true, notes: RC_MAP_NOTES }, "RC channel that carries the roll stick."],
  ["RCMAP_PITCH", "Pitch Channel Map", { range: [1, 16], step: 1, reboot: true, notes: RC_MAP_NOTES }, "RC channel that carries the pitch stick."],
  ["RCMAP_THROTTLE", "Throttle Channel Map", { range: [1, 16], step: 1, reboot: true, notes: RC_MAP_NOTES }, "RC channel that carries the throttle stick."],
  ["RCMAP_YAW", "Yaw Channel Map", { range: [1, 16], step: 1, reboot: true, notes: RC_MAP_NOTES }, "RC channel that carries the yaw stick."],
  ["RSSI_TYPE", "RSSI Source", { range: [0, 5], names: RSSI_TYPE_NAMES, notes: RSSI_TYPE_NOTES }, "Where the receiver's signal strength is read from."],
  ["RSSI_CHANNEL", "RSSI Channel", { range: [0, 16], step: 1, notes: RSSI_CHANNEL_NOTES }, "RC channel on which the receiver reports its signal strength."],
  ["RSSI_CHAN_LOW", "RSSI Low PWM", { unit: "µs", range: [0, 2000], step: 1, notes: RSSI_CHANNEL_NOTES }, "PWM that stands for no signal."],
  ["RSSI_CHAN_HIGH", "RSSI High PWM", { unit: "µs", range: [0, 2000], step: 1, notes: RSSI_CHANNEL_NOTES }, "PWM that stands for full signal."],
  ["RC_SPEED", "RC Input Rate", { unit: "Hz", range: [1, 500], step: 1, notes: RC_LINK_NOTES }, "How often the outputs to the ESCs are refreshed."],
  ["RC_OPTIONS", "Receiver Options", { range: [0, 65535], step: 1, names: RC_OPTION_BIT_NAMES, bits: true, notes: RC_LINK_NOTES }, "Details of how receiver input is read and checked."],
  ["RC_PROTOCOLS", "RC protocols", { names: RC_PROTOCOL_BIT_NAMES, bits: true, reboot: true }, "Which RC receiver protocols the autopilot will accept. Leave \"All\" to auto-detect, or select a single protocol to avoid mis-detection (CRSF covers ELRS/TBS Crossfire). Reboot required."],
])

/**
 * The place in this list alone ties a stick to its channel: roll to RC1, pitch to RC2, throttle to
 * RC3 and yaw to RC4. The RCMAP_ parameters play no part in it.
 */
const STICKS = ["roll", "pitch", "throttle", "yaw"]

/**
 * flatMap joins the three rows of each stick into one flat list of twelve, so throttle, at index
 * 2, gives RC3_MIN, RC3_MAX and RC3_TRIM. The options of each row are empty because the range,
 * step and notes they have in common are passed once, as the last argument.
 */
export const STICK_ENDPOINTS: Definitions = definitions(
  "radio",
  STICKS.flatMap((stick, index): DefinitionRow[] => [
    [`RC${index + 1}_MIN`, `RC${index + 1} Minimum`, {}, `Minimum calibrated value for ${stick} input.`],
    [`RC${index + 1}_MAX`, `RC${index + 1} Maximum`, {}, `Maximum calibrated value for ${stick} input.`],
    [`RC${index + 1}_TRIM`, `RC${index + 1} Trim`, {}, `Center trim value for ${stick} input.`],
  ]),
  { range: [800, 2200], step: 1, notes: RC_ENDPOINT_NOTES },
)
