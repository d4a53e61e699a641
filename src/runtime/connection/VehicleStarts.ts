// Tells whether the vehicle that is met is still the one of before, not started anew, and remembers the values with
// which it started: much of what is written counts only after the next start. Links end and open meanwhile, so one
// VehicleStarts serves the whole page, and each runtime has a StartWatch. Behind a link that stays up, VehicleWatch
// notices a restart.
import type { ParameterEntry } from "../../contracts/parameters"
import type { Scheduler } from "../../contracts/Scheduler"
import type { HardwareBoard, VehicleStart } from "../../contracts/vehicle"
import { compareUptime, type Uptime } from "./VehicleWatch"

/** What tells one start from another. Either may be unknown. */
type StartMark = { readonly uptime: Uptime | undefined; readonly board: HardwareBoard | undefined }

type Table = ReadonlyMap<string, ParameterEntry>

/** Old firmware never says how long it has been on, or which board it runs on. */
const MARK_WAIT_MS = 10_000

export class VehicleStarts {
  /** The vehicles that were left, each as it was heard last. By the board's own number, which old firmware lacks. */
  readonly #left = new Map<string | undefined, StartMark & { readonly start: KnownStart }>()

  meet(mark: StartMark): KnownStart {
    const uid = mark.board?.uid
    const left = this.#left.get(uid)
    this.#left.delete(uid)
    return left && isSameStart(left, mark) ? left.start : new KnownStart()
  }

  leave(start: KnownStart, mark: StartMark): void {
    this.#left.set(mark.board?.uid, { ...mark, start })
  }
}

export type StartWatchHost = {
  readonly scheduler: Scheduler
  /** Nothing before a vehicle was met. */
  readonly getMark: () => StartMark | undefined
}

export class StartWatch {
  readonly #starts: VehicleStarts
  readonly #host: StartWatchHost
  #metAtMs: number | undefined
  #firstTable: Table | undefined
  #start: KnownStart | undefined

  constructor(starts: VehicleStarts, host: StartWatchHost) {
    this.#starts = starts
    this.#host = host
  }

  /** Takes the complete table, and again whenever a value has come. */
  hearTable(table: Table): void {
    this.#firstTable ??= table
    this.#start?.learn(table)
  }

  get start(): VehicleStart | undefined {
    const mark = this.#start ? undefined : this.#host.getMark()
    if (!mark) return this.#start
    const nowMs = this.#host.scheduler.nowMs()
    this.#metAtMs ??= nowMs
    if (!(mark.uptime && mark.board) && nowMs - this.#metAtMs < MARK_WAIT_MS) return undefined
    this.#start = this.#starts.meet(mark)
    if (this.#firstTable) this.#start.learn(this.#firstTable)
    return this.#start
  }

  /** The link ends: the next one may find the same vehicle. */
  leave(): void {
    const mark = this.#host.getMark()
    if (this.#start && mark) this.#starts.leave(this.#start, mark)
    this.forget()
  }

  /** The vehicle has restarted, or is another one. */
  forget(): void {
    this.#metAtMs = undefined
    this.#firstTable = undefined
    this.#start = undefined
  }
}

class KnownStart implements VehicleStart {
  readonly values = new Map<string, number>()

  /** What the vehicle lists only later has not changed before. */
  learn(table: Table): void {
    for (const [id, { value }] of table) if (!this.values.has(id)) this.values.set(id, value)
  }
}

function isSameStart(left: StartMark, met: StartMark): boolean {
  if (!left.uptime || !met.uptime) return false
  const verdict = compareUptime(left.uptime, met.uptime)
  // The clocks of computer and vehicle run apart, and a slow link tells the time late. Only a known board is sure then.
  return verdict === "same" || (verdict === "older" && met.board?.uid !== undefined)
}
