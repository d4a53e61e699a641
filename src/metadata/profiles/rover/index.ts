// All that the program knows by heart about ArduRover: ground rovers, boats and balance bots.
import type { SetupSection, VehicleMetadata } from "../../../contracts/profiles"
import { buildPeripheralDefinitions } from "../../families/peripherals"
import { buildSerialPortDefinitions } from "../../families/ports"
import { definitions } from "../../tables/definitions"
import { ROVER_MODE_NAMES } from "../../tables/flightModes"
import { SHORT_SERIAL_PORT_NOTES } from "../../tables/notes"
import { MODE_CHANNEL_NAMES } from "../../tables/outputsNames"
import {
  ARMING_AND_VOLTAGES,
  BATTERY,
  LOGGING,
  MOUNTING_AND_COMPASS,
  OSD,
  SIGNAL_STRENGTH,
  VIDEO_TRANSMITTER,
} from "../groundAndWater"
import { appViews, byId, presetGroups, starterPresets } from "../views"
import { ROVER_CATEGORIES } from "./categories"
import { DRIVE, MOTORS, NAVIGATION, SPEED, STEERING } from "./driving"
import { ROVER_MODE_CHANNEL_NOTES, ROVER_STARTER_PRESET_CAUTIONS } from "./notes"
import { SAILING, WIND_VANE } from "./sailing"
import { FAILSAFES, LOG_ROTATION, RECEIVER, SENSORS } from "./setup"

// biome-ignore format: one preset a line
const presets = starterPresets(ROVER_STARTER_PRESET_CAUTIONS, [
  ["starter-rover", "Rover", { FRAME_CLASS: 1 }, ["frame", "rover", "starter"], "Standard wheeled/tracked ground rover."],
  ["starter-boat", "Boat", { FRAME_CLASS: 2 }, ["frame", "boat", "starter"], "Surface watercraft (enables boat-specific behavior such as loiter-at-station)."],
  ["starter-balancebot", "Balance Bot", { FRAME_CLASS: 3 }, ["frame", "balancebot", "starter"], "Two-wheeled self-balancing rover."],
])

/**
 * Yields seven definitions, MODE_CH and MODE1 to MODE6, all filed under the category "modes" of
 * ROVER_CATEGORIES. Slot 3, for example, becomes the id MODE3 with the label "Drive Mode 3" and
 * the same mode names as the other slots. The "as const" keeps each generated entry a tuple with
 * fixed positions (id, label, settings, description); without it the literal would widen to an
 * array of mixed strings and objects. Changing the number of slots also changes the parameter
 * count that the profile test expects.
 */
const driveModes = definitions("modes", [
  [
    "MODE_CH",
    "Mode Channel",
    { range: [0, 16], notes: ROVER_MODE_CHANNEL_NOTES, names: MODE_CHANNEL_NAMES },
    "Receiver channel used to select Rover drive modes.",
  ],
  ...[1, 2, 3, 4, 5, 6].map(
    slot =>
      [
        `MODE${slot}`,
        `Drive Mode ${slot}`,
        { names: ROVER_MODE_NAMES },
        `Mode assigned to switch position ${slot}.`,
      ] as const,
  ),
])

/**
 * The order carries meaning: the link section requires no parameters because its action is what
 * fetches them, and the reboot stands last, after every setting has been looked at. Required
 * parameters are plain strings that the compiler does not tie to the definitions, so renaming
 * MODE_CH in driveModes or CRUISE_SPEED in DRIVE means renaming it here as well. BATT_MONITOR
 * stands in two lists of the power section, since a value of 0 has to be told apart from a
 * parameter that is merely present.
 */
const setupSections: readonly SetupSection[] = [
  {
    id: "link",
    title: "Vehicle Link",
    description: "Bring the Rover online and pull the first parameter snapshot.",
    requiredParameters: [],
    actions: ["request-parameters"],
  },
  {
    id: "sensors",
    title: "Sensors",
    description: "Verify board orientation and compass selection before tuning or driving.",
    requiredParameters: ["AHRS_ORIENTATION", "COMPASS_USE"],
    actions: ["calibrate-accelerometer", "calibrate-level", "calibrate-compass"],
  },
  {
    id: "radio",
    title: "Radio",
    description: "Inspect primary RC input and verify the drive-mode channel.",
    requiredParameters: ["MODE_CH"],
    requiredLiveSignals: ["rc-input"],
  },
  {
    id: "drive",
    title: "Drive Config",
    description: "Confirm cruise speed/throttle and pilot steering behavior before any motion.",
    requiredParameters: ["CRUISE_SPEED", "CRUISE_THROTTLE"],
  },
  {
    id: "power",
    title: "Battery",
    description: "Validate battery monitoring before driving.",
    requiredParameters: ["BATT_MONITOR", "BATT_CAPACITY"],
    requiredNonZeroParameters: ["BATT_MONITOR"],
    requiredLiveSignals: ["battery-telemetry"],
  },
  {
    id: "failsafe",
    title: "Failsafe",
    description: "Review Rover throttle/GCS failsafe and battery failsafe behavior.",
    requiredParameters: [
      "FS_THR_ENABLE",
      "FS_THR_VALUE",
      "FS_ACTION",
      "BATT_FS_VOLTSRC",
      "BATT_LOW_VOLT",
      "BATT_FS_LOW_ACT",
      "BATT_CRT_VOLT",
      "BATT_FS_CRT_ACT",
    ],
    requiredLiveSignals: ["rc-input", "battery-telemetry"],
  },
  {
    id: "verify",
    title: "Verify",
    description: "Final pre-drive review and reboot before any powered testing.",
    requiredParameters: [],
    actions: ["reboot-autopilot"],
  },
]

/**
 * Puts the whole profile together when the module loads. In the parameters a later spread replaces
 * an earlier entry with the same id as a whole, without merging fields: if BATTERY and FAILSAFES
 * both defined one id, the entry of FAILSAFES would stand and the id would count once. Moving a
 * line can therefore change the result wherever ids overlap. A new list of definitions reaches the
 * profile only when it is spread in here, and the categories it names have to be in
 * ROVER_CATEGORIES, which the profile test checks.
 */
export const ROVER_METADATA: VehicleMetadata = {
  firmware: "ArduRover",
  appViews: appViews(
    {
      setup: "Connection, calibration, and guided Rover setup.",
      osd: "FPV display backend, screen mode, and overlay switching.",
      receiver: "RC mapping, ranges, and drive modes.",
      motors: "Throttle / skid-motor output assignments and drive-config motor behavior.",
      servos: "Steering servo and aux peripheral servo outputs.",
      failsafe: "Rover throttle/GCS failsafe and battery failsafe overview.",
      tuning: "Steering-rate, speed/throttle, navigation, and sailing tuning.",
      presets: "Future home for Rover tuning presets (not populated in the first cut).",
    },
    { osd: "OSD" },
  ),
  categories: ROVER_CATEGORIES,
  presetGroups: presetGroups({
    id: "starter-config",
    label: "Starter Config",
    order: 0,
    description: "One-tap vehicle-class selection to bootstrap a fresh board — sets the frame class only.",
  }),
  presets: byId(presets),
  parameters: {
    ...buildSerialPortDefinitions(SHORT_SERIAL_PORT_NOTES),
    ...driveModes,
    ...buildPeripheralDefinitions(),
    ...DRIVE,
    ...MOUNTING_AND_COMPASS,
    ...SENSORS,
    ...SIGNAL_STRENGTH,
    ...RECEIVER,
    ...VIDEO_TRANSMITTER,
    ...OSD,
    ...MOTORS,
    ...BATTERY,
    ...LOGGING,
    ...LOG_ROTATION,
    ...ARMING_AND_VOLTAGES,
    ...FAILSAFES,
    ...STEERING,
    ...SPEED,
    ...NAVIGATION,
    ...SAILING,
    ...WIND_VANE,
  },
  setupSections,
}
