// The GPS receivers of copters and planes, which are set up alike.
import { type Definitions, definitions } from "../tables/definitions"
import { GPS_AUTO_CONFIG_NOTES, GPS_RATE_NOTES, GPS_REDUNDANCY_NOTES, GPS_TYPE_NOTES } from "../tables/notes"
import {
  GPS_AUTO_CONFIG_NAMES,
  GPS_AUTO_SWITCH_NAMES,
  GPS_PRIMARY_NAMES,
  GPS_RATE_NAMES,
  GPS_TYPE_NAMES,
} from "../tables/sensorsNames"

// biome-ignore format: one definition a line
export const GPS: Definitions = definitions("peripherals", [
  ["GPS_TYPE", "Primary GPS Type", { range: [0, 26], names: GPS_TYPE_NAMES, reboot: true, notes: GPS_TYPE_NOTES }, "Driver for the primary GPS receiver."],
  ["GPS_TYPE2", "Secondary GPS Type", { range: [0, 26], names: GPS_TYPE_NAMES, reboot: true, notes: ["Disable this if no secondary GPS is attached. Reboot after changes before verifying redundancy.", ...GPS_TYPE_NOTES] }, "Driver for the secondary GPS receiver."],
  ["GPS_AUTO_CONFIG", "GPS Auto Configure", { range: [0, 3], names: GPS_AUTO_CONFIG_NAMES, reboot: true, notes: GPS_AUTO_CONFIG_NOTES }, "Whether the autopilot writes its own settings into the GPS receiver at startup."],
  ["GPS_AUTO_SWITCH", "GPS Auto Switch", { range: [0, 4], names: GPS_AUTO_SWITCH_NAMES, notes: GPS_REDUNDANCY_NOTES }, "How the autopilot chooses between two GPS receivers, or blends them."],
  ["GPS_PRIMARY", "Primary GPS Select", { range: [0, 1], names: GPS_PRIMARY_NAMES, notes: GPS_REDUNDANCY_NOTES }, "Which receiver counts as the primary one when automatic switching is off."],
  ["GPS_RATE_MS", "GPS Update Rate", { unit: "ms", range: [50, 200], step: 1, names: GPS_RATE_NAMES, reboot: true, notes: GPS_RATE_NOTES }, "Time between two position reports of the GPS receiver."],
])
