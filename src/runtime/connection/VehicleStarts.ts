// Tells whether the vehicle that is met is still the one of before, not started anew, and remembers the values with
// which it started: much of what is written counts only after the next start. Links end and open meanwhile, so each
// runtime has a StartWatch, and all of them share one VehicleStarts. Behind a link that stays up, VehicleWatch notices
// a restart.
import type { ParameterEntry } from "../../contracts/parameters"
import type { Scheduler } from "../../contracts/Scheduler"
import type { HardwareBoard, VehicleStart } from "../../contracts/vehicle"
import { compareUptime, type Uptime } from "./VehicleWatch"

/** What tells one start from another. Either may be unknown. */
type StartMark = { readonly uptime: Uptime | undefined; readonly board: HardwareBoard | undefined }

type KnownStart = VehicleStart & { readonly values: Map<string, number> }

type Table = ReadonlyMap<string, ParameterEntry>

/** The vehicles that were left, each as it was heard last. By the board's own number, which old firmware lacks. */
export type VehicleStarts = Map<string | undefined, StartMark & { readonly start: KnownStart }>

/** Old firmware never says how long it has been on, or which board it runs on. On a weak link a board names itself late. */
const MARK_WAIT_MS = 10_000

export type StartWatchHost = {
  readonly scheduler: Scheduler
  /** Nothing before a vehicle was met. */
  readonly getMark: () => StartMark | undefined
}

export class StartWatch {
  readonly #left: VehicleStarts
  readonly #host: StartWatchHost
  #metAtMs: number | undefined
  #firstTable: Table | undefined
  #start: KnownStart | undefined

  constructor(left: VehicleStarts, host: StartWatchHost) {
    this.#left = left
    this.#host = host
  }

  /** Takes the complete table, and again whenever a value has come. */
  hearTable(table: Table): void {
    this.#firstTable ??= table
    if (this.#start) learn(this.#start, table)
  }

  get start(): VehicleStart | undefined {
    const mark = this.#start ? undefined : this.#host.getMark()
    if (!mark) return this.#start
    const nowMs = this.#host.scheduler.nowMs()
    this.#metAtMs ??= nowMs
    if (!(mark.uptime && mark.board) && nowMs - this.#metAtMs < MARK_WAIT_MS) return undefined
    const left = [...this.#left.values()].find(known => isSameStart(known, mark))
    // Once the vehicle has restarted, this start must not be met again.
    if (left) this.#left.delete(left.board?.uid)
    this.#start = left?.start ?? { values: new Map() }
    if (this.#firstTable) learn(this.#start, this.#firstTable)
    return this.#start
  }

  /** The link ends: the next one may find the same vehicle. */
  leave(): void {
    const mark = this.#host.getMark()
    const start = this.#start
    this.forget()
    if (start && mark) this.#left.set(mark.board?.uid, { ...mark, start })
  }

  /** The vehicle has restarted, or is another one. A start that was left before this one is over, too. */
  forget(): void {
    if (this.#start) this.#left.delete(this.#host.getMark()?.board?.uid)
    this.#metAtMs = undefined
    this.#firstTable = undefined
    this.#start = undefined
  }
}

/** What the vehicle lists only later has not changed before. */
function learn({ values }: KnownStart, table: Table): void {
  for (const [id, { value }] of table) if (!values.has(id)) values.set(id, value)
}

function isSameStart(left: StartMark, met: StartMark): boolean {
  if (!left.uptime || !met.uptime) return false
  const verdict = compareUptime(left.uptime, met.uptime)
  if (!left.board || !met.board) return verdict === "same"
  // The clocks of computer and vehicle run apart, and a slow link tells the time late. Only a known board is sure then.
  const isSameTime = verdict === "same" || (verdict !== "restarted" && met.board.uid !== undefined)
  return isSameTime && left.board.uid === met.board.uid
}
