// Where the parameters of an underwater vehicle are filed.
import { categories } from "../views"

// biome-ignore format: one category a line
export const SUB_CATEGORIES = categories([
  ["frame", "Frame Config", 1, "motors", "Thruster frame configuration."],
  ["gimbal", "Gimbal / Mount", 1.5, "motors", "Camera gimbal/mount driver, control mode, and per-axis angle limits (MNT1/MNT2)."],
  ["rangefinder", "Rangefinder / Lidar", 1.6, "motors", "Rangefinder/echosounder driver, orientation, range limits, and mounting offsets (RNGFND1)."],
  ["optical-flow", "Optical Flow", 1.65, "motors", "Optical flow sensor driver, yaw alignment, scale correction, and mounting offsets (FLOW_)."],
  ["relays", "Relays", 1.7, "servos", "GPIO relay function mapping, pin assignment, default state, and signal inversion (RELAY1..RELAY6)."],
  ["joystick", "Joystick", 2, "receiver", "Pilot joystick gain and control behavior."],
  ["pilot", "Pilot & Depth", 3, "tuning", "Vertical speed, acceleration, and surface depth."],
  ["sensors", "Sensors", 4, "setup", "Board orientation and sensor-related setup."],
  ["ports", "Ports", 5, "ports", "Serial roles, baud rates, and peripheral transport settings."],
  ["vtx", "VTX", 6, "osd", "Video transmitter control settings."],
  ["osd", "OSD", 7, "osd", "On-screen display backend and switching."],
  ["radio", "Receiver", 8, "receiver", "RC input mapping and ranges."],
  ["attitude", "Attitude Tuning", 9, "tuning", "Sub attitude rate and angle controller gains."],
  ["navigation", "Navigation", 10, "tuning", "Waypoint speed/acceleration behavior."],
  ["depth", "Depth & Position Control", 11, "tuning", "Vertical (depth) position/velocity/acceleration controller used by Depth Hold and Auto."],
  ["power", "Power", 12, "config", "Battery monitoring and arming voltage."],
  ["failsafe", "Failsafe", 13, "failsafe", "Leak, pressure, temperature, GCS, and battery failsafe behavior."],
  ["logging", "Logging", 14, "parameters", "Dataflash backend and retention."],
])
