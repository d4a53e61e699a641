/*
 * Runs the real bridge against sockets on this computer that stand in for vehicles, with a
 * WebSocket client as the page. Each test opens a page through `openPage`, then checks what
 * reaches either end. Whatever is opened leaves its closing function in a shared list, which is
 * emptied after each test. Port 0 lets the system pick a free port.
 */
import { createSocket } from "node:dgram"
import { once } from "node:events"
import { type AddressInfo, createServer } from "node:net"
import { afterEach, expect, test } from "vitest"
import { WebSocket } from "ws"
import { startBridge } from "./bridge.mjs"

const closers: (() => void)[] = []

// `splice(0)` empties the list while handing it over, so nothing is closed again after the next
// test.
afterEach(() => {
  for (const close of closers.splice(0)) close()
})

/**
 * Returns before the page is connected, so that a test can wait for "open" or, if refused, for
 * "error".
 */
async function openPage(options: Parameters<typeof startBridge>[0], origin?: string) {
  const bridge = await startBridge(options)
  closers.push(bridge.close)
  const page = new WebSocket(`ws://127.0.0.1:${bridge.port}/`, origin ? { origin } : {})
  closers.push(() => page.terminate())
  return page
}

async function echoThrough(page: WebSocket): Promise<string> {
  await once(page, "open")
  page.send(Buffer.from("ping"))
  const [answer] = await once(page, "message")
  return String(answer)
}

test("passes bytes both ways over TCP", async () => {
  const vehicle = createServer(socket => socket.pipe(socket)).listen(0, "127.0.0.1")
  await once(vehicle, "listening")
  closers.push(() => vehicle.close())
  const { port } = vehicle.address() as AddressInfo
  const page = await openPage({ kind: "tcp", port: 0, target: { host: "127.0.0.1", port } })
  expect(await echoThrough(page)).toBe("ping")
})

test("passes bytes both ways over UDP", async () => {
  const vehicle = createSocket("udp4")
  vehicle.on("message", (bytes, from) => vehicle.send(bytes, from.port, from.address))
  vehicle.bind(0, "127.0.0.1")
  await once(vehicle, "listening")
  closers.push(() => vehicle.close())
  const target = { host: "127.0.0.1", port: vehicle.address().port }
  const page = await openPage({ kind: "udp", port: 0, bindPort: 0, target })
  expect(await echoThrough(page)).toBe("ping")
})

// The bridge reports its WebSocket port but not its UDP port, so a free one is found first and
// released again. The stranger speaks well within the 5 seconds for which the bridge keeps to its
// vehicle.
test("a bridge that listens stays with one vehicle", async () => {
  const free = createSocket("udp4").bind(0, "127.0.0.1")
  await once(free, "listening")
  const bindPort = free.address().port
  free.close()
  const page = await openPage({ kind: "udp", port: 0, bindPort })
  await once(page, "open")
  const [first, second] = [createSocket("udp4"), createSocket("udp4")]
  closers.push(
    () => first.close(),
    () => second.close(),
  )
  const heard: string[] = []
  page.on("message", bytes => heard.push(String(bytes)))
  const say = (vehicle: typeof first, words: string) =>
    new Promise(resolve => vehicle.send(words, bindPort, "127.0.0.1", resolve))
  await say(first, "one")
  await say(second, "stranger")
  await say(first, "two")
  await expect.poll(() => heard).toEqual(["one", "two"])
  page.send("command")
  const [command] = await once(first, "message")
  expect(String(command)).toBe("command")
})

test("refuses a page from elsewhere", async () => {
  const page = await openPage({ kind: "udp", port: 0, bindPort: 0 }, "https://example.org")
  // The ws client reports a refused handshake as an error that names the HTTP status.
  const [error] = await once(page, "error")
  expect(String(error)).toContain("401")
})
