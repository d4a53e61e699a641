// Checks that come up again and again: a value beyond its limit, a counter that rises, plain statistics. And
// what a check says when the log lacks its data.
import type { CheckOutcome, CheckStatus } from "../../contracts/logChecks"
import type { AnalysisContext } from "./AnalysisContext"
import { formatCheckNumber, makeOutcome, skipOutcome } from "./checkDefinition"
import { type CheckSignal, hasField } from "./checkSignals"
import { counterSteps, findEpisodes } from "./episodes"
import { episodeEvidence, rangeEvidence, signalEvidence } from "./evidence"

/**
 * One signal per stream and field, stream by stream: two batteries and two fields give four. A
 * field that was not logged still gives a signal, with a reason in place of points, and that is
 * how its absence reaches the limitations.
 */
export function checkSignals(
  context: AnalysisContext,
  messages: readonly string[],
  fields: readonly string[],
  unit: string,
  armedOnly = true,
): readonly CheckSignal[] {
  return context
    .list(messages)
    .flatMap(stream => fields.map(field => context.signal(stream, field, unit, armedOnly)))
}

/**
 * A counter needs a minimum of 2, since one point alone shows no rise.
 */
export function signalsWithPoints(signals: readonly CheckSignal[], minimum = 1): readonly CheckSignal[] {
  return signals.filter(({ points }) => points.t.length >= minimum)
}

/**
 * Counts values, not records: a record read for two fields counts twice.
 */
export function countSignalPoints(signals: readonly CheckSignal[]): number {
  return signals.reduce((sum, { points }) => sum + points.t.length, 0)
}

/** What keeps a signal from speaking for the whole flight. */
export function signalLimitations(signals: readonly CheckSignal[]): readonly string[] {
  // At most one sentence per signal. A reason explains why there are no points at all, so it goes
  // before the number of missing samples.
  return signals.flatMap(({ stream, field, missing, reason, points }) => {
    if (reason) return [reason]
    if (missing > 0) return [`${stream.label}.${field} 缺失/无效样本 ${missing}`]
    return points.t.length ? [] : [`${stream.label}.${field} 没有区间内有效样本`]
  })
}

/**
 * For callers that found no signal to work with. Note that armedOnly is false by default here and
 * true in the checks below, which therefore pass theirs on.
 */
export function missingDataOutcome(
  signals: readonly CheckSignal[],
  { scope }: AnalysisContext,
  armedOnly = false,
): CheckOutcome {
  // A known scope without armed time is no lack of data, so this has to come before the search for
  // reasons. With an unknown scope it falls through to a skip.
  if (armedOnly && scope.mode === "armed" && !scope.armed.length)
    return makeOutcome("NOT_APPLICABLE", "所选区间没有已记录的解锁时段。")
  const reasons = signals.flatMap(({ stream, field, missing, reason }) => {
    if (reason) return [reason]
    return missing > 0 ? [`${stream.label}.${field} 的区间样本缺失或无效`] : []
  })
  // The general sentence serves when no stream matched, or when signals are empty without anything
  // missing.
  return skipOutcome(reasons.join("；") || "所选范围缺少必需字段或足够有效样本。")
}

/** The least, mean and greatest value of each signal. Nothing when none of them has a point. */
export function rangesOutcome(signals: readonly CheckSignal[], summary: string): CheckOutcome | undefined {
  const evidence = signals.flatMap(signal => rangeEvidence(signal))
  // undefined leaves it to the caller what to say without data.
  return evidence.length ? makeOutcome("INFO", summary, evidence) : undefined
}

/** The same, with the number of samples behind it. */
export function countedRangesOutcome(
  signals: readonly CheckSignal[],
  summary: string,
): CheckOutcome | undefined {
  const outcome = rangesOutcome(signals, summary)
  return outcome && { ...outcome, evaluatedSamples: countSignalPoints(signals) }
}

export type Threshold = {
  readonly exceeds: (value: number) => boolean
  /**
   * The verdict when something is found; a check that finds nothing does not use it.
   */
  readonly status: CheckStatus
  /** What the evidence begins with. */
  readonly detail: string
  readonly recommendation: string
}

/** A clean result needs complete data: otherwise nobody knows what the missing part would have shown. */
export function thresholdCheck(
  context: AnalysisContext,
  signals: readonly CheckSignal[],
  threshold: Threshold,
  armedOnly = true,
): CheckOutcome {
  // Only signals with points are searched, but the limitations come from all of them, so that one
  // without data can still prevent a PASS.
  const used = signalsWithPoints(signals)
  if (!used.length) return missingDataOutcome(signals, context, armedOnly)
  const evaluatedSamples = countSignalPoints(used)
  const limitations = signalLimitations(signals)
  const found = used.flatMap(signal =>
    episodeEvidence(signal, findEpisodes(signal.points, threshold.exceeds), threshold.detail),
  )
  if (found.length) {
    // Counts the evidence entries of all signals together, not the signals concerned.
    const summary = `检测到 ${found.length} 段符合条件的记录。`
    const recommendations = [threshold.recommendation]
    return {
      ...makeOutcome(threshold.status, summary, found, limitations),
      recommendations,
      evaluatedSamples,
    }
  }
  // Without an episode the evidence is the range of each signal, which shows how near it came to
  // the limit.
  const ranges = used.flatMap(signal => rangeEvidence(signal))
  const outcome = limitations.length
    ? makeOutcome("SKIP", "已检查的数据未越界，其余数据不足，不能判为全部通过。", ranges, limitations)
    : makeOutcome("PASS", "已记录的样本均未触发此检查。", ranges)
  return { ...outcome, recommendations: [], evaluatedSamples }
}

export function counterIncreaseCheck(
  context: AnalysisContext,
  messages: readonly string[],
  fields: readonly string[],
  counter: string,
  armedOnly = true,
): CheckOutcome {
  // Unlike in thresholdCheck, fields that a stream does not have are dropped first, so an older or
  // smaller message layout does not turn a PASS into a SKIP.
  const signals = checkSignals(context, messages, fields, "1", armedOnly).filter(({ stream, field }) =>
    hasField(stream, field),
  )
  const used = signalsWithPoints(signals, 2)
  if (!used.length) return missingDataOutcome(signals, context, armedOnly)
  const counted = used.map(signal => ({ signal, ...counterSteps(signal.points) }))
  const total = counted.reduce((sum, each) => sum + each.total, 0)
  // For each signal first its whole rise, from first to last point, then an entry for each step at
  // its own time.
  const evidence = counted.flatMap(({ signal, steps, total: rise }) => [
    signalEvidence(
      signal,
      rise,
      `${counter}增量（首样本之前不计入）`,
      signal.points.t[0] ?? null,
      signal.points.t.at(-1) ?? null,
    ),
    ...steps.map(step => signalEvidence(signal, step.v, "计数增加", step.t)),
  ])
  const limitations = [
    ...signalLimitations(signals),
    ...counted
      .filter(({ resets }) => resets > 0)
      .map(
        ({ signal, resets }) =>
          `${signal.stream.label}.${signal.field} 计数回退 ${resets} 次；回退值未作为增量。`,
      ),
  ]
  // A rise is proof even in incomplete data, so it goes before the limitations. Without one, a
  // single missing sample or a reset is enough for SKIP: with total 0 and resets 1 nobody knows
  // what was counted around the reset.
  const status = total > 0 ? "WARN" : limitations.length ? "SKIP" : "PASS"
  const summary =
    total > 0 ? `${counter}增加 ${formatCheckNumber(total)}。` : `已观察相邻样本之间未出现${counter}增量。`
  return { ...makeOutcome(status, summary, evidence, limitations), evaluatedSamples: countSignalPoints(used) }
}

/** A field without a unit is taken in whatever unit it was logged. */
export function perInstanceStatistics(
  context: AnalysisContext,
  messages: readonly string[],
  fields: readonly (readonly [field: string, unit: string])[],
  armedOnly = true,
): CheckOutcome {
  const signals = context.list(messages).flatMap(stream =>
    fields.flatMap(([field, unit]) => {
      const logged = stream.group.fields.find(each => each.name === field)
      // An empty unit falls back to the logged one, and then to a placeholder that stands for the
      // value as recorded. Fields not in the log are passed over silently.
      return logged ? [context.signal(stream, field, unit || logged.unit || "记录值", armedOnly)] : []
    }),
  )
  const used = signalsWithPoints(signals)
  if (!used.length) return missingDataOutcome(signals, context, armedOnly)
  const evidence = used.flatMap(signal => rangeEvidence(signal))
  // Shorter than signalLimitations: a signal that is merely empty is not mentioned, since
  // statistics claim nothing about it.
  const limitations = signals.flatMap(({ stream, field, missing, reason }) => {
    if (reason) return [reason]
    return missing > 0 ? [`${stream.label}.${field} 缺失样本 ${missing}`] : []
  })
  const outcome = makeOutcome("INFO", "已记录实例的物理量统计。", evidence, limitations)
  return { ...outcome, evaluatedSamples: countSignalPoints(used) }
}
