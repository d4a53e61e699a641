// Runs the automatic checks, and keeps their report, the user's choices and the history. A report belongs to one
// log and one time range: a run whose log or range is gone is neither shown nor stored.
import { errorText } from "../../../basics/errorText"
import { type IsCurrent, Turns } from "../../../basics/Turns"
import type { AutoReport, CheckDescription } from "../../../contracts/logChecks"
import type { TimeRange } from "../../../contracts/logReview"
import type { LogReviewController } from "../LogReviewController"
import { compareAnalysisReports, type ReportComparison } from "./compareReports"
import { makeHistoryEntry, type ReportHistoryEntry, type ReportHistoryStore } from "./reportHistory"

/**
 * Only the parts of the controller that a session needs, so a small substitute can stand in for
 * it.
 */
export type ReportSource = Pick<LogReviewController, "getSnapshot" | "automaticChecks" | "analyze">

export type ReportOptions = {
  /** Missing until the catalogue has come. */
  readonly selection: readonly string[] | undefined
  readonly armedOnly: boolean
  readonly advanced: boolean
}

/** An empty text lets everything through. */
export type ReportFilters = { readonly search: string; readonly category: string; readonly status: string }

export type ReportState = ReportOptions &
  ReportFilters & {
    /**
     * Empty until the first run fetches it. It outlasts a reset, so later logs do not ask again.
     */
    readonly catalogue: readonly CheckDescription[]
    /** Since the last run began. */
    readonly optionsChanged: boolean
    readonly running: boolean
    /** From 0 to 1. */
    readonly progress: number
    /** What went wrong last. */
    readonly message: string
    readonly report: AutoReport | undefined
    readonly openCards: readonly string[]
    readonly history: readonly ReportHistoryEntry[]
    readonly historyId: string
    readonly comparison: ReportComparison | undefined
  }

export const NO_FILTERS: ReportFilters = { search: "", category: "", status: "" }

/**
 * What a reset takes away. Options, filters, catalogue and history are not listed and therefore
 * survive a change of log or range.
 */
const NO_REPORT = { report: undefined, running: false, message: "", openCards: [], comparison: undefined }

/**
 * The state is one object that is replaced, never altered in place, and `change` is the single way
 * to do it. `show` sets the range and starts a run; `run` publishes the report and then stores it
 * in the history.
 */
export class ReportSession {
  readonly #review: ReportSource
  readonly #store: ReportHistoryStore
  readonly #changed: () => void
  /**
   * Each run and each reset begins a turn, which makes the runs before it stale. Their results,
   * progress and errors are then dropped.
   */
  readonly #runs = new Turns()
  #range: TimeRange | undefined
  #state: ReportState = {
    ...NO_REPORT,
    ...NO_FILTERS,
    selection: undefined,
    armedOnly: true,
    advanced: true,
    catalogue: [],
    optionsChanged: false,
    progress: 0,
    history: [],
    historyId: "",
  }

  constructor(review: ReportSource, store: ReportHistoryStore, changed: () => void) {
    this.#review = review
    this.#store = store
    this.#changed = changed
  }

  get state(): ReportState {
    return this.#state
  }

  /**
   * Nothing when the chosen id is not in the loaded history, for instance before it has loaded or
   * after the entry was deleted.
   */
  get chosenEntry(): ReportHistoryEntry | undefined {
    return this.#state.history.find(({ id }) => id === this.#state.historyId)
  }

  /**
   * Merges into the latest state and then notifies, so steps that overlap in time keep each
   * other's fields.
   */
  change(changed: Partial<ReportState>): void {
    this.#state = { ...this.#state, ...changed }
    this.#changed()
  }

  /** They take effect with the next run. */
  changeOptions(options: Partial<ReportOptions>): void {
    this.change({ ...options, optionsChanged: true })
  }

  reset(): void {
    // Makes a run under way stale. As that run will no longer clear `running` itself, `NO_REPORT`
    // does so here.
    this.#runs.begin()
    this.#range = undefined
    this.change(NO_REPORT)
  }

  /** Sees to it that there is a report of this range. */
  async show(range: TimeRange): Promise<void> {
    // Ranges are compared by their ends, not by identity. On the first call, or after a reset,
    // there is no earlier range and this resets too.
    if (range.start !== this.#range?.start || range.end !== this.#range.end) this.reset()
    this.#range = range
    // Read after the possible reset, so that a report of another range does not count. The range
    // must also be set by now, because `run` returns at once without one.
    const { report, running } = this.#state
    await Promise.all([this.#reloadHistory(), !report && !running && this.run()])
  }

  /** A run that fails leaves the earlier report in place. */
  async run(): Promise<void> {
    if (!this.#range) return
    const isCurrent = this.#runs.begin()
    this.change({ running: true, progress: 0, message: "", optionsChanged: false })
    try {
      const entry = await this.#analyze(this.#range, isCurrent)
      // The entry is missing only if the run went stale while it fetched the catalogue; the second
      // test covers the analysis itself.
      if (!entry || !isCurrent()) return
      // The report is shown before it is stored, so slow or failing storage does not hold it back.
      // An old comparison goes, as it was made with the previous report.
      this.change({ report: entry.report, running: false, comparison: undefined })
      await this.#remember(entry)
    } catch (error) {
      if (isCurrent()) this.change({ running: false, message: reasonOf(error) })
    }
  }

  /** For what a button starts: a failure becomes the message. */
  async attempt(action: () => unknown): Promise<void> {
    try {
      await action()
    } catch (error) {
      this.change({ message: reasonOf(error) })
    }
  }

  compare(): void {
    // Without a chosen entry or a current report the comparison becomes undefined, which also
    // removes one shown before.
    const [earlier, current] = [this.chosenEntry?.report, this.#state.report]
    this.change({ comparison: earlier && current && compareAnalysisReports(earlier, current) })
  }

  /**
   * A failed deletion is thrown to the caller, which `attempt` turns into a message. After a
   * success the reload finds the chosen id gone and picks the first entry.
   */
  async deleteChosenEntry(): Promise<void> {
    await this.#store.deleteReportHistory(this.#state.historyId)
    await this.#reloadHistory()
  }

  async #analyze(range: TimeRange, isCurrent: IsCurrent): Promise<ReportHistoryEntry | undefined> {
    const { fileName: name, size, fileHash: sha256 = "" } = this.#review.getSnapshot()
    // The first run fetches the checks and selects them all. The staleness test comes before the
    // change, so a run that was overtaken does not overwrite the selection.
    if (!this.#state.catalogue.length) {
      const catalogue = await this.#review.automaticChecks()
      if (!isCurrent()) return undefined
      this.change({ catalogue, selection: catalogue.map(({ id }) => id) })
    }
    // Read after the catalogue has come, or the first run would ask for no checks. The same values
    // go into the history entry, so options changed during the run do not falsify it.
    const { selection: checks = [], armedOnly, advanced } = this.#state
    const report = await this.#review.analyze("auto", range, { checks, armedOnly, advanced }, progress => {
      if (isCurrent()) this.change({ progress })
    })
    return makeHistoryEntry({ name, size, sha256 }, report, checks, armedOnly)
  }

  async #remember(entry: ReportHistoryEntry): Promise<void> {
    // Caught here and not in `run`, whose message would suggest that the analysis itself had
    // failed.
    try {
      await this.#store.saveHistoryEntry(entry)
    } catch (error) {
      return this.change({ message: `分析完成；历史保存失败：${reasonOf(error)}` })
    }
    await this.#reloadHistory()
  }

  async #reloadHistory(): Promise<void> {
    try {
      const history = await this.#store.listReportHistory()
      // The history must be in the state first, because `chosenEntry` searches it there. A choice
      // that still exists is kept; otherwise the first entry is taken, or an empty id if there are
      // none, and the comparison with the lost entry is dropped.
      this.change({ history })
      if (!this.chosenEntry) this.change({ historyId: history[0]?.id ?? "", comparison: undefined })
    } catch (error) {
      this.change({ message: `本地历史不可用：${reasonOf(error)}` })
    }
  }
}

function reasonOf(error: unknown): string {
  return errorText(error, String(error))
}
