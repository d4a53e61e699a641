// What the settings of sensors, board and arming checks are called.
import { type NameTable, names } from "./nameTable"

export const COMPASS_EXTERNAL_NAMES: NameTable = names("0 Internal", "1 External", "2 Forced external")

export const COMPASS_AUTO_ROTATION_NAMES: NameTable = names(
  "0 Disabled",
  "1 Check only",
  "2 Check and fix",
  "3 Check and fix (incl. 45°)",
)

/**
 * Bits 10 and 13 have no name, and closing those gaps would shift every later driver. DroneCAN is
 * bit 11, worth 2048.
 */
export const COMPASS_DRIVER_BIT_NAMES: NameTable = names(
  "0 HMC5883",
  "1 LSM303D",
  "2 AK8963",
  "3 BMM150",
  "4 LSM9DS1",
  "5 LIS3MDL",
  "6 AK0991x",
  "7 IST8310",
  "8 ICM20948",
  "9 MMC3416",
  "11 DroneCAN",
  "12 QMC5883",
  "14 MAG3110",
  "15 IST8308",
  "16 RM3100",
  "17 MSP",
  "18 ExternalAHRS",
  "19 MMC5XX3",
  "20 QMC5883P",
  "21 BMM350",
  "22 IIS2MDC / LIS2MDL",
)

export const IMU_USE_NAMES: NameTable = names("0 Disabled", "1 Enabled")

/**
 * The code is a power of two: the rate is 2 to the code in kHz, so code 3 gives 8 kHz.
 */
export const GYRO_RATE_NAMES: NameTable = names("0 1 kHz", "1 2 kHz", "2 4 kHz", "3 8 kHz")

/**
 * Here the value is the rate itself. It stands twice because the first number is taken as the code
 * and only the second is shown.
 */
export const LOOP_RATE_NAMES: NameTable = names(
  "50 50 Hz",
  "100 100 Hz",
  "200 200 Hz",
  "250 250 Hz",
  "300 300 Hz",
  "400 400 Hz",
)

export const GPS_TYPE_NAMES: NameTable = names(
  "0 None",
  "1 Auto",
  "2 u-blox",
  "5 NMEA",
  "6 SiRF",
  "7 HIL",
  "8 SwiftNav",
  "9 DroneCAN",
  "10 SBF",
  "11 GSOF",
  "13 ERB",
  "14 MAV",
  "15 NOVA",
  "16 Hemisphere NMEA",
  "17 u-blox Moving Baseline Base",
  "18 u-blox Moving Baseline Rover",
  "19 MSP",
  "20 AllyStar",
  "21 ExternalAHRS",
  "22 DroneCAN Moving Baseline Base",
  "23 DroneCAN Moving Baseline Rover",
  "24 Unicore NMEA",
  "25 Unicore Moving Baseline NMEA",
  "26 SBF DualAntenna",
)

/**
 * GPS, Galileo and GLONASS together are 1 + 4 + 64 = 69.
 */
export const GNSS_CONSTELLATION_BIT_NAMES: NameTable = names(
  "0 GPS",
  "1 SBAS",
  "2 Galileo",
  "3 BeiDou",
  "4 IMES",
  "5 QZSS",
  "6 GLONASS",
)

export const GPS_AUTO_CONFIG_NAMES: NameTable = names(
  "0 Disabled",
  "1 Serial GPS Only",
  "2 Serial + DroneCAN",
  "3 Clear Non-ArduPilot Config (4.7+)",
)

/**
 * Code 3 has no name, and 4 is a choice of its own rather than a third bit.
 */
export const GPS_AUTO_SWITCH_NAMES: NameTable = names(
  "0 Use Primary",
  "1 Use Best",
  "2 Blend",
  "4 Primary if 3D Fix+",
)

/**
 * The stored number counts from 0, the label from 1.
 */
export const GPS_PRIMARY_NAMES: NameTable = names("0 First GPS", "1 Second GPS")

/**
 * The value is the time between two fixes in milliseconds, so 125 gives 1000 / 125 = 8 Hz and a
 * larger value means a slower rate.
 */
export const GPS_RATE_NAMES: NameTable = names("50 20 Hz", "100 10 Hz", "125 8 Hz", "200 5 Hz")

export const CAMERA_TRIGGER_TYPE_NAMES: NameTable = names(
  "0 Servo",
  "1 Relay",
  "2 GoPro (Solo Gimbal)",
  "3 Mount",
)

export const CAMERA_AUTO_ONLY_NAMES: NameTable = names("0 Always", "1 Only in AUTO mode")
