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
const MARK_WAIT_MS = 3000

export class VehicleStarts {
  /** Of each vehicle that was met, with its mark when it was met last. */
  readonly #known = new Map<KnownStart, StartMark>()

  meet(mark: StartMark): KnownStart {
    const [start = new KnownStart()] = [...this.#known].find(([, known]) => isSameStart(known, mark)) ?? []
    this.#known.set(start, mark)
    return start
  }

  /** The vehicle has started again. */
  forget(start: KnownStart): void {
    this.#known.delete(start)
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

  /** The vehicle has restarted, or is another one. */
  vehicleChanged(): void {
    if (this.#start) this.#starts.forget(this.#start)
    this.reset()
  }

  /** Whoever answers next may be another vehicle. */
  reset(): void {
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

function isSameStart(known: StartMark, heard: StartMark): boolean {
  if (!known.uptime || !heard.uptime) return false
  const verdict = compareUptime(known.uptime, heard.uptime)
  // The clocks of computer and vehicle run apart, and a slow link tells the time late: only the board is sure then.
  const [was, is] = [known.board?.uid, heard.board?.uid]
  if (was && is) return was === is && verdict !== "restarted"
  return verdict === "same"
}
