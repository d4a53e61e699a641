// Asks the vehicle to stream its parameters, and asks again whenever the stream falls silent.

import { errorText } from "../../basics/errorText"
import { Turns } from "../../basics/Turns"
import type { ParameterSyncStatus } from "../../contracts/parameters"
import type { Cancellable } from "../../contracts/Scheduler"
import type { ParameterDomainHost } from "../ParameterDomainHost"
import type { ParameterTable } from "../ParameterTable"
import { showDownload } from "./downloadAction"
import {
  isToldRetry,
  PARAMETER_GAP_FILL_BATCH,
  parameterSyncStallRetryDelayMs,
  shouldFillGaps,
} from "./stallRetry"

const STALLED_INSTRUCTIONS = [
  "Keep the link open while the configurator retries the parameter stream.",
  "If the board is resetting, leave this running (or reconnect) — the download resumes where it left off instead of restarting.",
]

/** With so many retries in a row that bring nothing new, the vehicle has left something out for good. */
const HOPELESS_RETRIES = 6
/** A vehicle remembers no more questions than this, and a slow link drops what comes all at once. */
const MOST_UNANSWERED = 20

export class ParameterStream {
  readonly #host: ParameterDomainHost
  readonly #table: ParameterTable
  readonly #getStatus: () => ParameterSyncStatus
  readonly #turns = new Turns()
  #timer: Cancellable | undefined
  #retries = 0
  #downloadedAtRetry = 0
  #isFillingGaps = false
  /** The missing ones that are asked for as soon as others have come. */
  #unasked: readonly number[] = []

  constructor(host: ParameterDomainHost, table: ParameterTable, getStatus: () => ParameterSyncStatus) {
    this.#host = host
    this.#table = table
    this.#getStatus = getStatus
  }

  get isWatching(): boolean {
    return this.#timer !== undefined
  }

  /** Whether what is missing may still come, though all that arrives is known. */
  get isHopeful(): boolean {
    return this.#retries <= HOPELESS_RETRIES
  }

  /** Forgets an earlier stream: requests of it that are still under way end quietly. */
  restart(downloaded = 0): void {
    this.#turns.begin()
    this.unwatch()
    this.#retries = 0
    this.#downloadedAtRetry = downloaded
    this.#isFillingGaps = false
    this.#unasked = []
  }

  async requestParameterTable(): Promise<void> {
    const vehicle = this.#host.vehicle()
    if (!vehicle) return
    this.#isFillingGaps = false
    this.#unasked = []
    const target = { targetSystem: vehicle.systemId, targetComponent: vehicle.componentId }
    const isCurrent = this.#turns.join()
    await this.#host.protocol.send({ type: "PARAM_REQUEST_LIST", ...target })
    if (isCurrent()) this.watch()
  }

  async requestMissingParameters(indices: readonly number[]): Promise<void> {
    this.#isFillingGaps = true
    this.#unasked = indices.slice(0, PARAMETER_GAP_FILL_BATCH)
    const isCurrent = this.#turns.join()
    await this.#askForMissing(MOST_UNANSWERED)
    if (isCurrent()) this.watch()
  }

  /** A value has come. */
  hear(): void {
    this.watch()
    // What gets lost is asked for again after the silence that follows.
    this.#askForMissing(1).catch(() => {})
  }

  async #askForMissing(count: number): Promise<void> {
    const indices = this.#unasked.slice(0, count)
    this.#unasked = this.#unasked.slice(count)
    const isCurrent = this.#turns.join()
    for (const paramIndex of indices) {
      const vehicle = this.#host.vehicle()
      if (!isCurrent() || !vehicle || this.#host.connection().kind !== "connected") return
      const target = { targetSystem: vehicle.systemId, targetComponent: vehicle.componentId }
      await this.#host.protocol.send({ type: "PARAM_REQUEST_READ", ...target, paramId: "", paramIndex })
    }
  }

  /** Starts the allowed silence anew. */
  watch(): void {
    this.unwatch()
    if (!this.#isExpecting()) return
    const delayMs = parameterSyncStallRetryDelayMs(this.#retries, this.#host.stallRetryMs)
    this.#timer = this.#host.scheduler.schedule(() => void this.#retryParameterSync(), delayMs)
  }

  unwatch(): void {
    this.#timer?.cancel()
    this.#timer = undefined
  }

  #isExpecting(): boolean {
    const status = this.#getStatus()
    return status === "requesting" || status === "streaming"
  }

  async #retryParameterSync(): Promise<void> {
    this.#timer = undefined
    const { total, countedNames: downloaded, hasGrown } = this.#table
    const downloadedBefore = this.#downloadedAtRetry
    if (downloaded > downloadedBefore) this.#retries = 0
    this.#downloadedAtRetry = downloaded
    if (!this.#host.vehicle() || !this.#isExpecting() || (total > 0 && downloaded >= total)) return

    this.#retries++
    const missing = this.#table.missingParameterIndices()
    const wasFillingGaps = this.#isFillingGaps
    const stalled = { total, downloaded, missing: missing.length, hasGrown, downloadedBefore, wasFillingGaps }
    const fillGaps = shouldFillGaps(stalled)
    this.#tellStall(fillGaps ? Math.min(missing.length, PARAMETER_GAP_FILL_BATCH) : undefined)

    const isCurrent = this.#turns.join()
    try {
      await (fillGaps ? this.requestMissingParameters(missing) : this.requestParameterTable())
    } catch (error) {
      if (!isCurrent()) return
      const reason = errorText(error, "Unknown parameter retry error.")
      this.#host.appendStatusEntry("warning", `Failed to retry the parameter stream: ${reason}`)
      this.#host.emit()
      this.watch()
    }
  }

  #tellStall(missing: number | undefined): void {
    const stalled = `Parameter stream stalled at ${this.#table.countedNames}/${this.#table.total || "unknown"}.`
    const refetching = `Refetching ${missing} missing parameter(s)`
    if (isToldRetry(this.#retries)) {
      const step = missing === undefined ? "Re-requesting the table" : `${refetching} by index`
      this.#host.appendStatusEntry("warning", `${stalled} ${step} (attempt ${this.#retries}).`)
    }
    const step = missing === undefined ? "Re-requesting the full parameter table" : refetching
    showDownload(this.#host, "running", `${stalled} ${step}.`, STALLED_INSTRUCTIONS)
    this.#host.emit()
  }
}
