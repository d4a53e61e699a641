// Each kind of link, against a small stand-in for what the browser or the host gives it.
import { expect, test } from "vitest"
import { WebSocket as NodeWebSocket } from "ws"
import { FakeScheduler, settle } from "../../../test/support/FakeScheduler"
import { ScriptedVehicle } from "../../../test/vehicle/ScriptedVehicle"
import { listenWebSocket } from "../../../test/vehicle/sockets"
import type { NativeSocketOpenOptions, SocketBridge } from "../../contracts/desktop"
import type { Transport, TransportStatus } from "../../contracts/link"
import { DirectSocketsTcpTransport, DirectSocketsUdpTransport } from "./DirectSocketsTransport"
import type { Datagram } from "./directSockets"
import { MockTransport } from "./MockTransport"
import { NativeSocketTransport } from "./NativeSocketTransport"
import { toBytes, WebSocketTransport } from "./WebSocketTransport"

/** Everything that a link tells, in words: "connecting", "error: no such port", "1 2 3". */
function follow(transport: Transport): string[] {
  const told: string[] = []
  transport.onStatus(status => told.push(inWords(status)))
  transport.onFrame(bytes => told.push(bytes.join(" ")))
  return told
}

function inWords(status: TransportStatus): string {
  if (status.kind === "error") return `error: ${status.message}`
  return status.kind === "disconnected" ? `disconnected: ${status.reason}` : status.kind
}

/** A socket of the browser, seen from both ends. */
function directSocket<Chunk>() {
  const incoming = new TransformStream<Chunk, Chunk>()
  const outgoing = new TransformStream<Chunk, Chunk>()
  const peer = { writer: incoming.writable.getWriter(), reader: outgoing.readable.getReader() }
  const opened = Promise.resolve({ readable: incoming.readable, writable: outgoing.writable })
  return { peer, socket: { opened, close: async () => {} } }
}

test("a TCP link joins connects, carries bytes, and ends with the stream", async () => {
  const { peer, socket } = directSocket<Uint8Array>()
  let opens = 0
  const socketFactory = () => {
    opens++
    return socket
  }
  const link = new DirectSocketsTcpTransport("tcp", { remoteAddress: "::1", remotePort: 1, socketFactory })
  const told = follow(link)
  await expect(link.send(Uint8Array.of(1))).rejects.toThrow("DirectSocketsTcpTransport is not connected.")
  await Promise.all([link.connect(), link.connect()])
  await peer.writer.write(Uint8Array.of())
  await peer.writer.write(Uint8Array.of(1, 2))
  void link.send(Uint8Array.of(3))
  expect((await peer.reader.read()).value).toEqual(Uint8Array.of(3))
  await peer.writer.close()
  await expect.poll(() => told.at(-1)).toBe("disconnected: TCP socket closed.")
  expect(told.slice(0, -1)).toEqual(["idle", "connecting", "connected", "1 2"])
  expect(opens).toBe(1)
})

test("a TCP link that is given up while it opens never shows an error", async () => {
  const { socket } = directSocket<Uint8Array>()
  const options = { remoteAddress: "::1", remotePort: 1, socketFactory: () => socket }
  const link = new DirectSocketsTcpTransport("tcp", options)
  const told = follow(link)
  const connecting = expect(link.connect()).rejects.toThrow("TCP connect aborted by disconnect.")
  await link.disconnect()
  await connecting
  expect(told).toEqual(["idle", "connecting", "disconnected: TCP socket closed."])
})

test.each<[string, (never: Promise<never>) => Transport, reason: string, end: string]>([
  [
    "TCP socket",
    opened => {
      const socketFactory = () => ({ opened, close: async () => {} })
      return new DirectSocketsTcpTransport("tcp", { remoteAddress: "::1", remotePort: 1, socketFactory })
    },
    "TCP connect aborted by disconnect.",
    "TCP socket closed.",
  ],
  [
    "socket of the host",
    () => {
      let giveUp = (_reason: Error) => {}
      const bridge: SocketBridge = {
        open: () => new Promise((_resolve, reject) => (giveUp = reject)),
        send: async () => {},
        close: async () => giveUp(new Error("The host has given up.")),
        subscribe: () => () => {},
      }
      return new NativeSocketTransport("browser-tcp", { bridge, kind: "tcp" })
    },
    "The host has given up.",
    "Native socket closed.",
  ],
])("nobody waits for a %s that never opens, and no error is shown", async (_name, create, reason, end) => {
  const link = create(new Promise(() => {}))
  const told = follow(link)
  const connecting = expect(link.connect()).rejects.toThrow(reason)
  await link.disconnect()
  await connecting
  expect(told).toEqual(["idle", "connecting", `disconnected: ${end}`])
})

test("a listening UDP link stays with the first that speaks", async () => {
  const { peer, socket } = directSocket<Datagram>()
  const link = new DirectSocketsUdpTransport("udp", { localPort: 14550, socketFactory: () => socket })
  await link.connect()
  await expect(link.send(Uint8Array.of(1))).rejects.toThrow("has not observed a remote endpoint yet.")
  for (const remotePort of [5, 6])
    await peer.writer.write({ data: Uint8Array.of(9), remoteAddress: "10.0.0.1", remotePort })
  await settle()
  void link.send(Uint8Array.of(1))
  const { value } = await peer.reader.read()
  expect(value).toEqual({ data: Uint8Array.of(1), remoteAddress: "10.0.0.1", remotePort: 5 })
})

test("a native link follows the host, and forgets it after a failure", async () => {
  const opened: [string, NativeSocketOpenOptions][] = []
  let listeners: Parameters<SocketBridge["subscribe"]>[] = []
  const held = new Set<string>()
  let refusal: Error | undefined
  const bridge: SocketBridge = {
    open: async (id, options) => {
      opened.push([id, options])
      if (held.has(id)) throw new Error(`Native socket ${id} is already open.`)
      if (refusal) throw refusal
      held.add(id)
    },
    send: async () => {},
    close: async id => void held.delete(id),
    subscribe: (...listener) => {
      listeners.push(listener)
      return () => {
        listeners = listeners.filter(other => other !== listener)
      }
    },
  }
  const options = { bridge, kind: "tcp", remoteHost: "vehicle", remotePort: 5760 } as const
  const link = new NativeSocketTransport("browser-tcp", options)
  const told = follow(link)
  await link.connect()
  const [socketId, onFrame, onStatus] = listeners[0] ?? []
  onFrame?.(Uint8Array.of(7))
  onStatus?.({ kind: "disconnected", reason: "The cable is gone." })
  refusal = new Error("connect ECONNREFUSED")
  await expect(link.connect()).rejects.toThrow("connect ECONNREFUSED")
  expect(listeners).toEqual([])
  await link.disconnect()
  expect(told).toEqual([
    "idle",
    "connecting",
    "connected",
    "7",
    "disconnected: The cable is gone.",
    "connecting",
    "error: connect ECONNREFUSED",
    "disconnected: Native socket closed.",
  ])
  expect(opened[0]).toEqual([socketId, { kind: "tcp", remoteHost: "vehicle", remotePort: 5760 }])
  const twin = new NativeSocketTransport("browser-tcp", options)
  await twin.connect().catch(() => {})
  expect(opened.at(-1)?.[0]).not.toBe(socketId)
})

test("a WebSocket link reaches a vehicle, and tells how it ended", async () => {
  const vehicle = new ScriptedVehicle()
  const listening = await listenWebSocket(vehicle)
  const socketFactory = (url: string) => new NodeWebSocket(url) as unknown as WebSocket
  const link = new WebSocketTransport("ws", { url: `ws://127.0.0.1:${listening.port}`, socketFactory })
  const told = follow(link)
  await link.connect()
  vehicle.sayBytes(Uint8Array.of(1, 2))
  await expect.poll(() => told.at(-1)).toBe("1 2")
  vehicle.hangUp()
  await expect.poll(() => told.at(-1)).toBe("disconnected: WebSocket closed (1005)")
  await listening.close()
  vehicle.close()
  await expect(link.connect()).rejects.toThrow("Failed to open WebSocket")
  await link.disconnect()
  expect(told.slice(0, 3)).toEqual(["idle", "connecting", "connected"])
  expect(told.at(-1)).toBe("disconnected: WebSocket closed.")
})

test("takes bytes from whatever a WebSocket message holds", () => {
  const bytes = Uint8Array.of(65, 66)
  expect(["AB", bytes, bytes.buffer, new DataView(bytes.buffer, 1), 7].map(toBytes)).toEqual([
    bytes,
    bytes,
    bytes,
    Uint8Array.of(66),
    undefined,
  ])
})

test("a simulated link answers a little later, in pieces that never mix", async () => {
  const scheduler = new FakeScheduler()
  const startMs = scheduler.nowUnixMs()
  const arrived: string[] = []
  const link = new MockTransport("mock", {
    scheduler,
    chunkSize: 2,
    frameIntervalMs: 1,
    responseDelayMs: 20,
    initialFrames: [Uint8Array.of(1, 2, 3, 4, 5), Uint8Array.of(6)],
    respondToOutbound: bytes => [bytes],
  })
  link.onFrame(bytes => arrived.push(`${scheduler.nowUnixMs() - startMs}: ${bytes.join(" ")}`))
  await link.connect()
  await link.send(Uint8Array.of(9))
  scheduler.pass(100)
  expect(arrived).toEqual(["0: 1 2", "2: 3 4", "4: 5", "6: 6", "20: 9"])
  await link.send(Uint8Array.of(9))
  await link.disconnect()
  scheduler.pass(100)
  expect(arrived).toHaveLength(5)
  expect(scheduler.waiting).toBe(0)
})
