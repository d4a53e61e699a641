// What the positioning parameters and their values are called on the screen.
import type { ParameterOption } from "../../contracts/profiles"
import type { WorkbookReference } from "../../contracts/reference"
import { chineseOptionLabels } from "../../metadata/workbook"

/**
 * Looked up by the complete id and before any other source, so an entry here overrides the
 * workbook's title.
 */
export const POSITIONING_PARAMETER_LABELS: Readonly<Record<string, string>> = {
  DID_ENABLE: "启用 Remote ID",
  DID_MAVPORT: "RID MAVLink 串口",
  DID_CANDRIVER: "RID DroneCAN 驱动",
  DID_OPTIONS: "RID 选项",
  DID_BARO_ACC: "气压计垂直精度",
  GPS_AUTO_CONFIG: "自动配置 GPS",
  GPS_AUTO_SWITCH: "GPS 自动切换",
  GPS_PRIMARY: "主 GPS",
  GPS_INJECT_TO: "差分注入目标",
  GPS_DRV_OPTIONS: "GPS 驱动选项",
  GPS_HDOP_GOOD: "解锁检查 HDOP 上限",
  AHRS_EKF_TYPE: "姿态与位置估计器",
  EK2_ENABLE: "启用 EKF2",
  EK3_ENABLE: "启用 EKF3",
}

/** By what follows "GPS1_" or "GPS2_". */
export const GPS_INSTANCE_FIELD_LABELS: Readonly<Record<string, string>> = {
  TYPE: "接收机类型",
  RATE_MS: "更新周期",
  GNSS_MODE: "卫星系统",
  DELAY_MS: "接收机延迟",
  CAN_NODEID: "检测到的 CAN 节点",
  CAN_OVRIDE: "指定 CAN 节点",
  MB_TYPE: "基线偏移参照",
  MB_OFS_X: "主天线相对副天线 · X 前",
  MB_OFS_Y: "主天线相对副天线 · Y 右",
  MB_OFS_Z: "主天线相对副天线 · Z 下",
  POS_X: "天线相对重心 · X 前",
  POS_Y: "天线相对重心 · Y 右",
  POS_Z: "天线相对重心 · Z 下",
}

/** Shown in place of the workbook's description. */
export const POSITIONING_PARAMETER_HELP: Readonly<Record<string, string>> = {
  DID_ENABLE: "启用飞控的 OpenDroneID 子系统。固件须包含此功能。",
  DID_MAVPORT: "向 RID 模块发送 OpenDroneID 消息的飞控串口编号。通过 DroneCAN 连接时可设为 -1。",
  DID_CANDRIVER: "承载 RID 模块的 DroneCAN 驱动编号；0 为禁用。",
  DID_OPTIONS: "配置 RID 解锁前检查、位置来源和首次身份锁定。bit 2 会影响 UAS ID 的持久保存。",
  DID_BARO_ACC: "安装完成后的气压计垂直精度；取决于实际安装条件，默认不使用。",
  GPS_AUTO_CONFIG: "按飞控参数与默认设置自动配置所连接的 GPS 接收机。",
  GPS_AUTO_SWITCH: "选择主 GPS、最佳定位接收机或位置混合。移动基线定向不能使用混合。",
  GPS_PRIMARY: "指定首选 GPS 实例。",
  GPS_INJECT_TO: "选择接收 MAVLink 差分注入数据的 GPS 实例。",
  GPS_DRV_OPTIONS: "按具体接收机、连线及差分解析需求设置。",
  GPS_HDOP_GOOD: "用于解锁检查的 HDOP 上限；原始值按固件使用的百分之一单位填写。",
  AHRS_EKF_TYPE: "选择实际用于姿态与位置估计的滤波器。",
  EK2_ENABLE: "启用 EKF2 计算；是否用于飞行由 AHRS_EKF_TYPE 决定。修改后需要重启。",
  EK3_ENABLE: "启用 EKF3 计算；是否用于飞行由 AHRS_EKF_TYPE 决定。修改后需要重启。",
}

/** By the workbook's English label. */
export const POSITIONING_OPTION_LABELS: Readonly<Record<string, string>> = {
  Disabled: "禁用",
  Enabled: "启用",
  None: "无",
  AUTO: "自动",
  Driver1: "驱动 1",
  Driver2: "驱动 2",
  FirstGPS: "GPS 1",
  SecondGPS: "GPS 2",
  "Use primary": "使用主 GPS",
  UseBest: "使用最佳定位",
  Blend: "混合定位",
  "Use primary if 3D fix or better": "主 GPS 达到 3D 定位时优先使用",
  "send to first GPS": "发送到 GPS 1",
  "send to 2nd GPS": "发送到 GPS 2",
  "send to all": "发送到所有 GPS",
  "Relative to alternate GPS instance": "相对另一 GPS 实例",
  RelativeToCustomBase: "自定义主副天线偏移",
  "Disables automatic configuration": "关闭自动配置",
  "Enable automatic configuration for Serial GPSes only": "仅自动配置串行 GPS",
  "Enable automatic configuration for DroneCAN as well": "同时自动配置串行与 DroneCAN GPS",
  "Clear all configurations not set by ardupilot (UBlox only)": "清除非 ArduPilot 设置（仅 uBlox）",
  "uBlox-MovingBaseline-Base": "uBlox 移动基线基准端",
  "uBlox-MovingBaseline-Rover": "uBlox 移动基线移动端",
  "DroneCAN-MovingBaseline-Base": "DroneCAN 移动基线基准端",
  "DroneCAN-MovingBaseline-Rover": "DroneCAN 移动基线移动端",
  UnicoreMovingBaselineNMEA: "Unicore 移动基线 NMEA",
  "Septentrio-DualAntenna(SBF)": "Septentrio 双天线 SBF",
  "Enable EKF2": "启用 EKF2",
  "Enable EKF3": "启用 EKF3",
}

/**
 * The index is the bit number, so the order is fixed: the third entry names bit 2. A new bit goes
 * at the end, and none may be taken out of the middle.
 */
const DRIVER_BITS = [
  "uBlox 使用 UART2 传递移动基线",
  "SBF 使用基站进行 GPS 定向",
  "uBlox 使用 115200 波特率",
  "GPS 间通过专用 CAN 端口传递移动基线",
  "使用椭球高度代替海拔高度",
  "以 L1 卫星健康状态覆盖 L5",
  "单链路也完整解析 RTCM",
  "多链路 RTCM 时禁用自动完整解析",
  "强制 uBlox Config Get/Set 后自动配置串行 GPS",
]
/**
 * Indexed by bit number as well. The third entry is bit 2, the one that the help for DID_OPTIONS
 * warns about.
 */
const REMOTE_ID_BITS = ["执行 RID 解锁前检查", "允许非 GPS 位置", "首次接收 Basic ID 后锁定 UAS ID"]
/**
 * Keyed by value because the numbers have gaps. A value that isn't listed, such as 4, yields
 * undefined and gets its label from the later sources in positioningOptions.
 */
const YAW_SOURCES: Readonly<Record<number, string>> = {
  0: "无",
  1: "罗盘",
  2: "GPS",
  3: "GPS，故障时回退罗盘",
  6: "外部导航",
  8: "GSF",
}
/**
 * The captured digit is the number of the source set, which positioningTitle puts into the title.
 * Without a `g` flag, `exec` and `test` can share the pattern and keep no state.
 */
const YAW_SOURCE = /^EK3_SRC(\d)_YAW$/

/**
 * The first source that has a name wins: the complete id, then the id without its receiver prefix,
 * then the patterns, then the workbook. GPS1_POS_X isn't in the first table, loses "GPS1_" and is
 * found as POS_X. GPS_TYPE2 has no such prefix, so it ends at the workbook's title.
 */
export function positioningTitle({ id, title, translation }: WorkbookReference): string {
  const own = POSITIONING_PARAMETER_LABELS[id] ?? GPS_INSTANCE_FIELD_LABELS[id.replace(/^GPS[12]_/, "")]
  if (own) return own
  // `exec` gives null for other ids, and `?.` turns that into undefined. EK3_SRC2_YAW gives "2"
  // and so the title for source 2.
  const yawSource = YAW_SOURCE.exec(id)?.[1]
  if (yawSource) return `EKF3 航向来源 ${yawSource}`
  // All ids that begin with SERIAL share one title, so the port's number can be read only from the
  // id shown beside it.
  return id.startsWith("SERIAL") ? "串口协议" : translation.title || title
}

/** The workbook's values or bits, in the user's language. */
export function positioningOptions(reference: WorkbookReference): ParameterOption[] {
  // Translations by value, used when neither this screen's labels nor the table by English label
  // has an entry.
  const translated = chineseOptionLabels(reference)
  // Values pass through unchanged, since they are what gets written to the vehicle, and only the
  // labels differ. For GPS_AUTO_SWITCH the first source has nothing, so an option labelled "Blend"
  // is found by that text in the second.
  return reference.options.map(({ value, label }) => ({
    value,
    label:
      ownOptionLabel(reference.id, value) ??
      POSITIONING_OPTION_LABELS[label] ??
      translated.get(value) ??
      label,
  }))
}

function ownOptionLabel(id: string, value: number): string | undefined {
  // Nine bits are named, 0 to 8. Bit 9 would give undefined, which sends positioningOptions on to
  // its next source.
  if (id === "GPS_DRV_OPTIONS") return DRIVER_BITS[value]
  if (id === "DID_OPTIONS") return REMOTE_ID_BITS[value] ?? ""
  // The test on the id matters because the same numbers mean other things elsewhere: 1 is the
  // compass only for a yaw source.
  return YAW_SOURCE.test(id) ? YAW_SOURCES[value] : undefined
}
