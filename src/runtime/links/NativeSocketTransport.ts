// A serial port, TCP or UDP socket that the desktop host opens for the page.
import type { NativeSocketOpenOptions, SocketBridge } from "../../contracts/desktop"
import { BaseTransport } from "../../protocol/BaseTransport"
import { ignoreFailure } from "./closing"

export type NativeSocketTransportOptions = NativeSocketOpenOptions & { readonly bridge: SocketBridge }

/** Makes socket ids unique within the page. */
let madeTransports = 0

export class NativeSocketTransport extends BaseTransport {
  readonly #bridge: SocketBridge
  readonly #openOptions: NativeSocketOpenOptions
  readonly #socketId: string
  #unsubscribe: (() => void) | undefined

  constructor(id: string, { bridge, ...openOptions }: NativeSocketTransportOptions) {
    super(openOptions.kind, id)
    this.#bridge = bridge
    this.#openOptions = openOptions
    this.#socketId = `${id}-${++madeTransports}-${Math.round(performance.now())}`
  }

  async disconnect(): Promise<void> {
    this.disconnectRequested = true
    this.#stopListening()
    // The host also ends an open that still waits for its peer.
    await ignoreFailure(() => this.#bridge.close(this.#socketId))
    await this.connectSettled()
    this.setStatus({ kind: "disconnected", reason: "Native socket closed." })
  }

  /** The host knows whether the socket is open. */
  send(bytes: Uint8Array): Promise<void> {
    return this.#bridge.send(this.#socketId, bytes)
  }

  protected async open(): Promise<void> {
    this.disconnectRequested = false
    this.setStatus({ kind: "connecting" })
    // The host keeps a link that has ended until it is told to forget it.
    if (this.#unsubscribe) await this.#closeSocket()
    this.#unsubscribe = this.#bridge.subscribe(
      this.#socketId,
      bytes => this.deliver(bytes),
      status => this.setStatus(status),
    )
    try {
      await this.#bridge.open(this.#socketId, this.#openOptions)
      if (this.disconnectRequested) throw new Error("Native socket connect aborted by disconnect.")
    } catch (thrown) {
      this.#stopListening()
      this.fail(thrown, "Failed to open native socket.")
      throw thrown
    }
    if (this.getStatus().kind !== "connected") this.setStatus({ kind: "connected" })
  }

  async #closeSocket(): Promise<void> {
    this.#stopListening()
    await ignoreFailure(() => this.#bridge.close(this.#socketId))
  }

  #stopListening(): void {
    this.#unsubscribe?.()
    this.#unsubscribe = undefined
  }
}
