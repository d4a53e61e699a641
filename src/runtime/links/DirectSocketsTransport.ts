// TCP and UDP links over the browser's own raw sockets. They differ in what a read gives and a write takes.

import { BaseTransport } from "../../protocol/BaseTransport"
import { SpeakingPeer } from "../../protocol/SpeakingPeer"
import { ignoreFailure } from "./closing"
import {
  createTcpSocket,
  createUdpSocket,
  type Datagram,
  type DirectSocket,
  isBound,
  socketClasses,
  type TcpEndpoint,
  type UdpEndpoints,
} from "./directSockets"

/**
 * The reader and writer hold the locks on the socket's streams. The three are kept as one object
 * so that they are replaced and dropped together.
 */
type OpenSocket<Chunk> = {
  readonly socket: DirectSocket<Chunk>
  readonly reader: ReadableStreamDefaultReader<Chunk>
  readonly writer: WritableStreamDefaultWriter<Chunk>
}

abstract class DirectSocketsTransport<Chunk> extends BaseTransport {
  readonly #label: "TCP" | "UDP"
  /**
   * Set only while connected. Its identity also tells a read loop whether the connection it serves
   * is still the current one.
   */
  #open: OpenSocket<Chunk> | undefined
  /** Ends the wait for a socket that is still opening. */
  #giveUp = () => {}

  constructor(label: "TCP" | "UDP", id: string) {
    super(label === "TCP" ? "tcp" : "udp", id)
    this.#label = label
  }

  /**
   * The order matters. The flag is set before the wait is given up, so that open() finds it when
   * it wakes. Only after the attempt has settled is there certainly nothing more to release.
   */
  async disconnect(): Promise<void> {
    this.disconnectRequested = true
    this.#giveUp()
    await this.connectSettled()
    await this.#release()
    this.setStatus({ kind: "disconnected", reason: `${this.#label} socket closed.` })
  }

  async send(bytes: Uint8Array): Promise<void> {
    if (!this.#open)
      throw new Error(`DirectSockets${this.#label === "TCP" ? "Tcp" : "Udp"}Transport is not connected.`)
    await this.#open.writer.write(this.wrap(bytes))
  }

  protected abstract createSocket(): DirectSocket<Chunk>
  protected abstract wrap(bytes: Uint8Array): Chunk
  protected abstract unwrap(chunk: Chunk): Uint8Array

  protected async open(): Promise<void> {
    // Cleared again so that the same transport can connect after a disconnect.
    this.disconnectRequested = false
    this.setStatus({ kind: "connecting" })
    try {
      const socket = this.createSocket()
      // Resolves with undefined, while socket.opened yields the streams: an empty result of the
      // race means that disconnect came first.
      const givenUp = new Promise<void>(resolve => {
        this.#giveUp = resolve
      })
      const opened = await Promise.race([socket.opened, givenUp])
      // The flag is checked as well, since disconnect may be called just after the socket has won
      // the race.
      if (!opened || this.disconnectRequested) {
        // It can't be closed before it is open.
        void ignoreFailure(() => socket.opened.then(() => socket.close()))
        throw new Error(`${this.#label} connect aborted by disconnect.`)
      }
      this.#open = { socket, reader: opened.readable.getReader(), writer: opened.writable.getWriter() }
    } catch (thrown) {
      this.fail(thrown, `Failed to open ${this.#label} socket.`)
      throw thrown
    }
    this.setStatus({ kind: "connected" })
    // Not awaited, because the loop runs as long as the connection. It handles its own errors.
    void this.#readAll(this.#open)
  }

  async #readAll(open: OpenSocket<Chunk>): Promise<void> {
    try {
      for (let read = await open.reader.read(); !read.done; read = await open.reader.read()) {
        const bytes = this.unwrap(read.value)
        // Passes on a copy, so receivers hold no view into the chunk's buffer. Empty chunks are
        // dropped, which is also how a datagram refused by unwrap disappears.
        if (bytes.length > 0) this.deliver(bytes.slice())
      }
      // A read also ends when #release cancels the reader. By then #open has changed, and the loop
      // must not report a status for a connection that is no longer its own.
      if (this.disconnectRequested || this.#open !== open) return
      this.setStatus({ kind: "disconnected", reason: `${this.#label} socket closed.` })
    } catch (thrown) {
      if (this.#open !== open) return
      this.fail(thrown, `${this.#label} read failed.`)
    }
    if (!this.disconnectRequested) await this.#release()
  }

  async #release(): Promise<void> {
    const open = this.#open
    // Cleared before the first await, so that a second call finds nothing to do and send refuses
    // at once.
    this.#open = undefined
    if (!open) return
    // Cancelling ends a pending read. The locks go before the close, because a socket with locked
    // streams refuses to close. Each step ignores its own failure, so the later ones still run.
    await ignoreFailure(() => open.reader.cancel())
    await ignoreFailure(() => open.reader.releaseLock())
    await ignoreFailure(() => open.writer.releaseLock())
    await ignoreFailure(() => open.socket.close())
  }
}

export type DirectSocketsTcpOptions = TcpEndpoint & { readonly socketFactory?: typeof createTcpSocket }

export class DirectSocketsTcpTransport extends DirectSocketsTransport<Uint8Array> {
  readonly #options: DirectSocketsTcpOptions

  constructor(id: string, options: DirectSocketsTcpOptions) {
    super("TCP", id)
    this.#options = options
  }

  static isSupported(): boolean {
    return socketClasses().TCPSocket !== undefined
  }

  protected createSocket(): DirectSocket<Uint8Array> {
    // The factory is taken out, so that it receives nothing but the endpoint.
    const { socketFactory = createTcpSocket, ...endpoint } = this.#options
    return socketFactory(endpoint)
  }

  protected wrap(bytes: Uint8Array): Uint8Array {
    return bytes
  }

  protected unwrap(chunk: Uint8Array): Uint8Array {
    return chunk
  }
}

export type DirectSocketsUdpOptions = UdpEndpoints & { readonly socketFactory?: typeof createUdpSocket }

export class DirectSocketsUdpTransport extends DirectSocketsTransport<Datagram> {
  readonly #options: DirectSocketsUdpOptions
  /** A bound socket hears everybody. */
  #speaking = new SpeakingPeer()

  constructor(id: string, options: DirectSocketsUdpOptions) {
    super("UDP", id)
    this.#options = options
  }

  static isSupported(): boolean {
    return socketClasses().UDPSocket !== undefined
  }

  protected createSocket(): DirectSocket<Datagram> {
    const { socketFactory = createUdpSocket, ...endpoints } = this.#options
    // Starts afresh with each socket, so a peer heard on an earlier connection isn't answered on
    // this one.
    this.#speaking = new SpeakingPeer()
    return socketFactory(endpoints)
  }

  protected wrap(data: Uint8Array): Datagram {
    // A connected socket knows its remote end. A bound one needs an address on each datagram, and
    // has none until a peer has been heard, so sending before that throws.
    if (!isBound(this.#options)) return { data }
    const peer = this.#speaking.address
    if (!peer) throw new Error("DirectSocketsUdpTransport has not observed a remote endpoint yet.")
    return { data, remoteAddress: peer.host, remotePort: peer.port }
  }

  protected unwrap({ data, remoteAddress, remotePort }: Datagram): Uint8Array {
    // Without a sender's address there is nothing to judge, and the data passes as it is.
    if (remoteAddress === undefined || remotePort === undefined) return data
    const peer = { host: remoteAddress, port: remotePort }
    const isOurs = this.#speaking.admits(peer, data, performance.now())
    return isOurs ? data : new Uint8Array(0)
  }
}
