// The line to a bootloader. Bytes come in whatever pieces the port likes, and are read in exact numbers.
import { joinBytes } from "../../basics/bytes"

export type BootloaderIo = {
  /** Exactly so many bytes. Fails with a ReadTimeoutError when they are late, with another when the line is gone. */
  readonly read: (count: number, timeoutMs: number) => Promise<Uint8Array>
  readonly write: (bytes: Uint8Array) => Promise<void>
  /** Drops what has come and was not read. */
  readonly flushInput?: () => void | Promise<void>
  readonly close: () => Promise<void>
}

/** Silence is normal while a board erases, so it must be told from a line that is gone. */
export class ReadTimeoutError extends Error {}

export type ReadTexts = {
  readonly closed: string
  readonly overlap: string
  readonly timeout: (count: number) => string
}

const BUFFER_BYTES = 1024 * 1024

type PendingRead = {
  readonly count: number
  readonly resolve: (bytes: Uint8Array) => void
  readonly reject: (error: Error) => void
  readonly timer: ReturnType<typeof setTimeout>
}

/** The receiving half of a line. */
export class ReceivedBytes {
  readonly #texts: ReadTexts
  #buffer: Uint8Array = new Uint8Array()
  #pending: PendingRead | undefined
  #closed = false

  constructor(texts: ReadTexts) {
    this.#texts = texts
  }

  get closed(): boolean {
    return this.#closed
  }

  add(chunk: Uint8Array): void {
    if (this.#closed) return
    if (this.#buffer.length + chunk.length > BUFFER_BYTES) {
      this.clear()
      this.close("Bootloader 接收缓存溢出。")
      return
    }
    this.#buffer = joinBytes([this.#buffer, chunk])
    const pending = this.#pending
    if (pending && this.#buffer.length >= pending.count) this.#endRead()?.resolve(this.#take(pending.count))
  }

  /** What came before the line closed still counts: a board says its last word and is gone. */
  async read(count: number, timeoutMs: number): Promise<Uint8Array> {
    if (this.#pending) throw new Error(this.#texts.overlap)
    if (this.#buffer.length >= count) return this.#take(count)
    if (this.#closed) throw new Error(this.#texts.closed)
    return new Promise((resolve, reject) => {
      const giveUp = () => this.#endRead()?.reject(new ReadTimeoutError(this.#texts.timeout(count)))
      this.#pending = { count, resolve, reject, timer: setTimeout(giveUp, timeoutMs) }
    })
  }

  clear(): void {
    this.#buffer = new Uint8Array()
  }

  /** Whoever waits now is told the reason. */
  close(reason: string): void {
    this.#closed = true
    this.#endRead()?.reject(new Error(reason))
  }

  #take(count: number): Uint8Array {
    const bytes = this.#buffer.slice(0, count)
    this.#buffer = this.#buffer.subarray(count)
    return bytes
  }

  #endRead(): PendingRead | undefined {
    const pending = this.#pending
    this.#pending = undefined
    clearTimeout(pending?.timer)
    return pending
  }
}
