// The vehicle serves one file session at a time, so file operations wait for each other, in the order in which
// they were asked for. Each is meant for the vehicle that was there then: whoever still waits when it is gone fails.
import type { Cancellable, Scheduler } from "../../contracts/Scheduler"

/** Lasts as long as the vehicle does. */
type Turn = { ended?: Error }

export class TransferQueue {
  readonly #scheduler: Scheduler
  readonly #stallMs: number
  readonly #lastTransferActivityAtMs: () => number
  /** Settles when the last operation in the queue has ended. Never fails. */
  #tail: Promise<unknown> = Promise.resolve()
  #turn: Turn = {}
  #running: Turn = this.#turn

  constructor(scheduler: Scheduler, stallMs: number, lastTransferActivityAtMs: () => number) {
    this.#scheduler = scheduler
    this.#stallMs = stallMs
    this.#lastTransferActivityAtMs = lastTransferActivityAtMs
  }

  /** The vehicle of all operations so far is gone. */
  endTurn(error: Error): void {
    this.#turn.ended = error
    this.#turn = {}
  }

  /** Fails when the vehicle of the running operation is gone. The next one must not get what was meant for it. */
  checkTurn(): void {
    if (this.#running.ended) throw this.#running.ended
  }

  run<T>(work: () => Promise<T>): Promise<T> {
    const predecessor = this.#tail
    const turn = this.#turn
    const operation = this.#awaitPredecessor(predecessor).then(() => {
      this.#running = turn
      this.checkTurn()
      return work()
    })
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
