// A TCP link to a vehicle, a simulator or a telemetry server.
import { connect, type Socket } from "node:net"
import { NativeTransport } from "./NativeTransport"

export type TcpOptions = {
  readonly host: string
  readonly port: number
  readonly connectTimeoutMs?: number
  /** Sends small packets at once. On unless it is switched off. */
  readonly noDelay?: boolean
}

const CONNECT_TIMEOUT_MS = 10_000
/** A peer that does not answer our goodbye is not waited for any longer. */
const GOODBYE_MS = 500

/**
 * The socket field is set only once the connection stands. Either the close handler or
 * doDisconnect clears it, whichever comes first, and from then on send rejects.
 */
export class TcpTransport extends NativeTransport {
  readonly #options: TcpOptions
  #socket: Socket | undefined

  constructor(id: string, options: TcpOptions) {
    super("tcp", id)
    this.#options = options
  }

  send(bytes: Uint8Array): Promise<void> {
    const socket = this.#socket
    if (!socket) return Promise.reject(new Error("TcpTransport is not connected."))
    return new Promise((resolve, reject) => {
      socket.write(bytes, failure => (failure ? reject(failure) : resolve()))
    })
  }

  setPaused(paused: boolean): void {
    if (paused) this.#socket?.pause()
    else this.#socket?.resume()
  }

  protected async doConnect(givenUp: AbortSignal): Promise<void> {
    const socket = await openSocket(this.#options, givenUp)
    this.#socket = socket
    socket.on("data", chunk => this.deliver(chunk))
    // Without a listener an error event would be thrown in the host. The close event follows it,
    // and ended then leaves the error status as it is.
    socket.on("error", failure => this.failed(failure))
    socket.on("close", () => {
      // After doDisconnect the field is already empty, so an end that we asked for is not reported
      // here as well.
      if (this.#socket !== socket) return
      this.#socket = undefined
      this.ended("TCP socket closed.")
    })
  }

  protected async doDisconnect(): Promise<string> {
    const socket = this.#socket
    this.#socket = undefined
    if (!socket) return "TCP transport already disconnected."
    // Calling end closes only our half. If the peer keeps its own half open, destroy forces the
    // close event after 500 ms, so this wait is bounded.
    await new Promise<void>(resolve => {
      const deadline = setTimeout(() => socket.destroy(), GOODBYE_MS)
      socket.once("close", () => {
        clearTimeout(deadline)
        resolve()
      })
      socket.end()
    })
    return "TCP socket closed."
  }
}

function openSocket(
  { host, port, connectTimeoutMs, noDelay }: TcpOptions,
  givenUp: AbortSignal,
): Promise<Socket> {
  return new Promise((resolve, reject) => {
    const socket = connect({ host, port, noDelay: noDelay ?? true })
    const abort = () => fail(new Error("TCP connect aborted by disconnect."))
    // An error, the deadline and a disconnect all come through here. The timer and the abort
    // listener go first, so that neither outlives the attempt.
    const fail = (failure: Error) => {
      stopWaiting()
      socket.destroy()
      reject(withText(failure))
    }
    const deadline = setTimeout(
      () => fail(new Error(`Timed out connecting to ${host}:${port}.`)),
      connectTimeoutMs ?? CONNECT_TIMEOUT_MS,
    )
    const stopWaiting = () => {
      clearTimeout(deadline)
      givenUp.removeEventListener("abort", abort)
    }
    givenUp.addEventListener("abort", abort)
    socket.once("error", fail)
    socket.once("connect", () => {
      stopWaiting()
      // Left in place, this listener would destroy the socket on a later error and reject a
      // promise that is long settled. From here on doConnect's own listeners take over.
      socket.off("error", fail)
      resolve(socket)
    })
  })
}

/** A name with several addresses fails with an error for each of them, and with no text of its own. */
function withText(failure: Error): Error {
  // Two refused addresses, for example, become one line with both messages and "; " between them.
  // The original stays as the cause.
  if (!(failure instanceof AggregateError)) return failure
  return new Error(failure.errors.map(({ message }) => message).join("; "), { cause: failure })
}
