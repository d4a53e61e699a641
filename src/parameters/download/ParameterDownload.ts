// Brings the whole parameter table over from the vehicle: first as one packed file, and where that fails as a
// stream of single values. A download that a lost link interrupted goes on where it stopped.
//
// Starting, cancelling and resetting each begin a new turn. After every wait a run asks whether its own still
// lasts; an outdated run touches nothing any more.

import { errorText } from "../../basics/errorText"
import { type IsCurrent, Turns } from "../../basics/Turns"
import type { AbortHandle } from "../../contracts/files"
import type {
  ParameterListRequest,
  ParameterPackState,
  ParameterStats,
  ParameterSyncState,
  RetainedParameterTable,
} from "../../contracts/parameters"
import type { VehicleIdentity } from "../../contracts/vehicle"
import { abortableWait, createAbortHandle } from "../abort"
import type { ParameterDomainHost } from "../ParameterDomainHost"
import { NO_INDEX, type ParameterTable, type ReceivedParameter } from "../ParameterTable"
import type { ParamPack } from "../paramPack"
import { failDownload, showDownload } from "./downloadAction"
import { ParameterStream } from "./ParameterStream"
import { ParameterSyncWaiters } from "./ParameterSyncWaiters"
import { checkParameterPack, fetchParameterPack } from "./parameterPack"
import { canResumeStaleLink, retainTable, staleLinkKey } from "./retainedTable"
import { PARAMETER_GAP_FILL_BATCH } from "./stallRetry"
import { countedSync, idleParameterPackState, idleParameterSyncState, targetOf } from "./syncState"

export class ParameterDownload {
  readonly #host: ParameterDomainHost
  readonly #table: ParameterTable
  readonly #stream: ParameterStream
  readonly #turns = new Turns()
  readonly waiters: ParameterSyncWaiters
  #sync = idleParameterSyncState()
  #packState = idleParameterPackState()
  #retained: RetainedParameterTable | undefined
  #syncRequest: Promise<void> | undefined
  #lastRequest: ParameterListRequest | undefined
  #syncAbort: AbortHandle | undefined
  /** What arrives while the packed file is on its way. Absent at all other times. */
  #packUpdates: Map<string, ReceivedParameter> | undefined
  /** The size of a resumed table, until the vehicle's first value confirms it. */
  #resumedTotal: number | undefined

  constructor(host: ParameterDomainHost, table: ParameterTable) {
    this.#host = host
    this.#table = table
    this.#stream = new ParameterStream(host, table, () =>
      this.#packUpdates === undefined ? this.#sync.status : "idle",
    )
    this.waiters = new ParameterSyncWaiters(host.scheduler)
  }

  get sync(): ParameterSyncState {
    return this.#sync
  }

  /** Values come one by one, or may still come. */
  get isStreaming(): boolean {
    return this.#sync.status === "streaming" && this.#stream.isHopeful
  }

  get pack(): ParameterPackState {
    return this.#packState
  }

  get retained(): RetainedParameterTable | undefined {
    return this.#retained
  }

  /** Holds for the table as it is now, until a download starts, ends early or is reset. */
  joinTurn(): IsCurrent {
    return this.#turns.join()
  }

  get stats(): ParameterStats {
    const { targetSystemId: _, targetComponentId: __, ...stats } = this.#sync
    return { ...stats, total: this.#table.total }
  }

  /** Starts a download, or joins the one that is being started. */
  request(options: ParameterListRequest = {}): Promise<void> {
    const { packTimeoutMs = 1 } = options
    if (!(Number.isFinite(packTimeoutMs) && packTimeoutMs > 0))
      return Promise.reject(new Error("Invalid packTimeoutMs."))
    if (this.#syncRequest) return this.#syncRequest
    this.#lastRequest = options
    this.#invalidateSync()
    const isCurrent = this.#turns.join()
    const abort = createAbortHandle()
    this.#syncAbort = abort
    const running = Promise.resolve()
      .then(() => this.#run(options, isCurrent, abort.signal))
      .finally(() => {
        if (isCurrent()) this.#syncRequest = undefined
      })
    running.catch(() => {})
    this.#syncRequest = running
    return running
  }

  cancel(): void {
    const { status } = this.#sync
    if (!this.#syncRequest && status !== "requesting" && status !== "streaming") return
    this.#invalidateSync()
    this.#giveUp("cancelled", new Error("Parameter sync cancelled."))
  }

  /** Takes one value from the vehicle. It waits while a packed file is about to replace the whole table. */
  receive(received: ReceivedParameter): void {
    if (this.#packUpdates) {
      this.#packUpdates.set(received.paramId, received)
      return
    }
    const isCounted = !this.#isClosed && received.paramIndex !== NO_INDEX
    if (isCounted) this.#reconcileResumedParameterTable(received.paramCount)
    this.#table.store(received, this.#host.metadata().parameters)
    if (isCounted) this.#count(received)
  }

  heartbeat(vehicle: VehicleIdentity): void {
    if (this.#retained && this.#retained.key !== staleLinkKey(vehicle)) this.discardTable()
    if (this.#sync.status === "awaiting-vehicle") this.#sync = idleParameterSyncState()
    if (!this.#stream.isWatching) this.#stream.watch()
  }

  awaitingVehicle(): void {
    if (this.#sync.status === "idle") this.#sync = { ...this.#sync, status: "awaiting-vehicle" }
    this.#host.emit()
  }

  /** The link is gone or new. The values stay, marked as possibly out of date. */
  reset(): void {
    this.#invalidateSync()
    const vehicle = this.#host.vehicle()
    if (vehicle && !this.#table.isEmpty)
      this.#retained = retainTable(vehicle, this.#table, this.#host.scheduler.nowMs())
    this.#table.hasGrown = false
    this.#resumedTotal = undefined
    this.#packState = idleParameterPackState()
    this.#sync = idleParameterSyncState()
  }

  readAnew(): void {
    this.reset()
    this.discardTable()
    // Its failure stands in the download's state.
    if (this.#lastRequest) void this.request(this.#lastRequest)
  }

  rejectPending(error: unknown): void {
    this.#invalidateSync()
    this.waiters.rejectAll(error)
  }

  discardTable(): void {
    this.#retained = undefined
    this.#table.clear()
  }

  // ---- One run

  async #run(options: ParameterListRequest, isCurrent: IsCurrent, signal: AbortSignal): Promise<void> {
    try {
      if (!isCurrent()) throw new Error("Parameter sync cancelled.")
      showDownload(this.#host, "requested", "Waiting for heartbeat before requesting the parameter table.", [
        "The parameter sync will start once the autopilot heartbeat identifies the target system.",
      ])
      this.#host.emit()
      const vehicle = await abortableWait(this.#host.waitForVehicle(options), signal)
      if (!isCurrent() || this.#host.connection().kind !== "connected")
        throw new Error("Parameter sync session changed.")
      const isResumed = this.#begin(vehicle, options)
      if (await this.#loadPack(vehicle, options, isCurrent, signal)) return
      const missing = isResumed ? this.#table.missingParameterIndices() : []
      if (isResumed && missing.length <= PARAMETER_GAP_FILL_BATCH)
        await this.#stream.requestMissingParameters(missing)
      else await this.#stream.requestParameterTable()
    } catch (error) {
      if (isCurrent()) this.#giveUp("failed", error)
      throw error
    }
  }

  /** Returns whether the download goes on with a retained table. */
  #begin(vehicle: VehicleIdentity, { fresh, strategy }: ParameterListRequest): boolean {
    const nowMs = this.#host.scheduler.nowMs()
    const resumed =
      fresh !== true && canResumeStaleLink(this.#retained, vehicle, nowMs) ? this.#retained : undefined
    if (!resumed) this.discardTable()
    this.#retained = undefined
    this.#resumedTotal = resumed?.total
    this.#stream.restart(resumed?.downloaded)
    const { downloaded, total } = resumed ?? { downloaded: 0, total: 0 }
    const share = `${downloaded}/${total}`
    if (resumed) this.#tell("info", `Resuming the parameter download: ${share} kept from the previous link.`)
    this.#sync = {
      ...idleParameterSyncState(),
      status: "requesting",
      downloaded,
      total,
      ...(resumed && { progress: downloaded / total }),
      ...targetOf(vehicle),
      requestedAtMs: nowMs,
    }
    const usesPack = strategy !== "parameter-protocol" && this.#host.downloadParameterPack !== undefined
    this.#packUpdates = usesPack ? new Map() : undefined
    this.#packState = usesPack
      ? { ...idleParameterPackState(), phase: "downloading", source: "param-pack" }
      : { ...idleParameterPackState(), source: "parameter-protocol" }
    const target = `sys=${vehicle.systemId} comp=${vehicle.componentId}`
    const summary = resumed
      ? `Resuming the parameter download at ${share} (${target}).`
      : `Parameter request sent to ${target}.`
    showDownload(this.#host, "running", summary, [
      "Waiting for the autopilot to stream the full parameter table.",
    ])
    this.#host.emit()
    return resumed !== undefined
  }

  /** Returns true when the table is complete, false when the stream must bring it. */
  async #loadPack(
    { systemId, componentId }: VehicleIdentity,
    { strategy, packTimeoutMs }: ParameterListRequest,
    isCurrent: IsCurrent,
    signal: AbortSignal,
  ): Promise<boolean> {
    const download = this.#host.downloadParameterPack
    if (strategy === "parameter-protocol") return false
    if (!download) {
      if (strategy === "param-pack") throw new Error("Param pack transport is unavailable.")
      return false
    }
    try {
      const report = (progress: Pick<ParameterPackState, "bytesReceived" | "totalBytes">) => {
        if (!isCurrent()) return
        if (progress.bytesReceived > this.#packState.bytesReceived) this.waiters.noteProgress()
        this.#packState = { ...this.#packState, ...progress }
        this.#host.emit()
      }
      const pack = await fetchParameterPack(this.#host, download, signal, report, packTimeoutMs)
      const vehicle = this.#host.vehicle()
      const isSameVehicle = vehicle?.systemId === systemId && vehicle.componentId === componentId
      if (!isCurrent() || !isSameVehicle || this.#host.connection().kind !== "connected")
        throw new Error("Parameter sync session changed.")
      this.#commitParameterPack(pack)
      return true
    } catch (error) {
      if (!isCurrent() || signal.aborted || strategy === "param-pack") throw error
      const reason = errorText(error, "Unknown param pack error.")
      this.#packUpdates = undefined
      this.#packState = { ...this.#packState, phase: "fallback", source: "parameter-protocol", reason }
      this.#tell("warning", `Param pack unavailable; using parameter protocol: ${reason}`)
      this.#host.emit()
      return false
    }
  }

  #commitParameterPack(pack: ParamPack): void {
    const updates = this.#packUpdates ?? new Map<string, ReceivedParameter>()
    checkParameterPack(pack, updates)
    this.#table.replaceWith(pack, updates, this.#host.metadata().parameters)
    this.#packUpdates = undefined
    this.#resumedTotal = undefined
    this.#packState = {
      ...this.#packState,
      phase: "complete",
      source: "param-pack",
      withDefaults: pack.withDefaults,
    }
    this.#sync = {
      ...this.#sync,
      status: "complete",
      downloaded: this.#table.countedNames,
      total: this.#table.total,
      progress: 1,
      completedAtMs: this.#host.scheduler.nowMs(),
    }
    this.#complete(`Parameter pack synchronized (${pack.entries.length} parameters).`)
    this.#host.emit()
  }

  // ---- Counting the values of a stream

  get #isClosed(): boolean {
    return this.#packState.phase === "cancelled" || this.#packState.phase === "failed"
  }

  #count(received: ReceivedParameter): void {
    const isNew = this.#table.count(received)
    // A table that is sent again begins with known values, for minutes over a slow radio.
    if (isNew || this.#stream.isHopeful) this.waiters.noteProgress()
    const wasComplete = this.#sync.status === "complete"
    this.#sync = {
      ...targetOf(this.#host.vehicle()),
      ...countedSync(this.#sync, this.#table, isNew, this.#host.scheduler.nowMs()),
    }
    const { total, countedNames: downloaded } = this.#table
    if (total > 0 && downloaded >= total) {
      if (this.#packState.source === "parameter-protocol" && this.#packState.phase !== "fallback")
        this.#packState = { ...this.#packState, phase: "complete" }
      this.#stream.restart()
      this.#complete(`Parameter sync complete. Downloaded ${downloaded}/${total} values.`, [
        "Review the setup sections and confirm any hardware-dependent steps on the live vehicle.",
      ])
    } else if (!wasComplete) {
      this.#stream.hear()
      showDownload(
        this.#host,
        "running",
        `Downloading parameter table (${downloaded}/${total || "unknown"}).`,
        ["Keep the link open until the parameter stream completes."],
      )
    }
  }

  #complete(summary: string, instructions?: readonly string[]): void {
    showDownload(this.#host, "succeeded", summary, instructions)
    this.#host.onTableComplete()
    this.waiters.resolveAll(this.stats)
  }

  /** The first value of a resumed download tells whether the vehicle still has the same table. */
  #reconcileResumedParameterTable(count: number): void {
    const expected = this.#resumedTotal
    this.#resumedTotal = undefined
    if (expected === undefined || expected === count) return
    this.#table.clear()
    this.#stream.restart()
    const { progress: _, ...sync } = this.#sync
    this.#sync = { ...sync, status: "requesting", downloaded: 0, total: 0 }
    const change = `The board now reports ${count} parameters (was ${expected})`
    this.#tell(
      "warning",
      `${change} — its table changed, so the carried-over values were discarded and the download restarted.`,
    )
    // A request that gets lost is repeated after the stall that follows.
    this.#stream.requestParameterTable().catch(() => {})
    this.#stream.watch()
  }

  // ---- Ending

  #giveUp(phase: "failed" | "cancelled", error: unknown): void {
    this.#packUpdates = undefined
    this.#sync = idleParameterSyncState()
    this.#packState = { ...this.#packState, phase, reason: errorText(error, "Unknown parameter sync error.") }
    this.waiters.rejectAll(error)
    failDownload(this.#host, error)
    this.#host.emit()
  }

  #invalidateSync(): void {
    this.#turns.begin()
    this.#syncAbort?.abort()
    this.#syncAbort = undefined
    this.#syncRequest = undefined
    this.#packUpdates = undefined
    this.#stream.restart()
  }

  #tell(level: "info" | "warning", text: string): void {
    this.#host.appendStatusEntry(level, text)
  }
}
