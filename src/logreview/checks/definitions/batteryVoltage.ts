// Whether a battery stayed below the voltages of its own failsafe for longer than that failsafe waits.

import type { CheckOutcome, CheckStatus, Evidence } from "../../../contracts/logChecks"
import { plainNumber } from "../../engine/plainValues"
import type { AnalysisContext } from "../AnalysisContext"
import { makeOutcome, skipOutcome } from "../checkDefinition"
import type { CheckSignal, CheckStream } from "../checkSignals"
import { findEpisodes } from "../episodes"
import { episodeEvidence, plainEvidence, rangeEvidence } from "../evidence"
import { LOG_CHECK_WORKBOOK_EXCERPT } from "../workbookExcerpt"

/**
 * "dip" is a low voltage that did not outlast the timer, "disabled" a failsafe that is switched
 * off.
 */
type Finding = "critical" | "low" | "dip" | "disabled"

/**
 * Every part is optional, so each way out of judgeBattery returns just what it knows; absent parts
 * count as empty when the batteries are put together.
 */
type BatteryVerdict = {
  readonly findings?: readonly Finding[]
  readonly evidence?: readonly Evidence[]
  readonly limitations?: readonly string[]
  readonly samples?: number
}

/**
 * Voltages in volts, the timer in seconds. A threshold of 0 is switched off.
 */
type Failsafe = {
  readonly prefix: string
  readonly low: number
  readonly critical: number
  readonly timer: number
  /** 1: it goes by the resting voltage. */
  readonly source: number
}

/** The worst first. */
const VERDICTS: readonly (readonly [Finding, CheckStatus, summary: string])[] = [
  ["critical", "FAIL", "观察到严重低电压条件持续超过已记录超时。"],
  ["low", "WARN", "观察到低电压持续或保护阈值关系异常。"],
  ["dip", "INFO", "记录了短暂低压，尚未观察到持续超过已记录超时。"],
  ["disabled", "INFO", "部分电池的电压保护被禁用。"],
]
/**
 * readFailsafe takes the values apart by position, so the order must stay low, critical, timer,
 * source.
 */
const SETTINGS = ["LOW_VOLT", "CRT_VOLT", "LOW_TIMER", "FS_VOLTSRC"]
/**
 * A longer timer makes the settings invalid; it is not cut down to this.
 */
const LONGEST_TIMER_S = 120

export function batteryVoltage(context: AnalysisContext): CheckOutcome {
  if (context.vehicle === "ArduPlane")
    return skipOutcome(
      "本次电池参数定义来自 Copter 工作簿；Plane 显示电池健康与供电统计，不套用 Copter 参数说明。",
    )
  if (context.vehicle !== "ArduCopter" || !context.versionBucket)
    return skipOutcome("无法确认 Copter 机型/版本，不能解释电池保护参数。")
  // Each battery is judged by its own settings, and the worst finding of them all gives the
  // verdict.
  const batteries = context.list(["BAT"]).map(stream => judgeBattery(context, stream))
  if (!batteries.length) return skipOutcome("缺少 BAT 电池记录。")

  const findings = batteries.flatMap(battery => battery.findings ?? [])
  const evidence = batteries.flatMap(battery => battery.evidence ?? [])
  const limitations = batteries.flatMap(battery => battery.limitations ?? [])
  if (!evidence.length) return skipOutcome(limitations.join("；") || "没有足够电压样本。")
  // Follows the order of VERDICTS, not that of the batteries: "dip" and "critical" together give
  // FAIL. Without findings the empty list lets the defaults apply, which are PASS and its summary.
  const [, status = "PASS", summary = "所检查电压未触发日志中配置的持续低压条件。"] =
    VERDICTS.find(([finding]) => findings.includes(finding)) ?? []
  // FAIL and WARN stand even if other data is lacking. INFO and PASS turn into SKIP as soon as a
  // battery has a limitation.
  const trouble = status === "FAIL" || status === "WARN"
  return {
    ...makeOutcome(!trouble && limitations.length ? "SKIP" : status, summary, evidence, [
      ...limitations,
      "日志为离散采样；不跨采样缺口累加持续时间，不等同于飞控内部保护状态。",
    ]),
    recommendations: trouble
      ? ["核对 BAT 电压源与 ERR 电池保护事件，检查负载、电池和接头；仅凭电压不能判定电芯数量或内阻。"]
      : [],
    evaluatedSamples: batteries.reduce((sum, { samples = 0 }) => sum + samples, 0),
  }
}

function judgeBattery(context: AnalysisContext, stream: CheckStream): BatteryVerdict {
  const { label } = stream
  // Volt is read even when the failsafe goes by VoltR, because its first and last point mark the
  // time over which the settings must not change.
  const measured = context.signal(stream, "Volt", "V", true)
  const failsafe = readFailsafe(context, measured)
  if (typeof failsafe === "string") return { limitations: [failsafe] }
  const { low, critical, timer, source } = failsafe
  // Leaves before any voltage is judged. One threshold of 0 is not enough for that: the other
  // still counts.
  if (timer === 0 || (low === 0 && critical === 0)) {
    const why = "低电压超时为 0 或两个阈值为 0；不判为电池健康通过"
    return { findings: ["disabled"], evidence: [plainEvidence(label, measured.points.t[0], "禁用", why)] }
  }
  const voltage = source === 1 ? context.signal(stream, "VoltR", "V", true) : measured
  const verdict: BatteryVerdict = voltage.points.t.length
    ? judgeVoltage(voltage, failsafe)
    : { limitations: [voltage.reason ?? `${label} 配置要求静息电压 VoltR，但日志未提供`] }
  // With LOW 10.5 and CRT 11 V the order is wrong. That adds "low", and so at least a WARN,
  // however good the voltage was; a "critical" still outranks it. A low threshold of 0 is off and
  // cannot be in the wrong order.
  if (!(low > 0 && critical > low)) return verdict
  return {
    ...verdict,
    findings: ["low", ...(verdict.findings ?? [])],
    limitations: [`${label} 严重阈值高于低电压阈值，请复核配置`, ...(verdict.limitations ?? [])],
  }
}

/** The settings that held for all samples, or the reason why there are none. */
function readFailsafe(context: AnalysisContext, { stream, points, reason }: CheckSignal): Failsafe | string {
  const { label } = stream
  const battery = Number(stream.instance)
  // Instances count from 0 but parameter names from 1, and the first has no number: 0 gives BATT_,
  // 1 gives BATT2_, 8 gives BATT9_.
  const prefix = battery === 0 ? "BATT_" : `BATT${battery + 1}_`
  const names = SETTINGS.map(setting => prefix + setting)
  if (!names.every(name => LOG_CHECK_WORKBOOK_EXCERPT.has(name))) return `${label} 没有逐名核验的电池参数定义`
  const [first, last] = [points.t[0], points.t.at(-1)]
  if (first === undefined) return reason ?? `${label} 没有解锁区间内电压数据`
  // The whole span is judged by the values at its first point, which would be wrong for samples
  // after a change.
  if (names.some(name => context.changes(name, first, last).length))
    return `${label} 所选时段内保护参数改变，选择参数稳定的区间后重算`
  // -1 stands for a parameter without a value and fails the test below.
  const [low = -1, critical = -1, timer = -1, source = -1] = names.map(name =>
    context.parameters.atOrFirst(name, first),
  )
  const valid =
    low >= 0 && critical >= 0 && timer >= 0 && timer <= LONGEST_TIMER_S && (source === 0 || source === 1)
  return valid
    ? { prefix, low, critical, timer, source }
    : `${label} 起点参数缺失或取值无效：${names.join("、")}`
}

function judgeVoltage(
  voltage: CheckSignal,
  { prefix, low, critical, timer, source }: Failsafe,
): BatteryVerdict {
  const { points, stream } = voltage
  const findings: Finding[] = []
  const evidence = [
    ...rangeEvidence(
      voltage,
      `${prefix}FS_VOLTSRC=${source}；LOW=${plainNumber(low)} V；CRT=${plainNumber(critical)} V；LOW_TIMER=${timer} s`,
    ),
  ]
  const thresholds = [
    [low, "低电压", "low"],
    [critical, "严重低电压", "critical"],
  ] as const
  // The thresholds are searched separately, so a voltage below both gives evidence for each.
  // Readings of 0 or less do not count as low, which also means that a threshold of 0 finds
  // nothing.
  for (const [threshold, name, finding] of thresholds)
    for (const episode of findEpisodes(points, volts => volts > 0 && volts < threshold)) {
      // Measured from the first to the last sample of the episode, and strictly longer: with a
      // timer of 10 s, exactly 10 s is still a dip.
      const sustained = episode.end - episode.start > timer
      const lasted = sustained ? "观察持续时间超过" : "未观察到持续超过"
      findings.push(sustained ? finding : "dip")
      evidence.push(
        ...episodeEvidence(voltage, [episode], `${name} < ${plainNumber(threshold)} V；${lasted} ${timer} s`),
      )
    }
  const limitations = points.v.some(volts => volts <= 0)
    ? [`${stream.label} 含非正电压，未据此推断电池耗尽或掉电`]
    : []
  return { findings, evidence, limitations, samples: points.t.length }
}
