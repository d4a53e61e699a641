// What the host's serial ports, TCP and UDP sockets have in common: one connect at a time, a status, and the
// listeners. They move raw bytes: a frame is whatever one read returned, or one datagram.
import type { Transport, TransportStatus } from "../../contracts/link"

type FrameListener = (bytes: Uint8Array) => void
type StatusListener = (status: TransportStatus) => void

export abstract class NativeTransport implements Transport {
  abstract readonly kind: "tcp" | "udp" | "native-serial"
  readonly id: string
  readonly #frameListeners = new Set<FrameListener>()
  readonly #statusListeners = new Set<StatusListener>()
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
    this.updateStatus({ kind: "disconnected", reason: await this.doDisconnect() })
  }

  abstract send(bytes: Uint8Array): Promise<void>

  /** Stops reading while the page can't keep up. */
  abstract setPaused(paused: boolean): void

  onFrame(listener: FrameListener): () => void {
    this.#frameListeners.add(listener)
    return () => this.#frameListeners.delete(listener)
  }

  onStatus(listener: StatusListener): () => void {
    this.#statusListeners.add(listener)
    listener(this.#status)
    return () => this.#statusListeners.delete(listener)
  }

  /** Ends at once, and closes what it opened, when the signal says that nobody wants the link any more. */
  protected abstract doConnect(givenUp: AbortSignal): Promise<void>

  /** Returns the reason that the status will give. */
  protected abstract doDisconnect(): Promise<string>

  /** The reader reuses its memory, so everyone gets a copy. */
  protected deliver(bytes: Uint8Array): void {
    const frame = new Uint8Array(bytes)
    for (const listener of this.#frameListeners) listener(frame)
  }

  protected updateStatus(status: TransportStatus): void {
    this.#status = status
    for (const listener of this.#statusListeners) listener(status)
  }

  async #connectOnce(): Promise<void> {
    this.#giveUp = new AbortController()
    const { signal } = this.#giveUp
    this.updateStatus({ kind: "connecting" })
    try {
      await this.doConnect(signal)
    } catch (failure) {
      if (!signal.aborted) this.updateStatus({ kind: "error", message: messageOf(failure) })
      throw failure
    }
    this.updateStatus({ kind: "connected" })
  }
}

function messageOf(failure: unknown): string {
  return (failure instanceof Error && failure.message) || "Unknown native socket error."
}
