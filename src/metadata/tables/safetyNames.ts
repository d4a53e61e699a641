// What the settings of battery, failsafes, fence and arming are called.
import { type NameTable, names, withNames, withoutNames } from "./nameTable"

/**
 * Codes 1 and 2 have no name. The code also tells drivers apart elsewhere: in Copter 4.7 the
 * workbook picks its entry for BATT_VOLT_MULT by monitor number, such as 28 for AD7091R5.
 */
export const BATTERY_MONITOR_NAMES: NameTable = names(
  "0 Disabled",
  "3 Analog Voltage Only",
  "4 Analog Voltage and Current",
  "5 Solo",
  "6 Bebop",
  "7 SMBus-Generic",
  "8 DroneCAN BatteryInfo",
  "9 ESC Telemetry",
  "10 Sum Of Selected Monitors",
  "11 Fuel Flow",
  "12 Fuel Level PWM",
  "13 SMBus SUI3",
  "14 SMBus SUI6",
  "15 NeoDesign",
  "16 SMBus Maxell",
  "17 Generator Electrical",
  "18 Generator Fuel",
  "19 Rotoye",
  "20 MPPT",
  "21 INA2XX (INA226/228/238/231/260)",
  "22 LTC2946",
  "23 Torqeedo",
  "24 Fuel Level Analog",
  "25 Synthetic Current + Analog Voltage",
  "26 INA239 SPI",
  "27 EFI",
  "28 AD7091R5",
  "29 Scripting",
)

export const BATTERY_VOLTAGE_SOURCE_NAMES: NameTable = names("0 Raw Voltage", "1 Sag Compensated Voltage")

/**
 * Battery, throttle and GCS failsafes number similar actions differently, so their tables cannot
 * be swapped or merged. Landing is 1 here, 3 for the throttle and 5 for the GCS.
 */
export const BATTERY_FAILSAFE_ACTION_NAMES: NameTable = names(
  "0 None",
  "1 Land",
  "2 RTL",
  "3 SmartRTL or RTL",
  "4 SmartRTL or Land",
  "5 Terminate",
  "6 Auto DO_LAND_START or RTL",
  "7 Brake or Land",
)

export const THROTTLE_FAILSAFE_NAMES: NameTable = names(
  "0 Disabled",
  "1 Always RTL",
  "2 Continue Mission in Auto (removed in 4.0+)",
  "3 Always Land",
  "4 SmartRTL or RTL",
  "5 SmartRTL or Land",
  "6 Auto DO_LAND_START or RTL",
  "7 Brake or Land",
)

/**
 * Codes 3 to 5 are where this table parts from the throttle's: "SmartRTL or RTL" is 3 here and 4
 * there, while 0 to 2, 6 and 7 agree.
 */
export const GCS_FAILSAFE_NAMES: NameTable = names(
  "0 Disabled",
  "1 Always RTL",
  "2 Continue Mission in Auto (removed in 4.0+)",
  "3 SmartRTL or RTL",
  "4 SmartRTL or Land",
  "5 Always Land",
  "6 Auto DO_LAND_START or RTL",
  "7 Brake or Land",
)

export const EKF_FAILSAFE_ACTION_NAMES: NameTable = names(
  "0 Report Only",
  "1 Land",
  "2 AltHold",
  "3 Land Even In Stabilize",
)

/**
 * Bits add up, so a value of 5 (1 + 4) continues on an RC failsafe both in Auto and in Guided.
 */
export const FAILSAFE_OPTION_BIT_NAMES: NameTable = names(
  "0 Continue if in Auto on RC failsafe",
  "1 Continue if in Auto on GCS failsafe",
  "2 Continue if in Guided on RC failsafe",
  "3 Continue if landing on any failsafe",
  "4 Continue in pilot modes on GCS failsafe",
  "5 Release gripper on failsafe",
)

/**
 * Bit 9 has no name for Copter; Plane's tables add it as Airspeed. The bits after it keep their
 * positions, so Logging available is bit 10, worth 1024.
 */
export const COPTER_ARMING_CHECK_BIT_NAMES: NameTable = names(
  "0 All checks",
  "1 Barometer",
  "2 Compass",
  "3 GPS lock",
  "4 INS (gyro/accel)",
  "5 Parameters",
  "6 RC channels",
  "7 Board voltage",
  "8 Battery level",
  "10 Logging available",
  "11 Hardware safety switch",
  "12 GPS configuration",
  "13 System",
  "14 Mission",
  "15 Rangefinder",
  "16 Camera",
  "17 Aux authentication",
  "18 Visual odometry",
  "19 FFT",
)

/**
 * Taking out bit 0 does not move the others: Barometer stays bit 1, worth 2. The tables below are
 * built from this one while the module loads, so the order of these constants matters.
 */
export const ARMING_SKIP_CHECK_BIT_NAMES: NameTable = withoutNames(COPTER_ARMING_CHECK_BIT_NAMES, 0)

/** Bit 0 of ARMING_CHECK switches all checks on again; ARMING_SKIPCHK has no such bit. */
export const ARMING_CHECK_BIT_NAMES: NameTable = COPTER_ARMING_CHECK_BIT_NAMES

/**
 * Plane differs from Copter in two bits: 18, Visual odometry, goes and 9, Airspeed, comes, which
 * leaves eighteen names as before.
 */
export const PLANE_ARMING_SKIP_CHECK_BIT_NAMES: NameTable = withNames(
  withoutNames(ARMING_SKIP_CHECK_BIT_NAMES, 18),
  "9 Airspeed",
)

/**
 * Bit 0 has to be put back because the skip table it builds on has lost it.
 */
export const PLANE_ARMING_CHECK_BIT_NAMES: NameTable = withNames(
  PLANE_ARMING_SKIP_CHECK_BIT_NAMES,
  "0 All checks",
)

export const ARMING_REQUIRE_NAMES: NameTable = names(
  "0 Disabled (no arming required)",
  "1 Arm then THR_MIN PWM",
  "2 Arm then 0 PWM",
)

export const ARMING_RUDDER_NAMES: NameTable = names("0 Disabled", "1 Arm only", "2 Arm or Disarm")

/**
 * The first three kinds together are 1 + 2 + 4 = 7, and Min altitude adds 8.
 */
export const FENCE_TYPE_BIT_NAMES: NameTable = names(
  "0 Max altitude",
  "1 Circle centered on home",
  "2 Inclusion/exclusion circles + polygons",
  "3 Min altitude",
)

export const FENCE_ACTION_NAMES: NameTable = names(
  "0 Report only",
  "1 RTL or Land",
  "2 Always Land",
  "3 SmartRTL or RTL or Land",
  "4 Brake or Land",
  "5 SmartRTL or Land",
)

/**
 * These are choices and not bits: 3 is a mode of its own, not 1 and 2 combined.
 */
export const FENCE_AUTO_ENABLE_NAMES: NameTable = names(
  "0 Off",
  "1 Enable on takeoff",
  "2 Enable on takeoff, disable floor on landing",
  "3 Enable only when armed",
)
