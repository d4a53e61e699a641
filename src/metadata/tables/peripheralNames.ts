// What the settings of gimbals, rangefinders, optical flow and relays are called.
import { type NameTable, names, numbered } from "./nameTable"

/**
 * In each entry the first space ends the number, and the rest is the label, which may itself begin
 * with a digit: "2 3DR Solo" is code 2 with the label "3DR Solo". The code is written out and does
 * not come from the position in the list, so a changed number names a different setting.
 */
export const MOUNT_TYPE_NAMES: NameTable = names(
  "0 None",
  "1 Servo",
  "2 3DR Solo",
  "3 Alexmos Serial",
  "4 SToRM32 MAVLink",
  "5 SToRM32 Serial",
  "6 MAVLink (Gremsy/AVT)",
  "7 BrushlessPWM",
  "8 Siyi",
  "9 Scripting",
  "10 Xacti",
  "11 Viewpro",
  "12 Topotek",
  "13 CADDX",
  "14 XFRobot (4.7+)",
)

export const MOUNT_MODE_NAMES: NameTable = names(
  "0 Retracted",
  "1 Neutral",
  "2 MavLink Targeting",
  "3 RC Targeting",
  "4 GPS Point",
  "5 SysID Target",
  "6 Home Location",
)

/**
 * These numbers are bit positions, not values. A setting of 5 is 1 + 4, so it has bits 0 and 2 on.
 */
export const MOUNT_OPTION_BIT_NAMES: NameTable = names(
  "0 RC lock state from previous mode",
  "1 Return to neutral angles on RC failsafe (4.7+)",
  "2 Force FPV (bf) lock on roll and pitch (4.7+)",
)

export const OPTICAL_FLOW_TYPE_NAMES: NameTable = names(
  "0 None",
  "1 PX4Flow",
  "2 Pixart",
  "3 Bebop",
  "4 CXOF",
  "5 MAVLink",
  "6 DroneCAN",
  "7 MSP",
  "8 UPFLOW",
)

export const OPTICAL_FLOW_OPTION_BIT_NAMES: NameTable = names(
  "0 Sensor is roll/pitch stabilised (gimbal-mounted)",
)

/**
 * The codes have gaps: 4 has no name, and 48 is followed by 100. Codes 5 and 22 share the label
 * PWM, so a label alone does not lead back to one code.
 */
export const RANGEFINDER_TYPE_NAMES: NameTable = names(
  "0 None",
  "1 Analog",
  "2 MaxbotixI2C",
  "3 LidarLite-I2C",
  "5 PWM",
  "6 BBB-PRU",
  "7 LightWareI2C",
  "8 LightWareSerial",
  "9 Bebop",
  "10 MAVLink",
  "11 USD1_Serial",
  "12 LeddarOne",
  "13 MaxbotixSerial",
  "14 TeraRangerI2C",
  "15 LidarLiteV3-I2C",
  "16 VL53L0X or VL53L1X",
  "17 NMEA",
  "18 WASP-LRF",
  "19 BenewakeTF02",
  "20 Benewake TFmini (serial)",
  "21 LidarLightV3HP",
  "22 PWM",
  "23 BlueRoboticsPing",
  "24 DroneCAN",
  "25 Benewake TFmini Plus (I2C)",
  "26 LanbaoPSK-CM8JL65-CC5",
  "27 BenewakeTF03",
  "28 VL53L1X-ShortRange",
  "29 LeddarVu8-Serial",
  "30 HC-SR04",
  "31 GYUS42v2",
  "32 MSP",
  "33 USD1_CAN",
  "34 Benewake_CAN",
  "35 TeraRangerSerial",
  "36 Lua_Scripting",
  "37 NoopLoop_TOFSense",
  "38 NoopLoop_TOFSense_CAN",
  "39 NRA24_CAN",
  "40 NoopLoop_TOFSenseF_I2C",
  "41 JRE_Serial",
  "42 Ainstein_LR_D1",
  "43 RDS02UF",
  "44 HexsoonRadar",
  "45 LightWare-GRF",
  "46 BenewakeTFS20L",
  "47 DTS6012M-Serial",
  "48 LightWare-GRF-I2C",
  "100 SITL",
)

/**
 * Codes 0 to 7 go clockwise in steps of 45 degrees, so 3 is 135 degrees, Back-Right. Up and Down
 * stand outside that circle at 24 and 25.
 */
export const RANGEFINDER_ORIENTATION_NAMES: NameTable = names(
  "0 Forward",
  "1 Forward-Right",
  "2 Right",
  "3 Back-Right",
  "4 Back",
  "5 Back-Left",
  "6 Left",
  "7 Forward-Left",
  "24 Up",
  "25 Down",
)

/**
 * The AUX pins count up from 50, so AUX3 is 49 + 3 = 52. For RNGFND1_PIN the value check takes a
 * list as examples, and a pin that is not in it still passes.
 */
export const RANGEFINDER_PIN_NAMES: NameTable = names(
  "-1 Not Used",
  "11 Pixracer",
  "13 Pixhawk ADC4",
  "14 Pixhawk ADC3",
  "15 Pixhawk ADC6/Pixhawk2 ADC",
  "50 AUX1",
  "51 AUX2",
  "52 AUX3",
  "53 AUX4",
  "54 AUX5",
  "55 AUX6",
  "103 Pixhawk SBUS",
)

/**
 * The AUX pins have the same numbers as in RANGEFINDER_PIN_NAMES, but the other pins differ, so
 * neither table can stand in for the other.
 */
export const RANGEFINDER_STOP_PIN_NAMES: NameTable = names(
  "-1 Not Used",
  "50 AUX1",
  "51 AUX2",
  "52 AUX3",
  "53 AUX4",
  "54 AUX5",
  "55 AUX6",
  "111 PX4 FMU Relay1",
  "112 PX4 FMU Relay2",
  "113 PX4IO Relay1",
  "114 PX4IO Relay2",
  "115 PX4IO ACC1",
  "116 PX4IO ACC2",
)

export const RANGEFINDER_FUNCTION_NAMES: NameTable = names("0 Linear", "1 Inverted", "2 Hyperbolic")

export const NO_YES_NAMES: NameTable = names("0 No", "1 Yes")

/**
 * There is a third state beside off and on, so this setting must not be treated as a boolean.
 */
export const RELAY_DEFAULT_NAMES: NameTable = names("0 Off", "1 On", "2 NoChange")

export const RELAY_INVERTED_NAMES: NameTable = names("0 Normal", "1 Inverted")

/**
 * The spread adds sixteen functions whose hardpoint ID is the code minus 10: code 10 is ID 0 and
 * code 25 is ID 15.
 */
export const RELAY_FUNCTION_NAMES: NameTable = names(
  "0 None",
  "1 Relay",
  "2 Ignition",
  "3 Parachute",
  "4 Camera",
  "5 Brushed motor reverse 1 (throttle / throttle-left / omni motor 1)",
  "6 Brushed motor reverse 2 (throttle-right / omni motor 2)",
  "7 Brushed motor reverse 3 (omni motor 3)",
  "8 Brushed motor reverse 4 (omni motor 4)",
  "9 ICE Starter",
  ...numbered(10, 25, "DroneCAN Hardpoint ID #", 0),
)
