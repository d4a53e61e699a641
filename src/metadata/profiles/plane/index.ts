// All that the program knows by heart about ArduPlane.
import type { SetupSection, VehicleMetadata } from "../../../contracts/profiles"
import { buildNetworkingDefinitions } from "../../families/network"
import { buildPeripheralDefinitions } from "../../families/peripherals"
import { buildSerialPortDefinitions } from "../../families/ports"
import { SERIAL_PORT_NOTES } from "../../tables/notes"
import { GPS } from "../gpsReceivers"
import { appViews, byId, presetGroups, starterPresets } from "../views"
import { ADSB, AVOIDANCE, SOARING } from "./airspace"
import { LANDING, MISSION, NAVIGATION, TECS, TECS_LANDING, TECS_TAKEOFF } from "./autoFlight"
import { PLANE_CATEGORIES } from "./categories"
import { TAILSITTER, TILTROTOR, TRANSITION } from "./conversion"
import { AIRSPEED, ATTITUDE, CRUISE, MIXING, SURFACE_AUTOTUNE, SURFACE_RATE_GAINS } from "./fixedWing"
import { QUADPLANE_FRAME_PRESET_CAUTIONS } from "./notes"
import {
  LIFT_MOTORS,
  QUADPLANE_FRAME,
  VTOL_ASSIST,
  VTOL_ATTITUDE,
  VTOL_FILTERS,
  VTOL_POSITION,
  VTOL_RATE_GAINS,
} from "./quadplane"
import {
  ARMING,
  BATTERY,
  FAILSAFES,
  FLIGHT_MODES,
  LOGGING,
  OSD,
  RECEIVER,
  SENSORS,
  VIDEO_TRANSMITTER,
} from "./setup"

// biome-ignore format: one preset a line
const presets = starterPresets(QUADPLANE_FRAME_PRESET_CAUTIONS, [
  ["starter-qplane-quad-x", "QuadPlane Quad X", { Q_FRAME_CLASS: 1, Q_FRAME_TYPE: 1 }, ["frame", "quadplane", "vtol", "starter"], "VTOL lift motors as a four-motor X quad — the most common QuadPlane layout."],
  ["starter-qplane-hexa-x", "QuadPlane Hexa X", { Q_FRAME_CLASS: 2, Q_FRAME_TYPE: 1 }, ["frame", "quadplane", "vtol", "starter"], "VTOL lift motors as a six-motor X hexa."],
  ["starter-qplane-octa-x", "QuadPlane Octa X", { Q_FRAME_CLASS: 3, Q_FRAME_TYPE: 1 }, ["frame", "quadplane", "vtol", "starter"], "VTOL lift motors as an eight-motor X octa."],
  ["starter-qplane-tailsitter", "Tailsitter", { Q_FRAME_CLASS: 10, Q_FRAME_TYPE: 1 }, ["frame", "quadplane", "tailsitter", "vtol", "starter"], "Tailsitter VTOL airframe (Q_FRAME_CLASS = Tailsitter)."],
])

/**
 * The steps run from getting the parameters to the final reboot. Link comes first because the
 * later steps name parameters that must have been read from the vehicle. Link and verify name none
 * and consist of one action each. BATT_MONITOR stands in both lists of the power step, since being
 * present is not enough: it must also differ from 0. ARSPD_TYPE is only required to be present,
 * because 0 is a valid answer for a plane with no airspeed sensor. The failsafe step asks for both
 * live signals, RC input and battery telemetry, as it covers radio and battery failsafes alike.
 */
const setupSections: readonly SetupSection[] = [
  {
    id: "link",
    title: "Vehicle Link",
    description: "Bring the plane online and pull the first parameter snapshot.",
    requiredParameters: [],
    actions: ["request-parameters"],
  },
  {
    id: "sensors",
    title: "Sensors",
    description: "Verify board orientation and compass selection before tuning or flying.",
    requiredParameters: ["AHRS_ORIENTATION", "COMPASS_USE"],
    actions: ["calibrate-accelerometer", "calibrate-level", "calibrate-compass"],
  },
  {
    id: "radio",
    title: "Radio",
    description: "Inspect primary RC input and verify the flight-mode channel.",
    requiredParameters: ["FLTMODE_CH"],
    requiredLiveSignals: ["rc-input"],
  },
  {
    id: "airspeed",
    title: "Airspeed",
    description: "Confirm the airspeed range before any automatic flight.",
    requiredParameters: ["ARSPD_TYPE", "TRIM_THROTTLE"],
  },
  {
    id: "power",
    title: "Battery",
    description: "Validate battery monitoring before flight.",
    requiredParameters: ["BATT_MONITOR", "BATT_CAPACITY"],
    requiredNonZeroParameters: ["BATT_MONITOR"],
    requiredLiveSignals: ["battery-telemetry"],
  },
  {
    id: "failsafe",
    title: "Failsafe",
    description: "Review the short and long failsafes and the battery failsafe.",
    requiredParameters: [
      "THR_FAILSAFE",
      "THR_FS_VALUE",
      "FS_SHORT_ACTN",
      "FS_LONG_ACTN",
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
    description: "Final pre-flight review and reboot before any powered testing.",
    requiredParameters: [],
    actions: ["reboot-autopilot"],
  },
]

/**
 * Joins the tables into one flat map keyed by parameter name. Where two spreads hold the same
 * name, the later one replaces the whole entry without merging fields, so moving a line can change
 * the result if names overlap. Old and new names stay side by side as separate entries with their
 * own units: a 45 degree bank limit is 45 in ROLL_LIMIT_DEG but 4500 in LIM_ROLL_CD, and nothing
 * here converts between them. The builders run once, when the module loads, and importers share
 * the resulting object. The starter presets write only Q_FRAME_CLASS and Q_FRAME_TYPE, so they
 * concern QuadPlanes alone.
 */
export const PLANE_METADATA: VehicleMetadata = {
  firmware: "ArduPlane",
  appViews: appViews({
    setup: "Connection, calibration, and guided Plane setup.",
    motors:
      "Propulsion motors (forward thrust + QuadPlane lift motors): output map, direction tests, ESC protocol.",
    servos:
      "Control surfaces (aileron/elevator/rudder/flap) and aux servo outputs — gimbal, parachute, gripper.",
    failsafe: "Plane short/long failsafe, RC, and battery failsafe overview.",
    tuning: "QuadPlane VTOL rate, attitude, position, and assist tuning.",
    presets: "Future home for Plane tuning presets (not populated in the first cut).",
  }),
  categories: PLANE_CATEGORIES,
  presetGroups: presetGroups(
    {
      id: "starter-config",
      label: "Starter Config",
      order: 0,
      description:
        "One-tap QuadPlane VTOL airframe selection (Q_FRAME_CLASS / Q_FRAME_TYPE). Applies to QuadPlanes; pure fixed-wing has no frame class.",
    },
    {
      id: "flight-feel",
      label: "Flight Feel",
      order: 1,
      description: "Reserved for future Plane stick-feel and rate presets. Empty in the first catalog cut.",
    },
  ),
  presets: byId(presets),
  parameters: {
    ...ARMING,
    ...GPS,
    ...QUADPLANE_FRAME,
    ...TECS,
    ...TECS_LANDING,
    ...TECS_TAKEOFF,
    ...NAVIGATION,
    ...MISSION,
    ...MIXING,
    ...LANDING,
    ...AIRSPEED,
    ...CRUISE,
    ...SURFACE_AUTOTUNE,
    ...SURFACE_RATE_GAINS,
    ...ATTITUDE,
    ...VTOL_RATE_GAINS,
    ...VTOL_ATTITUDE,
    ...VTOL_FILTERS,
    ...LIFT_MOTORS,
    ...VTOL_POSITION,
    ...VTOL_ASSIST,
    ...TRANSITION,
    ...TILTROTOR,
    ...TAILSITTER,
    ...buildSerialPortDefinitions(SERIAL_PORT_NOTES),
    ...buildNetworkingDefinitions(),
    ...buildPeripheralDefinitions(),
    ...SENSORS,
    ...OSD,
    ...VIDEO_TRANSMITTER,
    ...BATTERY,
    ...FAILSAFES,
    ...RECEIVER,
    ...FLIGHT_MODES,
    ...LOGGING,
    ...SOARING,
    ...ADSB,
    ...AVOIDANCE,
  },
  setupSections,
}
