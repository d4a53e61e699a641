// Raw sockets of the browser itself. Only installed web applications have them, and TypeScript doesn't know
// them yet.

type OpenedSocket<Chunk> = {
  readonly readable: ReadableStream<Chunk>
  readonly writable: WritableStream<Chunk>
}

export type DirectSocket<Chunk> = {
  readonly opened: Promise<OpenedSocket<Chunk>>
  readonly close: () => Promise<void>
}

export type Datagram = {
  readonly data: Uint8Array
  readonly remoteAddress?: string
  readonly remotePort?: number
}

export type TcpEndpoint = { readonly remoteAddress: string; readonly remotePort: number }
export type UdpEndpoints = Partial<TcpEndpoint> & {
  /** All of the machine's addresses when absent. */
  readonly localAddress?: string
  readonly localPort?: number
}

type SocketClasses = {
  readonly TCPSocket?: new (remoteAddress: string, remotePort: number) => DirectSocket<Uint8Array>
  readonly UDPSocket?: new (endpoints: UdpEndpoints) => DirectSocket<Datagram>
}

export function socketClasses(): SocketClasses {
  return globalThis as SocketClasses
}

const unavailable = (kind: "TCP" | "UDP") =>
  new Error(
    `Direct Sockets ${kind}Socket is unavailable. Raw ${kind} only works inside an Isolated Web App on a Chromium browser; use the WebSocket bridge in a normal tab.`,
  )

export function createTcpSocket({ remoteAddress, remotePort }: TcpEndpoint): DirectSocket<Uint8Array> {
  const { TCPSocket } = socketClasses()
  if (!TCPSocket) throw unavailable("TCP")
  return new TCPSocket(remoteAddress, remotePort)
}

/** With both remote fields the socket speaks to that peer alone, else it hears everybody. */
export function createUdpSocket(endpoints: UdpEndpoints): DirectSocket<Datagram> {
  const { UDPSocket } = socketClasses()
  if (!UDPSocket) throw unavailable("UDP")
  if (!isBound(endpoints)) return new UDPSocket(endpoints)
  const { localAddress = "0.0.0.0", localPort } = endpoints
  return new UDPSocket(localPort === undefined ? { localAddress } : { localAddress, localPort })
}

export function isBound({ remoteAddress, remotePort }: Partial<TcpEndpoint>): boolean {
  return remoteAddress === undefined || remotePort === undefined
}
