// The page talks to peers outside through the host's links.
import { createSocket } from "node:dgram"
import { once } from "node:events"
import { type AddressInfo, createServer, type Socket } from "node:net"
import { afterAll, beforeAll, expect, test } from "vitest"
import type { NativeSocketOpenOptions } from "../../src/contracts/desktop"
import { PseudoTerminal } from "../support/PseudoTerminal"
import { ScriptedVehicle } from "../vehicle/ScriptedVehicle"
import { listenTcp } from "../vehicle/sockets"
import { type Application, startApplication } from "./startApplication"

let app: Application
beforeAll(async () => {
  app = await startApplication()
})
afterAll(() => app.close())

/** Each peer answers every byte with its complement. */
type Peer = { readonly options: NativeSocketOpenOptions; readonly close: () => void }
/**
 * Answering 255 for 0 and 0 for 255 tells a real reply from a link that merely hands back what was
 * sent.
 */
const complement = (bytes: Uint8Array) => bytes.map(byte => 255 - byte)

async function tcpPeer(): Promise<Peer> {
  const server = createServer(socket => socket.on("data", bytes => socket.write(complement(bytes))))
  return { options: await listenForPage(server), close: () => server.close() }
}

/**
 * Port 0 lets the system pick a free one, which is known only after "listening". The reply names
 * just the sender's port, since a udp4 socket sends to the local host when no address is given.
 */
async function udpPeer(): Promise<Peer> {
  const socket = createSocket("udp4")
  socket.on("message", (bytes, { port }) => socket.send(complement(bytes), port))
  socket.bind(0, "127.0.0.1")
  await once(socket, "listening")
  const options = { kind: "udp", remoteHost: "127.0.0.1", remotePort: socket.address().port } as const
  return { options, close: () => socket.close() }
}

/**
 * A pseudo terminal takes the place of the cable, so the host opens its path as it would open a
 * real serial port.
 */
async function serialPeer(): Promise<Peer> {
  const terminal = await PseudoTerminal.open()
  terminal.onData(bytes => terminal.send(complement(bytes)))
  const options = { kind: "native-serial", path: terminal.path, baudRate: 2_000_000 } as const
  return { options, close: () => terminal.close() }
}

/**
 * Waits for "listening" because the server has no address before that, and the port chosen by the
 * system is needed for the options.
 */
async function listenForPage(server: ReturnType<typeof createServer>): Promise<NativeSocketOpenOptions> {
  server.listen(0, "127.0.0.1")
  await once(server, "listening")
  return { kind: "tcp", remoteHost: "127.0.0.1", remotePort: (server.address() as AddressInfo).port }
}

// The same exchange for each kind of link, with only the peer and its options differing. The
// callback runs in the page, so it can use nothing from this file except the options passed to it.
test.each([
  ["a TCP socket", tcpPeer],
  ["a UDP socket", udpPeer],
  ["a serial port", serialPeer],
])("carries every byte both ways over %s", async (_name, startPeer) => {
  const peer = await startPeer()
  const { received, statuses } = await app.page.evaluate(async options => {
    const socket = nimbrelDesktop?.socket
    if (!socket) throw new Error("The page has no bridge")
    const received: number[] = []
    const statuses: string[] = []
    // Bytes may arrive split into frames of any size, so the total is counted and not the frames.
    const complete = new Promise<void>(resolve => {
      const onFrame = (bytes: Uint8Array) => {
        received.push(...bytes)
        if (received.length === 256) resolve()
      }
      // Subscribed before opening, or the early statuses and the first bytes could be missed.
      socket.subscribe("link", onFrame, status => statuses.push(status.kind))
    })
    await socket.open("link", options)
    // Sends each of the 256 byte values once, so a link that swallows or translates control
    // characters, as a terminal can, would be noticed.
    await socket.send(
      "link",
      Uint8Array.from({ length: 256 }, (_, index) => index),
    )
    await complete
    await socket.close("link")
    return { received, statuses }
  }, peer.options)
  peer.close()
  expect(received).toEqual(Array.from({ length: 256 }, (_, index) => 255 - index))
  expect(statuses).toEqual(["idle", "connecting", "connected"])
})

test("carries 8 MiB in order, while a second link on the same page stays free", async () => {
  const server = createServer(socket => socket.pipe(socket))
  const options = await listenForPage(server)
  const differences = await app.page.evaluate(async options => {
    const socket = nimbrelDesktop?.socket
    if (!socket) throw new Error("The page has no bridge")
    // Two million and more 32-bit numbers, each equal to its own index, make 8 MiB. A lost,
    // doubled or swapped piece then shows up as a number in the wrong place.
    const sent = new Uint32Array(2 * 1024 * 1024).map((_, index) => index)
    const bytes = new Uint8Array(sent.buffer)
    const returned = new Uint8Array(bytes.length)
    let length = 0
    const complete = new Promise<void>(resolve => {
      const onFrame = (frame: Uint8Array) => {
        returned.set(frame, length)
        length += frame.length
        if (length === bytes.length) resolve()
      }
      socket.subscribe("long", onFrame, () => undefined)
    })
    // Resolves with the count of bytes the long link had brought back at the moment the short
    // link's answer came.
    const overtaking = new Promise<number>(resolve =>
      socket.subscribe(
        "short",
        () => resolve(length),
        () => undefined,
      ),
    )
    await Promise.all([socket.open("long", options), socket.open("short", options)])
    // Not awaited: the single byte on the other link has to set out while this transfer is still
    // under way.
    void socket.send("long", bytes)
    await socket.send("short", Uint8Array.of(1))
    // Fewer bytes than the whole means that the short answer overtook the long one. Had the links
    // shared one queue, the count would already be 8 MiB.
    const isFree = (await overtaking) < bytes.length
    await complete
    // Gives the index of the first wrong number, or -1 when all are in place.
    const wrong = new Uint32Array(returned.buffer).findIndex((value, index) => value !== sent[index])
    await Promise.all([socket.close("long"), socket.close("short")])
    return { wrong, isFree }
  }, options)
  server.close()
  expect(differences).toEqual({ wrong: -1, isFree: true })
})

test("closes its links when the page reloads", async () => {
  const server = createServer()
  // Set up before the page connects, since once() doesn't report an event that has already
  // happened.
  const connected = once(server, "connection") as Promise<[Socket]>
  const options = await listenForPage(server)
  await app.page.evaluate(options => nimbrelDesktop?.socket.open("left open", options), options)
  const [socket] = await connected
  // Data must be read, even if thrown away, for the socket to notice its end. Without this "close"
  // might never come.
  socket.resume()
  // Listens before the reload, so that a quick close isn't missed.
  const closed = once(socket, "close")
  await app.page.reload()
  await closed
  server.close()
  // The reloaded page asks for the link under its old name, and the host must no longer know it.
  const sending = app.page.evaluate(() => nimbrelDesktop?.socket.send("left open", Uint8Array.of(1)))
  await expect(sending).rejects.toThrow("Unknown native socket left open.")
})

test("tells the page when the serial cable is pulled", async () => {
  const terminal = await PseudoTerminal.open()
  const options = { kind: "native-serial", path: terminal.path, baudRate: 115_200 } as const
  const page = app.page
  await page.evaluate(async options => {
    // The promise has to exist before the cable is pulled and is read in a later call. It is kept
    // on the window because returning it from here would make evaluate wait for it, while the
    // terminal is closed only afterwards.
    const lost = new Promise(resolve => {
      const onStatus = (status: { kind: string }) => {
        if (status.kind === "disconnected") resolve(status)
      }
      nimbrelDesktop?.socket.subscribe("usb", () => undefined, onStatus)
    })
    Object.assign(window, { lost })
    await nimbrelDesktop?.socket.open("usb", options)
  }, options)
  terminal.close()
  const status = await page.evaluate(() => (window as unknown as { lost: Promise<unknown> }).lost)
  expect(status).toEqual({ kind: "disconnected", reason: "Serial port closed." })
})

// Last, since it lets go of the page. Playwright resumes every worker that waits for a debugger: users have none. So
// the vehicle's port opens only once it has gone.
test("a vehicle goes on hearing the heartbeat where no debugger is attached", async () => {
  const vehicle = new ScriptedVehicle()
  const { port, close } = await listenTcp(vehicle)
  // Listening once finds a free port. Closing it again makes the page's attempts fail, and it
  // tries again half a second after each failure until the port is opened below.
  await close()
  const settings = { host: "127.0.0.1", port: String(port) }
  await app.page.evaluate(settings => {
    const connect = () => void corvaneLive?.connect("tcp", settings).catch(() => setTimeout(connect, 500))
    connect()
  }, settings)
  // Ends the debugger's connection to the page. Nothing can be asked of the page from here on, so
  // the rest is judged by what the vehicle hears.
  await app.page.context().browser()?.close()
  const link = await listenTcp(vehicle, port)
  // At least three heartbeats are wanted, so that one sent on connecting isn't enough.
  await expect.poll(() => vehicle.heard("HEARTBEAT").length).toBeGreaterThan(2)
  await link.close()
  vehicle.close()
})
