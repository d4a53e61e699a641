// How each control loop of the log follows its target. One analysis of each loop serves all four checks.

import { errorText } from "../../../basics/errorText"
import { extent } from "../../../basics/numbers"
import { PIDTOOLBOX_REPOSITORY } from "../../../basics/outsideAddresses"
import type { CheckOutcome, CheckSource } from "../../../contracts/logChecks"
import type { LoopAnalysis } from "../../../contracts/pidAnalysis"
import { analyzePidRange } from "../../engine/pid/analyzePid"
import { describeSource, PID_MESSAGES, RATE_AXES } from "../../engine/pid/loopSources"
import type { AnalysisContext } from "../AnalysisContext"
import { CATEGORIES, formatCheckNumber as number } from "../checkDefinition"
import {
  advancedEvidence,
  advancedOutcome,
  defineAdvancedChecks,
  type Finding,
  longestArmedSpan,
  nothingOf,
} from "./advancedKit"

/**
 * The two kinds are told apart by `"error" in loop`. A field named `error` at the top of
 * LoopAnalysis would make every analysed loop look failed; the one inside `toolbox` does no harm.
 */
type AdvancedPidResult = LoopAnalysis | { readonly source: string; readonly error: string }

const PIDTOOLBOX_SOURCE: CheckSource = { title: "PIDtoolbox 公开实现", url: PIDTOOLBOX_REPOSITORY }
/**
 * In deg/s, and applied only to loops whose target is logged in that unit.
 */
const LEAST_RATE_INPUT = 20

export const PID_CHECKS = defineAdvancedChecks(CATEGORIES.pid, PIDTOOLBOX_SOURCE, [
  [
    "pid.tracking",
    "各控制环目标与实际的误差有多大？",
    "逐控制环使用固件限定的单位，报告误差RMS、MAE及输入范围；不统一套用角速度阈值。",
    context => advancedOutcome(context, "逐控制环误差与输入统计。", eachLoop(context, describeTracking)),
  ],
  [
    "pid.response",
    "哪些控制环具备可解释的阶跃/传递响应？",
    "复用2秒分段Wiener反卷积；角速度环最小激励20 deg/s，其余环取输入峰值10%；不根据响应自动写增益。",
    context =>
      advancedOutcome(
        context,
        "反卷积响应统计；不据此自动认定增益过大或过小。",
        eachLoop(context, describeResponse),
      ),
  ],
  [
    "pid.spectrum",
    "控制器分量和油门区间呈现哪些频谱特征？",
    "复用分段重采样的分量频谱、时频和油门分箱，保留原始量纲和有效窗口数。",
    context =>
      advancedOutcome(
        context,
        "PID分量频谱与油门分箱覆盖。",
        eachLoop(context, describeSpectra),
        "最大频点不是故障频率；普通 PID 数据带宽不足以代替陀螺仪高速 FFT。",
      ),
  ],
  [
    "pid.tune-review",
    "当前日志能支持哪些调参复核结论？",
    "复用独立阶跃、采样、单位、限幅与参数稳定性门槛；不满足时明确跳过。",
    checkTuneReview,
  ],
])

function describeTracking(
  context: AnalysisContext,
  { source, samples, sampleRate, toolbox }: LoopAnalysis,
): Finding {
  const { error, input, unit } = toolbox
  // Both figures are missing when target and actual could not be compared, so the loop is reported
  // as a gap instead of as an error of zero.
  if (error.rms === undefined || error.mae === undefined)
    return nothingOf(source, "目标/实际单位未知、不一致或无有效配对")
  const item = (value: number | string, detail: string) =>
    advancedEvidence(context, source, value, unit, detail)
  const evidence = [
    item(error.rms, `误差 RMS；${samples} 对齐样本 / ${number(sampleRate)} Hz`),
    item(error.mae, "误差绝对值均值"),
    item(`${number(input.min)}–${number(input.max)}`, "目标输入范围"),
  ]
  return { evidence }
}

function describeResponse(context: AnalysisContext, { source, toolbox, warnings }: LoopAnalysis): Finding {
  const { step, settings } = toolbox
  // Covers both a missing step analysis and one in which no segment was usable.
  if (!step?.count) return nothingOf(source, "没有有效反卷积片段")
  const inputs = `${number(settings.minInput)}–${number(settings.maxInput)} ${toolbox.unit}`
  const figures = [
    [step.count, "段", `有效2秒反卷积片段；激励范围 ${inputs}`],
    [step.metrics.riseMs, "ms", "上升时间"],
    [step.metrics.overshoot, "%", "超调"],
    [step.metrics.settlingMs, "ms", "整定时间"],
  ] as const
  // A metric that could not be determined is null and is left out, while a real 0, such as no
  // overshoot, stays. Of the warnings, only those that speak of changes or of unreliable results
  // are passed on.
  return {
    evidence: figures.flatMap(([value, unit, detail]) =>
      value === null ? [] : [advancedEvidence(context, source, value, unit, detail)],
    ),
    limitations: [
      ...(step.count < 3 ? [`${source} 只有 ${step.count} 个有效片段，结果仅供观察`] : []),
      ...[...warnings, ...toolbox.warnings].filter(warning => /变化|不可信/.test(warning)),
    ],
  }
}

function describeSpectra(context: AnalysisContext, { source, spectra, toolbox }: LoopAnalysis): Finding {
  const components = spectra.map(({ id, unit, frequency, density, windows }) => {
    // Bin 0 is the constant part and could outweigh everything else, so the maximum is taken from
    // bin 1 on. The index is then sought in the full array, also from 1, to stay in step with
    // `frequency`: for densities 9, 2, 5, 1 the maximum is 5 at index 2. An index into the
    // shortened array would point one bin too low.
    const [, amplitude] = extent(density.subarray(1))
    const detail = `最大非直流频点；幅值密度 ${number(amplitude)} ${unit}/√Hz；${windows} 窗`
    return advancedEvidence(
      context,
      `${source}.${id}`,
      frequency[density.indexOf(amplitude, 1)] as number,
      "Hz",
      detail,
    )
  })
  const { spectrum, throttleSource = "油门" } = toolbox
  // Throttle bins that no window fell into are dropped. The value shown for the others is their
  // number of windows, not an amplitude.
  const throttles = (spectrum?.throttle ?? [])
    .filter(({ count }) => count > 0)
    .map(({ value, count }) => {
      const detail = `油门分箱中心 ${number(value)} ${spectrum?.throttleRange.unit}`
      return advancedEvidence(context, `${source}.${throttleSource}`, count, "窗", detail)
    })
  return { evidence: [...components, ...throttles] }
}

function checkTuneReview(context: AnalysisContext): CheckOutcome {
  // A loop that is not eligible lists the reasons why, so that a review without figures still
  // explains itself.
  const findings = eachLoop(context, (_, { source, advice }) =>
    advice.eligible
      ? {
          evidence: [advancedEvidence(context, source, advice.metrics.peak, "1", "稳定独立阶跃平均响应峰值")],
        }
      : nothingOf(source, advice.reasons.join("；")),
  )
  const recommendations = advancedPidResults(context).flatMap(loop =>
    "error" in loop ? [] : loop.advice.suggestions.map(suggestion => `${loop.source}：${suggestion}`),
  )
  return { ...advancedOutcome(context, "满足现有调参复核门槛的控制环。", findings), recommendations }
}

function eachLoop(
  context: AnalysisContext,
  describe: (context: AnalysisContext, loop: LoopAnalysis) => Finding,
): readonly Finding[] {
  // Failed loops are turned into gaps here and never reach `describe`, which can therefore count
  // on a full analysis.
  return advancedPidResults(context).map(loop =>
    "error" in loop ? nothingOf(loop.source, loop.error) : describe(context, loop),
  )
}

function advancedPidResults(context: AnalysisContext): readonly AdvancedPidResult[] {
  // The analysis runs at the first request and its results are shared, so the checks must only
  // read them.
  return context.memoized("pid", () => loopsOf(context).map(source => analyzeLoop(context, source)))
}

/** RATE stands in for an axis that has no PID message. */
function loopsOf(context: AnalysisContext): readonly string[] {
  const logged = PID_MESSAGES.filter(message => context.list([message]).length > 0)
  const rateFields = context.list(["RATE"]).flatMap(({ group }) => group.fields.map(({ name }) => name))
  // If the log has PIDR, and RATE with RDes, PDes and YDes, the sources are PIDR, RATE.P and
  // RATE.Y. Listing RATE.R too would report the same axis twice. PIQ messages also count as
  // covering their axis.
  const axes = RATE_AXES.filter(
    axis =>
      !logged.includes(`PID${axis}`) && !logged.includes(`PIQ${axis}`) && rateFields.includes(`${axis}Des`),
  )
  return [...logged, ...axes.map(axis => `RATE.${axis}`)]
}

function analyzeLoop(context: AnalysisContext, source: string): AdvancedPidResult {
  // Finding the input limits is inside the try as well, so a source that cannot be described costs
  // only its own result.
  try {
    const options = { source, ...inputLimits(context, source), windowSize: 256, channelStatistics: false }
    const analysis = analyzePidRange(context.doc, longestArmedSpan(context), options)
    // An analysis without `toolbox` lacks what the checks read and is turned into an error here.
    return "toolbox" in analysis ? analysis : { source, error: "无数据" }
  } catch (error) {
    return { source, error: errorText(error, String(error)) }
  }
}

/** Only for turn rates is it known what a small input is. Other loops are measured against their own largest. */
function inputLimits(
  context: AnalysisContext,
  source: string,
): { readonly minInput: number; readonly maxInput: number } {
  const { message, target } = describeSource(source)
  const [stream] = context.list([message])
  const field = stream?.group.fields.find(({ name }) => name === target)
  const targets = stream ? context.rows(stream, true).column(target) : new Float64Array(0)
  // The factor brings logged values into the unit of the field before they are compared with
  // limits in that unit. The sign is dropped, so a strong negative target counts as much as a
  // positive one.
  const peak = Math.max(0, extent(targets.map(value => Math.abs(value * (field?.factor ?? 1))))[1])
  // A loop not in deg/s with a peak of 40 gets a least input of 4. The floor of 1e-6 keeps the
  // limit above zero for a target that never moves.
  const minInput = field?.unit === "deg/s" ? LEAST_RATE_INPUT : Math.max(1e-6, 0.1 * peak)
  // The margin of 1% keeps the largest input itself inside the range. Twice the minimum keeps the
  // range from turning inside out: a rate loop that peaks at 15 deg/s has a minimum of 20, so its
  // maximum becomes 40, not 15.15.
  return { minInput, maxInput: Math.max(2 * minInput, 1.01 * peak) }
}
