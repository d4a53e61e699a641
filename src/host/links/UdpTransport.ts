// A UDP link. With a configured peer it talks to that host alone; without one, to the first that speaks.
import { createSocket, type Socket } from "node:dgram"
import { lookup } from "node:dns/promises"
import { type PeerAddress, SpeakingPeer } from "../../protocol/SpeakingPeer"
import { NativeTransport } from "./NativeTransport"

export type UdpOptions = {
  readonly bindHost: string
  readonly bindPort: number
  readonly remoteHost?: string
  readonly remotePort?: number
}

export class UdpTransport extends NativeTransport {
  readonly #options: UdpOptions
  #socket: Socket | undefined
  #configured: PeerAddress | undefined
  #speaking = new SpeakingPeer()
  #paused = false

  constructor(id: string, options: UdpOptions) {
    super("udp", id)
    this.#options = options
  }

  send(bytes: Uint8Array): Promise<void> {
    const socket = this.#socket
    // The address that was heard goes before the configured one, so answers follow a peer that
    // speaks from another port than expected.
    const remote = this.#speaking.address ?? this.#configured
    if (!socket) return Promise.reject(new Error("UdpTransport is not connected."))
    if (!remote) return Promise.reject(new Error("UdpTransport has not observed a remote endpoint yet."))
    return new Promise((resolve, reject) => {
      socket.send(bytes, remote.port, remote.host, failure => (failure ? reject(failure) : resolve()))
    })
  }

  /** A datagram socket can't wait: what comes meanwhile is lost, as on any busy network. */
  setPaused(paused: boolean): void {
    this.#paused = paused
  }

  protected async doConnect(givenUp: AbortSignal): Promise<void> {
    const { bindHost, bindPort, remoteHost, remotePort } = this.#options
    // Datagrams carry the sender's numeric address, so a name must be resolved before the two can
    // be compared.
    const peer = remoteHost ? await resolveHost(remoteHost, givenUp) : undefined
    if (peer && remotePort !== undefined) this.#configured = { host: peer, port: remotePort }
    const socket = await bindSocket(bindHost, bindPort)
    // A bind can't be interrupted, so the signal is read after it. Without the close, the local
    // port would stay taken by a socket that nobody holds.
    if (givenUp.aborted) {
      socket.close()
      throw aborted()
    }
    this.#socket = socket
    // Starts afresh with each connect, so that a new link doesn't answer whoever spoke on the last
    // one.
    this.#speaking = new SpeakingPeer()
    socket.on("message", (bytes, { address: host, port }) => {
      // With a peer only its host is compared, not its port. Strangers are dropped before
      // SpeakingPeer sees them, so they can't become the one we answer.
      if (this.#paused || (peer && host !== peer)) return
      if (this.#speaking.admits({ host, port }, bytes, performance.now())) this.deliver(bytes)
    })
    socket.on("error", failure => this.failed(failure))
    socket.on("close", () => {
      if (this.#socket !== socket) return
      this.#socket = undefined
      this.ended("UDP socket closed.")
    })
  }

  protected async doDisconnect(): Promise<string> {
    // Emptied before the socket closes: sends reject from now on, and the close handler sees that
    // this end was asked for.
    const socket = this.#socket
    this.#socket = undefined
    if (!socket) return "UDP transport already disconnected."
    await new Promise<void>(resolve => socket.close(resolve))
    return "UDP socket closed."
  }
}

const aborted = () => new Error("UDP connect aborted by disconnect.")

/** A name server may take many seconds to say nothing. */
function resolveHost(host: string, givenUp: AbortSignal): Promise<string> {
  return new Promise((resolve, reject) => {
    // The lookup itself can't be stopped. It runs on, but its result is ignored, since the promise
    // has already been rejected.
    givenUp.addEventListener("abort", () => reject(aborted()), { once: true })
    // Asks for IPv4 only, as the socket is a udp4 one.
    lookup(host, { family: 4 }).then(({ address }) => resolve(address), reject)
  })
}

function bindSocket(host: string, port: number): Promise<Socket> {
  return new Promise((resolve, reject) => {
    const socket = createSocket("udp4")
    // A bind that fails, as when the port is taken, must still release the socket. Once bound,
    // this listener goes, or a later error would close a link that is in use.
    const fail = (failure: Error) => {
      socket.close()
      reject(failure)
    }
    socket.once("error", fail)
    socket.bind(port, host, () => {
      socket.off("error", fail)
      resolve(socket)
    })
  })
}
