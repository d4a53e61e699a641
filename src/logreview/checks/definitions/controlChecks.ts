// Checks of how the vehicle followed its targets, and of the motors that had to do it.
import { shortestTurn } from "../../../basics/numbers"
import type { CheckOutcome } from "../../../contracts/logChecks"
import type { AnalysisContext } from "../AnalysisContext"
import {
  CATEGORIES,
  type CheckDefinition,
  defineCheck,
  LOG_DIAGNOSIS_SOURCE,
  LOG_FIELDS_SOURCE,
  makeOutcome,
  PARAMETER_WORKBOOK_SOURCE,
} from "../checkDefinition"
import { combineSignals } from "../checkSignals"
import {
  countedRangesOutcome,
  countSignalPoints,
  missingDataOutcome,
  signalLimitations,
  signalsWithPoints,
} from "../commonChecks"
import { rangeEvidence, signalEvidence } from "../evidence"
import { motorHeadroom } from "./motorHeadroom"

export const CONTROL_CHECKS: readonly CheckDefinition[] = [
  defineCheck(
    "control.attitude",
    "目标姿态与实际姿态相差多少？",
    CATEGORIES.control,
    "同条 ATT 记录比较目标与实际，角度差映射到 ±180°；模式影响目标含义，仅报告测量。",
    attitudeError,
    [LOG_DIAGNOSIS_SOURCE, LOG_FIELDS_SOURCE],
  ),
  defineCheck(
    "control.motor-headroom",
    "多旋翼电机是否持续接近输出上限？",
    CATEGORIES.control,
    "使用逐通道 SERVOx_FUNCTION 和日志 MOT_PWM_MIN/MAX。顶部2%持续1秒为本地筛查阈值。",
    motorHeadroom,
    [LOG_FIELDS_SOURCE, PARAMETER_WORKBOOK_SOURCE],
  ),
  defineCheck(
    "control.esc",
    "ESC 记录的转速、电压、电流和温度范围是多少？",
    CATEGORIES.control,
    "逐 ESC 实例报告原始物理量；不猜制造商过温阈值或把未记录转速当成停转。",
    escRanges,
  ),
]

/**
 * Log field and its unit. The const assertion keeps each pair a tuple, so destructuring gives a
 * field name and a unit rather than a loose string array.
 */
const ESC_FIELDS = [
  ["RPM", "rpm"],
  ["Volt", "V"],
  ["Curr", "A"],
  ["Temp", "degC"],
] as const

/**
 * Builds one error signal per axis and ATT stream, as desired minus actual. The sign therefore
 * tells the direction: a target of 359° against an actual 1° differs by 358°, which the shorter
 * turn makes −2°.
 */
function attitudeError(context: AnalysisContext): CheckOutcome {
  const errors = context
    .list(["ATT"])
    .flatMap(stream =>
      ["Roll", "Pitch", "Yaw"].map(axis =>
        combineSignals(
          [context.signal(stream, axis, "deg", true), context.signal(stream, `Des${axis}`, "deg", true)],
          `Des${axis}−${axis}`,
          "deg",
          (actual, desired) => shortestTurn(desired - actual),
        ),
      ),
    )
  // RMS stands beside the plain range because errors of opposite sign cancel in a mean: 3 and −4
  // average −0.5, while their RMS is about 3.54. It divides by the number of points, so signals
  // without points have to be filtered out first.
  const evidence = signalsWithPoints(errors).flatMap(error => {
    const { v } = error.points
    const rms = Math.sqrt(v.reduce((sum, value) => sum + value * value, 0) / v.length)
    return [...rangeEvidence(error), signalEvidence(error, rms, "误差 RMS")]
  })
  // The unfiltered signals are handed on here, as those without points are the ones that can
  // explain what is lacking.
  if (!evidence.length) return missingDataOutcome(errors, context, true)
  const summary = "目标/实际姿态误差统计，不能据此单独判定机械故障或修改 PID。"
  return {
    ...makeOutcome("INFO", summary, evidence, signalLimitations(errors)),
    evaluatedSamples: countSignalPoints(errors),
  }
}

/**
 * Asks for four signals per ESC instance, recorded or not. A missing field thus reaches the
 * limitations instead of vanishing from the report.
 */
function escRanges(context: AnalysisContext): CheckOutcome {
  const signals = context
    .list(["ESC"])
    .flatMap(stream => ESC_FIELDS.map(([field, unit]) => context.signal(stream, field, unit, true)))
  // An empty outcome means there was nothing to report ranges for, and the answer becomes one
  // about missing data.
  const outcome = countedRangesOutcome(signals, "ESC 遥测统计。")
  return outcome
    ? { ...outcome, limitations: signalLimitations(signals) }
    : missingDataOutcome(signals, context, true)
}
