// The parameters of one connected vehicle: the table, its download, and verified writes. The runtime builds one
// per connection, hands it every PARAM_VALUE of the vehicle, and shows what it knows.
import type {
  ParameterApi,
  ParameterBatchProgress,
  ParameterBatchResult,
  ParameterBatchRow,
  ParameterEntry,
  ParameterListRequest,
  ParameterPackState,
  ParameterStats,
  ParameterSyncState,
  ParameterWriteOptions,
  ParameterWriteResult,
  RetainedParameterTable,
} from "../contracts/parameters"
import type { VehicleIdentity } from "../contracts/vehicle"
import { workbookState } from "../metadata/workbookData"
import { ParameterDownload } from "./download/ParameterDownload"
import type { ParameterDomainHost } from "./ParameterDomainHost"
import { ParameterTable, type ReceivedParameter } from "./ParameterTable"
import { PARAMETER_NAME } from "./paramPack"
import { ParameterValueWaiters } from "./writes/ParameterValueWaiters"
import { ParameterWriter, type RangeConfirmation, type RangeContext } from "./writes/ParameterWriter"
import { UnansweredWrites } from "./writes/UnansweredWrites"
import { writeBatch } from "./writes/writeBatch"
import { parameterWriteBlockReason } from "./writes/writeGate"

const PARAMETER_SYNC_WAIT_MS = 20_000

export class ParameterDomain {
  readonly #host: ParameterDomainHost
  readonly #table = new ParameterTable()
  readonly #download: ParameterDownload
  readonly #parameterValueWaiters: ParameterValueWaiters
  readonly #unanswered: UnansweredWrites
  readonly #writer: ParameterWriter

  constructor(host: ParameterDomainHost) {
    this.#host = host
    this.#download = new ParameterDownload(host, this.#table)
    this.#parameterValueWaiters = new ParameterValueWaiters(host.scheduler)
    this.#unanswered = new UnansweredWrites({
      scheduler: host.scheduler,
      ask: paramId => this.requestParameterValues([paramId]),
      onChange: host.emit,
    })
    this.#writer = new ParameterWriter({
      host,
      table: this.#table,
      waiters: this.#parameterValueWaiters,
      assertAllowed: () => this.assertParameterWriteAllowed(),
      joinTurn: () => this.#download.joinTurn(),
      unanswered: this.#unanswered,
    })
  }

  // ---- Download

  requestParameterList(options?: ParameterListRequest): Promise<void> {
    return this.#download.request(options)
  }

  cancelParameterSync(): void {
    this.#download.cancel()
  }

  /** Waits as long as something new arrives within each time-out. */
  waitForParameterSync({ timeoutMs = PARAMETER_SYNC_WAIT_MS } = {}): Promise<ParameterStats> {
    if (this.#download.sync.status === "complete") return Promise.resolve(this.getStats())
    return this.#download.waiters.wait(timeoutMs)
  }

  /**
   * Asks for the present values of some parameters. They arrive like any others. What the vehicle may have changed by
   * itself is asked for `untilTold`; meanwhile the table counts as incomplete.
   */
  async requestParameterValues(paramIds: readonly string[], { untilTold = false } = {}): Promise<void> {
    const vehicle = this.#host.vehicle()
    if (!vehicle) throw new Error("No vehicle is connected.")
    const { systemId: targetSystem, componentId: targetComponent } = vehicle
    for (const paramId of new Set(paramIds)) {
      const now = this.#host.vehicle()
      const isSameVehicle = now?.systemId === targetSystem && now.componentId === targetComponent
      if (this.#host.connection().kind !== "connected" || !isSameVehicle)
        throw new Error("Vehicle connection changed during parameter refresh.")
      if (!PARAMETER_NAME.test(paramId)) throw new Error("Invalid parameter id.")
      if (untilTold && this.#table.get(paramId)) this.#unanswered.doubt(paramId)
      const target = { targetSystem, targetComponent }
      await this.#host.protocol.send({ type: "PARAM_REQUEST_READ", ...target, paramId, paramIndex: -1 })
    }
  }

  processParamValue(received: ReceivedParameter): void {
    const { paramId, paramValue } = received
    const known = this.#table.get(paramId)
    this.#download.receive(received)
    this.#parameterValueWaiters.resolve(received)
    // Until a write is answered or given up, any other value may be older than it.
    if (this.#parameterValueWaiters.has(paramId)) return
    const isAnswer = this.#unanswered.settle(paramId)
    if (!isAnswer && known && !Object.is(known.value, paramValue)) this.#unanswered.check(paramId)
  }

  // ---- What is known

  getParameter(paramId: string): ParameterEntry | undefined {
    return this.#table.get(paramId)
  }

  /** Every parameter of the download, a renamed one under both names. */
  getParameters(): ReadonlyMap<string, ParameterEntry> {
    return this.#table.getAll()
  }

  /** Another number after every change of the table. */
  getTableRevision(): number {
    return this.#table.revision
  }

  getStats(): ParameterStats {
    const { stats } = this.#download
    const unknownIds = this.#unanswered.unknownIds
    if (stats.status !== "complete" || unknownIds.length === 0) return stats
    return { ...stats, status: "confirming", unknownIds }
  }

  isStreaming(): boolean {
    return this.#download.isStreaming
  }

  getSync(): ParameterSyncState {
    return this.#download.sync
  }

  getParameterPackState(): ParameterPackState {
    return this.#download.pack
  }

  getRetained(): RetainedParameterTable | undefined {
    return this.#download.retained
  }

  getDiagnostics(): { readonly pendingValueChecks: number; readonly pendingSyncChecks: number } {
    return {
      pendingValueChecks: this.#parameterValueWaiters.size,
      pendingSyncChecks: this.#download.waiters.size,
    }
  }

  // ---- Writes

  setParameter(
    paramId: string,
    value: number,
    options?: ParameterWriteOptions,
  ): Promise<ParameterWriteResult> {
    return this.#writer.write(paramId, value, options)
  }

  setParameters(
    rows: readonly ParameterBatchRow[],
    options?: ParameterWriteOptions,
    onProgress?: (progress: ParameterBatchProgress) => void,
  ): Promise<ParameterBatchResult> {
    // Values of before must not be put back into a vehicle that has been exchanged meanwhile.
    const isSameTable = this.#download.joinTurn()
    const blockReason = () =>
      this.parameterWriteBlockReason() ?? (isSameTable() ? undefined : "The parameter table was read anew.")
    const port = {
      host: this.#host,
      table: this.#table,
      unanswered: this.#unanswered,
      writer: this.#writer,
      blockReason,
    }
    return writeBatch(port, rows, options, onProgress)
  }

  /** How the user is asked about risky values, and what they are judged by. */
  setRangeConfirmation(confirm?: RangeConfirmation, context?: RangeContext): void {
    this.#writer.setRangeConfirmation(confirm, context)
  }

  get rangeConfirmationAvailable(): boolean {
    return this.#writer.canConfirm
  }

  parameterWriteBlockReason(): string | undefined {
    return parameterWriteBlockReason({
      connection: this.#host.connection(),
      vehicle: this.#host.vehicle(),
      vehicleInDoubt: this.#host.isVehicleInDoubt?.() ?? false,
      sync: this.#download.sync.status,
      guidedActionActive: this.#host.guidedActions.hasActiveAction(),
      motorTestActive: this.#host.hasActiveMotorTest(),
      reference: workbookState(),
    })
  }

  assertParameterWriteAllowed(): void {
    const reason = this.parameterWriteBlockReason()
    if (reason !== undefined) throw new Error(reason)
  }

  // ---- The link comes and goes

  heartbeat(vehicle: VehicleIdentity): void {
    this.#download.heartbeat(vehicle)
  }

  awaitingVehicle(): void {
    this.#download.awaitingVehicle()
  }

  /** Keeps the table of a lost link, marked as such. To be called while the vehicle is still known. */
  reset(): void {
    this.#download.reset()
  }

  /** The vehicle restarted or was exchanged: its table is forgotten, and read again if it was ever asked for. */
  readAnew(): void {
    this.#download.readAnew()
  }

  rejectPending(error: unknown): void {
    this.#download.rejectPending(error)
    this.#parameterValueWaiters.rejectAll(error)
    this.#unanswered.forget()
  }

  discardRetainedParameters(): void {
    if (!this.#download.retained && this.#table.isEmpty) return
    this.discardStaleLink()
    this.#host.emit()
  }

  discardStaleLink(): void {
    this.#download.discardTable()
  }

  shutdown(): void {
    this.rejectPending(new Error("Runtime destroyed."))
  }
}

export const createParameterApi = (domain: ParameterDomain): ParameterApi =>
  Object.freeze({
    setParameter: domain.setParameter.bind(domain),
    setParameters: domain.setParameters.bind(domain),
  })
