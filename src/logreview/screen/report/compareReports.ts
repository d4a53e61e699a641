// Two reports side by side: which verdicts have changed, and which numbers. It is kept as a file, so the order
// of the keys counts.
import type { AutoReport, CheckStatus, Evidence } from "../../../contracts/logChecks"

/**
 * Only numbers become a Metric. `delta` is `after` minus `before`, so a fall from 5 to 2 is stored
 * as -3.
 */
export type Metric = Pick<Evidence, "signal" | "detail" | "unit"> & {
  readonly before: number
  readonly after: number
  readonly delta: number
}

export type CheckChange = {
  readonly id: string
  readonly question: string
  /** Null when the earlier report did not run the check. */
  readonly before: CheckStatus | null
  readonly after: CheckStatus
  /**
   * Also true when `before` is null, since null differs from every status: a newly run check
   * counts as a change.
   */
  readonly changed: boolean
  readonly metrics: readonly Metric[]
}

export type ReportComparison = {
  readonly sameRules: boolean
  /**
   * Compares the mode of the scope only, so two reports over different time ranges can still agree
   * here.
   */
  readonly sameScope: boolean
  readonly sameVehicle: boolean
  readonly note: string
  readonly changes: readonly CheckChange[]
  /** Checks that only the earlier report has. */
  readonly removed: readonly string[]
}

export function compareAnalysisReports(earlier: AutoReport, current: AutoReport): ReportComparison {
  const earlierResults = new Map(earlier.results.map(result => [result.id, result]))
  return {
    sameRules: earlier.ruleVersion === current.ruleVersion,
    sameScope: earlier.scope.mode === current.scope.mode,
    sameVehicle: earlier.vehicle === current.vehicle,
    note: "结果变化用于复核；日志、区间、载荷、工况和记录字段可能不同，不能据状态或数值差异自动判定维修/调参效果。",
    changes: current.results.map(({ id, question, status: after, evidence }) => {
      const old = earlierResults.get(id)
      const before = old?.status ?? null
      return {
        id,
        question,
        before,
        after,
        changed: before !== after,
        metrics: pairMetrics(old?.evidence ?? [], evidence),
      }
    }),
    removed: earlier.results
      .map(({ id }) => id)
      .filter(id => !current.results.some(result => result.id === id)),
  }
}

/**
 * Follows the order of the current evidence. An item without an earlier counterpart, or with a
 * text on either side, is dropped rather than paired with a zero. Times take no part in the match.
 */
function pairMetrics(earlier: readonly Evidence[], current: readonly Evidence[]): readonly Metric[] {
  // The NUL between the parts keeps "ab" + "c" from giving the same key as "a" + "bc".
  const keyOf = ({ signal, detail, unit }: Evidence) => [signal, detail, unit].join("\0")
  // Where earlier items share a key, the last one wins, and each current item with that key is
  // measured against it.
  const values = new Map(earlier.map(item => [keyOf(item), item.value]))
  return current.flatMap(item => {
    const { signal, detail, unit, value: after } = item
    const before = values.get(keyOf(item))
    return typeof before === "number" && typeof after === "number"
      ? [{ signal, detail, unit, before, after, delta: after - before }]
      : []
  })
}
