// The vehicle serves one file session at a time, so file operations wait for each other, in the order in which
// they were asked for.
import type { Cancellable, Scheduler } from "../../contracts/Scheduler"

export class TransferQueue {
  readonly #scheduler: Scheduler
  readonly #stallMs: number
  readonly #lastTransferActivityAtMs: () => number
  /** Settles when the last operation in the queue has ended. Never fails. */
  #tail: Promise<unknown> = Promise.resolve()

  constructor(scheduler: Scheduler, stallMs: number, lastTransferActivityAtMs: () => number) {
    this.#scheduler = scheduler
    this.#stallMs = stallMs
    this.#lastTransferActivityAtMs = lastTransferActivityAtMs
  }

  run<T>(work: () => Promise<T>): Promise<T> {
    const predecessor = this.#tail
    const operation = this.#awaitPredecessor(predecessor).then(work)
    // Who gave up waiting leaves its place only when the operation before it has ended.
    this.#tail = Promise.allSettled([predecessor, operation])
    return operation
  }

  /** Fails when the operation before has gone silent. */
  #awaitPredecessor(predecessor: Promise<unknown>): Promise<void> {
    return new Promise((resolve, reject) => {
      let timer: Cancellable
      const check = () => {
        const lastTransferActivityAtMs = this.#lastTransferActivityAtMs()
        // The operation before may still be waiting for the vehicle to say that it serves files at all.
        const idleMs = lastTransferActivityAtMs === 0 ? 0 : this.#scheduler.nowMs() - lastTransferActivityAtMs
        if (idleMs < this.#stallMs) {
          timer = this.#scheduler.schedule(check, this.#stallMs - idleMs)
          return
        }
        const busy = "MAVFTP is still busy with an earlier transfer"
        const seconds = Math.round(idleMs / 1000)
        reject(new Error(`${busy} that has sent nothing for ${seconds}s. Reconnect if it does not recover.`))
      }
      timer = this.#scheduler.schedule(check, this.#stallMs)
      predecessor.then(() => {
        timer.cancel()
        resolve()
      })
    })
  }
}
