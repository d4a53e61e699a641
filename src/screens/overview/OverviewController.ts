// Follows the connected vehicle and publishes its state four times a second, as texts that are ready to be shown.
// This is where the interface decides whether a value is current: whoever shows one reads it here.
// Messages that come in are only noted down; everything else happens when a snapshot is made.

import { ListenerSet } from "../../basics/ListenerSet"
import type { OverviewSnapshot, PageController } from "../../contracts/pages"
import type { Cancellable, Scheduler } from "../../contracts/Scheduler"
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import type { ArduPilotRuntime } from "../../runtime/ArduPilotRuntime"
import { guessCells, isCellCount, type KnownCells } from "./batteryCells"
import { isConnected, overviewSnapshot } from "./overviewSnapshot"
import { DEFAULT_OVERVIEW_FIELDS, MAX_SELECTED_FIELDS, OVERVIEW_QUICK_FIELDS } from "./quickFields"
import { ReceivedMessages } from "./ReceivedMessages"
import { readingsAt } from "./readings"
import { readVehicle } from "./vehicleReadings"

export type OverviewRuntime = Pick<ArduPilotRuntime, "subscribe" | "onMessage">

const PUBLISH_PERIOD_MS = 250

/** One runtime that is followed. Its last calls may come late: they reach nobody, once another one is there. */
type Followed = {
  readonly runtime: OverviewRuntime
  readonly stop: (() => void)[]
  snapshot?: RuntimeSnapshot
}

export class OverviewController implements PageController<OverviewSnapshot, OverviewRuntime> {
  readonly #clock: Scheduler
  readonly #listeners = new ListenerSet<void>()
  #followed: Followed | undefined
  #received = new ReceivedMessages()
  #cells: KnownCells = {}
  #mayGuessCells = true
  #selectedIds: readonly string[] = DEFAULT_OVERVIEW_FIELDS
  #snapshot: OverviewSnapshot

  constructor(clock: Scheduler) {
    this.#clock = clock
    this.#snapshot = this.#project()
  }

  readonly getSnapshot = (): OverviewSnapshot => this.#snapshot
  readonly subscribe = (listener: () => void): (() => void) => this.#listeners.add(listener)

  attach(runtime: OverviewRuntime): void {
    if (this.#followed?.runtime === runtime) return
    this.detach()
    const followed: Followed = { runtime, stop: [] }
    this.#followed = followed
    const timer: Cancellable = this.#clock.repeat(() => this.publish(), PUBLISH_PERIOD_MS)
    followed.stop.push(
      () => timer.cancel(),
      runtime.subscribe(snapshot => {
        if (this.#followed === followed) this.#hearSnapshot(followed, snapshot)
      }),
      runtime.onMessage(envelope => {
        if (this.#followed !== followed || followed.snapshot?.connection.kind !== "connected") return
        // Pieces of a log on its way would fill the catalogue with noise.
        if (envelope.message.type === "LOG_DATA") return
        this.#received.hear(envelope, followed.snapshot.vehicle, this.#clock.nowMs())
      }),
    )
    this.publish()
  }

  detach(): void {
    const followed = this.#followed
    this.#followed = undefined
    for (const stop of followed?.stop ?? []) stop()
    this.resetReadings()
    this.publish()
  }

  /** Forgets all that another vehicle has said. */
  resetReadings(): void {
    this.#received = new ReceivedMessages()
    this.#cells = {}
    this.#mayGuessCells = true
    const kept = this.#selectedIds.filter(id => OVERVIEW_QUICK_FIELDS.some(field => field.id === id))
    this.#selectedIds = kept.length > 0 ? kept : DEFAULT_OVERVIEW_FIELDS
  }

  setCellCount(count: number | "auto"): void {
    if (count !== "auto" && !isCellCount(count)) throw new Error("电池串数必须为 1–16 或自动")
    const { manual: _, ...guessed } = this.#cells
    this.#cells = count === "auto" ? guessed : { ...guessed, manual: count }
    this.publish()
  }

  readonly selectFields = (ids: readonly string[]): void => {
    if (ids.length < 1 || ids.length > MAX_SELECTED_FIELDS || new Set(ids).size < ids.length) {
      throw new Error(`请选择 1–${MAX_SELECTED_FIELDS} 个不同的数据字段`)
    }
    const known = new Set(this.#snapshot.fields.map(({ id }) => id))
    if (!ids.every(id => known.has(id))) throw new Error("字段不属于当前会话，请重新选择")
    this.#selectedIds = [...ids]
    this.publish()
  }

  publish(): void {
    this.#snapshot = this.#project()
    this.#listeners.tell()
  }

  #hearSnapshot(followed: Followed, snapshot: RuntimeSnapshot): void {
    const before = followed.snapshot
    const isUp = snapshot.connection.kind === "connected"
    const wasUp = before?.connection.kind === "connected"
    const isAnother = isAnotherVehicle(before, snapshot)
    if (!isUp || !wasUp || isAnother) this.resetReadings()
    followed.snapshot = snapshot
    if (isUp !== wasUp || isAnother || !isUp) this.publish()
  }

  #project(): OverviewSnapshot {
    const nowMs = this.#clock.nowMs()
    const runtime = this.#followed?.snapshot
    const read = readingsAt(nowMs, isConnected(runtime))
    const readings = readVehicle(runtime?.liveVerification, this.#received, read)
    // Guessed before the first flight alone: a battery that runs low must not lose a cell.
    if (runtime?.vehicle?.armed) this.#mayGuessCells = false
    if (this.#mayGuessCells) this.#cells = guessCells(this.#cells, readings.voltage)
    return overviewSnapshot({
      nowMs,
      runtime,
      silent: runtime?.vehicleSilent ?? false,
      received: this.#received,
      read,
      readings,
      cells: this.#cells,
      selectedIds: this.#selectedIds,
    })
  }
}

/** The board's own number arrives after the first heartbeat, and counts as another vehicle too. */
function isAnotherVehicle(before: RuntimeSnapshot | undefined, now: RuntimeSnapshot): boolean {
  const [known, present] = [vehicleKey(before), vehicleKey(now)]
  return known !== undefined && present !== undefined && known !== present
}

function vehicleKey(snapshot: RuntimeSnapshot | undefined): string | undefined {
  const vehicle = snapshot?.vehicle
  if (!vehicle) return undefined
  return [
    vehicle.systemId,
    vehicle.componentId,
    snapshot.vehicleRevision,
    snapshot.hardware.board?.uid,
  ].join()
}
