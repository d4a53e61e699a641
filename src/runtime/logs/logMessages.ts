// What both log engines know of the MAVLink log protocol. A vehicle sends one thing at a time, and ignores
// every request until that is done or LOG_REQUEST_END has come. No packet marks the end of a log.
import type { VehicleIdentity } from "../../contracts/vehicle"

export const LOG_DATA_BYTES = 90
export const LARGEST_LOG_BYTES = 512 * 1024 * 1024

export const EARLY_END = "Unexpected EOF before declared log size"
export const LOGS_BUSY = "日志任务正在执行，请稍候。"

export type LogTarget = { readonly targetSystem: number; readonly targetComponent: number }

export const targetOf = ({ systemId, componentId }: VehicleIdentity): LogTarget => ({
  targetSystem: systemId,
  targetComponent: componentId,
})
