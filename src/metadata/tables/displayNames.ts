// What the settings of on-screen display and video transmitter are called.
import { type NameTable, names, numbered } from "./nameTable"

export const OSD_TYPE_NAMES: NameTable = names(
  "0 Disabled",
  "1 MAX7456",
  "2 SITL",
  "3 MSP",
  "4 TXONLY",
  "5 MSP DisplayPort",
)

/**
 * Values 1 to 4 have no name, so they are not among the choices and nameOf falls back to the bare
 * number for them. The run gives 5 the name "Channel 5" and 16 the name "Channel 16".
 */
export const OSD_CHANNEL_NAMES: NameTable = names("0 Disabled", ...numbered(5, 16, "Channel #"))

export const OSD_SWITCH_METHOD_NAMES: NameTable = names(
  "0 Advance On Change",
  "1 Select By PWM Range",
  "2 Advance On High Pulse",
)

export const MESSAGE_SEVERITY_NAMES: NameTable = names(
  "0 Emergency",
  "1 Alert",
  "2 Critical",
  "3 Error",
  "4 Warning",
  "5 Notice",
  "6 Info",
  "7 Debug",
)

export const OSD_MESSAGE_STYLE_NAMES: NameTable = names("0 Off", "1 On (blink/invert)")

/**
 * The numbers are bit positions, not mask values: Battery at 3 is worth 8, and GPS with Battery
 * makes 4 + 8 = 12.
 */
export const OSD_MESSAGE_CATEGORY_BIT_NAMES: NameTable = names(
  "0 PreArm",
  "1 EKF/AHRS",
  "2 GPS",
  "3 Battery",
  "4 Compass",
  "5 RC/Failsafe",
  "6 Vibration",
  "7 IMU",
  "8 Calibration",
  "9 Arm/Disarm",
)

/**
 * One cell is written by hand for its singular. The entry is split at its first blank only, so
 * value 1 gets the name "1 cell".
 */
export const CELL_COUNT_NAMES: NameTable = names("0 Auto", "1 1 cell", ...numbered(2, 14, "# cells"))

export const VTX_ENABLE_NAMES: NameTable = names("0 Disabled", "1 Enabled")

export const VTX_OPTION_BIT_NAMES: NameTable = names(
  "0 Pitmode",
  "1 Pitmode until armed",
  "2 Pitmode when disarmed",
  "3 Unlocked",
  "4 Add leading zero byte to requests",
  "5 Use 1 stop-bit in SmartAudio",
  "6 Ignore CRC in SmartAudio",
  "7 Ignore status updates in CRSF (blindly set VTX options)",
)

export const VTX_TRANSPORT_BIT_NAMES: NameTable = names("0 CRSF", "1 SmartAudio", "2 Tramp", "3 MSP")
