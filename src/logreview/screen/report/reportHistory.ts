// The last ten reports, kept on this machine so that a later flight can be compared with an earlier one.
import { isRecord } from "../../../basics/records"
import type { AutoReport } from "../../../contracts/logChecks"
import { inObjectStore } from "../../../ui/pageDatabase"
import { CHECK_STATUS_ORDER } from "../../checks/checkStatus"

/** `sha256` is empty where the platform could not work it out. */
export type ReportedFile = { readonly name: string; readonly size: number; readonly sha256: string }

export type ReportHistoryEntry = {
  readonly id: string
  /** Milliseconds since 1970. */
  readonly created: number
  /** Equal for two analyses of the same thing in the same way. Only the newer one is kept. */
  readonly signature: string
  readonly file: ReportedFile
  readonly report: AutoReport
}

export type ReportHistoryStore = {
  readonly listReportHistory: () => Promise<readonly ReportHistoryEntry[]>
  readonly saveHistoryEntry: (entry: ReportHistoryEntry) => Promise<ReportHistoryEntry>
  readonly deleteReportHistory: (id: string) => Promise<true>
}

const REPORTS = { database: "corvane-log-auto-reports-v1", store: "reports", keyPath: "id" }
/**
 * Applied on saving and again on listing.
 */
const MOST_ENTRIES = 10

export const reportHistory: ReportHistoryStore = {
  async listReportHistory() {
    // Records that fail the validity check are left out before the cut, so they take none of the
    // ten places.
    return newestFirst(await inObjectStore(REPORTS, "readonly", reports => reports.getAll())).slice(
      0,
      MOST_ENTRIES,
    )
  },
  async saveHistoryEntry(entry) {
    // Checked before anything is touched. An invalid entry would never be listed, and the next
    // save would delete it.
    if (!isValidHistoryEntry(entry)) throw new Error("历史报告格式无效。")
    await inObjectStore(REPORTS, "readwrite", reports => {
      // The deletes and the put are requested inside this handler, while the transaction of the
      // read is still active. Waiting for some other promise in between would let the transaction
      // end before the new entry is written.
      const all = reports.getAll()
      all.onsuccess = () => {
        // One place is left for the new entry. With ten others stored, the nine newest stay and
        // the oldest goes. An entry with the same signature goes whatever its age.
        const kept = newestFirst(all.result)
          .filter(({ signature }) => signature !== entry.signature)
          .slice(0, MOST_ENTRIES - 1)
        // Goes through all that was read, not just the valid entries, so records of an unknown
        // layout are cleared away too. `includes` compares identity, which holds because
        // `newestFirst` returns the same objects.
        for (const stored of all.result) if (!kept.includes(stored)) reports.delete(stored.id)
        reports.put(entry)
      }
      return all
    })
    return entry
  },
  async deleteReportHistory(id) {
    await inObjectStore(REPORTS, "readwrite", reports => reports.delete(id))
    return true
  },
}

/**
 * `filter` makes a new array, so the sort does not disturb the list that was passed in.
 */
function newestFirst(stored: readonly unknown[]): readonly ReportHistoryEntry[] {
  return stored.filter(isValidHistoryEntry).sort((one, other) => other.created - one.created)
}

/**
 * The signature covers the file, the range, the checks in sorted order, the two options and the
 * rule version. A change in one of them makes a separate entry, while the mere order of the checks
 * does not.
 */
export function makeHistoryEntry(
  file: ReportedFile,
  report: AutoReport,
  checks: readonly string[],
  armedOnly: boolean,
): ReportHistoryEntry {
  const created = Date.now()
  // Without a hash, name and size stand in: "a.bin" of 1 byte becomes "a.bin:1". Two files that
  // agree in both then count as the same.
  const fileKey = file.sha256 || `${file.name}:${file.size}`
  return {
    // A page without a safe origin has no UUIDs.
    id: globalThis.crypto?.randomUUID?.() ?? `${created}-${Math.random().toString(36).slice(2)}`,
    created,
    signature: JSON.stringify([
      fileKey,
      report.range,
      [...checks].sort(),
      armedOnly,
      report.advanced,
      report.ruleVersion,
    ]),
    file,
    report,
  }
}

/** What is stored may come from another version of the program. */
export function isValidHistoryEntry(entry: unknown): entry is ReportHistoryEntry {
  // Comes first because the checks below read fields of `entry.file`.
  if (!isRecord(entry) || !isRecord(entry.file)) return false
  return (
    areTexts(entry.id, entry.signature, entry.file.name) &&
    Number.isFinite(entry.created) &&
    isReport(entry.report)
  )
}

/**
 * Tests the parts one by one: the layout number, a finite range that ends after it starts, and a
 * whole count of zero or more for every status. One bad result makes the whole report invalid.
 */
function isReport(report: unknown): boolean {
  if (!isRecord(report)) return false
  const { schemaVersion, ruleVersion, range, scope, coverage, counts, results } = report
  if (!isRecord(range) || !isRecord(scope) || !isRecord(counts) || !Array.isArray(results)) return false
  return (
    schemaVersion === 1 &&
    areTexts(ruleVersion, scope.note) &&
    [range.start, range.end].every(Number.isFinite) &&
    Number(range.end) > Number(range.start) &&
    Boolean(coverage) &&
    CHECK_STATUS_ORDER.every(status => Number.isInteger(counts[status]) && Number(counts[status]) >= 0) &&
    results.every(isResult)
  )
}

/**
 * The three lists must be arrays, but what is in them is not examined.
 */
function isResult(result: unknown): boolean {
  return (
    isRecord(result) &&
    areTexts(result.id, result.question) &&
    CHECK_STATUS_ORDER.some(status => status === result.status) &&
    [result.evidence, result.limitations, result.recommendations].every(Array.isArray)
  )
}

function areTexts(...values: readonly unknown[]): boolean {
  return values.every(value => typeof value === "string")
}
