// A clock that stands still until a test moves it.
import type { Cancellable, Scheduler } from "../../src/contracts/Scheduler"

type Timer = { dueMs: number; readonly fn: () => void; readonly everyMs: number | undefined }

export class FakeScheduler implements Scheduler {
  #nowMs: number
  #correctionMs = 0
  readonly #timers = new Set<Timer>()

  constructor(startMs = 1_700_000_000_000) {
    this.#nowMs = startMs
  }

  /** How many timers still wait: 0 when everything was cleaned up. */
  get waiting(): number {
    return this.#timers.size
  }

  readonly nowMs = (): number => this.#nowMs

  readonly nowUnixMs = (): number => this.#nowMs + this.#correctionMs

  /** Sets the computer's clock forward, or back. */
  correctWallClock(ms: number): void {
    this.#correctionMs += ms
  }

  readonly schedule = (fn: () => void, ms: number): Cancellable =>
    this.#add({ dueMs: this.#nowMs + ms, fn, everyMs: undefined })

  readonly repeat = (fn: () => void, ms: number): Cancellable =>
    this.#add({ dueMs: this.#nowMs + ms, fn, everyMs: ms })

  /** Lets time pass: every timer that falls due runs, in order, at its own moment. */
  pass(ms: number): void {
    const endMs = this.#nowMs + ms
    for (let next = this.#nextDue(endMs); next; next = this.#nextDue(endMs)) {
      this.#nowMs = Math.max(this.#nowMs, next.dueMs)
      if (next.everyMs === undefined) this.#timers.delete(next)
      else next.dueMs += Math.max(1, next.everyMs)
      next.fn()
    }
    this.#nowMs = endMs
  }

  /** As pass(), in small steps, with room for promises to settle after each. */
  async passAsync(ms: number, stepMs = 50): Promise<void> {
    await settle()
    for (let left = ms; left > 0; left -= stepMs) {
      this.pass(Math.min(stepMs, left))
      await settle()
    }
  }

  #add(timer: Timer): Cancellable {
    this.#timers.add(timer)
    return { cancel: () => void this.#timers.delete(timer) }
  }

  #nextDue(endMs: number): Timer | undefined {
    let next: Timer | undefined
    for (const timer of this.#timers)
      if (timer.dueMs <= endMs && (!next || timer.dueMs < next.dueMs)) next = timer
    return next
  }
}

/** Lets every promise that can already go on do so. */
export async function settle(): Promise<void> {
  for (let round = 0; round < 20; round++) await Promise.resolve()
}
