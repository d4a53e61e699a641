// What the settings of receiver, motors, lights and logs are called.
import { type NameTable, names, numbered } from "./nameTable"

/**
 * Bit positions, so 13 is worth 8192 in the mask. Bits 0 to 2 tell the receiver code to ignore
 * something, and setting them takes a source or a signal away.
 */
export const RC_OPTION_BIT_NAMES: NameTable = names(
  "0 Ignore RC Receiver",
  "1 Ignore RC Overrides",
  "2 Ignore receiver failsafe bit (other RC failsafes still apply)",
  "3 FPort pad",
  "4 Log raw RC data",
  "5 Arming check throttle",
  "6 Skip arming RPY check",
  "7 Allow switch reverse",
  "8 CRSF custom telemetry",
  "9 Suppress CRSF mode/rate messages",
  "10 Multiple receiver support",
  "11 Use CRSF LQ as RSSI",
  "12 CRSF flight-mode disarm star",
  "13 ELRS 420kbaud",
)

export const RSSI_TYPE_NAMES: NameTable = names(
  "0 Disabled",
  "1 Analog Pin",
  "2 RC Channel PWM",
  "3 Receiver Protocol",
  "4 PWM Input Pin",
  "5 Telemetry Radio RSSI",
)

/**
 * All channels from 1 to 16 have names here, unlike in OSD_CHANNEL_NAMES, which starts at 5.
 */
export const MODE_CHANNEL_NAMES: NameTable = names("0 Disabled", ...numbered(1, 16, "Channel #"))

export const MOTOR_PWM_TYPE_NAMES: NameTable = names(
  "0 Normal",
  "1 OneShot",
  "2 OneShot125",
  "3 Brushed",
  "4 DShot150",
  "5 DShot300",
  "6 DShot600",
  "7 DShot1200",
  "8 PWMRange",
  "9 PWMAngle",
)

export const DSHOT_RATE_NAMES: NameTable = names(
  "0 Fixed 1 kHz",
  "1 Loop rate",
  "2 2x loop rate",
  "3 3x loop rate",
  "4 4x loop rate",
)

/**
 * Values 3 and 4 are 1 and 2 again with extended telemetry, so changing the telemetry means adding
 * or subtracting 2.
 */
export const DSHOT_ESC_NAMES: NameTable = names(
  "0 None (no DShot commands sent)",
  "1 BLHeli32 / KISS / AM32",
  "2 BLHeli_S / BlueJay",
  "3 BLHeli32 / AM32 / KISS + Extended DShot Telemetry",
  "4 BLHeli_S / BlueJay + Extended DShot Telemetry",
)

export const BLHELI_AUTO_NAMES: NameTable = names("0 Disabled", "1 Enabled (all DShot outputs)")

/**
 * Bits count from 0 and outputs from 1: bit 0 is "Output 1" and bit 31 "Output 32", so output 5 is
 * worth 16. For bit 31 the expression 1 << 31 is negative in JavaScript.
 */
export const OUTPUT_BIT_NAMES: NameTable = names(...numbered(0, 31, "Output #", 1))

export const AUTOTUNE_AXIS_BIT_NAMES: NameTable = names("0 Roll", "1 Pitch", "2 Yaw", "3 YawD")

export const LED_BRIGHTNESS_NAMES: NameTable = names("0 Off", "1 Low", "2 Medium", "3 High")

export const LED_OVERRIDE_NAMES: NameTable = names(
  "0 Standard",
  "1 MAVLink / Scripting / AP_Periph",
  "2 Outback Challenge",
  "3 Traffic Light",
)

/**
 * Each value is a choice of its own: 3 has a name for the pair, while a sum such as 5 has none.
 */
export const LOG_BACKEND_NAMES: NameTable = names(
  "0 None",
  "1 File",
  "2 MAVLink",
  "3 File + MAVLink",
  "4 Block",
)

export const LOG_DISARMED_NAMES: NameTable = names(
  "0 Disabled",
  "1 Enabled",
  "2 Disabled on USB connection",
  "3 Discard log on reboot if never armed",
)

export const DISABLED_ENABLED_NAMES: NameTable = names("0 Disabled", "1 Enabled")
