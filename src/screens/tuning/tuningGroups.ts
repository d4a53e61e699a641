// The groups of the tuning screens, in their order, and what QuickTune's parameters mean.

export const TUNING_GROUPS: readonly (readonly [id: string, title: string])[] = Object.freeze([
  ["acro", "Acro 角速度控制"],
  ["angle", "姿态角控制"],
  ["alt", "高度控制"],
  ["loiter", "Loiter 定点 / 盘旋"],
  ["waypoint", "航点模式"],
  ["rtl", "返航模式"],
  ["performance", "滤波与飞行性能"],
  ["roll", "横滚 Roll"],
  ["pitch", "俯仰 Pitch"],
  ["yaw", "偏航 Yaw"],
  ["autotune", "AutoTune"],
  ["quick", "QuickTune"],
  ["battery", "初始配置 · 电池"],
])

const QUICKTUNE = [
  ["QUIK_ENABLE", "启用 QuickTune", "启用或关闭 QuickTune。"],
  ["QUIK_AXES", "调试轴", "选择自动调参的轴。"],
  ["QUIK_DOUBLE_TIME", "增益翻倍时间", "参数增益翻倍所需时间；增加可减慢调参过程。"],
  ["QUIK_GAIN_MARGIN", "振荡后增益回退", "检测到振荡后降低增益的百分比；值越大，调参越保守。"],
  ["QUIK_OSC_SMAX", "振荡检测阈值", "振荡检测阈值；降低可获得更保守的调参结果。"],
  ["QUIK_YAW_P_MAX", "偏航 P 上限", "偏航 P 增益的上限。"],
  ["QUIK_YAW_D_MAX", "偏航 D 上限", "偏航 D 增益的上限。"],
  ["QUIK_RP_PI_RATIO", "横滚/俯仰 P:I 比", "横滚、俯仰 P 与 I 增益之比；提高此比值可降低 I 增益。"],
  ["QUIK_Y_PI_RATIO", "偏航 P:I 比", "偏航 P 与 I 增益之比；提高此比值可降低 I 增益。"],
  ["QUIK_AUTO_FILTER", "自动配置滤波", "根据 INS_GYRO_FILTER 自动设置 PID 滤波。"],
  ["QUIK_AUTO_SAVE", "完成后自动保存延时", "调参完成后等待多少秒自动保存；适用于两段开关。"],
  ["QUIK_RC_FUNC", "遥控辅助功能编号", "用于停止、开始及保存调参的 RCn_OPTION 辅助功能编号。"],
  [
    "QUIK_MAX_REDUCE",
    "最大增益降幅",
    "限制相对原增益的最大降幅，避免误判振荡使角速度增益过低；0 不允许降低增益。",
  ],
  ["QUIK_OPTIONS", "开关选项", "两段开关选项：高位开始、低位停止，需设置自动保存延时。"],
  [
    "QUIK_ANGLE_MAX",
    "中止角度误差",
    "姿态角误差超过阈值时中止调参；0 关闭检查。误触发时可提高阈值，或增加增益翻倍时间减慢调参。",
  ],
] as const

export const QUICKTUNE_PARAMETERS: readonly string[] = Object.freeze(QUICKTUNE.map(([id]) => id))

/** Each title and description stands at the place of its parameter. */
export const QUICKTUNE_TITLES: readonly string[] = Object.freeze(QUICKTUNE.map(([, title]) => title))
export const QUICKTUNE_DESCRIPTIONS: readonly string[] = Object.freeze(
  QUICKTUNE.map(([, , description]) => description),
)
