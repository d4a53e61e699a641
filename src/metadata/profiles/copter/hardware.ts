// What a multicopter is told about its frame, sensors, ports and peripherals.
import { FRAME_CLASS_NAMES, FRAME_TYPE_NAMES } from "../../tables/airframes"
import { BOARD_ORIENTATION_OPTIONS } from "../../tables/boardRotations"
import { type Definitions, definitions } from "../../tables/definitions"
import { GNSS_CONSTELLATION_NOTES } from "../../tables/notes"
import { DISABLED_ENABLED_NAMES } from "../../tables/outputsNames"
import {
  CAMERA_AUTO_ONLY_NAMES,
  CAMERA_TRIGGER_TYPE_NAMES,
  COMPASS_AUTO_ROTATION_NAMES,
  COMPASS_DRIVER_BIT_NAMES,
  COMPASS_EXTERNAL_NAMES,
  GNSS_CONSTELLATION_BIT_NAMES,
  IMU_USE_NAMES,
} from "../../tables/sensorsNames"
import { SERIAL_PASSTHROUGH_PORT_NAMES } from "../../tables/serialPorts"

/**
 * Describes what the configurator shows for a multicopter's frame, sensors, ports and peripherals,
 * as rows of parameter id, label, settings and description. Each table passes through
 * `definitions` with a group name, and `COPTER_PARAMETERS` in parameters.ts spreads the results
 * into one object. `MOUNTING_AND_COMPASS` and `IMU_SELECTION` carry the same group name,
 * "sensors", but are spread at separate places there. Note lists that two rows need stand first as
 * constants, so one edit reaches both rows. A renamed parameter keeps a row under each id, as with
 * `SYSID_THISMAV` and `MAV_SYSID`, because a row describes exactly one id.
 */
const SYSTEM_ID_NOTES = [
  "Default is 1. Bump to a unique value (2, 3, …) when multiple vehicles share the same telemetry link or the operator needs to address a specific airframe.",
]
/**
 * Handed to both `SYSID_MYGCS` and `MAV_GCS_SYSID`, the older and the renamed id of one setting,
 * so the advice reads the same whichever id a vehicle streams. Only the notes are shared: range,
 * step and label are written out in each row, so a change to the limits has to be made twice. The
 * 255 named here is also the top of the range 1 to 255 in both rows; lowering that maximum would
 * put the default described in the text out of range.
 */
const GCS_ID_NOTES = [
  "Default 255 accepts commands from any GCS. Tighten this to a specific value to restrict who can send commands to the vehicle.",
]
/**
 * Shared by `AHRS_TRIM_X` and `AHRS_TRIM_Y`, the roll and pitch halves of one level calibration,
 * so neither row can drift from the other in its advice. Both rows hold radians, not degrees: the
 * limit of 0.1745 is about 10 degrees, and the step of 0.0001 is about 0.006 degrees. A tilt of 2
 * degrees is therefore entered as about 0.0349, while a plain 2 lies far outside the range. Any
 * code that shows these trims in degrees has to convert the limits and the step along with the
 * value.
 */
const LEVEL_TRIM_NOTES = [
  "Updated automatically by level calibration. Editing manually is unusual; re-run level cal if you want a fresh value.",
]

// biome-ignore format: one definition a line
export const AIRFRAME: Definitions = definitions("airframe", [
  ["FRAME_CLASS", "Frame Class", { range: [0, 17], names: FRAME_CLASS_NAMES, reboot: true, notes: ["After changing frame geometry, refresh outputs and re-check motor direction before flight."] }, "How many motors the frame has and how they are arranged. Selects the motor mixer."],
  ["FRAME_TYPE", "Frame Type", { range: [0, 19], names: FRAME_TYPE_NAMES, reboot: true, notes: ["Frame-type changes should be followed by a reboot and another output review."] }, "Arrangement of the motors within the frame class, such as X, Plus or H."],
])

// biome-ignore format: one definition a line
export const MOUNTING_AND_COMPASS: Definitions = definitions("sensors", [
  ["AHRS_ORIENTATION", "Board Orientation", { range: [0, 102], options: BOARD_ORIENTATION_OPTIONS, reboot: true, notes: ["Takes effect on the next boot — reboot the flight controller after changing it.", "After changing orientation, re-level the vehicle and repeat accelerometer calibration before flight."] }, "Mounting orientation for the flight controller. Takes effect on the next boot."],
  ["COMPASS_USE", "Compass Enabled", { range: [0, 1], names: DISABLED_ENABLED_NAMES }, "Whether the first compass is used for the heading."],
  ["COMPASS_USE2", "Compass 2 Enabled", { range: [0, 1], names: DISABLED_ENABLED_NAMES }, "Whether the second compass is used for the heading."],
  ["COMPASS_USE3", "Compass 3 Enabled", { range: [0, 1], names: DISABLED_ENABLED_NAMES }, "Whether the third compass is used for the heading."],
  ["COMPASS_AUTODEC", "Auto declination", { range: [0, 1], names: DISABLED_ENABLED_NAMES }, "Work out the magnetic declination from the GPS position instead of a value entered by hand."],
  ["COMPASS_EXTERNAL", "Compass 1 mounting", { range: [0, 2], names: COMPASS_EXTERNAL_NAMES }, "Whether the first compass is connected externally. Auto-detected on most boards; set External so its orientation follows Compass orientation rather than the board orientation. Forced external disables auto-detection."],
  ["COMPASS_ORIENT", "Compass 1 orientation", { range: [0, 102], options: BOARD_ORIENTATION_OPTIONS }, "Orientation of the first EXTERNAL compass relative to the vehicle. Ignored for internal compasses (they use the board orientation). Same rotation set as the board orientation."],
  ["COMPASS_AUTO_ROT", "Auto-check orientation", { range: [0, 3], names: COMPASS_AUTO_ROTATION_NAMES }, "Whether compass calibration also checks, and if wanted corrects, how the compass is mounted."],
  ["COMPASS_DISBLMSK", "Disabled compass drivers", { names: COMPASS_DRIVER_BIT_NAMES, bits: true }, "Bitmask of compass driver types to block from being used. Set a bit to stop that chip/driver from being detected — useful to silence a noisy or duplicate onboard mag."],
  ["SYSID_THISMAV", "MAVLink System ID", { range: [1, 255], step: 1, notes: SYSTEM_ID_NOTES }, "MAVLink system ID that this vehicle answers to."],
  ["MAV_SYSID", "MAVLink System ID (master)", { range: [1, 255], step: 1, notes: SYSTEM_ID_NOTES }, "ArduPilot master rename for SYSID_THISMAV (same range 1..255). Not yet in stable as of 4.6 — stable firmware streams SYSID_THISMAV."],
  ["SYSID_MYGCS", "Ground Station System ID", { range: [1, 255], step: 1, notes: GCS_ID_NOTES }, "MAVLink system ID of the ground station that may command this vehicle."],
  ["MAV_GCS_SYSID", "Ground Station System ID (master)", { range: [1, 255], step: 1, notes: GCS_ID_NOTES }, "ArduPilot master rename for SYSID_MYGCS (same range 1..255). Not yet in stable as of 4.6 — stable firmware streams SYSID_MYGCS."],
  ["AHRS_TRIM_X", "Board Roll Trim (X)", { unit: "rad", range: [-0.1745, 0.1745], step: 0.0001, notes: LEVEL_TRIM_NOTES }, "Roll angle between the board and the level vehicle."],
  ["AHRS_TRIM_Y", "Board Pitch Trim (Y)", { unit: "rad", range: [-0.1745, 0.1745], step: 0.0001, notes: LEVEL_TRIM_NOTES }, "Pitch angle between the board and the level vehicle."],
  ["COMPASS_OFS_X", "Compass 1 X Offset", { unit: "mGauss", range: [-1000, 1000], step: 1, notes: ["Updated automatically by compass calibration. Healthy offsets are well within +/-400 mGauss; large values suggest magnetic interference or a bad cal."] }, "Offset of the first compass along its X axis, added to every reading."],
  ["COMPASS_OFS_Y", "Compass 1 Y Offset", { unit: "mGauss", range: [-1000, 1000], step: 1 }, "Offset of the first compass along its Y axis, added to every reading."],
  ["COMPASS_OFS_Z", "Compass 1 Z Offset", { unit: "mGauss", range: [-1000, 1000], step: 1 }, "Offset of the first compass along its Z axis, added to every reading."],
])

// biome-ignore format: one definition a line
export const IMU_SELECTION: Definitions = definitions("sensors", [
  ["INS_USE", "Use IMU 1", { range: [0, 1], names: IMU_USE_NAMES, reboot: true }, "Whether the first IMU is used for attitude and position."],
  ["INS_USE2", "Use IMU 2", { range: [0, 1], names: IMU_USE_NAMES, reboot: true }, "Whether the second IMU is used for attitude and position."],
  ["INS_USE3", "Use IMU 3", { range: [0, 1], names: IMU_USE_NAMES, reboot: true }, "Whether the third IMU is used for attitude and position."],
])

// biome-ignore format: one definition a line
export const SERIAL_PASSTHROUGH: Definitions = definitions("ports", [
  ["SERIAL_PASS1", "Serial Passthru First Port", { range: [-1, 6], step: 1, names: SERIAL_PASSTHROUGH_PORT_NAMES }, "One side of a transparent pass-through between two serial ports. Once both PASS1 and PASS2 are set, all data on either port is forwarded to the other. Normally the USB/console side (0)."],
  ["SERIAL_PASS2", "Serial Passthru Second Port", { range: [-1, 6], step: 1, names: SERIAL_PASSTHROUGH_PORT_NAMES }, "The other side of the pass-through. Reset to -1 (disabled) on reboot unless SERIAL_PASSTIMO is -1. Set this to the UART carrying the RC/ELRS receiver to bridge it to USB."],
  ["SERIAL_PASSTIMO", "Serial Passthru Timeout", { range: [-1, 120], step: 1 }, "Seconds of silence on the first port after which pass-through ends and the port reverts to normal use (e.g. MAVLink). 0 = no timeout; -1 = no timeout and SERIAL_PASS2 is not reset on reboot."],
])

// biome-ignore format: one definition a line
export const GPS_DETAILS_AND_CAMERA: Definitions = definitions("peripherals", [
  ["GPS_GNSS_MODE", "Primary GNSS Systems", { range: [0, 127], names: GNSS_CONSTELLATION_BIT_NAMES, bits: true, reboot: true, notes: GNSS_CONSTELLATION_NOTES }, "Which GNSS constellations the primary GPS should track. Leave all unchecked (0) to keep the receiver at its own configured default."],
  ["GPS_GNSS_MODE2", "Secondary GNSS Systems", { range: [0, 127], names: GNSS_CONSTELLATION_BIT_NAMES, bits: true, reboot: true, notes: GNSS_CONSTELLATION_NOTES }, "Which GNSS constellations the secondary GPS should track. Leave all unchecked (0) to keep the receiver at its own configured default."],
  ["CAM_TRIGG_TYPE", "Camera Trigger Type", { range: [0, 3], names: CAMERA_TRIGGER_TYPE_NAMES, reboot: true }, "How the camera shutter is triggered. Legacy camera parameter (renamed CAM1_TYPE on 4.2+); values differ from the modern camera-type enum."],
  ["CAM_DURATION", "Camera Shutter Duration", { unit: "ds", range: [0, 50], step: 1 }, "How long the camera shutter is held open, in DECI-seconds (0.1 s units) — a value of 10 is one second. Legacy camera parameter; firmware 4.5+ replaces it with CAM1_DURATION, which is expressed in whole seconds."],
  ["CAM_AUTO_ONLY", "Distance Trigger in AUTO Only", { range: [0, 1], names: CAMERA_AUTO_ONLY_NAMES }, "Whether pictures by distance are taken in every mode or only during missions."],
  ["GPS1_POS_X", "GPS 1 Antenna Position X", { unit: "m", range: [-5, 5], step: 0.01, notes: ["Body-frame meters. Set this if the GPS antenna sits significantly off-centre — the EKF compensates for the lever arm."] }, "Distance of the first GPS antenna from the centre of gravity along the body X axis (positive = nose)."],
  ["GPS1_POS_Y", "GPS 1 Antenna Position Y", { unit: "m", range: [-5, 5], step: 0.01 }, "Distance of the first GPS antenna from the centre of gravity along the body Y axis (positive = right)."],
  ["GPS1_POS_Z", "GPS 1 Antenna Position Z", { unit: "m", range: [-5, 5], step: 0.01 }, "Distance of the first GPS antenna from the centre of gravity along the body Z axis (positive = down)."],
  ["GPS1_DELAY_MS", "GPS 1 Fix Delay", { unit: "ms", range: [0, 250], step: 1, notes: ["Leave this at 0 unless you have measured the receiver's own delay."] }, "How late the first GPS reports a position. 0 uses the driver's own figure."],
  ["GPS2_POS_X", "GPS 2 Antenna Position X", { unit: "m", range: [-5, 5], step: 0.01 }, "Distance of the second GPS antenna from the centre of gravity along the body X axis (positive = nose)."],
  ["GPS2_POS_Y", "GPS 2 Antenna Position Y", { unit: "m", range: [-5, 5], step: 0.01 }, "Distance of the second GPS antenna from the centre of gravity along the body Y axis (positive = right)."],
  ["GPS2_POS_Z", "GPS 2 Antenna Position Z", { unit: "m", range: [-5, 5], step: 0.01 }, "Distance of the second GPS antenna from the centre of gravity along the body Z axis (positive = down)."],
])
