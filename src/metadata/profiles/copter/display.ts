// What a multicopter shows its pilot: on-screen display and video transmitter.
import { type Definitions, definitions } from "../../tables/definitions"
import {
  CELL_COUNT_NAMES,
  OSD_CHANNEL_NAMES,
  OSD_MESSAGE_CATEGORY_BIT_NAMES,
  OSD_MESSAGE_STYLE_NAMES,
  OSD_SWITCH_METHOD_NAMES,
  OSD_TYPE_NAMES,
  VTX_ENABLE_NAMES,
  VTX_OPTION_BIT_NAMES,
  VTX_TRANSPORT_BIT_NAMES,
} from "../../tables/displayNames"
import {
  MSP_OSD_NOTES,
  OSD_SWITCH_NOTES,
  OSD_TYPE_NOTES,
  VTX_ENABLE_NOTES,
  VTX_FREQUENCY_NOTES,
  VTX_OPTIONS_NOTES,
  VTX_POWER_NOTES,
} from "../../tables/notes"
import { DISABLED_ENABLED_NAMES } from "../../tables/outputsNames"

// biome-ignore format: one definition a line
export const OSD: Definitions = definitions("osd", [
  ["OSD_TYPE", "OSD Backend", { range: [0, 5], names: OSD_TYPE_NAMES, reboot: true, notes: OSD_TYPE_NOTES }, "What draws the on-screen display: a chip on the board, or the digital video system."],
  ["OSD_CHAN", "OSD Screen Channel", { range: [0, 16], names: OSD_CHANNEL_NAMES, notes: OSD_SWITCH_NOTES }, "RC channel that switches between OSD screens."],
  ["OSD_SW_METHOD", "OSD Switch Method", { range: [0, 2], names: OSD_SWITCH_METHOD_NAMES, notes: OSD_SWITCH_NOTES }, "How the switch channel selects an OSD screen."],
  ["OSD_MSG_ABBR", "Abbreviate Messages", { range: [0, 1], names: DISABLED_ENABLED_NAMES }, "Apply a built-in shorthand dictionary to the MESSAGE panel so common text is shorter and fits without scrolling (e.g. \"PreArm:\" → \"PA:\", \"Arming motors\" → \"ARMED\")."],
  ["OSD_MSG_STYLE", "Message Style", { range: [0, 1], names: OSD_MESSAGE_STYLE_NAMES, notes: ["The analog OSD (OSD_TYPE 1) renders both blink and invert.", "The MSP DisplayPort OSD renders blink only.", "Messages of CRITICAL and above always blink."] }, "Visual emphasis for the MESSAGE panel by severity: CRITICAL and above blink, ERROR and WARNING invert. Display-only and safe on an armed vehicle."],
  ["OSD_MSG_CAT", "Message Categories", { range: [0, 1023], names: OSD_MESSAGE_CATEGORY_BIT_NAMES, bits: true, notes: ["Categories are matched by keyword against the text of each message.", "0 shows all messages."] }, "Category allow-list for the MESSAGE panel. Tick the categories to show; leave all unticked (0) to show everything. CRITICAL-and-above messages are always shown regardless of this filter."],
])

// biome-ignore format: one definition a line
export const MSP_DISPLAY: Definitions = definitions("osd", [
  ["MSP_OPTIONS", "MSP Options", { range: [0, 7], notes: MSP_OSD_NOTES }, "Bitmask that adjusts how the autopilot talks to MSP displays."],
  ["MSP_OSD_NCELLS", "MSP Cell Count", { range: [0, 14], names: CELL_COUNT_NAMES, notes: MSP_OSD_NOTES }, "Number of battery cells reported to MSP displays for the average cell voltage. Auto works it out from the voltage."],
])

// biome-ignore format: one definition a line
export const VIDEO_TRANSMITTER: Definitions = definitions("vtx", [
  ["VTX_ENABLE", "VTX Control", { names: VTX_ENABLE_NAMES, notes: VTX_ENABLE_NOTES }, "Let the autopilot control the video transmitter."],
  ["VTX_FREQ", "VTX Frequency", { unit: "MHz", range: [0, 6000], step: 1, notes: VTX_FREQUENCY_NOTES }, "Frequency on which the video transmitter sends."],
  ["VTX_POWER", "VTX Power", { unit: "mW", range: [0, 5000], step: 1, notes: VTX_POWER_NOTES }, "Transmit power asked of the video transmitter."],
  ["VTX_MAX_POWER", "VTX Max Power", { unit: "mW", range: [0, 5000], step: 1, notes: VTX_POWER_NOTES }, "Highest transmit power that the video transmitter may be set to."],
  ["VTX_OPTIONS", "VTX Advanced Options", { range: [0, 255], step: 1, names: VTX_OPTION_BIT_NAMES, bits: true, notes: VTX_OPTIONS_NOTES }, "Pit mode and protocol details of the video transmitter control."],
  ["VTX_TYPES", "VTX Transports", { range: [0, 15], step: 1, names: VTX_TRANSPORT_BIT_NAMES, bits: true }, "Which control transports are allowed to drive the VTX. Clear a bit to forbid that transport. MSP is the newest provider."],
])
