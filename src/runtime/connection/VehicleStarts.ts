// Tells whether the vehicle that is met is still the one of before, not started anew, and remembers the values with
// which it started: much of what is written counts only after the next start. Links end and open meanwhile, so one
// VehicleStarts serves the whole page, and each runtime has a StartWatch. Behind a link that stays up, VehicleWatch
// notices a restart.
import type { ParameterEntry } from "../../contracts/parameters"
import type { Scheduler } from "../../contracts/Scheduler"
import type { VehicleStart } from "../../contracts/vehicle"
import { compareUptime, type Uptime } from "./VehicleWatch"

/** What tells one start from another. Either may be unknown. */
type StartMark = { readonly uptime: Uptime | undefined; readonly uid: string | undefined }

type Table = ReadonlyMap<string, ParameterEntry>

/** A quick link brings the whole table before the first message that carries the time. Old firmware never sends one. */
const UPTIME_WAIT_MS = 3000

export class VehicleStarts {
  #last: (StartMark & { readonly start: KnownStart }) | undefined

  meet(mark: StartMark): KnownStart {
    const start = this.#last && isSameStart(this.#last, mark) ? this.#last.start : new KnownStart()
    this.#last = { ...mark, start }
    return start
  }

  /** The vehicle has restarted, or is another one. */
  forget(): void {
    this.#last = undefined
  }
}

export type StartWatchHost = {
  readonly scheduler: Scheduler
  readonly getMark: () => StartMark
}

export class StartWatch {
  readonly #starts: VehicleStarts
  readonly #host: StartWatchHost
  #first: { readonly table: Table; readonly readAtMs: number } | undefined
  #start: KnownStart | undefined

  constructor(starts: VehicleStarts, host: StartWatchHost) {
    this.#starts = starts
    this.#host = host
  }

  /** Takes the complete table, and again whenever a value has come. */
  hearTable(table: Table): void {
    this.#first ??= { table, readAtMs: this.#host.scheduler.nowMs() }
    this.#start?.learn(table)
  }

  get start(): VehicleStart | undefined {
    if (this.#start || !this.#first) return this.#start
    const mark = this.#host.getMark()
    const { table, readAtMs } = this.#first
    if (!mark.uptime && this.#host.scheduler.nowMs() - readAtMs < UPTIME_WAIT_MS) return undefined
    this.#start = this.#starts.meet(mark)
    this.#start.learn(table)
    return this.#start
  }

  /** Whoever answers next may be another vehicle. */
  reset(): void {
    this.#first = undefined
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
  if (known.uid && heard.uid) return known.uid === heard.uid && verdict !== "restarted"
  return verdict === "same"
}
