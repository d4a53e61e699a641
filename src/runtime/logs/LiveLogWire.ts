// A log engine's wire over the live link: a queue of the vehicle's log messages, and one failure that ends
// everything at once. The first failure stays, whatever fails after it.

import { withDeadline } from "../../basics/deadlines"
import type { MavlinkMessage } from "../../contracts/messages"
import type { Cancellable } from "../../contracts/Scheduler"
import type { LogDownloadHost } from "../../contracts/services"
import type { LogWire } from "./ReaderChannel"

const MOST_UNREAD = 65_536
/** Taken messages leave the queue in batches, so that no message costs a copy of the queue. */
const DROP_TAKEN_AFTER = 4096
const SEND_TIMEOUT_MS = 10_000

type Waiter = {
  readonly resolve: (message: MavlinkMessage | null) => void
  readonly reject: (error: Error) => void
  readonly timer: Cancellable
}

export class LiveLogWire implements LogWire {
  readonly nowMs: LogWire["nowMs"]
  readonly #host: LogDownloadHost
  readonly #refusal: () => string
  #queue: MavlinkMessage[] = []
  #taken = 0
  #waiter: Waiter | undefined
  #failure: Error | undefined

  constructor(
    host: LogDownloadHost,
    /** Why the vehicle can't be asked now; empty when it can. */
    refusal: () => string,
  ) {
    this.#host = host
    this.#refusal = refusal
    this.nowMs = host.scheduler.nowMs
  }

  receive(message: MavlinkMessage): void {
    if (this.#failure) return
    if (this.#waiter) {
      this.#endWait()?.resolve(message)
    } else if (this.#queue.length - this.#taken >= MOST_UNREAD) {
      this.fail(new Error("日志接收队列溢出，请重新连接后重试。"))
    } else {
      if (this.#taken > DROP_TAKEN_AFTER) this.#keepFrom(this.#taken)
      this.#queue.push(message)
    }
  }

  fail(error: Error): void {
    this.#failure ??= error
    this.#keepFrom(this.#queue.length)
    this.#endWait()?.reject(this.#failure)
  }

  throwIfFailed(): void {
    if (this.#failure) throw this.#failure
  }

  readonly clear = (): void => {
    this.#keepFrom(this.#queue.length)
    this.throwIfFailed()
  }

  readonly send = async (message: MavlinkMessage): Promise<void> => {
    // The end goes out whatever has happened, or the vehicle would stream on.
    if (message.type !== "LOG_REQUEST_END") {
      const refusal = this.#refusal()
      if (refusal) this.fail(new Error(refusal))
      this.throwIfFailed()
    }
    await withDeadline(
      this.#host.session.send(message),
      this.#host.scheduler,
      SEND_TIMEOUT_MS,
      "日志请求发送超时。",
    )
  }

  readonly next = (timeoutMs: number): Promise<MavlinkMessage | null> => {
    if (this.#failure) return Promise.reject(this.#failure)
    if (this.#taken < this.#queue.length) return Promise.resolve(this.#queue[this.#taken++] ?? null)
    if (this.#waiter) return Promise.reject(new Error("日志接收器已被占用。"))
    return new Promise((resolve, reject) => {
      const timer = this.#host.scheduler.schedule(
        () => this.#endWait()?.resolve(null),
        Math.max(0, timeoutMs),
      )
      this.#waiter = { resolve, reject, timer }
    })
  }

  #endWait(): Waiter | undefined {
    const waiter = this.#waiter
    this.#waiter = undefined
    waiter?.timer.cancel()
    return waiter
  }

  #keepFrom(index: number): void {
    this.#queue = this.#queue.slice(index)
    this.#taken = 0
  }
}
