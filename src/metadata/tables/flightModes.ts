// Flight modes by the number that the vehicle's heartbeat reports.
import { type NameTable, nameOf, names } from "./nameTable"

/**
 * The gaps at 8, 10 and 12 belong here: each number has to equal the one reported, so the list
 * must not be renumbered to close them.
 */
export const COPTER_MODE_NAMES: NameTable = names(
  "0 Stabilize",
  "1 Acro",
  "2 AltHold",
  "3 Auto",
  "4 Guided",
  "5 Loiter",
  "6 RTL",
  "7 Circle",
  "9 Land",
  "11 Drift",
  "13 Sport",
  "14 Flip",
  "15 AutoTune",
  "16 PosHold",
  "17 Brake",
  "18 Throw",
  "19 Avoid ADS-B",
  "20 Guided NoGPS",
  "21 SmartRTL",
  "22 FlowHold",
  "23 Follow",
  "24 ZigZag",
  "25 SystemID",
  "26 Heli Autorotate",
  "27 Auto RTL",
  "28 Turtle",
)

/**
 * A number means something only together with the vehicle: 5 is FBWA here, Loiter for a copter or
 * a rover, and has no name for a submarine.
 */
export const PLANE_MODE_NAMES: NameTable = names(
  "0 Manual",
  "1 Circle",
  "2 Stabilize",
  "3 Training",
  "4 Acro",
  "5 FBWA",
  "6 FBWB",
  "7 Cruise",
  "8 Autotune",
  "10 Auto",
  "11 RTL",
  "12 Loiter",
  "13 Takeoff",
  "14 Avoid ADS-B",
  "15 Guided",
  "16 Initialising",
  "17 QStabilize",
  "18 QHover",
  "19 QLoiter",
  "20 QLand",
  "21 QRTL",
  "22 QAutotune",
  "23 QAcro",
  "24 Thermal",
  "25 Loiter alt to QLand",
  "26 Autoland",
)

export const ROVER_MODE_NAMES: NameTable = names(
  "0 Manual",
  "1 Acro",
  "3 Steering",
  "4 Hold",
  "5 Loiter",
  "6 Follow",
  "7 Simple",
  "8 Dock",
  "9 Circle",
  "10 Auto",
  "11 RTL",
  "12 SmartRTL",
  "15 Guided",
  "16 Initialising",
)

export const SUB_MODE_NAMES: NameTable = names(
  "0 Stabilize",
  "1 Acro",
  "2 Alt Hold",
  "3 Auto",
  "4 Guided",
  "7 Circle",
  "9 Surface",
  "16 Pos Hold",
  "19 Manual",
  "20 Motor Detect",
  "21 Surftrak",
)

/**
 * Zero is a real mode and gives "Stabilize"; only a missing number gives "Unknown". A number
 * outside the table stays readable, so 12 gives "Mode 12".
 */
export const copterModeName = (mode?: number): string => nameOf(COPTER_MODE_NAMES, mode, "Mode")
export const planeModeName = (mode?: number): string => nameOf(PLANE_MODE_NAMES, mode, "Mode")
export const roverModeName = (mode?: number): string => nameOf(ROVER_MODE_NAMES, mode, "Mode")
export const subModeName = (mode?: number): string => nameOf(SUB_MODE_NAMES, mode, "Mode")
