// Where the parameters of a multicopter are filed.
import { categories } from "../views"

// biome-ignore format: one category a line
export const COPTER_CATEGORIES = categories([
  ["airframe", "Airframe", 1, "motors", "Frame geometry, type, and mounting configuration."],
  ["sensors", "Sensors", 2, "setup", "Board orientation and sensor-related setup."],
  ["ports", "Ports", 3, "ports", "Serial roles, baud rates, and peripheral transport settings."],
  ["peripherals", "Peripherals", 4, "ports", "GPS and other externally attached peripherals."],
  ["network", "IP configuration", 4.5, "networking", "Ethernet / PPP addressing (static IP, DHCP, gateway, MAC) and networking options."],
  ["network-endpoints", "Network endpoints", 4.6, "networking", "MAVLink/telemetry served over UDP/TCP network serial ports."],
  ["network-passthrough", "Passthrough", 4.7, "networking", "Serial↔network bridges (AP_Periph/DroneNet peripherals only)."],
  ["rc-mixer", "RC logic", 4.8, "rc-mixer", "AP_RC_Logic (RCL_*) — activate AUX functions from RC channel PWM ranges."],
  ["vtx", "VTX", 5, "osd", "Video transmitter control, frequency, and power settings."],
  ["osd", "OSD", 6, "osd", "FPV overlay backend, switching, and display configuration."],
  ["radio", "Receiver", 7, "receiver", "RC mapping, ranges, and calibration values."],
  ["modes", "Modes", 8, "receiver", "Flight-mode assignments and switch setup."],
  ["outputs", "Outputs", 9, "motors", "Motor, servo, and propulsion-related outputs."],
  ["gimbal", "Gimbal / Mount", 9.5, "motors", "Camera gimbal/mount driver, control mode, and per-axis angle limits (MNT1/MNT2)."],
  ["rangefinder", "Rangefinder / Lidar", 9.6, "motors", "Downward/forward rangefinder driver, orientation, range limits, and mounting offsets (RNGFND1)."],
  ["optical-flow", "Optical Flow", 9.65, "motors", "Optical flow sensor driver, yaw alignment, scale correction, and mounting offsets (FLOW_)."],
  ["relays", "Relays", 9.7, "servos", "GPIO relay function mapping, pin assignment, default state, and signal inversion (RELAY1..RELAY6)."],
  ["power", "Power", 10, "config", "Battery sensing and power monitoring."],
  ["failsafe", "Failsafe", 11, "failsafe", "Throttle, battery, and failsafe behavior."],
  ["fence", "Geofence", 12, "failsafe", "Altitude ceiling, floor, and circular boundary, with what happens on a breach."],
  ["tuning", "Flight Feel", 12, "tuning", "Simple multirotor handling adjustments for angle mode and general stick feel."],
  ["acro", "Acro Rates", 13, "tuning", "Acro roll, pitch, and yaw rates plus expo."],
  ["pid", "PID Gains", 14, "tuning", "Rate-controller P, I, D, and feedforward gains."],
  ["filters", "Filters", 15, "tuning", "Rate-controller filter and bandwidth settings."],
  ["logging", "Logging", 16, "parameters", "Onboard log backend, retention, and bitmask configuration."],
])
