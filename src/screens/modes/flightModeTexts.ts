// What a Chinese user reads for a mode and for the function of a channel.
import type { ParameterOption } from "../../contracts/profiles"
import type { RcmapAxis } from "../../editing/receiverInput"
import type { FlightModeField } from "./flightModeSettings"

type Labels = Readonly<Record<number, string>>

export const AXIS_LABELS: Readonly<Record<RcmapAxis, string>> = {
  ROLL: "横滚",
  PITCH: "俯仰",
  THROTTLE: "油门",
  YAW: "偏航",
}

const RUDDER_LABELS = ["禁用摇杆解锁", "仅允许摇杆解锁", "允许摇杆解锁与锁定"]
const FIRST_SCRIPT = 300
const LAST_SCRIPT = 315

export const rudderText = ({ value, label }: ParameterOption): string => RUDDER_LABELS[value] ?? label

export const modeChannelText = ({ value }: ParameterOption): string => (value === 0 ? "禁用" : `CH ${value}`)

export const modeText = ({ value, label }: ParameterOption): string =>
  bothLanguages(MODE_LABELS[value], label)

export function functionText({ value, label }: ParameterOption): string {
  const script =
    value >= FIRST_SCRIPT && value <= LAST_SCRIPT ? `脚本 ${value - FIRST_SCRIPT + 1}` : undefined
  const text = bothLanguages(RENAMED_FUNCTIONS[label] ?? FUNCTION_LABELS[value] ?? script, label)
  return value === 0 ? text : `${text} · ${value}`
}

export function slotModeText({ value, meta }: FlightModeField): string {
  if (value === undefined) return "未提供"
  if (!meta) return `当前值 ${value}`
  return MODE_LABELS[value] ?? meta.choices.find(choice => choice.value === value)?.label ?? `模式 ${value}`
}

/** The vehicle reports a name, which differs from the documented one in its blanks. */
export function actualModeText(name: string | undefined, modes: readonly ParameterOption[] = []): string {
  if (!name) return "—"
  const plain = (text: string) => text.toLowerCase().replace(/[\s_]/g, "")
  const mode = modes.find(({ label }) => plain(label) === plain(name))
  return (mode && MODE_LABELS[mode.value]) ?? name
}

const bothLanguages = (chinese: string | undefined, english: string): string =>
  chinese === undefined || chinese === english ? english : `${chinese}（${english}）`

const MODE_LABELS: Labels = {
  0: "自稳",
  1: "特技",
  2: "定高",
  3: "自动任务",
  4: "引导",
  5: "悬停",
  6: "返航",
  7: "绕圈",
  9: "降落",
  11: "漂移",
  13: "运动",
  14: "翻滚",
  15: "自动调参",
  16: "定点",
  17: "刹车",
  18: "抛飞",
  19: "ADSB 避让",
  20: "无 GPS 引导",
  21: "智能返航",
  22: "光流悬停",
  23: "跟随",
  24: "折线",
  25: "系统辨识",
  26: "直升机自转",
  27: "自动返航",
  28: "反龟",
}

/** Functions that one release names differently. */
const RENAMED_FUNCTIONS: Readonly<Record<string, string>> = {
  "Gripper Release": "释放抓取器",
  "Mount Yaw Lock": "云台偏航锁定",
}

const FUNCTION_LABELS: Labels = {
  0: "不执行功能",
  2: "翻滚模式",
  3: "简易模式",
  4: "返航",
  5: "保存微调",
  7: "保存航点",
  9: "相机触发",
  10: "启用测距仪",
  11: "启用围栏",
  13: "超简易模式",
  14: "特技训练",
  15: "启用喷洒",
  16: "自动任务模式",
  17: "自动调参模式",
  18: "降落模式",
  19: "抓取器",
  21: "启用降落伞",
  22: "释放降落伞",
  23: "降落伞三段开关",
  24: "重置自动任务",
  25: "姿态前馈",
  26: "姿态加速度限制",
  27: "收回云台 1",
  28: "继电器 1",
  29: "起落架",
  30: "寻机蜂鸣",
  31: "电机紧急停止",
  32: "电机联锁",
  33: "刹车模式",
  34: "继电器 2",
  35: "继电器 3",
  36: "继电器 4",
  37: "抛飞模式",
  38: "启用 ADSB 避让",
  39: "启用精准悬停",
  40: "启用近距避障",
  41: "解锁 / 锁定（4.1 及更早）",
  42: "智能返航模式",
  43: "启用倒飞",
  44: "启用绞盘",
  45: "绞盘控制",
  46: "启用遥控覆盖",
  47: "用户功能 1",
  48: "用户功能 2",
  49: "用户功能 3",
  52: "特技模式",
  55: "引导模式",
  56: "悬停模式",
  57: "跟随模式",
  58: "清除航点",
  60: "折线模式",
  61: "折线保存航点",
  62: "罗盘学习",
  65: "禁用 GPS",
  66: "继电器 5",
  67: "继电器 6",
  68: "自稳模式",
  69: "定点模式",
  70: "定高模式",
  71: "光流悬停模式",
  72: "绕圈模式",
  73: "漂移模式",
  75: "地形跟踪升降",
  76: "待机模式",
  78: "RunCam 控制",
  79: "RunCam OSD 控制",
  80: "视觉里程计对齐",
  81: "锁定",
  83: "自动折线",
  84: "AirMode（空中模式）",
  85: "发电机",
  90: "EKF 数据源组",
  94: "图传功率",
  99: "自动返航",
  100: "停用 IMU 1",
  101: "停用 IMU 2",
  102: "相机模式切换",
  103: "尝试切换 EKF 通道",
  104: "重置 EKF 偏航",
  105: "禁用 GPS 偏航",
  109: "使用自定义控制器",
  110: "停用 IMU 3",
  111: "Loweheiser 启动器",
  112: "切换外部 AHRS",
  113: "收回云台 2",
  151: "反龟模式",
  152: "重置简易模式航向",
  153: "解锁 / 锁定",
  154: "解锁 / 锁定并启用 AirMode",
  158: "光流校准",
  159: "强制飞行状态",
  161: "启动涡轮（直升机）",
  162: "FFT 调谐",
  163: "云台锁定",
  164: "暂停流日志",
  165: "解锁 / 紧急停转",
  166: "相机录像",
  167: "相机变焦",
  168: "相机手动对焦",
  169: "相机自动对焦",
  171: "罗盘校准",
  172: "启用电池 MPPT",
  174: "相机图像跟踪",
  175: "相机镜头",
  177: "启用云台激光测距",
  178: "暂停 / 恢复飞行模式",
  180: "测试自动调参结果",
  182: "姿态自动微调",
  185: "云台横滚 / 俯仰锁定",
  186: "云台兴趣点锁定",
  212: "云台 1 横滚",
  213: "云台 1 俯仰",
  214: "云台 1 偏航",
  215: "云台 2 横滚",
  216: "云台 2 俯仰",
  217: "云台 2 偏航",
  218: "Loweheiser 油门",
  219: "发射机调谐",
  316: "停止 / 重启脚本",
}
