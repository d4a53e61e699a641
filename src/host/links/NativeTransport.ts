// What the host's serial ports, TCP and UDP sockets have in common: a connect that can be given up, and how they end.
// They move raw bytes: a frame is whatever one read returned, or one datagram.
import { BaseTransport } from "../../protocol/BaseTransport"

export abstract class NativeTransport extends BaseTransport {
  /** For a failure that has no words of its own. */
  protected readonly unknownFailure: string = "Unknown native socket error."
  #giveUp = new AbortController()

  async disconnect(): Promise<void> {
    this.disconnectRequested = true
    this.#giveUp.abort()
    await this.connectSettled()
    this.setStatus({ kind: "disconnected", reason: await this.doDisconnect() })
  }

  /** Stops reading while the page can't keep up. */
  abstract setPaused(paused: boolean): void

  /** Ends at once, and closes what it opened, when the signal says that nobody wants the link any more. */
  protected abstract doConnect(givenUp: AbortSignal): Promise<void>

  /** Returns the reason that the status will give. */
  protected abstract doDisconnect(): Promise<string>

  protected async open(): Promise<void> {
    this.disconnectRequested = false
    this.#giveUp = new AbortController()
    this.setStatus({ kind: "connecting" })
    try {
      await this.doConnect(this.#giveUp.signal)
    } catch (failure) {
      this.fail(failure, this.unknownFailure)
      throw failure
    }
    this.setStatus({ kind: "connected" })
  }

  /** The reader reuses its memory, so everyone gets a copy. */
  protected override deliver(bytes: Uint8Array): void {
    super.deliver(new Uint8Array(bytes))
  }

  /** An open link has failed. */
  protected failed({ message }: Error): void {
    this.setStatus({ kind: "error", message })
  }

  /** An open link has ended by itself. After a failure, that failure stays the news. */
  protected ended(reason: string): void {
    if (this.getStatus().kind === "connected") this.setStatus({ kind: "disconnected", reason })
  }
}
