// Small automatic reports, for tests of what is done with a report.
import type { AutoReport, CheckResult } from "../../src/contracts/logChecks"

export function sampleResult(changed: Partial<CheckResult> = {}): CheckResult {
  return {
    id: "gps.fix",
    question: "定位？",
    category: "定位",
    method: "方法",
    sources: [],
    status: "PASS",
    summary: "正常",
    evidence: [],
    evidenceTotal: 0,
    limitations: [],
    recommendations: [],
    evaluatedSamples: 0,
    ...changed,
  }
}

export function sampleReport(changed: Partial<AutoReport> = {}): AutoReport {
  return {
    schemaVersion: 1,
    ruleVersion: "1.0.1",
    advanced: true,
    range: { start: 0, end: 10 },
    vehicle: "ArduCopter",
    firmware: [],
    scope: { mode: "armed", armed: [], note: "解锁区间" },
    counts: { FAIL: 0, WARN: 0, INFO: 0, PASS: 1, SKIP: 0, NOT_APPLICABLE: 0 },
    coverage: { selected: 1, evaluated: 1, skipped: 0, notApplicable: 0, errors: 0 },
    results: [sampleResult()],
    ...changed,
  }
}
