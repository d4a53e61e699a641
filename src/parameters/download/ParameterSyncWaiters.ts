// Whoever waits for a complete table. Each waits as long as something new arrives: only silence ends a wait.
import type { ParameterStats } from "../../contracts/parameters"
import type { Cancellable, Scheduler } from "../../contracts/Scheduler"

type Waiter = {
  readonly timeoutMs: number
  readonly resolve: (stats: ParameterStats) => void
  readonly reject: (error: unknown) => void
  timer: Cancellable
}

export class ParameterSyncWaiters {
  readonly #scheduler: Scheduler
  readonly #waiters = new Set<Waiter>()

  constructor(scheduler: Scheduler) {
    this.#scheduler = scheduler
  }

  get size(): number {
    return this.#waiters.size
  }

  wait(timeoutMs: number): Promise<ParameterStats> {
    return new Promise((resolve, reject) => {
      // The empty cancel lets #arm stop the previous timer without a special case for the first
      // call.
      const waiter: Waiter = { timeoutMs, resolve, reject, timer: { cancel: () => {} } }
      this.#waiters.add(waiter)
      this.#arm(waiter)
    })
  }

  /**
   * Each waiter starts again at its own full timeout: one that allows 5000 ms and has seen 4000 ms
   * of silence gets 5000 ms more.
   */
  noteProgress(): void {
    for (const waiter of this.#waiters) this.#arm(waiter)
  }

  resolveAll(stats: ParameterStats): void {
    for (const waiter of this.#takeAll()) waiter.resolve(stats)
  }

  rejectAll(error: unknown): void {
    for (const waiter of this.#takeAll()) waiter.reject(error)
  }

  #arm(waiter: Waiter): void {
    waiter.timer.cancel()
    waiter.timer = this.#scheduler.schedule(() => {
      // Taken out before it is rejected, or a later noteProgress would arm a new timer for a
      // promise that is already settled.
      this.#waiters.delete(waiter)
      const silence = `no progress for ${waiter.timeoutMs}ms`
      waiter.reject(new Error(`Timed out waiting for parameter sync: ${silence}.`))
    }, waiter.timeoutMs)
  }

  /**
   * Empties the set and stops the timers before the caller settles a promise, so no timeout fires
   * for a waiter that has its answer.
   */
  #takeAll(): readonly Waiter[] {
    const waiters = [...this.#waiters]
    this.#waiters.clear()
    for (const waiter of waiters) waiter.timer.cancel()
    return waiters
  }
}
