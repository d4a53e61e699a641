// Where the parameters of a rover are filed.
import { categories } from "../views"

// biome-ignore format: one category a line
export const ROVER_CATEGORIES = categories([
  ["drive", "Drive Config", 1, "motors", "Cruise speed/throttle and pilot steering behavior."],
  ["sensors", "Sensors", 2, "setup", "Board orientation and sensor-related setup."],
  ["ports", "Ports", 3, "ports", "Serial roles, baud rates, and peripheral transport settings."],
  ["vtx", "VTX", 4, "osd", "Video transmitter control settings."],
  ["osd", "OSD", 5, "osd", "On-screen display backend and switching."],
  ["radio", "Receiver", 6, "receiver", "RC input mapping and ranges."],
  ["modes", "Modes", 7, "receiver", "Drive-mode switch assignments."],
  ["motors", "Motors & Outputs", 8, "motors", "Throttle limits and motor output behavior."],
  ["gimbal", "Gimbal / Mount", 8.5, "motors", "Camera gimbal/mount driver, control mode, and per-axis angle limits (MNT1/MNT2)."],
  ["rangefinder", "Rangefinder / Lidar", 8.6, "motors", "Rangefinder driver, orientation, range limits, and mounting offsets (RNGFND1)."],
  ["optical-flow", "Optical Flow", 8.65, "motors", "Optical flow sensor driver, yaw alignment, scale correction, height override, and mounting offsets (FLOW_)."],
  ["relays", "Relays", 8.7, "servos", "GPIO relay function mapping, pin assignment, default state, and signal inversion (RELAY1..RELAY6)."],
  ["steering", "Steering Tuning", 9, "tuning", "Steering-rate and steering-angle controller gains."],
  ["speed", "Speed Tuning", 10, "tuning", "Throttle/speed controller gains."],
  ["navigation", "Navigation", 11, "tuning", "Waypoint and turn behavior."],
  ["sailing", "Sailing", 11.4, "tuning", "Sailboat trim angles, heel limit, and the sail-heel controller."],
  ["windvane", "Wind Vane", 11.6, "tuning", "Wind direction/speed sensor selection, scaling, and filtering."],
  ["power", "Power", 12, "config", "Battery monitoring and arming voltage."],
  ["failsafe", "Failsafe", 13, "failsafe", "Throttle, GCS, and battery failsafe behavior."],
  ["logging", "Logging", 14, "parameters", "Dataflash backend and retention."],
])
