// The steps that make a multicopter ready to fly.
import type { SetupSection } from "../../../contracts/profiles"

/**
 * Describes the setup of a multicopter as an ordered list of sections, from fetching the
 * parameters to checking the failsafes. Each section joins its text to conditions given as plain
 * data: parameter names, live signals and, for the calibrations, status texts and parameters that
 * serve as evidence. Nothing here tests a condition or runs an action; the list only names them.
 * Names that differ just by a number are expanded from number lists when the module loads, and
 * these four channels serve the radio section.
 */
const CHANNELS = [1, 2, 3, 4]

/**
 * The link section requires no parameters, because its own action is what requests them.
 * FRAME_CLASS and BATT_MONITOR are listed both as required and as non-zero, so a value of 0 that
 * has been reported is kept apart from a real choice. Outputs names SERVO1 to SERVO4 as required
 * but looks across SERVO1 to SERVO8 for a non-zero function. In the radio section, channel 2 adds
 * RC2_MIN, RC2_MAX and RC2_TRIM, which makes sixteen names with the four RCMAP_ ones. The readonly
 * type guards the list at compile time only.
 */
export const COPTER_SETUP_SECTIONS: readonly SetupSection[] = [
  {
    id: "link",
    title: "Vehicle Link",
    description: "Bring the vehicle online and pull the first parameter snapshot.",
    requiredParameters: [],
    actions: ["request-parameters"],
  },
  {
    id: "ports",
    title: "Ports",
    description:
      "Tell the flight controller what is wired to each serial port before setting up the peripherals on them.",
    requiredParameters: ["SERIAL1_PROTOCOL", "SERIAL2_PROTOCOL"],
  },
  {
    id: "airframe",
    title: "Airframe",
    description: "Verify the frame class and geometry before motor output setup.",
    requiredParameters: ["FRAME_CLASS", "FRAME_TYPE"],
    requiredNonZeroParameters: ["FRAME_CLASS"],
  },
  {
    id: "outputs",
    title: "Outputs",
    description: "Review the primary motor and peripheral output assignments before any props-on testing.",
    requiredParameters: [1, 2, 3, 4].map(output => `SERVO${output}_FUNCTION`),
    requiredAnyNonZeroParameters: [1, 2, 3, 4, 5, 6, 7, 8].map(output => `SERVO${output}_FUNCTION`),
  },
  {
    id: "accelerometer",
    title: "Accelerometer Calibration",
    description: "Complete 6-pose IMU calibration before tuning or arming.",
    requiredParameters: ["AHRS_ORIENTATION"],
    completionStatusTexts: ["Accelerometer calibration complete."],
    completionEvidenceNonZeroParameters: ["INS_ACCOFFS_X", "INS_ACCOFFS_Y", "INS_ACCOFFS_Z"],
    actions: ["calibrate-accelerometer"],
  },
  {
    id: "level",
    title: "Level Calibration",
    description:
      "Trim the flight controller against a known-level surface. Run this whenever the FC is repositioned on the frame.",
    requiredParameters: ["AHRS_TRIM_X", "AHRS_TRIM_Y"],
    completionStatusTexts: ["Board level calibration complete."],
    completionEvidenceNonZeroParameters: ["AHRS_TRIM_X", "AHRS_TRIM_Y"],
    actions: ["calibrate-level"],
  },
  {
    id: "compass",
    title: "Compass Calibration",
    description: "Confirm the compass is enabled and calibrated.",
    requiredParameters: ["COMPASS_USE"],
    completionStatusTexts: ["Compass calibration complete."],
    completionEvidenceNonZeroParameters: ["COMPASS_OFS_X", "COMPASS_OFS_Y", "COMPASS_OFS_Z"],
    actions: ["calibrate-compass"],
  },
  {
    id: "radio",
    title: "Radio",
    description: "Inspect primary RC channel calibration.",
    requiredParameters: [
      "RCMAP_ROLL",
      "RCMAP_PITCH",
      "RCMAP_THROTTLE",
      "RCMAP_YAW",
      ...CHANNELS.flatMap(channel => [`RC${channel}_MIN`, `RC${channel}_MAX`, `RC${channel}_TRIM`]),
    ],
    requiredLiveSignals: ["rc-input"],
  },
  {
    id: "modes",
    title: "Flight Modes",
    description: "Check the first three mapped flight modes.",
    requiredParameters: ["FLTMODE1", "FLTMODE2", "FLTMODE3"],
    requiredLiveSignals: ["rc-input"],
  },
  {
    id: "power",
    title: "Battery",
    description: "Validate battery monitoring before flight.",
    requiredParameters: ["BATT_MONITOR", "BATT_CAPACITY", "BATT_ARM_VOLT", "BATT_ARM_MAH"],
    requiredNonZeroParameters: ["BATT_MONITOR"],
    requiredLiveSignals: ["battery-telemetry"],
    actions: ["reboot-autopilot"],
  },
  {
    id: "failsafe",
    title: "Failsafe",
    description: "Review throttle and battery failsafe behavior.",
    requiredParameters: [
      "FS_THR_ENABLE",
      "FS_THR_VALUE",
      "BATT_FS_VOLTSRC",
      "BATT_LOW_VOLT",
      "BATT_LOW_MAH",
      "BATT_FS_LOW_ACT",
      "BATT_CRT_VOLT",
      "BATT_CRT_MAH",
      "BATT_FS_CRT_ACT",
    ],
    requiredLiveSignals: ["rc-input", "battery-telemetry"],
  },
]
