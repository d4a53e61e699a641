// All that the program knows by heart about ArduSub.
import type { SetupSection, VehicleMetadata } from "../../../contracts/profiles"
import { buildPeripheralDefinitions } from "../../families/peripherals"
import { buildSerialPortDefinitions } from "../../families/ports"
import { SHORT_SERIAL_PORT_NOTES } from "../../tables/notes"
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
import { ATTITUDE } from "./attitude"
import { SUB_CATEGORIES } from "./categories"
import { SUB_STARTER_PRESET_CAUTIONS } from "./notes"
import { DEPTH, FRAME, JOYSTICK, JOYSTICK_BUTTON_DEFINITIONS, NAVIGATION, PILOT } from "./piloting"
import { FAILSAFES, LOG_ROTATION, RECEIVER } from "./setup"

// biome-ignore format: one preset a line
const presets = starterPresets(SUB_STARTER_PRESET_CAUTIONS, [
  ["starter-vectored", "Vectored", { FRAME_CONFIG: 1 }, ["frame", "vectored", "starter"], "Standard vectored frame — full horizontal control (e.g. BlueROV2 layout)."],
  ["starter-vectored-6dof", "Vectored 6DOF", { FRAME_CONFIG: 2 }, ["frame", "vectored", "6dof", "starter"], "Vectored frame with independent vertical/lateral control (8-thruster 6DOF)."],
  ["starter-bluerov1", "BlueROV1", { FRAME_CONFIG: 0 }, ["frame", "bluerov", "starter"], "Original BlueROV1 thruster layout."],
  ["starter-simplerov-4", "SimpleROV-4", { FRAME_CONFIG: 5 }, ["frame", "simplerov", "starter"], "Four-thruster SimpleROV layout."],
])

/**
 * The steps run from connecting, through frame, sensors, controls, battery and failsafes, to the
 * closing reboot. The first and last steps name no parameters and consist of an action alone.
 * Parameter names here are plain strings, so a renamed definition must be changed here by hand
 * too. BATT_MONITOR stands in two lists of the battery step because being present is not enough: 0
 * means that ArduPilot monitors no battery. Battery telemetry is asked for again in the failsafe
 * step, whose low and critical voltages pair with the BATT_FS_LOW_ACT and BATT_FS_CRT_ACT actions.
 */
const setupSections: readonly SetupSection[] = [
  {
    id: "link",
    title: "Vehicle Link",
    description: "Bring the Sub online and pull the first parameter snapshot.",
    requiredParameters: [],
    actions: ["request-parameters"],
  },
  {
    id: "frame",
    title: "Frame",
    description: "Confirm FRAME_CONFIG matches the physical thruster layout before any wet test.",
    requiredParameters: ["FRAME_CONFIG"],
  },
  {
    id: "sensors",
    title: "Sensors",
    description: "Verify board orientation and compass selection before tuning or diving.",
    requiredParameters: ["AHRS_ORIENTATION", "COMPASS_USE"],
    actions: ["calibrate-accelerometer", "calibrate-level", "calibrate-compass"],
  },
  {
    id: "controls",
    title: "Controls",
    description: "Confirm joystick gain range before powered thruster testing.",
    requiredParameters: ["JS_GAIN_DEFAULT"],
    requiredLiveSignals: ["rc-input"],
  },
  {
    id: "power",
    title: "Battery",
    description: "Validate battery monitoring before diving.",
    requiredParameters: ["BATT_MONITOR", "BATT_CAPACITY"],
    requiredNonZeroParameters: ["BATT_MONITOR"],
    requiredLiveSignals: ["battery-telemetry"],
  },
  {
    id: "failsafe",
    title: "Failsafe",
    description:
      "Review the leak, internal pressure/temperature, GCS, and battery failsafes — the leak failsafe is the most safety-critical Sub setting.",
    requiredParameters: [
      "FS_LEAK_ENABLE",
      "FS_PRESS_ENABLE",
      "FS_GCS_ENABLE",
      "BATT_FS_VOLTSRC",
      "BATT_LOW_VOLT",
      "BATT_FS_LOW_ACT",
      "BATT_CRT_VOLT",
      "BATT_FS_CRT_ACT",
    ],
    requiredLiveSignals: ["battery-telemetry"],
  },
  {
    id: "verify",
    title: "Verify",
    description: "Final pre-dive review and reboot before any powered testing.",
    requiredParameters: [],
    actions: ["reboot-autopilot"],
  },
]

/**
 * Gathers the Sub's views, categories, presets, parameters and setup steps into one object. The
 * order of the spreads under parameters matters: where two groups hold the same key, the later one
 * wins, so a group meant to override another must come after it. Old and new firmware names, such
 * as WPNAV_SPEED and WP_SPD, are separate keys and both stay. A group's category, such as "depth"
 * or "pilot", has to match an id in SUB_CATEGORIES. Each starter preset sets FRAME_CONFIG alone,
 * which is why the preset group promises nothing beyond the thruster layout.
 */
export const SUB_METADATA: VehicleMetadata = {
  firmware: "ArduSub",
  appViews: appViews(
    {
      setup: "Connection, calibration, and guided Sub setup.",
      osd: "Display backend, screen mode, and overlay switching.",
      receiver: "Joystick/RC mapping and ranges.",
      motors: "Thruster output assignments and frame config.",
      servos: "Auxiliary servo outputs — gimbal, gripper, manipulator, etc.",
      failsafe: "Leak, pressure, temperature, GCS, and battery failsafe overview.",
      tuning: "Sub attitude, pilot, and waypoint-navigation tuning.",
      presets: "Future home for Sub tuning presets (not populated in the first cut).",
    },
    { osd: "OSD" },
  ),
  categories: SUB_CATEGORIES,
  presetGroups: presetGroups({
    id: "starter-config",
    label: "Starter Config",
    order: 0,
    description:
      "One-tap thruster-layout selection to bootstrap a fresh board — sets the frame configuration only.",
  }),
  presets: byId(presets),
  parameters: {
    ...buildSerialPortDefinitions(SHORT_SERIAL_PORT_NOTES),
    ...JOYSTICK_BUTTON_DEFINITIONS,
    ...buildPeripheralDefinitions(),
    ...FRAME,
    ...JOYSTICK,
    ...PILOT,
    ...ATTITUDE,
    ...DEPTH,
    ...NAVIGATION,
    ...BATTERY,
    ...ARMING_AND_VOLTAGES,
    ...FAILSAFES,
    ...SIGNAL_STRENGTH,
    ...RECEIVER,
    ...MOUNTING_AND_COMPASS,
    ...VIDEO_TRANSMITTER,
    ...OSD,
    ...LOGGING,
    ...LOG_ROTATION,
  },
  setupSections,
}
