// Writes whose answer is missing. The link may have lost it on either way, so nobody knows what the vehicle holds
// until it says so: it is asked every second, beginning while the write still waits. The write itself is never sent
// again. As long as a value is unknown, the whole table counts as incomplete, so that nobody acts on the old one.
import type { Cancellable, Scheduler } from "../../contracts/Scheduler"

const ASK_PERIOD_MS = 1000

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
    const timer = this.#port.scheduler.repeat(() => this.#ask(paramId), ASK_PERIOD_MS)
    this.#timers.set(paramId, timer)
  }

  /** The vehicle may have changed the value by itself. */
  doubt(paramId: string): void {
    this.follow(paramId)
    this.#markUnknown(paramId)
  }

  /** The vehicle has told a value, whichever. */
  hear(paramId: string): void {
    if (this.#unknown.has(paramId)) this.settle(paramId)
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
