// What the link-security screen says about the vehicle's own settings and about refused messages.
import type { SignatureRejection } from "../../contracts/messages"

export const LINK_SECURITY_PARAMETER_TITLES: Readonly<Record<string, string>> = Object.freeze({
  SYSID_ENFORCE: "限制地面站来源",
  SYSID_MYGCS: "地面站系统 ID",
  MAV_GCS_SYSID: "地面站系统 ID 下限",
  MAV_GCS_SYSID_HI: "地面站系统 ID 上限",
  MAV_OPTIONS: "地面站来源过滤",
})

export const LINK_SECURITY_PARAMETER_DESCRIPTIONS: Readonly<Record<string, string>> = Object.freeze({
  SYSID_ENFORCE: "仅接受预期地面站系统 ID 发来的数据包。系统 ID 可以被仿冒，不能代替签名认证。",
  SYSID_MYGCS:
    "地面站 MAVLink 系统 ID；本软件使用 255。Copter 用于限制遥控覆盖来源，Plane 须与地面站 ID 一致。",
  MAV_GCS_SYSID:
    "用于地面站失控保护、遥控覆盖和手动控制的来源系统 ID 下限。上限低于本值时仅认可本 ID，否则包含上下限之间的全部 ID。",
  MAV_GCS_SYSID_HI: "允许的地面站来源系统 ID 上限；低于下限时仅使用下限。此值不是地面站数量。",
  MAV_OPTIONS:
    "bit 0：仅接受所配置地面站系统 ID 范围内的数据包。参数表选项中的 MAV_SYSID_GCS 名称对应此版本的 MAV_GCS_SYSID。其他位保持不变。",
})

export const CHANNEL_OPTIONS_DESCRIPTION =
  "选项只影响此 MAVLink 通道，不等同于同编号 SERIAL 端口。bit 0 放宽签名检查；bit 3 允许转发损坏帧。修改后需重启飞控。"

/** By bit of MAVn_OPTIONS. */
export const MAV_CHANNEL_OPTION_LABELS: readonly string[] = Object.freeze([
  "接受未签名的 MAVLink 2 消息",
  "禁止此通道转发 MAVLink 消息",
  "忽略流速率请求",
  "转发 CRC 校验失败的数据包",
])

export const REJECTION_LABELS: Readonly<Record<SignatureRejection["reason"], string>> = Object.freeze({
  unsigned: "未签名",
  "bad-signature": "签名不匹配",
  "replay-timestamp": "重复／倒退时间戳",
  "timestamp-too-old": "时间戳过旧",
})
