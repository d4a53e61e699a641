// What all links have in common: a status that is replaced whole at each change, listeners, and one connect at a
// time. A link never retries by itself.

import { errorText } from "../basics/errorText"
import { callSafely, ListenerSet } from "../basics/ListenerSet"
import type { Transport, TransportKind, TransportStatus } from "../contracts/link"

export abstract class BaseTransport implements Transport {
  readonly kind: TransportKind
  readonly id: string
  /** Set by disconnect() and cleared when a connect begins. A failure that follows from it is none. */
  protected disconnectRequested = false
  readonly #frameListeners = new ListenerSet<Uint8Array>()
  readonly #statusListeners = new ListenerSet<TransportStatus>()
  #status: TransportStatus = { kind: "idle" }
  #connecting: Promise<void> | undefined

  constructor(kind: TransportKind, id: string) {
    this.kind = kind
    this.id = id
  }

  getStatus(): TransportStatus {
    return this.#status
  }

  async connect(): Promise<void> {
    if (this.#status.kind === "connected") return
    this.#connecting ??= this.open().finally(() => {
      this.#connecting = undefined
    })
    await this.#connecting
  }

  abstract disconnect(): Promise<void>
  abstract send(bytes: Uint8Array): Promise<void>

  onFrame(listener: (bytes: Uint8Array) => void): () => void {
    return this.#frameListeners.add(listener)
  }

  onStatus(listener: (status: TransportStatus) => void): () => void {
    const remove = this.#statusListeners.add(listener)
    callSafely(listener, this.#status)
    return remove
  }

  /** Opens the link and sets every status on the way. */
  protected abstract open(): Promise<void>

  protected setStatus(status: TransportStatus): void {
    this.#status = status
    this.#statusListeners.tell(status)
  }

  /** Hands on what came in. The listeners may keep the bytes. */
  protected deliver(bytes: Uint8Array): void {
    this.#frameListeners.tell(bytes)
  }

  /** Tells of a failure, unless somebody wanted the link to end anyway. */
  protected fail(thrown: unknown, unknownCause: string): void {
    if (!this.disconnectRequested) this.setStatus({ kind: "error", message: errorText(thrown, unknownCause) })
  }

  /** Waits until no connect runs, however it ends. */
  protected async connectSettled(): Promise<void> {
    await this.#connecting?.catch(() => undefined)
  }
}
