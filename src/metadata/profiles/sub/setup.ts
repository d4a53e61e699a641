// Sensors, receiver, display, battery, failsafes and logs of an underwater vehicle.
import { type Definitions, definitions } from "../../tables/definitions"
import { DISABLED_ENABLED_NAMES } from "../../tables/outputsNames"
import {
  SUB_BATTERY_FAILSAFE_ACTIONS,
  SUB_CRASH_CHECK_ACTIONS,
  SUB_ENCLOSURE_FAILSAFE_ACTIONS,
  SUB_GCS_FAILSAFE_ACTIONS,
  SUB_LEAK_FAILSAFE_ACTIONS,
  SUB_PILOT_INPUT_FAILSAFE_ACTIONS,
  SUB_TERRAIN_FAILSAFE_ACTIONS,
} from "./names"

// biome-ignore format: one definition a line
export const FAILSAFES: Definitions = definitions("failsafe", [
  ["BATT_FS_LOW_ACT", "Low Battery Action", { names: SUB_BATTERY_FAILSAFE_ACTIONS }, "Action when the battery is low."],
  ["BATT_FS_CRT_ACT", "Critical Battery Action", { names: SUB_BATTERY_FAILSAFE_ACTIONS }, "Action when the battery is critically low."],
  ["FS_LEAK_ENABLE", "Leak Failsafe", { names: SUB_LEAK_FAILSAFE_ACTIONS }, "Action when a leak sensor trips — the most safety-critical Sub failsafe."],
  ["FS_PRESS_ENABLE", "Internal Pressure Failsafe", { names: SUB_ENCLOSURE_FAILSAFE_ACTIONS }, "Action when internal pressure exceeds FS_PRESS_MAX (enclosure breach indicator)."],
  ["FS_PRESS_MAX", "Max Internal Pressure", { range: [0, 200000], step: 1000 }, "Internal pressure (Pa) above which the pressure failsafe fires."],
  ["FS_TEMP_ENABLE", "Internal Temperature Failsafe", { names: SUB_ENCLOSURE_FAILSAFE_ACTIONS }, "Action when internal temperature exceeds FS_TEMP_MAX."],
  ["FS_TEMP_MAX", "Max Internal Temperature", { range: [0, 120], step: 1 }, "Internal temperature (°C) above which the temperature failsafe fires."],
  ["FS_GCS_ENABLE", "GCS Failsafe", { names: SUB_GCS_FAILSAFE_ACTIONS }, "Action when the surface/ground-station link is lost."],
  ["FS_PILOT_INPUT", "Pilot Input Failsafe", { names: SUB_PILOT_INPUT_FAILSAFE_ACTIONS }, "Action when no pilot (joystick) input is received for FS_PILOT_TIMEOUT."],
  ["FS_PILOT_TIMEOUT", "Pilot Input Timeout", { unit: "s", range: [0.1, 3], step: 0.1 }, "Seconds without pilot input after which the pilot-input failsafe fires."],
  ["FS_CRASH_CHECK", "Crash Check", { names: SUB_CRASH_CHECK_ACTIONS }, "Action when the vehicle seems to have hit something and no longer follows its controls."],
  ["FS_TERRAIN_ENAB", "Terrain Failsafe", { names: SUB_TERRAIN_FAILSAFE_ACTIONS }, "Action to take if terrain information is lost during Auto mode."],
])

// biome-ignore format: one definition a line
export const RECEIVER: Definitions = definitions("radio", [
  ["RCMAP_ROLL", "Roll/Lateral Channel", { range: [1, 16], step: 1 }, "Channel that carries the roll or lateral input."],
  ["RCMAP_PITCH", "Pitch/Forward Channel", { range: [1, 16], step: 1 }, "Channel that carries the pitch or forward input."],
  ["RCMAP_THROTTLE", "Throttle/Vertical Channel", { range: [1, 16], step: 1 }, "Channel that carries the throttle or vertical input."],
  ["RCMAP_YAW", "Yaw Channel", { range: [1, 16], step: 1 }, "Channel that carries the yaw input."],
])

// biome-ignore format: one definition a line
export const LOG_ROTATION: Definitions = definitions("logging", [
  ["LOG_FILE_DSRMROT", "Rotate Log On Disarm", { names: DISABLED_ENABLED_NAMES }, "Close the log at disarming, so that each dive gets a file of its own."],
])
