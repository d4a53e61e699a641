// What the host's serial ports, TCP and UDP sockets have in common: one connect at a time, a status, and the
// listeners. They move raw bytes: a frame is whatever one read returned, or one datagram.
import type { Transport, TransportStatus } from "../../contracts/link"
import { errorText } from "../../protocol/errorText"
import { callSafely, ListenerSet } from "../../protocol/ListenerSet"

export abstract class NativeTransport implements Transport {
  abstract readonly kind: "tcp" | "udp" | "native-serial"
  readonly id: string
  readonly #frameListeners = new ListenerSet<Uint8Array>()
  readonly #statusListeners = new ListenerSet<TransportStatus>()
  #status: TransportStatus = { kind: "idle" }
  #connecting: Promise<void> | undefined
  #giveUp = new AbortController()

  constructor(id: string) {
    this.id = id
  }

  getStatus(): TransportStatus {
    return this.#status
  }

  connect(): Promise<void> {
    if (this.#status.kind === "connected") return Promise.resolve()
    this.#connecting ??= this.#connectOnce().finally(() => {
      this.#connecting = undefined
    })
    return this.#connecting
  }

  async disconnect(): Promise<void> {
    this.#giveUp.abort()
    await this.#connecting?.catch(() => undefined)
    this.#setStatus({ kind: "disconnected", reason: await this.doDisconnect() })
  }

  abstract send(bytes: Uint8Array): Promise<void>

  /** Stops reading while the page can't keep up. */
  abstract setPaused(paused: boolean): void

  onFrame(listener: (bytes: Uint8Array) => void): () => void {
    return this.#frameListeners.add(listener)
  }

  onStatus(listener: (status: TransportStatus) => void): () => void {
    const remove = this.#statusListeners.add(listener)
    callSafely(listener, this.#status)
    return remove
  }

  /** Ends at once, and closes what it opened, when the signal says that nobody wants the link any more. */
  protected abstract doConnect(givenUp: AbortSignal): Promise<void>

  /** Returns the reason that the status will give. */
  protected abstract doDisconnect(): Promise<string>

  /** The reader reuses its memory, so everyone gets a copy. */
  protected deliver(bytes: Uint8Array): void {
    this.#frameListeners.tell(new Uint8Array(bytes))
  }

  /** An open link has failed. */
  protected failed({ message }: Error): void {
    this.#setStatus({ kind: "error", message })
  }

  /** An open link has ended by itself. After a failure, that failure stays the news. */
  protected ended(reason: string): void {
    if (this.#status.kind === "connected") this.#setStatus({ kind: "disconnected", reason })
  }

  #setStatus(status: TransportStatus): void {
    this.#status = status
    this.#statusListeners.tell(status)
  }

  async #connectOnce(): Promise<void> {
    this.#giveUp = new AbortController()
    const { signal } = this.#giveUp
    this.#setStatus({ kind: "connecting" })
    try {
      await this.doConnect(signal)
    } catch (failure) {
      const message = errorText(failure, "Unknown native socket error.")
      if (!signal.aborted) this.#setStatus({ kind: "error", message })
      throw failure
    }
    this.#setStatus({ kind: "connected" })
  }
}
