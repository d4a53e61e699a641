/*
 * Tests the links from the page's options down to real sockets on the loopback interface and a
 * pseudo-terminal. The first table only creates transports, to check which options are refused.
 * The others connect: they give up halfway, meet a refusal, or exchange datagrams. The terminal
 * and the deaf port are shared by the whole file, so they are opened once before the tests and
 * closed after them.
 */
import { createSocket } from "node:dgram"
import dns from "node:dns"
import { once } from "node:events"
import { type AddressInfo, createServer } from "node:net"
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from "vitest"
import { type DeafPort, openDeafPort } from "../../../test/support/deafPort"
import { PseudoTerminal } from "../../../test/support/PseudoTerminal"
import type { NativeSocketOpenOptions } from "../../contracts/desktop"
import { createNativeTransport } from "./createNativeTransport"
import { NativeSocketManager } from "./NativeSocketManager"
import { UdpTransport } from "./UdpTransport"

const server = createServer(socket => socket.resume())
let terminal: PseudoTerminal
let deaf: DeafPort
beforeAll(async () => {
  terminal = await PseudoTerminal.open()
  deaf = await openDeafPort()
  server.listen(0, "127.0.0.1")
  await once(server, "listening")
})
afterAll(() => {
  terminal.close()
  deaf.close()
  server.close()
})

/**
 * These rows never connect, so the default path needn't exist on the machine.
 */
const serial = (baudRate: number, path = "/dev/ttyACM0") =>
  ({ kind: "native-serial", path, baudRate }) as const
const CHOOSE = "请选择有效串口和波特率。"

test.each<[string, NativeSocketOpenOptions, string | undefined]>([
  ["the slowest rate", serial(1200), undefined],
  ["the fastest rate", serial(2_000_000), undefined],
  ["a rate that is too slow", serial(1199), CHOOSE],
  ["a rate that is too fast", serial(2_000_001), CHOOSE],
  ["half a baud", serial(9600.5), CHOOSE],
  ["a blank path", serial(115_200, "  "), CHOOSE],
  [
    "TCP without a port",
    { kind: "tcp", remoteHost: "127.0.0.1" },
    "TCP sockets need a remote host and port.",
  ],
  ["UDP without anything", { kind: "udp" }, undefined],
])("%s", (_name, options, refusal) => {
  // Kept as a function, because toThrow has to make the call itself to catch the error.
  const create = () => createNativeTransport("link", options)
  if (refusal === undefined) expect(create().getStatus()).toEqual({ kind: "idle" })
  else expect(create).toThrow(refusal)
})

// The options are functions because this table is built before beforeAll has run, when there is no
// port number or terminal path yet.
test.each<[string, () => NativeSocketOpenOptions]>([
  ["TCP", () => ({ kind: "tcp", remoteHost: "127.0.0.1", remotePort: deaf.port })],
  ["UDP", () => ({ kind: "udp", localPort: 0 })],
  ["NativeSerial", () => serial(115_200, terminal.path)],
])("%s gives up its connect when it is closed meanwhile", async (name, options) => {
  const transport = createNativeTransport("link", options())
  const connecting = transport.connect()
  // Attached before the disconnect, so that the rejection finds a handler. TCP is stopped by its
  // abort listener, while UDP and serial finish opening, see the signal and close again.
  const refused = expect(connecting).rejects.toThrow(`${name} connect aborted by disconnect.`)
  await transport.disconnect()
  await refused
  // The disconnect sets its status after the connect has settled, so the failed connect doesn't
  // have the last word.
  expect(transport.getStatus().kind).toBe("disconnected")
})

test("a refused connection tells why, and leaves nothing open", async () => {
  // Borrows a free port from the system and gives it back, so that the connection meets a port
  // where nobody listens. The number has to be read before the close, as a closed server has no
  // address.
  const closed = createServer().listen(0, "127.0.0.1")
  await once(closed, "listening")
  const options = { kind: "tcp", remoteHost: "127.0.0.1", remotePort: portOf(closed) } as const
  closed.close()
  await once(closed, "close")

  const sockets = new NativeSocketManager()
  const statuses: unknown[] = []
  const opened = sockets.open("link", options, {
    onFrame: () => undefined,
    onStatus: status => statuses.push(status),
  })
  // Should the link open after all, this gives a message that fails the next check, instead of
  // passing unnoticed.
  const { message } = await opened.then(
    () => new Error("It opened"),
    failure => failure as Error,
  )
  expect(message).toContain("ECONNREFUSED")
  // The first status comes with the subscription. No "disconnected" follows the error, because the
  // manager stops the listeners before it disconnects.
  expect(statuses).toEqual([{ kind: "idle" }, { kind: "connecting" }, { kind: "error", message }])
  // The failed open has taken the id out of the table, so the manager no longer knows it.
  await expect(sockets.send("link", Uint8Array.of(1))).rejects.toThrow("Unknown native socket link.")
})

test("a refused connection to a name with two addresses tells why", async () => {
  const addresses = [
    { address: "::1", family: 6 },
    { address: "127.0.0.1", family: 4 },
  ]
  type Answer = (failure: null, found: typeof addresses) => void
  // The net module asks this function for addresses. Answering with two makes the result the same
  // on machines whose localhost has only one.
  const lookup = vi
    .spyOn(dns, "lookup")
    .mockImplementation(((_name: string, _options: object, answer: Answer) =>
      answer(null, addresses)) as never)
  // Registered here rather than called at the end, so that the real lookup comes back even if the
  // test fails.
  onTestFinished(() => lookup.mockRestore())
  const link = createNativeTransport("link", { kind: "tcp", remoteHost: "localhost", remotePort: 1 })
  // Both attempts fail, and the error that wraps them has no text. Finding the second address in
  // the message shows that the single errors were joined.
  await expect(link.connect()).rejects.toThrow("127.0.0.1:1")
  expect(link.getStatus()).toMatchObject({ kind: "error", message: expect.stringContaining("127.0.0.1:1") })
})

test("UDP answers who speaks, and with a peer it hears that host alone", async () => {
  // A port that is free now: the transports don't tell theirs.
  const bindPort = async () => {
    const socket = createSocket("udp4").bind(0)
    await once(socket, "listening")
    const { port } = socket.address()
    socket.close()
    return port
  }
  const ports = { open: await bindPort(), guarded: await bindPort() }
  const bindHost = "127.0.0.1"
  const open = new UdpTransport("open", { bindHost, bindPort: ports.open })
  // Another loopback address than the one the stranger sends from, so the guarded link must drop
  // its datagram.
  const peer = { remoteHost: "127.0.0.2", remotePort: 9 }
  const guarded = new UdpTransport("guarded", { bindHost, bindPort: ports.guarded, ...peer })
  await Promise.all([open.connect(), guarded.connect()])
  // There is no configured peer and nobody has spoken yet, so there is nowhere to send to.
  await expect(open.send(Uint8Array.of(1))).rejects.toThrow("has not observed a remote endpoint yet")

  const heard: string[] = []
  guarded.onFrame(() => heard.push("guarded"))
  const arrived = new Promise<void>(resolve => open.onFrame(() => resolve()))
  const stranger = createSocket("udp4")
  // Listens before anything is sent, so that the answer can't slip past.
  const answered = once(stranger, "message")
  // The guarded link is written to first. By the time the open one has heard its datagram, the
  // other has had its chance, and an empty list means that it was refused.
  stranger.send("hello", ports.guarded, "127.0.0.1", () => stranger.send("hello", ports.open, "127.0.0.1"))
  await arrived
  await open.send(Uint8Array.of(42))
  // The event gives the bytes first and the sender after them.
  expect([...(await answered)[0]]).toEqual([42])
  expect(heard).toEqual([])
  stranger.close()
  await Promise.all([open.disconnect(), guarded.disconnect()])
})

/**
 * The cast holds only for a server that is listening on a TCP port. Before that, or after its
 * close, the address is null.
 */
function portOf(listening: ReturnType<typeof createServer>): number {
  return (listening.address() as AddressInfo).port
}
