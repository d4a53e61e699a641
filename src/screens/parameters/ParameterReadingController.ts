// Reads the parameter table after each connect, as the status bar shows it. The download itself is the
// runtime's; this controller bounds the wait, ends a download that stands still, and keeps its last failure.

import { errorText } from "../../basics/errorText"
import { ListenerSet } from "../../basics/ListenerSet"
import { Turns } from "../../basics/Turns"
import type { PageController } from "../../contracts/pages"
import type { ParameterEntry, ParameterReadingSnapshot } from "../../contracts/parameters"
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import type { ArduPilotRuntime } from "../../runtime/ArduPilotRuntime"

const IDLE_TIMEOUT_MS = 20_000
const IN_PROGRESS = new Set(["awaiting-vehicle", "requesting", "streaming"])

type Counts = Pick<ParameterReadingSnapshot, "defaultCount" | "parameterCount">
const NO_COUNTS: Counts = { defaultCount: 0, parameterCount: 0 }
const NOTHING: ParameterReadingSnapshot = { connected: false, busy: false, ...NO_COUNTS }

export type ParameterReadingRuntime = Pick<
  ArduPilotRuntime,
  | "getSnapshot"
  | "subscribe"
  | "getParameterPackState"
  | "requestParameterList"
  | "waitForParameterSync"
  | "cancelParameterSync"
>

export class ParameterReadingController
  implements PageController<ParameterReadingSnapshot, ParameterReadingRuntime>
{
  readonly #listeners = new ListenerSet<void>()
  #source: ParameterReadingRuntime | undefined
  #unfollow = () => {}
  #vehicle: RuntimeSnapshot | undefined
  #shown = NOTHING
  /** One turn for each reading. A reading whose turn is over ends quietly. */
  readonly #readings = new Turns()
  #isReading = false
  #error: string | undefined
  #counted: { readonly list: readonly ParameterEntry[]; readonly counts: Counts } | undefined

  readonly getSnapshot = (): ParameterReadingSnapshot => this.#shown

  readonly subscribe = (listener: () => void): (() => void) => this.#listeners.add(listener)

  attach(runtime: ParameterReadingRuntime): void {
    this.detach()
    this.#source = runtime
    this.#unfollow = runtime.subscribe(snapshot => {
      const isAnother = this.#vehicle && this.#vehicle.vehicleRevision !== snapshot.vehicleRevision
      this.#vehicle = snapshot
      if (isAnother) this.#readAnew()
      else this.#publish()
    })
  }

  detach(): void {
    this.#unfollow()
    this.#unfollow = () => {}
    this.#source = undefined
    this.#vehicle = undefined
    this.#end()
  }

  /** Never fails: what goes wrong stands in the snapshot. */
  async read(fresh = true): Promise<void> {
    const source = this.#source
    if (!source || this.#isReading) return
    const isCurrent = this.#readings.begin()
    this.#isReading = true
    this.#error = undefined
    this.#publish()
    try {
      await source.requestParameterList({ strategy: "auto", fresh })
      if (!isCurrent()) return
      await source.waitForParameterSync({ timeoutMs: IDLE_TIMEOUT_MS })
    } catch (error) {
      // Asked now: the snapshot that tells of a lost link comes a moment later.
      if (!isCurrent() || source.getSnapshot().connection.kind !== "connected") return
      // A download that stands still would go on asking for ever.
      if (source.getParameterPackState().phase !== "cancelled") source.cancelParameterSync()
      this.#error = errorText(error, "Unknown parameter reading error.")
    } finally {
      if (isCurrent()) {
        this.#isReading = false
        this.#publish()
      }
    }
  }

  cancel(): void {
    this.#end()
    this.#source?.cancelParameterSync()
  }

  /** A reading that a restart has cut short has not failed: the new one takes its place. */
  #readAnew(): void {
    this.#isReading = false
    void this.read()
  }

  #end(): void {
    this.#readings.begin()
    this.#isReading = false
    this.#error = undefined
    this.#publish()
  }

  #publish(): void {
    const next = this.#describe()
    // The vehicle speaks forty times a second, and seldom of its parameters.
    if (JSON.stringify(next) === JSON.stringify(this.#shown)) return
    this.#shown = next
    this.#listeners.tell()
  }

  #describe(): ParameterReadingSnapshot {
    if (!this.#source || !this.#vehicle) return NOTHING
    const { connection, parameterStats: stats, parameters } = this.#vehicle
    const pack = this.#source.getParameterPackState()
    const connected = connection.kind === "connected"
    const isComplete = connected && stats.status === "complete"
    const isUnderWay = this.#isReading || pack.phase === "downloading" || IN_PROGRESS.has(stats.status)
    return {
      connected,
      stats,
      pack,
      busy: connected && !isComplete && isUnderWay,
      ...(this.#error !== undefined && !isComplete && { error: this.#error }),
      ...(isComplete ? this.#count(parameters) : NO_COUNTS),
    }
  }

  /** The list stays the same one until a parameter changes. */
  #count(list: readonly ParameterEntry[]): Counts {
    if (this.#counted?.list !== list) {
      const own = list.filter(entry => entry.aliasedFrom === undefined)
      const defaultCount = own.filter(entry => entry.defaultValue !== undefined).length
      this.#counted = { list, counts: { defaultCount, parameterCount: own.length } }
    }
    return this.#counted.counts
  }
}
