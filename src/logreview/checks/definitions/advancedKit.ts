// What the checks of spectra, filters and controllers have in common. They measure and describe, but never
// judge, and all look at one stretch: the longest flight.
import type { CheckOutcome, CheckSource, Evidence } from "../../../contracts/logChecks"
import type { TimeRange } from "../../../contracts/logReview"
import type { AnalysisContext } from "../AnalysisContext"
import { type CheckDefinition, defineCheck, formatCheckNumber, makeOutcome } from "../checkDefinition"

/** What a check makes of one sensor, axis or loop. */
export type Finding = { readonly evidence?: readonly Evidence[]; readonly limitations?: readonly string[] }

export type AdvancedRow = readonly [id: string, question: string, method: string, run: CheckDefinition["run"]]

export function defineAdvancedChecks(
  category: string,
  source: CheckSource,
  rows: readonly AdvancedRow[],
): readonly CheckDefinition[] {
  return rows.map(([id, question, method, run]) => {
    const inFlight = (context: AnalysisContext) =>
      context.scope.mode === "armed" && !context.scope.armed.length
        ? makeOutcome("NOT_APPLICABLE", "当前选择没有已记录解锁时段。")
        : run(context)
    return { ...defineCheck(id, question, category, method, inFlight, [source]), advanced: true }
  })
}

/** Intervals that touch count as one. Of two that are equally long, the earlier. */
export function longestArmedSpan({ scope, range }: Pick<AnalysisContext, "scope" | "range">): TimeRange {
  if (scope.mode !== "armed") return range
  const merged: TimeRange[] = []
  for (const interval of scope.armed) {
    const last = merged.at(-1)
    if (last && interval.start <= last.end)
      merged.splice(-1, 1, { ...last, end: Math.max(last.end, interval.end) })
    else merged.push(interval)
  }
  return merged.sort((one, other) => other.end - other.start - (one.end - one.start))[0] ?? range
}

/** A signal named like a message, or like "RATE.R", leads to that message's data. */
export function advancedEvidence(
  context: AnalysisContext,
  signal: string,
  value: number | string,
  unit: string,
  detail: string,
): Evidence {
  const [message = "", named] = signal.split(".")
  const group = context.list([message])[0]?.group
  const field = [named, "Tar"].find(wanted => group?.fields.some(({ name }) => name === wanted))
  const { start, end } = longestArmedSpan(context)
  return { signal, start, end, value, unit, detail, ...(group && field && { groupKey: group.key, field }) }
}

export function advancedOutcome(
  context: AnalysisContext,
  summary: string,
  findings: readonly Finding[],
  closingNote?: string,
): CheckOutcome {
  const evidence = findings.flatMap(finding => finding.evidence ?? [])
  const limitations = [
    advancedSpanNote(context),
    ...findings.flatMap(finding => finding.limitations ?? []),
    ...(closingNote ? [closingNote] : []),
  ]
  return evidence.length
    ? makeOutcome("INFO", summary, evidence, limitations)
    : makeOutcome("SKIP", "没有可用结果。", [], limitations)
}

/** Why one sensor, axis or loop gave nothing. */
export function nothingOf(subject: string, reason: string): Finding {
  return { limitations: [`${subject}：${reason}`] }
}

function advancedSpanNote(context: AnalysisContext): string {
  const { start, end } = longestArmedSpan(context)
  return `频谱/响应采用最长连续已知解锁区间或完整选择：${formatCheckNumber(start)}–${formatCheckNumber(end)} s；其他飞行段可选区间后单独运行。`
}
