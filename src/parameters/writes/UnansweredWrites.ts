// Writes whose answer is missing. The link may have lost it on either way, so nobody knows what the vehicle holds
// until it says so: it is asked every second, beginning while the write still waits. The write itself is never sent
// again. As long as a value is unknown, the whole table counts as incomplete, so that nobody acts on the old one.
import type { Cancellable, Scheduler } from "../../contracts/Scheduler"
import type { ReceivedParameter } from "../ParameterTable"

const ASK_PERIOD_MS = 1000
/** So late an answer may come that tells the value from before a write. */
const LATEST_ANSWER_MS = 5000

export type UnansweredWritesPort = {
  readonly scheduler: Scheduler
  readonly ask: (paramId: string) => Promise<void>
  /** A value has become unknown, or known again. */
  readonly onChange: () => void
}

export class UnansweredWrites {
  readonly #port: UnansweredWritesPort
  /** By the name that the vehicle uses. */
  readonly #timers = new Map<string, Cancellable>()
  /** An answer from before the first question may be older than the write, and tells nothing. */
  readonly #unknown = new Set<string>()
  readonly #written = new Map<string, { readonly value: number; readonly atMs: number }>()

  constructor(port: UnansweredWritesPort) {
    this.#port = port
  }

  /** The parameters whose value nobody knows. */
  get unknownIds(): readonly string[] {
    return [...this.#unknown]
  }

  isUnknown(paramId: string): boolean {
    return this.#unknown.has(paramId)
  }

  /** A write was sent just now. */
  follow(paramId: string): void {
    this.settle(paramId)
    this.#written.delete(paramId)
    const timer = this.#port.scheduler.repeat(() => this.#ask(paramId), ASK_PERIOD_MS)
    this.#timers.set(paramId, timer)
  }

  /** The vehicle may have changed the value by itself. */
  doubt(paramId: string): void {
    this.follow(paramId)
    this.#markUnknown(paramId)
  }

  /** The vehicle has told a value, whichever. */
  hear({ paramId, paramValue }: ReceivedParameter): void {
    if (this.#unknown.has(paramId)) this.settle(paramId)
    const written = this.#written.get(paramId)
    const isLate = written && this.#port.scheduler.nowMs() - written.atMs < LATEST_ANSWER_MS
    if (!isLate || written.value === paramValue) return
    // It may be an answer from before the write, which the newer one has overtaken: the next one tells.
    this.#written.delete(paramId)
    this.#port.ask(paramId).catch(() => {})
  }

  /** The vehicle has said a written value back. */
  confirm({ paramId, paramValue: value }: ReceivedParameter): void {
    this.settle(paramId)
    this.#written.set(paramId, { value, atMs: this.#port.scheduler.nowMs() })
  }

  /** The wait for the answer is over without one. */
  giveUp(paramId: string): void {
    if (this.#timers.has(paramId) && !this.#unknown.has(paramId)) this.#ask(paramId)
  }

  /** The value is known, or no longer of interest. */
  settle(paramId: string): void {
    this.#timers.get(paramId)?.cancel()
    this.#timers.delete(paramId)
    if (this.#unknown.delete(paramId)) this.#port.onChange()
  }

  /** The vehicle is gone or has restarted, and its whole table with it. */
  forget(): void {
    for (const paramId of [...this.#timers.keys()]) this.settle(paramId)
    this.#written.clear()
  }

  #ask(paramId: string): void {
    this.#markUnknown(paramId)
    // A link that takes no question now may take the next.
    this.#port.ask(paramId).catch(() => {})
  }

  #markUnknown(paramId: string): void {
    const isNews = !this.#unknown.has(paramId)
    this.#unknown.add(paramId)
    if (isNews) this.#port.onChange()
  }
}
