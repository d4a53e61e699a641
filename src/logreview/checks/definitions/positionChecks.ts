// Checks of how well the vehicle knew where it was: GPS, estimator, compasses and airspeed.
import type { CheckOutcome } from "../../../contracts/logChecks"
import type { AnalysisContext } from "../AnalysisContext"
import {
  CATEGORIES,
  type CheckDefinition,
  defineCheck,
  EKF_INNOVATION_SOURCE,
  LOG_DIAGNOSIS_SOURCE,
  LOG_FIELDS_SOURCE,
  makeOutcome,
  skipOutcome,
} from "../checkDefinition"
import { combineSignals } from "../checkSignals"
import { checkSignals, missingDataOutcome, rangesOutcome, thresholdCheck } from "../commonChecks"

/**
 * The functions named in this list are declared further down, which works because function
 * declarations are hoisted. Turned into constants they would not exist yet when the list is built.
 * ESTIMATORS and UNINITIALISED may be constants, since they are read only once a check runs.
 */
export const POSITION_CHECKS: readonly CheckDefinition[] = [
  defineCheck(
    "gps.fix",
    "GPS 是否失去三维定位？",
    CATEGORIES.position,
    "按 GPS 实例检查 Status < 3；默认仅在可确认解锁时段检查。",
    gpsFix,
  ),
  defineCheck(
    "gps.quality",
    "GPS 的 HDOP 是否偏高？",
    CATEGORIES.position,
    "HDop > 2 是官方日志判读的复核线索，保留实例和时间，不认定为 GPS 跳变。",
    gpsDilution,
    [LOG_DIAGNOSIS_SOURCE, LOG_FIELDS_SOURCE],
  ),
  defineCheck(
    "gps.satellites",
    "各 GPS 实例记录了多少卫星？",
    CATEGORIES.position,
    "展示 NSats 统计；不对所有 GNSS 配置使用统一失效数量。",
    satellites,
  ),
  defineCheck(
    "ekf.innovations",
    "EKF 创新检验比是否超过接受边界？",
    CATEGORIES.position,
    "逐 XKF4/NKF4 核心检查 SV/SP/SH/SM > 1；不是直接用带单位的创新量判断。",
    innovations,
    [EKF_INNOVATION_SOURCE, LOG_FIELDS_SOURCE],
  ),
  defineCheck(
    "ekf.faults",
    "EKF 是否记录数值故障标志？",
    CATEGORIES.position,
    "逐核心检查 XKF4/NKF4.FS，不把 SS 解算状态位当成故障。",
    estimatorFaults,
  ),
  defineCheck(
    "compass.health",
    "罗盘是否报告不健康？",
    CATEGORIES.position,
    "按 MAG 实例检查 Health 字段；不根据是否存在曲线猜健康。",
    compassHealth,
  ),
  defineCheck(
    "compass.field",
    "各罗盘磁场长度如何变化？",
    CATEGORIES.position,
    "按相同记录时间计算 sqrt(MagX²+MagY²+MagZ²)；只做统计，地磁强度随位置变化。",
    fieldLength,
    [LOG_DIAGNOSIS_SOURCE, LOG_FIELDS_SOURCE],
  ),
  defineCheck(
    "plane.airspeed",
    "固定翼空速传感器是否报告不健康？",
    CATEGORIES.position,
    "仅 Plane，使用 ARSP.H；空速缺失不推断为机型不适用。",
    airspeedHealth,
  ),
]

/**
 * EKF3 writes XKF4 and EKF2 writes NKF4. Both are asked for, as a log may hold either.
 */
const ESTIMATORS = ["XKF4", "NKF4"]
/** In FS: not initialised yet, as every estimator is for the first second. */
const UNINITIALISED = 1 << 7

function gpsFix(context: AnalysisContext): CheckOutcome {
  return thresholdCheck(context, checkSignals(context, ["GPS"], ["Status"], "1"), {
    // A status of 3 is a three-dimensional fix and higher ones are refinements of it, so
    // everything below 3, including a two-dimensional fix at 2, counts as lost.
    exceeds: fix => fix < 3,
    status: "WARN",
    detail: "Status < 3",
    recommendation: "结合卫星、HDOP、EKF 与模式确认影响；备用 GPS 不自动等同主定位丢失。",
  })
}

function gpsDilution(context: AnalysisContext): CheckOutcome {
  return thresholdCheck(context, checkSignals(context, ["GPS"], ["HDop"], "1"), {
    // Exactly 2 still passes.
    exceeds: dilution => dilution > 2,
    status: "WARN",
    detail: "HDOP > 2",
    recommendation: "结合 NSats、位置轨迹与 EKF 创新检查定位质量。",
  })
}

function satellites(context: AnalysisContext): CheckOutcome {
  const signals = checkSignals(context, ["GPS"], ["NSats"], "1")
  // Without any range to show, the first call gives nothing and the check reports missing data
  // instead of an empty result.
  return rangesOutcome(signals, "卫星数量统计。") ?? missingDataOutcome([], context, true)
}

function innovations(context: AnalysisContext): CheckOutcome {
  return thresholdCheck(context, checkSignals(context, ESTIMATORS, ["SV", "SP", "SH", "SM"], "1"), {
    // These are ratios to what the filter accepts, without units, so one limit fits velocity,
    // position, height and compass alike.
    exceeds: ratio => ratio > 1,
    status: "WARN",
    detail: "创新检验比 > 1",
    recommendation: "核对对应 GPS/高度/罗盘观测与主核心；超界表示该观测不一致，不证明整个 EKF 失效。",
  })
}

function estimatorFaults(context: AnalysisContext): CheckOutcome {
  return thresholdCheck(context, checkSignals(context, ESTIMATORS, ["FS"], "1"), {
    // The mask clears bit 7 alone. 128 becomes 0 and is no fault, while 130 leaves 2 and is one.
    // Comparing the raw value with zero would report a fault at every start of an estimator.
    exceeds: bits => (bits & ~UNINITIALISED) !== 0,
    status: "FAIL",
    detail: "FS 数值故障位图非零",
    recommendation: "保留具体核心、故障位图和固件版本，结合传感器记录复核。",
  })
}

function compassHealth(context: AnalysisContext): CheckOutcome {
  return thresholdCheck(context, checkSignals(context, ["MAG"], ["Health"], "1"), {
    exceeds: health => health === 0,
    status: "WARN",
    detail: "Health = 0",
    recommendation: "检查对应罗盘实例与总线，结合 EKF 磁场检验比。",
  })
}

function fieldLength(context: AnalysisContext): CheckOutcome {
  // Each stream is combined by itself, so the axes of different compasses never mix.
  const lengths = context.list(["MAG"]).map(stream => {
    const axis = (field: string) => context.signal(stream, field, "mG", true)
    // Components of 200, 300 and 600 mG give a length of 700. Unlike a single axis, the length
    // does not change when the vehicle merely turns in a steady field.
    return combineSignals([axis("MagX"), axis("MagY"), axis("MagZ")], "磁场长度", "mG", Math.hypot)
  })
  return (
    rangesOutcome(lengths, "磁场长度统计；不能单凭幅值变化认定电机干扰。") ??
    missingDataOutcome(lengths, context, true)
  )
}

function airspeedHealth(context: AnalysisContext): CheckOutcome {
  // Copter has to be ruled out before the next line, which would report it as an unconfirmed
  // identity. The check is skipped there for any other vehicle but a plane, as it cannot tell
  // whether the question applies.
  if (context.vehicle === "ArduCopter") return makeOutcome("NOT_APPLICABLE", "此项针对固定翼空速传感器。")
  if (context.vehicle !== "ArduPlane") return skipOutcome("无法确认固定翼身份。")
  // A plane without ARSP records also comes this far, so the lack of data is not taken as a sign
  // that the check does not apply.
  return thresholdCheck(context, checkSignals(context, ["ARSP"], ["H"], "1"), {
    exceeds: health => health === 0,
    status: "WARN",
    detail: "ARSP.H = 0",
    recommendation: "核对 ARSP.U 是否使用该传感器，以及压差管、风速和 GPS。",
  })
}
