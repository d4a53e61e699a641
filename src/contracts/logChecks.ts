// The records of the automatic log checks: what a check is, what it found, and the report of a whole run.
// Reports are stored and exported as they stand, so the order of their keys counts.
import type { TimeRange } from "./logReview"

export type CheckStatus = "FAIL" | "WARN" | "INFO" | "PASS" | "SKIP" | "NOT_APPLICABLE"

export type CheckSource = {
  readonly title: string
  /** A web address or a file name. */
  readonly url: string
}

export type CheckDescription = {
  readonly id: string
  /** What the check answers, shown as its title. */
  readonly question: string
  readonly category: string
  readonly method: string
  readonly sources: readonly CheckSource[]
  /** Marks the checks of spectra, filters and controllers. */
  readonly advanced?: true
}

export type Evidence = {
  readonly signal: string
  readonly start: number | null
  readonly end: number | null
  readonly value: number | string
  readonly unit: string
  readonly detail: string
  /** Leads to the data that the value was taken from. */
  readonly groupKey?: string
  readonly field?: string
}

export type CheckOutcome = {
  readonly status: CheckStatus
  readonly summary: string
  readonly evidence?: readonly Evidence[]
  /** From a check that counted more findings than it wrote down. */
  readonly evidenceTotal?: number
  readonly limitations?: readonly string[]
  readonly recommendations?: readonly string[]
  readonly evaluatedSamples?: number
}

export type CheckResult = CheckDescription & {
  readonly status: CheckStatus
  readonly summary: string
  readonly evidence: readonly Evidence[]
  /** Before the list was cut. */
  readonly evidenceTotal: number
  readonly limitations: readonly string[]
  readonly recommendations: readonly string[]
  readonly evaluatedSamples: number
  /** Only when the check itself failed. */
  readonly error?: string
}

/** What the parameter workbook says about a parameter of the log. */
export type WorkbookCheckDefinition = {
  readonly name: string
  readonly row: number
  readonly minimum?: number
  readonly maximum?: number
  readonly options: readonly number[]
  /** The options are bit numbers. */
  readonly bitmask: boolean
  /** The options are all values that there are. When false, they are examples, or bits. */
  readonly exhaustive: boolean
  readonly unit: string
}

export type AutoCheckOptions = {
  /** Missing means every check. */
  readonly checks?: readonly string[]
  /** Flight checks read armed time only, unless this is false. */
  readonly armedOnly?: boolean
  readonly advanced?: boolean
  /** Filled in by the worker. */
  readonly parameterDefinitions?: readonly WorkbookCheckDefinition[]
}

/** Which times count as flight. */
export type AnalysisScope = {
  readonly mode: "armed" | "unknown" | "selection"
  readonly armed: readonly TimeRange[]
  readonly note: string
}

export type AutoReport = {
  readonly schemaVersion: 1
  readonly ruleVersion: string
  readonly advanced: boolean
  readonly range: TimeRange
  readonly vehicle: string
  readonly firmware: readonly string[]
  readonly scope: AnalysisScope
  readonly counts: Readonly<Record<CheckStatus, number>>
  readonly coverage: {
    readonly selected: number
    readonly evaluated: number
    readonly skipped: number
    readonly notApplicable: number
    readonly errors: number
  }
  readonly results: readonly CheckResult[]
}
