// Values that the vehicle is asked for every second until it tells them. Where the answer to a write is missing, the link may
// have lost either, and nobody knows what the vehicle holds; the write itself is never sent again. As long as a value is
// unknown, the whole table counts as incomplete, so that nobody acts on the old one.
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
  /** Those that a second has not brought. */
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

  /** The vehicle was told a value, or asked for it, just now. */
  follow(paramId: string): void {
    this.#everySecond(paramId, () => this.#askAgain(paramId))
  }

  /**
   * The vehicle has told a value unasked. It counts, as somebody has changed it, or the vehicle itself: it saves its
   * statistics every half minute. But it may also be an old one that a newer one has overtaken.
   */
  check(paramId: string): void {
    this.#everySecond(paramId, () => this.#ask(paramId))
    this.#ask(paramId)
  }

  /** The vehicle may have changed the value by itself, and was asked for it. */
  doubt(paramId: string): void {
    this.follow(paramId)
    this.#markUnknown(paramId)
  }

  /** The wait for the answer to a write is over without one. */
  giveUp(paramId: string): void {
    this.follow(paramId)
    this.#askAgain(paramId)
  }

  /** The value is known, or no longer of interest. Returns whether it was followed. */
  settle(paramId: string): boolean {
    this.#timers.get(paramId)?.cancel()
    if (this.#unknown.delete(paramId)) this.#port.onChange()
    return this.#timers.delete(paramId)
  }

  /** The vehicle is gone or has restarted, and its whole table with it. */
  forget(): void {
    for (const paramId of [...this.#timers.keys()]) this.settle(paramId)
  }

  #everySecond(paramId: string, action: () => void): void {
    this.settle(paramId)
    this.#timers.set(paramId, this.#port.scheduler.repeat(action, ASK_PERIOD_MS))
  }

  #askAgain(paramId: string): void {
    this.#markUnknown(paramId)
    this.#ask(paramId)
  }

  /** A link that takes no question now may take the next. */
  #ask(paramId: string): void {
    this.#port.ask(paramId).catch(() => {})
  }

  #markUnknown(paramId: string): void {
    const isNews = !this.#unknown.has(paramId)
    this.#unknown.add(paramId)
    if (isNews) this.#port.onChange()
  }
}
