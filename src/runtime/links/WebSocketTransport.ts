// A link through a WebSocket bridge: each binary message carries bytes as they came from the vehicle.
import type { TransportStatus } from "../../contracts/link"
import { BaseTransport } from "../../protocol/BaseTransport"

export type WebSocketTransportOptions = {
  readonly url: string
  readonly protocols?: string | readonly string[]
  readonly socketFactory?: (url: string, protocols?: string | readonly string[]) => WebSocket
}

/** The readyState of a socket that takes messages. */
const OPEN = 1
const UNAVAILABLE = "WebSocket is not available in this environment."

export function createWebSocket(url: string, protocols?: string | readonly string[]): WebSocket {
  if (!WebSocketTransport.isSupported()) throw new Error(UNAVAILABLE)
  // The copy turns the readonly list into the mutable one that the constructor's type asks for. A
  // single string or undefined passes through as it is.
  return new WebSocket(url, typeof protocols === "object" ? [...protocols] : protocols)
}

export class WebSocketTransport extends BaseTransport {
  readonly #options: WebSocketTransportOptions
  #socket: WebSocket | undefined
  /** Does nothing once the socket is open. */
  #abortOpening = (_reason: Error) => {}

  constructor(id: string, options: WebSocketTransportOptions) {
    super("websocket", id)
    this.#options = options
  }

  static isSupported(): boolean {
    return typeof WebSocket !== "undefined"
  }

  async disconnect(): Promise<void> {
    const socket = this.#socket
    if (!socket) {
      this.setStatus({ kind: "disconnected", reason: "WebSocket already closed." })
      return
    }
    this.disconnectRequested = true
    // The handlers go before the socket closes, so its own close event can't overwrite the status
    // set below.
    this.#forgetSocket()
    // With its handlers gone, a socket that is still opening can no longer settle the promise of
    // #opened. This rejection does, and open would hang without it.
    this.#abortOpening(new Error("WebSocket connect aborted by disconnect."))
    socket.close(1000, "Requested disconnect")
    this.setStatus({ kind: "disconnected", reason: "WebSocket closed." })
    // Until then, the next connect would get the outcome of this one.
    await this.connectSettled()
  }

  async send(bytes: Uint8Array): Promise<void> {
    // A missing socket gives undefined here, so it is refused just like one that is connecting,
    // closing or closed.
    if (this.#socket?.readyState !== OPEN) throw new Error("WebSocketTransport is not connected.")
    this.#socket.send(bytes.slice())
  }

  protected async open(): Promise<void> {
    const { url, protocols, socketFactory = createWebSocket } = this.#options
    this.disconnectRequested = false
    // A late event of the previous socket would otherwise change the status of the new connection.
    this.#forgetSocket()
    this.setStatus({ kind: "connecting" })
    try {
      this.#socket = socketFactory(url, protocols)
    } catch (thrown) {
      this.fail(thrown, UNAVAILABLE)
      throw thrown
    }
    // Browsers hand out a Blob by default, for which toBytes gives nothing, so binary messages
    // would be dropped.
    this.#socket.binaryType = "arraybuffer"
    await this.#opened(this.#socket, url)
  }

  /** Whichever comes first decides: the socket opens, fails or closes, or somebody gives up. */
  #opened(socket: WebSocket, url: string): Promise<void> {
    return new Promise((resolve, reject) => {
      const end = (status: TransportStatus, why: string) => {
        // A failed opening fires an error and then a close. Silencing the socket at the first
        // keeps the close from replacing the error status.
        silence(socket)
        this.setStatus(status)
        reject(new Error(why))
      }
      this.#abortOpening = reject
      socket.onopen = () => {
        // From here on, errors and closes change the status instead of rejecting, since the
        // promise is about to be settled.
        this.#listen(socket)
        this.setStatus({ kind: "connected" })
        resolve()
      }
      socket.onerror = () => {
        const message = `Failed to open WebSocket ${url}.`
        end({ kind: "error", message }, message)
      }
      socket.onclose = ({ reason: given, code }) => {
        // A close may come with an empty reason. Code 1006 without one reads "WebSocket closed
        // before opening (1006)".
        const reason = given || `WebSocket closed before opening (${code})`
        end({ kind: "disconnected", reason }, reason)
      }
    })
  }

  #listen(socket: WebSocket): void {
    socket.onopen = null
    socket.onmessage = ({ data }) => {
      const bytes = toBytes(data)
      if (bytes) this.deliver(bytes)
    }
    socket.onerror = () => {
      this.setStatus({ kind: "error", message: `WebSocket transport ${this.id} encountered an error.` })
    }
    socket.onclose = ({ reason, code }) => {
      // After an error, the error says more.
      if (this.getStatus().kind === "connected")
        this.setStatus({ kind: "disconnected", reason: reason || `WebSocket closed (${code})` })
    }
  }

  #forgetSocket(): void {
    // This doesn't close the socket, which is why disconnect takes its own reference first.
    if (this.#socket) silence(this.#socket)
    this.#socket = undefined
  }
}

function silence(socket: WebSocket): void {
  socket.onopen = null
  socket.onmessage = null
  socket.onerror = null
  socket.onclose = null
}

/** Some bridges send text. Nothing for what carries no bytes. */
export function toBytes(data: unknown): Uint8Array | undefined {
  if (data instanceof ArrayBuffer) return new Uint8Array(data)
  // A view may cover part of its buffer: a DataView from offset 1 over the bytes 65 and 66 gives
  // just 66.
  if (ArrayBuffer.isView(data)) return new Uint8Array(data.buffer, data.byteOffset, data.byteLength)
  return typeof data === "string" ? new TextEncoder().encode(data) : undefined
}
