// The readings that a user can choose for the overview, and for how long a reading counts as current.

export type QuickField = {
  readonly id: string
  readonly label: string
  /** Empty for a plain number. */
  readonly unit: string
  /** The message that brings it. */
  readonly source: "GLOBAL_POSITION_INT" | "GPS_RAW_INT" | "SYS_STATUS" | "ATTITUDE"
}

export const OVERVIEW_QUICK_FIELDS: readonly QuickField[] = Object.freeze([
  { id: "alt", label: "相对高度", unit: "m", source: "GLOBAL_POSITION_INT" },
  { id: "groundspeed", label: "地速", unit: "m/s", source: "GLOBAL_POSITION_INT" },
  { id: "satcount", label: "卫星数", unit: "", source: "GPS_RAW_INT" },
  { id: "current", label: "电流", unit: "A", source: "SYS_STATUS" },
  { id: "battery_voltage", label: "总电压", unit: "V", source: "SYS_STATUS" },
  { id: "roll", label: "滚转", unit: "°", source: "ATTITUDE" },
  { id: "pitch", label: "俯仰", unit: "°", source: "ATTITUDE" },
  { id: "yaw", label: "航向", unit: "°", source: "ATTITUDE" },
  { id: "load", label: "CPU 负载", unit: "%", source: "SYS_STATUS" },
  { id: "gpshdop", label: "GPS HDOP", unit: "", source: "GPS_RAW_INT" },
])

export const DEFAULT_OVERVIEW_FIELDS: readonly string[] = Object.freeze([
  "alt",
  "groundspeed",
  "satcount",
  "current",
])

export const MAX_SELECTED_FIELDS = 16

export const OVERVIEW_VALUE_TTL_MS = 5000
