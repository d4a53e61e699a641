// Both log engines pull their messages from a wire, so that each exchange reads from top to bottom. The channel is that
// wire with the engine's limits, and with the counts that the verified reader's report gives.
import type { MavlinkMessage } from "../../contracts/messages"
import type { LogTarget } from "./logMessages"

export type LogWire = {
  /** A clock that never jumps. */
  readonly nowMs: () => number
  /** Drops what was received and not taken. Throws when the wire has failed. */
  readonly clear: () => void
  readonly send: (message: MavlinkMessage) => Promise<void>
  /** Null when no message comes in this time. */
  readonly next: (timeoutMs: number) => Promise<MavlinkMessage | null>
}

export type LogReaderWire = LogWire & {
  readonly encodeText: (text: string) => Uint8Array
  readonly decodeText: (bytes: Uint8Array) => string
}

export type ReadProgress = (received: number, total: number) => void

export class ReaderChannel<Wire extends LogWire = LogWire> {
  requests = 0
  retryCount = 0
  /** At least part of an answer. */
  hasLost = false
  /** How long the vehicle took for the beginning of its last answer, the way included. */
  answerMs: number | undefined

  constructor(
    readonly wire: Wire,
    readonly target: LogTarget,
    readonly timeoutMs: number,
    /** It gives up after so many more time-outs in a row. */
    readonly retries: number,
  ) {}

  /** An answer that pauses for longer is lost. */
  get pauseMs(): number {
    return this.answerMs === undefined ? this.timeoutMs : 2 * this.answerMs
  }

  send(message: MavlinkMessage): Promise<void> {
    this.requests++
    return this.wire.send(message)
  }

  deadlineIn(ms = this.timeoutMs): number {
    return this.wire.nowMs() + ms
  }

  nextBefore(deadline: number): Promise<MavlinkMessage | null> {
    return this.wire.next(Math.max(0, deadline - this.wire.nowMs()))
  }

  /** As nextBefore(), but messages that keep coming don't put the deadline off. */
  nextInTime(deadline: number): Promise<MavlinkMessage | null> {
    return this.wire.nowMs() >= deadline ? Promise.resolve(null) : this.nextBefore(deadline)
  }
}
