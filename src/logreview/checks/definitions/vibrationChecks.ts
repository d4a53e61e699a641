// Checks of the inertial sensors: how hard they were shaken, and whether they kept working.
import type { CheckOutcome } from "../../../contracts/logChecks"
import type { AnalysisContext } from "../AnalysisContext"
import { CATEGORIES, type CheckDefinition, defineCheck, VIBRATION_SOURCE } from "../checkDefinition"
import { checkSignals, counterIncreaseCheck, thresholdCheck } from "../commonChecks"

/**
 * Lists four checks of the inertial sensors. Vibration levels and health fields are compared
 * sample by sample through thresholdCheck, whereas clipping and error counts are cumulative and go
 * through counterIncreaseCheck. The two vibration functions then adjust the shared outcome: the
 * level check can raise it to FAIL, and the clipping check can lower a WARN to INFO.
 */
export const VIBRATION_CHECKS: readonly CheckDefinition[] = [
  defineCheck(
    "vibration.level",
    "加速度振动是否超出参考水平？",
    CATEGORIES.vibration,
    "逐 IMU/轴检查 VIBE；>30 m/s² 警告，>60 m/s² 严重。不用原始加速度 RMS 替代 VIBE。",
    vibrationLevel,
    [VIBRATION_SOURCE],
  ),
  defineCheck(
    "vibration.clipping",
    "区间内加速度计削波计数增加了吗？",
    CATEGORIES.vibration,
    "兼容每实例 Clip 和旧 Clip0/1/2；仅计算区间内正增量，少于100次仍保留信息。",
    clipping,
    [VIBRATION_SOURCE],
  ),
  defineCheck(
    "imu.health",
    "惯性传感器是否报告不健康？",
    CATEGORIES.vibration,
    "逐 IMU 检查 GH/AH；备用实例的问题与主传感器分开显示。",
    sensorHealth,
  ),
  defineCheck(
    "imu.errors",
    "惯性传感器错误计数是否增加？",
    CATEGORIES.vibration,
    "EG/EA 按实例计算区间内相邻记录的正增量。",
    context => counterIncreaseCheck(context, ["IMU"], ["EG", "EA"], "惯性传感器错误"),
  ),
]

/** Fewer clipped samples than this can come from a hard landing alone. */
const MANY_CLIPS = 100

function vibrationLevel(context: AnalysisContext): CheckOutcome {
  const signals = checkSignals(context, ["VIBE"], ["VibeX", "VibeY", "VibeZ"], "m/s^2")
  const outcome = thresholdCheck(context, signals, {
    exceeds: level => level > 30,
    status: "WARN",
    detail: "VIBE > 30 m/s²",
    recommendation: "结合削波、机架/桨叶/电机及飞控安装检查振动。",
  })
  // thresholdCheck takes a single limit, so the higher one needs its own pass over the samples.
  // One sample above 60 is enough, however short; exactly 60 is not.
  const severe = signals.some(({ points }) => points.v.some(level => level > 60))
  // Only status and summary are replaced, so the evidence gathered at the limit of 30 stays in the
  // report.
  return severe ? { ...outcome, status: "FAIL", summary: "存在超过 60 m/s² 的振动样本。" } : outcome
}

function clipping(context: AnalysisContext): CheckOutcome {
  const outcome = counterIncreaseCheck(context, ["VIBE"], ["Clip", "Clip0", "Clip1", "Clip2"], "削波")
  // Only a reported increase is graded below; every other outcome passes through unchanged.
  if (outcome.status !== "WARN") return outcome
  // Adds up the increases over all instances and fields. The filter relies on the wording of the
  // evidence: if the details no longer began with this prefix, the sum would be 0 and every WARN
  // would become INFO. Number is needed because an evidence value may also be text.
  const clips = (outcome.evidence ?? [])
    .filter(({ detail }) => detail.startsWith("削波增量"))
    .reduce((sum, { value }) => sum + Number(value), 0)
  const recommendations = ["结合时间定位区分飞行中持续削波与起落触地冲击。"]
  // Increases of 40 and 59 make 99 and give INFO; 40 and 60 make 100 and keep WARN.
  return { ...outcome, status: clips < MANY_CLIPS ? "INFO" : "WARN", recommendations }
}

function sensorHealth(context: AnalysisContext): CheckOutcome {
  return thresholdCheck(context, checkSignals(context, ["IMU"], ["GH", "AH"], "1"), {
    exceeds: health => health === 0,
    status: "WARN",
    detail: "健康字段 = 0",
    recommendation: "核对具体 IMU 实例、供电和错误计数。",
  })
}
