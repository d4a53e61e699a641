// Runs the chosen checks over one stretch of a log and writes the report. A check that fails is reported as not
// completed; the others go on.

import { errorText } from "../../basics/errorText"
import type {
  AutoCheckOptions,
  AutoReport,
  CheckDescription,
  CheckOutcome,
  CheckResult,
  CheckStatus,
} from "../../contracts/logChecks"
import type { TimeRange } from "../../contracts/logReview"
import type { LogDocument } from "../engine/LogDocument"
import type { ReportProgress } from "../engine/ParsedLog"
import { AnalysisContext } from "./AnalysisContext"
import { AUTOMATIC_CHECKS } from "./catalogue"
import { type CheckDefinition, skipOutcome } from "./checkDefinition"
import { CHECK_STATUS_ORDER } from "./checkStatus"
import { MOST_EVIDENCE } from "./evidence"

/**
 * Checks the requested ids, runs the chosen checks one after another over a shared
 * AnalysisContext, and sums up their results. runCheck turns a disabled or throwing check into a
 * skipped result, so each chosen check has exactly one entry in the report. finishResult then
 * filters and bounds what the check returned and joins it to the description. Progress is reported
 * before the first check and after each one, and the context's memo is cleared once all have run.
 */
const RULE_VERSION = "1.0.1"
const MOST_LIMITATIONS = 100

export function listCheckDefinitions(): readonly CheckDescription[] {
  return AUTOMATIC_CHECKS.map(describe)
}

export function runAutomaticChecks(
  document: LogDocument,
  range: TimeRange,
  options: AutoCheckOptions = {},
  report?: ReportProgress,
  catalogue: readonly CheckDefinition[] = AUTOMATIC_CHECKS,
): AutoReport {
  const context = new AnalysisContext(document, range, options)
  // Leaving the option out selects the whole catalogue, but an empty list stays empty and is
  // refused below. The Set counts a repeated id once, so its size is the true total for the
  // progress report.
  const chosen = new Set(options.checks ?? catalogue.map(({ id }) => id))
  // An unknown id stops the run before any check has started, rather than being silently left out.
  for (const id of chosen)
    if (!catalogue.some(check => check.id === id)) throw new Error(`未知自动检查：${id}`)
  if (!chosen.size) throw new Error("至少选择一项检查。")

  report?.(0, chosen.size)
  const results: CheckResult[] = []
  // Filtering the catalogue, not the request, keeps the results in catalogue order however the ids
  // were given.
  for (const check of catalogue.filter(({ id }) => chosen.has(id))) {
    results.push(runCheck(check, context))
    report?.(results.length, chosen.size)
  }
  context.clearMemo()

  const count = (status: CheckStatus) => results.filter(result => result.status === status).length
  // A status that no result has still gets an entry of 0.
  const counts = Object.fromEntries(CHECK_STATUS_ORDER.map(status => [status, count(status)]))
  const [skipped, notApplicable] = [count("SKIP"), count("NOT_APPLICABLE")]
  // Of 10 checks with 2 skipped and 1 not applicable, 7 count as evaluated. A check that threw
  // carries a skip outcome, so it is counted under errors as well as skipped.
  return {
    schemaVersion: 1,
    ruleVersion: RULE_VERSION,
    advanced: options.advanced === true,
    range: context.range,
    vehicle: context.vehicle,
    firmware: context.firmware,
    scope: context.scope,
    counts: counts as Record<CheckStatus, number>,
    coverage: {
      selected: results.length,
      evaluated: results.length - skipped - notApplicable,
      skipped,
      notApplicable,
      errors: results.filter(result => result.error !== undefined).length,
    },
    results,
  }
}

function runCheck(check: CheckDefinition, context: AnalysisContext): CheckResult {
  // Advanced checks need an explicit true; a missing option leaves them off, and their run
  // function is not called.
  if (check.advanced && context.options.advanced !== true)
    return finishResult(check, skipOutcome("未启用频谱、滤波与 PID 高级检查。"))
  try {
    // finishResult is inside the try as well, so an outcome that it can't process counts as a
    // failure of this check alone.
    return finishResult(check, check.run(context))
  } catch (thrown) {
    const error = errorText(thrown, String(thrown))
    return { ...finishResult(check, skipOutcome(`检查未完成：${error}`)), error }
  }
}

/** The screen gets a bounded report: what is cut away is counted and announced. */
function finishResult(check: CheckDefinition, outcome: CheckOutcome): CheckResult {
  // NaN and infinite numbers are dropped before the evidence is counted; text values stay.
  const evidence = (outcome.evidence ?? []).filter(
    ({ value }) => typeof value === "string" || Number.isFinite(value),
  )
  const limitations = new Set(outcome.limitations)
  // A check that tallies its findings supplies the total itself, since it may hand over fewer
  // items than it found: with 400 findings and 150 items, the report still says 400. Otherwise the
  // filtered items are counted.
  const evidenceTotal = outcome.evidenceTotal ?? evidence.length
  // Exactly 150 items fit and need no notice; 151 do.
  if (evidenceTotal > MOST_EVIDENCE)
    limitations.add(
      `共 ${evidenceTotal} 条证据，报告保留前 ${MOST_EVIDENCE} 条；可缩小时间范围查看其余记录。`,
    )
  return {
    ...describe(check),
    status: outcome.status,
    summary: outcome.summary,
    evidence: evidence.slice(0, MOST_EVIDENCE),
    evidenceTotal,
    limitations: [...limitations].slice(0, MOST_LIMITATIONS),
    recommendations: [...new Set(outcome.recommendations)],
    evaluatedSamples: outcome.evaluatedSamples ?? 0,
  }
}

/**
 * Removes the run function, which could be neither serialized to JSON nor cloned, and leaves the
 * descriptive fields.
 */
function describe({ run: _, ...description }: CheckDefinition): CheckDescription {
  return description
}
