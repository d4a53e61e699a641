// How the ports screen names what the reference lists in English.
import type { ParameterOption } from "../../contracts/profiles"

export const SERIAL_PROTOCOL_TRANSLATIONS: ReadonlyMap<string, string> = new Map([
  ["None", "未启用"],
  ["GPS", "卫星定位"],
  ["Rangefinder", "测距仪"],
  ["ESC Telemetry", "电调遥测"],
  ["OpticalFlow", "光流"],
  ["RCIN", "串行接收机"],
  ["Scripting", "脚本"],
  ["Generator", "发电机"],
  ["Winch", "绞盘"],
  ["AirSpeed", "空速计"],
  ["MAVLink High Latency", "MAVLink 高延迟"],
  ["NMEA Output", "NMEA 输出"],
  ["WindVane", "风向传感器"],
  ["IMUDATA", "IMU 数据"],
  ["IOMCU", "I/O 协处理器"],
  ["Gimbal", "云台"],
  ["Beacon", "定位信标"],
  ["SBus servo out", "SBus 舵机输出"],
  ["Volz servo out", "Volz 舵机输出"],
  ["EFI Serial", "串行电喷系统"],
])

/** By value. */
export const FLOW_CONTROL_LABELS: readonly string[] = ["禁用", "启用", "自动", "RS-485 驱动使能（RTS）"]

/** By bit. */
export const SERIAL_OPTION_BIT_LABELS: readonly string[] = [
  "接收反相",
  "发送反相",
  "半双工（单线）",
  "交换 TX / RX",
  "RX 下拉",
  "RX 上拉",
  "TX 下拉",
  "TX 上拉",
  "RX 禁用 DMA",
  "TX 禁用 DMA",
  "禁止转发 MAVLink",
  "禁用 FIFO",
  "忽略流速设置",
]

export const PASSTHROUGH_FIELD_LABELS = {
  SERIAL_PASS1: "透传第一端口",
  SERIAL_PASS2: "透传第二端口",
  SERIAL_PASSTIMO: "透传超时（秒）",
} as const

export function protocolText({ label }: ParameterOption): string {
  const chinese = SERIAL_PROTOCOL_TRANSLATIONS.get(label)
  return chinese ? `${chinese} / ${label}` : label
}

export const baudText = ({ label }: ParameterOption): string => `${label} baud`
export const flowText = ({ value, label }: ParameterOption): string => FLOW_CONTROL_LABELS[value] ?? label
export const optionBitText = ({ value, label }: ParameterOption): string =>
  SERIAL_OPTION_BIT_LABELS[value] ?? label
