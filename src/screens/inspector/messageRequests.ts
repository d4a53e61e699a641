// Which messages the inspector offers to ask for, and what it refuses to ask.

import { MAV_RESULT } from "../../protocol/enumerations"
import type { MessageRequestResult } from "../../runtime/commands/CommandDomain"

export type RequestKind = "once" | "stream" | "disable"

export const COMMON_MAVLINK_MESSAGES = [
  { id: 0, name: "HEARTBEAT" },
  { id: 1, name: "SYS_STATUS" },
  { id: 24, name: "GPS_RAW_INT" },
  { id: 27, name: "RAW_IMU" },
  { id: 29, name: "SCALED_PRESSURE" },
  { id: 30, name: "ATTITUDE" },
  { id: 31, name: "ATTITUDE_QUATERNION" },
  { id: 33, name: "GLOBAL_POSITION_INT" },
  { id: 36, name: "SERVO_OUTPUT_RAW" },
  { id: 62, name: "NAV_CONTROLLER_OUTPUT" },
  { id: 65, name: "RC_CHANNELS" },
  { id: 74, name: "VFR_HUD" },
  { id: 116, name: "SCALED_IMU2" },
  { id: 147, name: "BATTERY_STATUS" },
  { id: 148, name: "AUTOPILOT_VERSION" },
  { id: 193, name: "EKF_STATUS_REPORT" },
  { id: 241, name: "VIBRATION" },
] as const

/** Without these, other screens of the program stand still. */
const LIVE_VIEW_MESSAGE_IDS: ReadonlySet<number> = new Set([1, 30, 31, 33, 65, 191, 192, 310])
const LARGEST_MESSAGE_ID = 0xff_ffff

export const messageNameForId = (id: number): string =>
  COMMON_MAVLINK_MESSAGES.find(message => message.id === id)?.name ?? `msg ${id}`

export function streamDisableImpact(id: number): "blocked" | "warn" | undefined {
  if (id === 0) return "blocked"
  return LIVE_VIEW_MESSAGE_IDS.has(id) ? "warn" : undefined
}

/** An interval of 0 asks for the firmware's own rate, and -1 for none at all. */
export function rateHzToIntervalUs(rateHz: number): number {
  if (rateHz > 0) return Math.round(1_000_000 / rateHz)
  return rateHz === 0 ? 0 : -1
}

/** Empty when the request may be sent. */
export function requestRefusal(kind: RequestKind, id: number, rateHz: number, confirmed: boolean): string {
  if (!["once", "stream", "disable"].includes(kind)) return "未知请求类型。"
  if (!(Number.isInteger(id) && id >= 0 && id <= LARGEST_MESSAGE_ID))
    return "消息 ID 必须为 0–16777215 的整数。"
  if (kind === "stream" && !(rateHz >= 0 && rateHz <= 1000))
    return "频率请输入 0–1000 Hz；0 恢复固件默认频率。"
  // Between slower ones the vehicle would count as silent, and a pilot could not land it.
  if (kind === "stream" && id === 0 && rateHz > 0 && rateHz < 1)
    return "HEARTBEAT 用于识别飞控和维持连接，频率不能低于 1 Hz。"
  const impact = kind === "disable" && streamDisableImpact(id)
  if (impact === "blocked") return "HEARTBEAT 用于识别飞控和维持连接，不能禁用。"
  return impact === "warn" && !confirmed ? "此消息供实时界面使用，请确认禁用影响。" : ""
}

export function describeAnswer(
  kind: RequestKind,
  id: number,
  rateHz: number,
  { result, resultLabel, askedUs }: MessageRequestResult,
): { readonly notice: string; readonly error: string } {
  const name = messageNameForId(id)
  if (result === MAV_RESULT.IN_PROGRESS)
    return { notice: `${name}：飞控报告处理中，尚未确认完成。`, error: "" }
  if (result !== MAV_RESULT.ACCEPTED)
    return { notice: "", error: `${name}：请求被拒绝或未确认（${resultLabel}）。` }
  const wantedUs = kind === "disable" ? -1 : rateHzToIntervalUs(rateHz)
  if (askedUs !== undefined && askedUs !== wantedUs)
    return { notice: `${name}：界面需要此消息，或链路较慢，已改为每 ${askedUs / 1e6} 秒一次。`, error: "" }
  const stream = rateHz === 0 ? "恢复默认频率请求。" : "流速设置请求。"
  const accepted = { once: "单次请求。", disable: "禁用请求。", stream }[kind]
  return { notice: `${name}：飞控已接受${accepted}请以实际收到的消息为准。`, error: "" }
}
