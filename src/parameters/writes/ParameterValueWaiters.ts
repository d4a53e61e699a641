// Writes that wait for the vehicle to say their value back. Another value leaves a write waiting: it may be
// the answer to an earlier question.
import type { Cancellable, Scheduler } from "../../contracts/Scheduler"
import type { ReceivedParameter } from "../ParameterTable"
import { parameterValuesEqual } from "../values"

const PARAMETER_VERIFY_TIMEOUT_MS = 5000

type Waiter = {
  /** The name that was sent. */
  readonly paramId: string
  readonly expectedValue: number
  readonly timer: Cancellable
  readonly resolve: (received: ReceivedParameter) => void
  readonly reject: (error: unknown) => void
}

export type ReadBack = {
  readonly operation: Promise<ReceivedParameter>
  readonly cancel: (error: unknown) => void
}

export class ParameterValueWaiters {
  readonly #scheduler: Scheduler
  readonly #waiters = new Set<Waiter>()

  constructor(scheduler: Scheduler) {
    this.#scheduler = scheduler
  }

  get size(): number {
    return this.#waiters.size
  }

  /** To be called before the write is sent: the answer may be quicker than the next line of code. */
  add(paramId: string, expectedValue: number, timeoutMs = PARAMETER_VERIFY_TIMEOUT_MS): ReadBack {
    let cancel = (_error: unknown) => {}
    const operation = new Promise<ReceivedParameter>((resolve, reject) => {
      const late = new Error(`Timed out waiting for ${paramId} readback after ${timeoutMs}ms.`)
      const timer = this.#scheduler.schedule(() => cancel(late), timeoutMs)
      const waiter: Waiter = { paramId, expectedValue, timer, resolve, reject }
      this.#waiters.add(waiter)
      cancel = error => {
        if (this.#take(waiter)) reject(error)
      }
    })
    // Whoever sends may give up before it waits.
    operation.catch(() => {})
    return { operation, cancel }
  }

  has(paramId: string): boolean {
    return [...this.#waiters].some(waiter => waiter.paramId === paramId)
  }

  resolve(received: ReceivedParameter): void {
    const { paramId, paramValue, paramType } = received
    for (const waiter of [...this.#waiters])
      if (waiter.paramId === paramId && parameterValuesEqual(paramValue, waiter.expectedValue, paramType))
        if (this.#take(waiter)) waiter.resolve(received)
  }

  rejectAll(error: unknown): void {
    for (const waiter of [...this.#waiters]) if (this.#take(waiter)) waiter.reject(error)
  }

  #take(waiter: Waiter): boolean {
    waiter.timer.cancel()
    return this.#waiters.delete(waiter)
  }
}
