// A word of advice for each tuned parameter: its own where there is one, else that of its group.
import type { TuningGroupId } from "../../contracts/tuning"

/** The first that fits speaks. */
const PARAMETER_ADVICE: readonly (readonly [ids: RegExp, advice: string])[] = [
  [/^TECS_/, "TECS 协调高度与空速控制；按实际爬升、下沉与空速保持能力设置。"],
  [/^WP_LOITER_RAD$/, "固定翼 Loiter 表示盘旋；半径与转弯倾角、空速及风速相关。"],
  [/^NAVL1_/, "L1 为固定翼路径跟踪控制器；结合横向航迹误差与转弯响应调整。"],
  [/_FLTD$/, "D 项低通：降低可抑制高频噪声，但会增加延迟；结合陀螺仪频谱逐步调整。"],
  [/_FLTT$/, "目标信号低通：降低截止频率会平滑控制目标并减慢响应。"],
  [/_FLTE$/, "误差信号低通：过滤控制目标与实测值之差。"],
  [
    /(_RAT_.*|_RATE)_P$/,
    "P 决定误差响应强度；过高会振荡。先确保滤波和基础稳定性，每次仅改一轴并比较目标/实际角速度。",
  ],
  [/(_RAT_.*|_RATE)_I$/, "I 消除持续误差；过高可能慢振荡。结合风扰、重心偏差及积分饱和情况调整。"],
  [/(_RAT_.*|_RATE)_D$/, "D 抑制快速变化，同时放大噪声；调整后检查高频振荡、日志及电机温度。"],
  [
    /THST_EXPO/,
    "优先使用实测推力曲线；官方估计 5/10/20 英寸桨约 0.55/0.65/0.75，无测量数据不建议超过 0.75。",
  ],
  [/THR_MIX/, "决定油门与姿态控制的优先关系；初次手动试飞 MAN 推荐 0.1。仅在理解推力余量后调整。"],
  [/HNT/, "先根据飞行日志定位噪声峰，选择实际可用的跟踪源；频率、带宽及谐波须匹配噪声，检查滤波后的频谱。"],
  [
    /^(ATC|Q_A)_ACC(EL)?_[RPY]_MAX$/,
    "限制角速度变化快慢；AutoTune 可估计能力上限，重载时应降低，勿未经验证提高超过已测得能力。",
  ],
  [/_EXPO$/, "调整中位与杆端响应分配；先在曲线助手比较，Expo 的数值不能直接跨固件复制。"],
]

/**
 * Keyed by every group id, so a new group does not compile until it has its advice here.
 */
const GROUP_ADVICE: Readonly<Record<TuningGroupId, string>> = {
  acro: "在基础 PID 已稳定后调整角速度与平滑时间；逐步改变，保留足够的控制余量。",
  angle: "角度限制控制最大倾斜；时间常数越大响应越柔和。先小幅调整并验证姿态跟踪。",
  alt: "先在稳定姿态模式试飞，再验证高度保持；速度、加速度、油门死区共同决定垂直操纵手感。",
  loiter: "先确保姿态、高度与定位稳定；速度、倾角、刹车加速度和延迟共同决定悬停与松杆制动。",
  waypoint: "航点速度受加速度、转弯半径与推力余量共同限制；先低速验证路径，再逐步提高。",
  rtl: "按场地障碍、可用电量与降落条件设置返航高度和速度；核对单位以及 0 的特殊语义。",
  performance: "完成噪声分析与推力补偿设置后再调 PID；每次修改后比较同条件飞行日志。",
  roll: "独立调整横滚轴；观察目标与实际角速度、超调、振荡和执行器饱和。",
  pitch: "独立调整俯仰轴；观察目标与实际角速度、超调、振荡和执行器饱和。",
  yaw: "偏航动力学与横滚/俯仰不同；独立调整并检查偏航余量。",
  autotune: "先完成初始稳定性与滤波设置；按下方操作流程选择轴并监控自动调参。",
  quick: "以实际加载脚本的定义为准；先备份参数，通过遥控三段开关控制停止、调试和保存。",
  battery: "按实际电芯规格设置，并检查电池监测和失控保护动作；初始计算结果需逐项确认。",
}

/**
 * Looks for advice in three stages: the parameter's own, its group's, and a general sentence when
 * there is no group.
 */
export function tuningAdvice(id: string, group: TuningGroupId | undefined): string {
  // Order decides where patterns overlap: MOT_THST_EXPO fits both THST_EXPO and the general _EXPO
  // at the end of the list, and must get the former. Many patterns are not tied to the start of
  // the id, so Q_A_RAT_RLL_P finds the same advice on P as ATC_RAT_RLL_P.
  const own = PARAMETER_ADVICE.find(([ids]) => ids.test(id))?.[1]
  // BATT_LOW_VOLT, for example, fits no pattern and gets the advice of the battery group.
  return own ?? (group ? GROUP_ADVICE[group] : "按参数说明逐步调整并验证日志。")
}
