// Checks that describe a flight more than they judge it.
import type { CheckOutcome } from "../../../contracts/logChecks"
import type { AnalysisContext } from "../AnalysisContext"
import {
  CATEGORIES,
  type CheckDefinition,
  defineCheck,
  formatCheckNumber,
  makeOutcome,
  skipOutcome,
} from "../checkDefinition"
import { type CheckStream, channelFields, hasField } from "../checkSignals"
import { missingDataOutcome, perInstanceStatistics, rangesOutcome, signalsWithPoints } from "../commonChecks"
import { allRecords, modeIn } from "../eventRecords"
import { EvidenceTally, rangeEvidence, signalEvidence, spanEvidence } from "../evidence"
import { COMPASS_FIT_CHECK } from "./compassFitCheck"

export const EXTENDED_CHECKS: readonly CheckDefinition[] = [
  defineCheck(
    "battery.load",
    "各电池的电流、功耗与已用容量如何变化？",
    CATEGORIES.power,
    "BAT实例分别统计，不推断电芯数量、可用容量或剩余航时。",
    context =>
      perInstanceStatistics(
        context,
        ["BAT"],
        Object.entries({ Volt: "V", Curr: "A", CurrTot: "mAh", EnrgTot: "Wh" }),
      ),
  ),
  defineCheck(
    "system.temperature",
    "记录的飞控温度范围是多少？",
    CATEGORIES.system,
    "只统计MCU和IMU温度，不使用跨硬件的统一过温门限。",
    context =>
      perInstanceStatistics(
        context,
        ["MCU", "IMU"],
        Object.entries({ Temp: "degC", MTemp: "degC", T: "degC" }),
        false,
      ),
  ),
  defineCheck(
    "gps.accuracy",
    "GPS速度和位置精度估计是多少？",
    CATEGORIES.position,
    "GPA精度是接收机估计值，不当作真实定位误差。",
    context => perInstanceStatistics(context, ["GPA"], Object.entries({ HAcc: "m", VAcc: "m", SAcc: "m/s" })),
  ),
  defineCheck(
    "barometer.health",
    "气压计是否报告不健康？",
    CATEGORIES.position,
    "BARO.H只表达对应实例传感器健康，不以高度差直接判定漂移。",
    barometerHealth,
  ),
  defineCheck(
    "radio.quality",
    "接收机记录的信号质量如何变化？",
    CATEGORIES.control,
    "RSSI.RXRSSI/RXLQ按日志元数据解释；没有字段时不通过；质量百分比不是通用失控阈值。",
    context => perInstanceStatistics(context, ["RSSI"], Object.entries({ RXRSSI: "", RXLQ: "%" })),
  ),
  defineCheck(
    "control.channels",
    "遥控输入与执行器输出的范围是多少？",
    CATEGORIES.control,
    "RCIN/RCOU各通道保留PWM量纲；未映射输出不标成电机。",
    channelRanges,
  ),
  defineCheck(
    "control.limits",
    "控制器是否记录过限幅标志？",
    CATEGORIES.control,
    "各PID消息的Limit/Flags保留原位图；限幅状态不能直接说明P/I/D需要怎样调整。",
    controllerLimits,
  ),
  COMPASS_FIT_CHECK,
  defineCheck(
    "flight.mode-time",
    "各模式在所选区间持续了多久？",
    CATEGORIES.events,
    "从起点之前最后一条MODE恢复状态；未知前缀不猜测，模式编号保持原值。",
    timePerMode,
  ),
]

/**
 * Messages searched for limit flags by controllerLimits. A controller that is not named here is
 * not examined.
 */
const CONTROLLERS = ["PIDR", "PIDP", "PIDY", "PIDA", "PIDS", "PIDN", "PIDE", "PIQR", "PIQP", "PIQY"]

/**
 * Unhealthy samples are looked for first, and gaps in the data weigh in only if there are none.
 * One bad sample therefore warns even when another barometer recorded nothing.
 */
function barometerHealth(context: AnalysisContext): CheckOutcome {
  const signals = context.list(["BARO"]).map(stream => context.signal(stream, healthField(stream), "1", true))
  if (!signalsWithPoints(signals).length) return missingDataOutcome(signals, context, true)
  // The tally takes a function instead of finished evidence and keeps its own total, which may
  // exceed the number of items it holds.
  const unhealthy = new EvidenceTally()
  for (const signal of signals)
    signal.points.v.forEach((health, index) => {
      if (health === 0)
        unhealthy.add(() => signalEvidence(signal, 0, "气压计健康值为0", signal.points.t[index]))
    })
  // A signal with some values missing counts as incomplete, just like one without points. Where it
  // carries no reason of its own, its label is used to name it.
  const limitations = signals
    .filter(({ missing, points }) => missing > 0 || !points.t.length)
    .map(({ reason, stream }) => reason ?? `${stream.label} 数据不完整`)
  if (unhealthy.total)
    return {
      ...makeOutcome("WARN", "记录到不健康的气压计样本。", unhealthy.evidence, limitations),
      evidenceTotal: unhealthy.total,
    }
  const ranges = signals.flatMap(signal => rangeEvidence(signal))
  // A pass needs complete data from every listed barometer. If one is healthy and a second has no
  // points, the result is SKIP, with the ranges that could be read.
  return limitations.length
    ? makeOutcome("SKIP", "已检查样本未报告不健康，其余实例数据不足。", ranges, limitations)
    : makeOutcome("PASS", "已记录气压计未报告不健康。", ranges)
}

/** Release 4.7 shortened the name. */
function healthField(barometer: CheckStream): string {
  // H wins when both names exist. It is also the answer when neither does, so the signal asked for
  // is simply a missing one and ends up among the limitations.
  return hasField(barometer, "Health") && !hasField(barometer, "H") ? "Health" : "H"
}

/**
 * Makes one signal per channel of each input and output stream, in raw pulse widths.
 */
function channelRanges(context: AnalysisContext): CheckOutcome {
  const signals = context
    .list(["RCIN", "RCOU"])
    .flatMap(stream => channelFields(stream).map(field => context.signal(stream, field, "µs", true)))
  return (
    rangesOutcome(signals, "遥控输入/执行器命令范围；不代表实际推力或舵面位置。") ??
    missingDataOutcome(signals, context, true)
  )
}

/**
 * Reads both possible flag fields of each controller. The sample count is per field, so a record
 * that has Limit and Flags counts twice.
 */
function controllerLimits(context: AnalysisContext): CheckOutcome {
  const limited = new EvidenceTally()
  let evaluatedSamples = 0
  for (const stream of context.list(CONTROLLERS))
    for (const field of ["Limit", "Flags"])
      if (hasField(stream, field)) evaluatedSamples += tallyFlags(context, stream, field, limited)
  // Having read nothing must not look like having found nothing: without this exit, a log with no
  // usable flags would pass.
  if (!evaluatedSamples) return missingDataOutcome([], context, true)
  const outcome = limited.total
    ? makeOutcome("INFO", "存在控制器限幅记录，调参结论需结合工况复核。", limited.evidence)
    : makeOutcome("PASS", "已记录的控制器标志未出现非零值。")
  // The total comes from the tally because its evidence list can be shorter: 201 limited records
  // keep 150 items.
  return { ...outcome, evidenceTotal: limited.total, evaluatedSamples }
}

/** Gives the number of records read. The bits are taken as they are stored, whatever unit the log gives them. */
function tallyFlags(
  context: AnalysisContext,
  stream: CheckStream,
  field: string,
  tally: EvidenceTally,
): number {
  const flags = stream.rows.column(field)
  let read = 0
  // Times and flag values are matched by row index, so both must come from the same stream,
  // unfiltered.
  context.times(stream).forEach((time, index) => {
    const value = flags[index] as number
    // Rows without a value or outside the examined intervals are left before the count, so they
    // cannot help towards a pass.
    if (Number.isNaN(value) || context.intervalIndex(time, true) < 0) return
    read++
    // Zero means that no flag was set. It comes after the count, since such a record was examined
    // all the same.
    if (value === 0) return
    tally.add(() => ({
      signal: `${stream.label}.${field}`,
      start: time,
      end: time,
      value,
      unit: "bitmask",
      detail: "已记录的控制器限制标志，按固件解释各位",
      groupKey: stream.group.key,
      field,
    }))
  })
  return read
}

/**
 * Each mode lasts until the next MODE record, and the last one until the end of the selection.
 * Records before the selection are read as well, because the mode in force at its start was logged
 * earlier.
 */
function timePerMode(context: AnalysisContext): CheckOutcome {
  const { range } = context
  // Records without a time cannot bound a span and are dropped. Sorting is needed because each end
  // is taken from the following entry.
  const modes = allRecords(context, "MODE")
    .flatMap(record => (record.time === undefined ? [] : [{ time: record.time, mode: modeIn(record) }]))
    .sort((one, other) => one.time - other.time)
  // For a selection of 20 to 60 s and modes logged at 5, 10, 50 and 70 s, the cut spans are 20–10,
  // 20–50, 50–60 and 70–60. The first and last are not longer than zero and fall away.
  const evidence = modes.flatMap(({ time, mode }, index) => {
    const start = Math.max(range.start, time)
    const end = Math.min(range.end, modes[index + 1]?.time ?? range.end)
    return end > start ? [spanEvidence("MODE", start, end, `模式 ${mode}`)] : []
  })
  if (!evidence.length) return skipOutcome("没有可确定模式时段的MODE记录。")
  // Adds up the span lengths held as evidence values, 30 + 10 = 40 s in that example. Time before
  // the first known mode is not covered, so the sum can be less than the selection.
  const total = evidence.reduce((sum, { value }) => sum + Number(value), 0)
  return makeOutcome("INFO", `记录覆盖 ${formatCheckNumber(total)} s。`, evidence)
}
