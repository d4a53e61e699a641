// The verified reader pulls its messages from a wire, so that each of its exchanges reads from top to bottom.
// The channel is that wire with the reader's limits, and with the counts that its report gives.
import type { MavlinkMessage } from "../../contracts/messages"
import type { LogTarget } from "./logMessages"

export type LogReaderWire = {
  /** A clock that never jumps. */
  readonly nowMs: () => number
  readonly encodeText: (text: string) => Uint8Array
  readonly decodeText: (bytes: Uint8Array) => string
  /** Drops what was received and not taken. Throws when the wire has failed. */
  readonly clear: () => void
  readonly send: (message: MavlinkMessage) => Promise<void>
  /** Null when no message comes in this time. */
  readonly next: (timeoutMs: number) => Promise<MavlinkMessage | null>
}

export type ReadProgress = (received: number, total: number) => void

export class ReaderChannel {
  requests = 0
  retryCount = 0

  constructor(
    readonly wire: LogReaderWire,
    readonly target: LogTarget,
    readonly timeoutMs: number,
    /** How often it may ask again without getting any further. */
    readonly retries: number,
  ) {}

  send(message: MavlinkMessage): Promise<void> {
    this.requests++
    return this.wire.send(message)
  }

  deadlineIn(ms = this.timeoutMs): number {
    return this.wire.nowMs() + ms
  }

  hasPassed(deadline: number): boolean {
    return this.wire.nowMs() >= deadline
  }

  nextBefore(deadline: number): Promise<MavlinkMessage | null> {
    return this.wire.next(Math.max(0, deadline - this.wire.nowMs()))
  }

  /** As nextBefore(), but messages that keep coming don't put the deadline off. */
  nextInTime(deadline: number): Promise<MavlinkMessage | null> {
    return this.hasPassed(deadline) ? Promise.resolve(null) : this.nextBefore(deadline)
  }
}
