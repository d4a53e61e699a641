// Which messages a multicopter logs, how often, and which bits of LOG_BITMASK switch them on.

export type GuideRow = {
  /**
   * Not unique among the rows, as a message has one row for each of its occasions.
   */
  readonly message: string
  readonly content: string
  /**
   * Text for the reader; nothing is computed from it.
   */
  readonly rate: string
  /**
   * Shown to the user and also the key by which guideBitColumns finds the bits, so its wording
   * must match the tables below exactly.
   */
  readonly condition: string
}

/**
 * One way in which a message gets logged: how often, and under which setting. Both parts are plain
 * text.
 */
type Occasion = readonly [rate: string, condition: string]

const LOOP_RATE = "SCHED_LOOP_RATE"
/**
 * Used with the condition "—": here the attitude option changes how often a message is written,
 * not whether it is.
 */
const ESTIMATOR_RATE = "启用高刷新率姿态时 25 Hz，否则 10 Hz"
/**
 * The attitude option sets the pace, while the condition of these rows still names the PID bit
 * that switches them on.
 */
const PID_RATE = "启用高刷新率姿态时 SCHED_LOOP_RATE，否则 10 Hz"
/**
 * Rows and guideBitColumns share this constant, so its wording can change here without breaking
 * the comparison there.
 */
const ANY_BIT = "任意日志位启用"
const ANY_IMU_BIT = "IMU、高刷新率IMU、IMU原始数据任一项启用"

/**
 * The four cases exclude each other and together cover every setting of bits 0 and 1. The
 * conditions are also keys of LOG_BITMASK_COMBINATIONS; a change of wording is needed in both
 * places, or the row shows "—" for its bits.
 */
const BY_ATTITUDE_OPTIONS: readonly Occasion[] = [
  [LOOP_RATE, "高刷新率姿态与低刷新率姿态同时启用"],
  [`${LOOP_RATE} ÷ 2`, "仅高刷新率姿态"],
  [`${LOOP_RATE} ÷ 4`, "仅低刷新率姿态"],
  [`${LOOP_RATE} ÷ 8`, "两项姿态选项均不选"],
]

/**
 * Each entry is a message, its content and then one or more occasions. A condition must be "—",
 * one of the two ANY constants, or a key of LOG_BITMASK_BITS or LOG_BITMASK_COMBINATIONS. A
 * misspelt one raises no error: its bit columns just show "—".
 */
const MESSAGES: readonly (readonly [message: string, content: string, ...Occasion[]])[] = [
  ["ACC", "加速度计的原始采样及采样时刻", [LOOP_RATE, "IMU原始数据"]],
  ["AHR2", "备用姿态解算给出的姿态、高度与位置", [ESTIMATOR_RATE, "—"]],
  ["ATSC", "姿态控制器各轴增益的实时缩放系数", ...BY_ATTITUDE_OPTIONS],
  ["ATT", "横滚、俯仰、偏航的期望值与实际值", [LOOP_RATE, "高刷新率姿态数据"], ["10 Hz", "低刷新率姿态数据"]],
  ["BAT", "电池电压、电流、累计耗电、内阻与剩余电量", ["未注明频率", "电池监测"]],
  ["BCL", "电池各单体的电压", ["未注明频率", "电池监测"]],
  ["BCN", "定位信标的状态、距离与解算位置", ["10 Hz", "控制器数据"]],
  ["CAM", "相机拍照时的时间、位置与姿态", ["事件触发", "相机"]],
  ["CMD", "任务指令的序号、类型、参数与坐标", ["事件触发", "任务内容"]],
  ["CTRL", "角速度控制器输出的振荡监测（较早固件）", ["10 Hz", "控制器数据"]],
  ["FTN", "谐波陷波器各陷波的中心频率", [LOOP_RATE, "动态谐波陷波滤波器"]],
  ["FTN1", "机载 FFT 测得的峰值频率、带宽与信噪比", ["25 Hz", "动态谐波陷波滤波器"]],
  ["FTNS", "只有一个陷波时的中心频率", [LOOP_RATE, "动态谐波陷波滤波器"]],
  ["GPA", "GPS 的水平、垂直、速度精度与更新间隔", ["约 5 Hz", "GPS"]],
  ["GPS", "定位状态、卫星数、位置、速度与 GPS 时间", ["约 5 Hz", "GPS"]],
  ["GRAW", "每颗卫星的伪距、载波相位等原始观测量", ["约 5 Hz", "GPS"]],
  ["GRXH", "扩展原始观测的头部：接收机时间与观测数量", ["约 5 Hz", "GPS"]],
  ["GRXS", "扩展原始观测中每颗卫星的测量值", ["约 5 Hz", "GPS"]],
  ["GYR", "陀螺仪的原始采样及采样时刻", [LOOP_RATE, "IMU原始数据"]],
  [
    "IMU",
    "角速度、加速度、温度与传感器健康状态",
    [LOOP_RATE, "高刷新率IMU与高刷新率姿态数据同时启用"],
    ["25 Hz", "IMU"],
  ],
  ["MAG", "罗盘的磁场读数、偏移与电机补偿量", ["未注明频率", "罗盘"]],
  ["MAVC", "收到的 MAVLink 命令及其执行结果", ["事件触发", "任务内容"]],
  ["MCU", "主控芯片的温度与供电电压", ["未注明频率", "电池监测"]],
  ["MOTB", "电机混控的最大升力、电压补偿与油门限制", ["10 Hz", "电机"]],
  ["OF", "光流的质量、光流角速度与机体角速度", ["未注明频率", "光流"]],
  ["PIDA", "垂直加速度 PID 的目标、实际值与各项输出", [PID_RATE, "PID"]],
  ["PIDE", "东向速度 PID 的目标、实际值与各项输出", [PID_RATE, "导航数据与PID同时启用"]],
  ["PIDN", "北向速度 PID 的目标、实际值与各项输出", [PID_RATE, "导航数据与PID同时启用"]],
  ["PIDP", "俯仰角速度 PID 的目标、实际值与各项输出", [PID_RATE, "PID"]],
  ["PIDR", "横滚角速度 PID 的目标、实际值与各项输出", [PID_RATE, "PID"]],
  ["PIDY", "偏航角速度 PID 的目标、实际值与各项输出", [PID_RATE, "PID"]],
  ["PM", "主循环耗时、处理器负载、剩余内存与内部错误", ["1 Hz", "系统性能"]],
  ["POS", "融合后的经纬度、海拔与相对高度", [ESTIMATOR_RATE, "—"]],
  ["POWR", "飞控板与舵机供电的电压及电源状态", ["未注明频率", "电池监测"]],
  ["PRX", "避障传感器各方向滤波后的距离与最近障碍", ["10 Hz", "控制器数据"]],
  ["PRXR", "避障传感器各方向未滤波的距离", ["10 Hz", "控制器数据"]],
  ["PSCD", "垂直方向位置、速度、加速度的目标与实际值", ["10 Hz", "导航数据"]],
  ["PSCE", "东向位置、速度、加速度的目标与实际值", ["10 Hz", "导航数据"]],
  ["PSCN", "北向位置、速度、加速度的目标与实际值", ["10 Hz", "导航数据"]],
  ["RATE", "各轴角速度的期望值、实际值与控制输出", ...BY_ATTITUDE_OPTIONS],
  ["RCIN", "遥控输入通道 1–14", ["10 Hz", "遥控输入"]],
  ["RCI2", "遥控输入通道 15–16 及通道覆盖状态", ["10 Hz", "遥控输入"]],
  ["RCO2", "舵机/电机输出通道 15–18", ["10 Hz", "舵机/电机输出"]],
  ["RCO3", "舵机/电机输出通道 19–32", ["10 Hz", "舵机/电机输出"]],
  ["RCOU", "舵机/电机输出通道 1–14", ["10 Hz", "舵机/电机输出"]],
  ["RFND", "测距仪的距离、状态、朝向与信号质量", ["10 Hz", "控制器数据"]],
  ["RSSI", "接收机的信号强度与链路质量", ["10 Hz", "遥控输入"]],
  ["SIDD", "系统辨识的激励信号与机体响应", ...BY_ATTITUDE_OPTIONS],
  ["SIDS", "系统辨识的激励轴、幅值、频率范围与时长", ...BY_ATTITUDE_OPTIONS],
  ["TERR", "地形高度、离地高度与地形数据加载状态", ["约 5 Hz", "GPS"]],
  ["TRIG", "触发相机快门时的时间、位置与姿态", ["事件触发", "相机"]],
  ["UBX1", "u-blox 接收机的噪声、干扰指示与自动增益", ["约 5 Hz", "GPS"]],
  ["UBX2", "u-blox 接收机 I/Q 两路信号的偏移与幅度", ["约 5 Hz", "GPS"]],
  ["VIBE", "三轴振动水平与加速度计削波次数", ["10 Hz", ANY_IMU_BIT]],
  ["VSTB", "供视频增稳使用的角速度、加速度与姿态四元数", [LOOP_RATE, "视频增稳"]],
  ["WINC", "绞盘的绳长、速度、张力与状态", ["10 Hz", ANY_BIT]],
  ["XKF0", "EKF3 信标测距的新息与信标位置", [ESTIMATOR_RATE, "—"]],
  ["XKF1", "EKF3 估计的姿态、速度、位置与陀螺仪零偏", [ESTIMATOR_RATE, "—"]],
  ["XKF2", "EKF3 估计的加速度计零偏、风速与磁场", [ESTIMATOR_RATE, "—"]],
  ["XKF3", "EKF3 速度、位置、磁场与航向的新息", [ESTIMATOR_RATE, "—"]],
  ["XKF4", "EKF3 各观测的检验比值、故障与解算状态", [ESTIMATOR_RATE, "—"]],
  ["XKF5", "EKF3 光流、测距的新息与离地高度", [ESTIMATOR_RATE, "—"]],
  ["XKFS", "EKF3 各核心当前选用的传感器", [ESTIMATOR_RATE, "—"]],
  ["XKQ", "EKF3 估计的姿态四元数", [ESTIMATOR_RATE, "—"]],
  ["XKT", "EKF3 的 IMU 采样与滤波更新间隔", [ESTIMATOR_RATE, "—"]],
  ["XKV1", "EKF3 状态 0–11 的方差", [ESTIMATOR_RATE, "—"]],
  ["XKV2", "EKF3 状态 12–23 的方差", [ESTIMATOR_RATE, "—"]],
]

/**
 * One row for each occasion, in the order of the table: ACC gives one row, ATT two and ATSC four,
 * with message and content repeated in each.
 */
export const LOG_MESSAGE_GUIDE_ROWS: readonly GuideRow[] = MESSAGES.flatMap(
  ([message, content, ...occasions]) =>
    occasions.map(([rate, condition]) => ({ message, content, rate, condition })),
)

/**
 * Bit numbers, not their values: 电机 is 17, which guideBitColumns turns into 131072. Translated
 * names are spelled as in LOGGING_OPTION_LABELS, so that the guide and the setting's own options
 * read alike.
 */
const LOG_BITMASK_BITS: Readonly<Record<string, number>> = {
  高刷新率姿态数据: 0,
  低刷新率姿态数据: 1,
  GPS: 2,
  系统性能: 3,
  控制器数据: 4,
  导航数据: 5,
  遥控输入: 6,
  IMU: 7,
  任务内容: 8,
  电池监测: 9,
  "舵机/电机输出": 10,
  光流: 11,
  PID: 12,
  罗盘: 13,
  相机: 15,
  电机: 17,
  高刷新率IMU: 18,
  IMU原始数据: 19,
  视频增稳: 20,
  动态谐波陷波滤波器: 21,
}

/**
 * Conditions that depend on more than one bit, or on a bit being off. An empty list is an answer
 * of its own, meaning that neither attitude bit is set, and differs from a condition that is
 * missing here.
 */
const LOG_BITMASK_COMBINATIONS: Readonly<Record<string, readonly number[]>> = {
  高刷新率姿态与低刷新率姿态同时启用: [0, 1],
  仅高刷新率姿态: [0],
  仅低刷新率姿态: [1],
  两项姿态选项均不选: [],
  高刷新率IMU与高刷新率姿态数据同时启用: [18, 0],
  导航数据与PID同时启用: [5, 12],
}

/**
 * Gives the last two cells of a guide row. PID gives "12" and "4096"; 导航数据与PID同时启用 gives "5 + 12"
 * and 32 + 4096 = "4128".
 */
export function guideBitColumns(condition: string): readonly [bits: string, value: string] {
  if (condition === ANY_BIT) return ["任意", "任意"]
  // Any one of the three bits is enough, so there is no single sum to show. The numbers repeat
  // those in LOG_BITMASK_BITS and must be kept in step with them.
  if (condition === ANY_IMU_BIT) return ["7 或 18 或 19", "—"]
  const bit = LOG_BITMASK_BITS[condition]
  // Compared with undefined because bit 0 is a real answer that a plain truth test would take for
  // missing.
  const bits = bit === undefined ? LOG_BITMASK_COMBINATIONS[condition] : [bit]
  // Reached by the condition "—", which stands in neither table. An empty list is truthy and
  // passes on.
  if (!bits) return ["—", "—"]
  // For the empty list the join gives "", replaced by "—", while the sum stays at its start, so
  // the row reads "—" and "0".
  return [bits.join(" + ") || "—", String(bits.reduce((sum, one) => sum + 2 ** one, 0))]
}
