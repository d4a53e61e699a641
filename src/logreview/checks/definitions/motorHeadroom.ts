// Whether a motor of a multicopter was asked for all that it has, and so had nothing left to steer with.
import type { CheckOutcome } from "../../../contracts/logChecks"
import type { ReleaseLine } from "../../../contracts/reference"
import { HELICOPTER_CLASSES } from "../../../metadata/tables/airframes"
import type { AnalysisContext } from "../AnalysisContext"
import { makeOutcome, skipOutcome } from "../checkDefinition"
import { type CheckSignal, channelFields, signalFrom } from "../checkSignals"
import { countSignalPoints, missingDataOutcome, signalLimitations, signalsWithPoints } from "../commonChecks"
import { findEpisodes } from "../episodes"
import { episodeEvidence, rangeEvidence } from "../evidence"
import { LOG_CHECK_WORKBOOK_EXCERPT } from "../workbookExcerpt"

/** In microseconds. `highest` is where the mixer stops, usually short of `max`. */
type OutputRange = { readonly min: number; readonly max: number; readonly highest: number }
/**
 * `notes` names motor channels that were left out, and any note keeps the check from passing.
 */
type Motors = { readonly outputs: readonly CheckSignal[]; readonly notes: readonly string[] }

const SETTINGS = ["FRAME_CLASS", "MOT_PWM_MIN", "MOT_PWM_MAX"]
/**
 * A share of the whole span from `min` to `max`, not of the highest output.
 */
const TOP_SHARE = 0.02
const SHORTEST_S = 1

export function motorHeadroom(context: AnalysisContext): CheckOutcome {
  const { vehicle, versionBucket } = context
  if (vehicle === "ArduPlane")
    return makeOutcome("NOT_APPLICABLE", "此项检查多旋翼电机输出上限；固定翼/QuadPlane 不套用 MOT_PWM 标定。")
  if (vehicle !== "ArduCopter" || !versionBucket) return skipOutcome("无法确认 Copter 机型和参数版本。")
  // Settings are read at this moment instead of at the start of the range, where the log may not
  // have recorded them yet.
  const start = firstOutputWithSettings(context)
  if (start === undefined) return missingDataOutcome([], context, true)
  const frameClass = context.param("FRAME_CLASS", start)
  if (frameClass === undefined) return skipOutcome("缺少区间起点 FRAME_CLASS。")
  if (HELICOPTER_CLASSES.includes(frameClass))
    return makeOutcome("NOT_APPLICABLE", "传统直升机不使用此多旋翼电机检查。")
  const range = readOutputRange(context, start)
  if (!range) return skipOutcome("需要已记录且非零的 MOT_PWM_MIN/MAX；0 代表的默认值不猜测。")
  // One calibration is applied to the whole range, so a change within it would judge part of the
  // output by the wrong limits. MOT_SPIN_MAX is not among SETTINGS because the search for the
  // start need not wait for it: readOutputRange has a fallback.
  if ([...SETTINGS, "MOT_SPIN_MAX"].some(name => context.changes(name).length))
    return skipOutcome("所选区间电机标定或机架参数变化，请缩小区间。")
  return judgeMotors(context, findMotors(context, versionBucket, start), range)
}

/** The first output in flight by which the log has told all that is needed to read it. */
function firstOutputWithSettings(context: AnalysisContext): number | undefined {
  const { parameters, range } = context
  const needed = parameters.names.filter(name => SETTINGS.includes(name) || /^SERVO\d+_FUNCTION$/.test(name))
  // The latest of the first records decides. With the range starting at 5 s, FRAME_CLASS first
  // logged at 6 s and SERVO1_FUNCTION at 9 s, outputs count from 9 s. A parameter that the log
  // lacks altogether delays nothing and is dealt with by the caller.
  const settled = Math.max(range.start, ...needed.map(name => parameters.samples(name)[0]?.t ?? 0))
  let first: number | undefined
  for (const stream of context.list(["RCOU"]))
    for (const time of context.times(stream))
      if (time >= settled && (first === undefined || time < first) && context.intervalIndex(time, true) >= 0)
        first = time
  return first
}

function readOutputRange(context: AnalysisContext, time: number): OutputRange | undefined {
  const min = context.param("MOT_PWM_MIN", time) ?? 0
  const max = context.param("MOT_PWM_MAX", time) ?? 0
  // Missing values became 0 above and are refused here along with logged zeros. Past this line
  // `max` is greater than `min`, so the span is positive.
  if (min <= 0 || max <= min || max > 2000) return undefined
  const share = context.parameters.atOrFirst("MOT_SPIN_MAX", time) ?? 1
  // For 1100 to 1900 µs and a share of 0.95 the highest output is 1100 + 0.95 × 800 = 1860. A
  // share of 1 or more, or of 0 or less, leaves it at `max`.
  return { min, max, highest: share > 0 && share < 1 ? min + share * (max - min) : max }
}

function findMotors(context: AnalysisContext, release: ReleaseLine, start: number): Motors {
  const outputs: CheckSignal[] = []
  const notes: string[] = []
  for (const stream of context.list(["RCOU"]))
    for (const field of channelFields(stream)) {
      // The channel number follows the first letter of the field: C1 leads to SERVO1_FUNCTION. A
      // function that was not logged becomes NaN below and matches no motor.
      const name = `SERVO${field.slice(1)}_FUNCTION`
      const motorFunctions = LOG_CHECK_WORKBOOK_EXCERPT.get(name)?.motorFunctions?.[release]
      if (!motorFunctions?.includes(context.param(name, start) ?? Number.NaN)) continue
      if (context.changes(name).length) notes.push(`${name} 在区间内改变`)
      else outputs.push(signalFrom(context.signal(stream, field, "µs", true), start))
    }
  return { outputs, notes }
}

function judgeMotors(
  context: AnalysisContext,
  { outputs, notes }: Motors,
  { min, max, highest }: OutputRange,
): CheckOutcome {
  const used = signalsWithPoints(outputs, 2)
  if (!used.length) return missingDataOutcome(outputs, context, true)
  // With the range of 1100 to 1900 and a highest output of 1860, the limit is 1860 - 0.02 × 800 =
  // 1844 µs. An output must stay at or above it for a full second to count.
  const limit = highest - TOP_SHARE * (max - min)
  const found = used.flatMap(output =>
    episodeEvidence(
      output,
      findEpisodes(output.points, pulse => pulse >= limit).filter(
        ({ start, end }) => end - start >= SHORTEST_S,
      ),
      "处于已记录输出范围顶部 2%，持续至少 1 s（本地筛查阈值）",
    ),
  )
  // Kept apart from the standing caveat added next: `gaps` decides between PASS and SKIP at the
  // end, and with the caveat in it the check could never pass.
  const gaps = [...signalLimitations(outputs), ...notes]
  const limitations = [...gaps, "只解释已映射的电机通道；RCOU 反映命令，不能单独证明电机/ESC 故障。"]
  const evaluatedSamples = countSignalPoints(used)
  // An episode that was found counts even if other motors could not be read. Only the absence of
  // episodes needs complete data.
  if (found.length)
    return {
      ...makeOutcome("WARN", "存在持续接近上限的电机输出。", found, limitations),
      recommendations: ["在相同时间核对姿态误差、载荷、推力余量及 ESC 转速。"],
      evaluatedSamples,
    }
  const ranges = used.flatMap(output => rangeEvidence(output, `标定 ${min}–${max} µs`))
  return {
    ...makeOutcome(gaps.length ? "SKIP" : "PASS", "已映射电机未触发持续输出上限检查。", ranges, limitations),
    evaluatedSamples,
  }
}
