// Somebody waits for something that the vehicle will say. All who wait for the same thing get it at once.
// A wait ends in exactly one way: it is answered, it is given up, or its time runs out.
import type { Cancellable, Scheduler } from "../contracts/Scheduler"

export type Wait<Value> = {
  readonly result: Promise<Value>
  /** Gives up: the result fails with this error. Does nothing once the wait has ended. */
  readonly cancel: (error: Error) => void
}

type Entry<Value> = {
  readonly resolve: (value: Value) => void
  readonly reject: (error: Error) => void
  readonly timer: Cancellable
}

export class Waits<Value> {
  readonly #scheduler: Scheduler
  readonly #entries = new Set<Entry<Value>>()

  constructor(scheduler: Scheduler) {
    this.#scheduler = scheduler
  }

  /** Begins a wait. Do this before asking the vehicle, so that no answer comes too early. */
  begin(timeoutMs: number, timeoutError: () => Error): Wait<Value> {
    const { promise, resolve, reject } = deferred<Value>()
    const entry: Entry<Value> = {
      resolve,
      reject,
      timer: this.#scheduler.schedule(() => this.#end(entry, () => reject(timeoutError())), timeoutMs),
    }
    this.#entries.add(entry)
    return { result: promise, cancel: error => this.#end(entry, () => reject(error)) }
  }

  resolveAll(value: Value): void {
    for (const entry of [...this.#entries]) this.#end(entry, () => entry.resolve(value))
  }

  rejectAll(error: Error): void {
    for (const entry of [...this.#entries]) this.#end(entry, () => entry.reject(error))
  }

  #end(entry: Entry<Value>, settle: () => void): void {
    if (!this.#entries.delete(entry)) return
    entry.timer.cancel()
    settle()
  }
}

/** A promise that is settled from outside. It may fail without anybody listening. */
export function deferred<Value>(): {
  readonly promise: Promise<Value>
  readonly resolve: (value: Value) => void
  readonly reject: (error: Error) => void
} {
  let resolve: (value: Value) => void = () => {}
  let reject: (error: Error) => void = () => {}
  const promise = new Promise<Value>((onValue, onError) => {
    resolve = onValue
    reject = onError
  })
  promise.catch(() => {})
  return { promise, resolve, reject }
}
