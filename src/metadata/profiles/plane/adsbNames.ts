// What the settings of ADS-B devices and traffic avoidance are called.
import { type NameTable, names } from "../../tables/nameTable"

/**
 * Holds the labels for ADS-B and avoidance settings, each string starting with the number it
 * stands for. In tables with BIT in their name that number is a bit position; in the others it is
 * the whole value. The definitions in airspace.ts attach each table to its parameter and set bits
 * for the first kind.
 */
export const ADSB_TYPE_NAMES: NameTable = names(
  "0 Disabled",
  "1 uAvionix-MAVLink",
  "2 Sagetech",
  "3 uAvionix-UCP",
  "4 Sagetech MX Series",
)

/**
 * RESERVED occurs at 8, 13 and 16, so a label alone does not identify a value.
 */
export const ADSB_EMITTER_TYPE_NAMES: NameTable = names(
  "0 NoInfo",
  "1 Light",
  "2 Small",
  "3 Large",
  "4 HighVortexlarge",
  "5 Heavy",
  "6 HighlyManuv",
  "7 Rotocraft",
  "8 RESERVED",
  "9 Glider",
  "10 LightAir",
  "11 Parachute",
  "12 UltraLight",
  "13 RESERVED",
  "14 UAV",
  "15 Space",
  "16 RESERVED",
  "17 EmergencySurface",
  "18 ServiceSurface",
  "19 PointObstacle",
)

export const ADSB_LENGTH_WIDTH_NAMES: NameTable = names(
  "0 NO_DATA",
  "1 L15W23",
  "2 L25W28P5",
  "3 L25W34",
  "4 L35W33",
  "5 L35W38",
  "6 L45W39P5",
  "7 L45W45",
  "8 L55W45",
  "9 L55W52",
  "10 L65W59P5",
  "11 L65W67",
  "12 L75W72P5",
  "13 L75W80",
  "14 L85W80",
  "15 L85W90",
)

/**
 * Center is 4, while 0 means that no offset is given.
 */
export const ADSB_LATERAL_OFFSET_NAMES: NameTable = names(
  "0 NoData",
  "1 Left2m",
  "2 Left4m",
  "3 Left6m",
  "4 Center",
  "5 Right2m",
  "6 Right4m",
  "7 Right6m",
)

export const ADSB_LONGITUDINAL_OFFSET_NAMES: NameTable = names("0 NO_DATA", "1 AppliedBySensor")

/**
 * Bits add up: Rx is 1, Tx is 2, and both together are 3.
 */
export const ADSB_RF_SELECT_BIT_NAMES: NameTable = names("0 Rx", "1 Tx")

export const ADSB_RF_CAPABILITY_BIT_NAMES: NameTable = names(
  "0 UAT_in",
  "1 1090ES_in",
  "2 UAT_out",
  "3 1090ES_out",
)

/**
 * Squawking 7400 on both failsafes sets bits 1 and 2, which is 2 + 4 = 6.
 */
export const ADSB_OPTION_BIT_NAMES: NameTable = names(
  "0 Ping200X Send GPS",
  "1 Squawk 7400 on RC failsafe",
  "2 Squawk 7400 on GCS failsafe",
  "3 Sagetech MXS use External Config",
  "4 Transmit in traditional Mode 3A/C only and inhibit Mode-S and ES (ADSB) transmissions",
)

export const ADSB_LOGGING_NAMES: NameTable = names("0 no logging", "1 log only special ID", "2 log all")

export const AVOIDANCE_FAIL_ACTION_NAMES: NameTable = names(
  "0 None",
  "1 Report",
  "2 Climb Or Descend",
  "3 Move Horizontally",
  "4 Move Perpendicularly in 3D",
  "5 RTL",
  "6 Hover",
)

export const AVOIDANCE_WARN_ACTION_NAMES: NameTable = names("0 None", "1 Report")

export const AVOIDANCE_RECOVERY_NAMES: NameTable = names(
  "0 Remain in AVOID_ADSB",
  "1 Resume previous flight mode",
  "2 RTL",
  "3 Resume if AUTO else Loiter",
)
