// Lets a web page in an ordinary browser reach a vehicle over TCP or UDP, which a page can't do by itself: it
// serves a WebSocket on this computer and passes every byte on, both ways.
//
//   node tools/bridge.mjs --tcp         --target-host=192.168.4.1 --target-port=5760 --port=8765
//   node tools/bridge.mjs --udp-connect --target-host=192.168.4.1 --target-port=14550 --bind-port=14551 --port=8765
//   node tools/bridge.mjs --udp-listen  --bind-port=14550 --port=8765
import { createSocket } from "node:dgram"
import { lookup } from "node:dns/promises"
import { connect } from "node:net"
import { pathToFileURL } from "node:url"
import { parseArgs } from "node:util"
import { WebSocketServer } from "ws"

/** As in the application: a listening bridge stays with one vehicle until that one has been silent for so long. */
const SILENT_AFTER_MS = 5000

const LOCAL_HOSTS = new Set(["127.0.0.1", "localhost", "[::1]"])

/** Only pages of this computer may use the bridge: any web site could try to. Programs send no origin. */
function isLocalOrigin(origin) {
  return !origin || (URL.canParse(origin) && LOCAL_HOSTS.has(new URL(origin).hostname))
}

// The way to the vehicle, opened for one page. `receive` takes what arrives; `end` is told when it is over.

function openTcp({ target }, receive, end) {
  const socket = connect({ ...target, noDelay: true })
  socket.on("data", receive)
  socket.on("error", error => end(error.message))
  socket.on("close", () => end("The vehicle has closed the connection."))
  return { send: bytes => socket.write(bytes), close: () => socket.destroy() }
}

function openUdp({ target, bindPort }, receive, end) {
  const socket = createSocket("udp4")
  let peer = target
  let heardMs = Number.NEGATIVE_INFINITY
  let open = true
  socket.on("message", (bytes, { address: host, port }) => {
    if (target && host !== target.host) return
    if (!target) {
      const isSame = peer?.host === host && peer.port === port
      // Answering whoever spoke last could send a command to another vehicle than the one on the screen.
      if (!isSame && performance.now() - heardMs < SILENT_AFTER_MS) return
      peer = { host, port }
      heardMs = performance.now()
    }
    receive(bytes)
  })
  socket.on("error", error => end(error.message))
  socket.bind(bindPort)
  return {
    send: bytes => open && peer && socket.send(bytes, peer.port, peer.host),
    close: () => {
      if (open) socket.close()
      open = false
    },
  }
}

/**
 * Resolves with { port, close } once pages can connect.
 * @param {{ kind: "tcp" | "udp", port: number, bindPort?: number, target?: { host: string, port: number } }} options
 */
export async function startBridge(options) {
  const open = options.kind === "tcp" ? openTcp : openUdp
  const server = new WebSocketServer({
    host: "127.0.0.1",
    port: options.port,
    verifyClient: ({ origin }) => isLocalOrigin(origin),
  })
  /** A vehicle belongs to one page. The newest gets it, so that a reloaded page connects at once. */
  let letGo = () => {}
  server.on("connection", page => {
    letGo()
    const vehicle = open(
      options,
      bytes => page.readyState === page.OPEN && page.send(bytes),
      reason => page.close(1011, reason.slice(0, 100)),
    )
    letGo = () => {
      vehicle.close()
      page.close(1000, "Another page has taken over.")
    }
    page.on("message", bytes => vehicle.send(bytes))
    page.on("close", () => vehicle.close())
    // A page that breaks the rules of WebSocket loses its connection, and the bridge goes on.
    page.on("error", () => undefined)
  })
  await new Promise((resolve, reject) => {
    server.on("error", reject)
    server.on("listening", resolve)
  })
  return {
    port: server.address().port,
    close: () => {
      letGo()
      server.close()
    },
  }
}

// ---- The command line

async function readOptions() {
  const text = { type: "string" }
  const flag = { type: "boolean" }
  const names = { "target-host": text, "target-port": text, "bind-port": text, port: text }
  const { values } = parseArgs({
    options: { tcp: flag, "udp-connect": flag, "udp-listen": flag, ...names },
  })
  const port = (name, usual) => {
    const number = Number(values[name] ?? usual)
    if (Number.isInteger(number) && number >= 1 && number <= 65535) return number
    throw new Error(`--${name} needs a port from 1 to 65535.`)
  }
  const page = port("port", 8765)
  if (values["udp-listen"]) return { kind: "udp", port: page, bindPort: port("bind-port", 14550) }
  if (!values.tcp && !values["udp-connect"]) {
    throw new Error("Say which way leads to the vehicle: --tcp, --udp-connect or --udp-listen.")
  }
  if (!values["target-host"]) throw new Error("--target-host needs the vehicle's address.")
  const { address: host } = await lookup(values["target-host"], { family: 4 })
  return values.tcp
    ? { kind: "tcp", port: page, target: { host, port: port("target-port", 5760) } }
    : {
        kind: "udp",
        port: page,
        target: { host, port: port("target-port", 14550) },
        bindPort: port("bind-port", 14551),
      }
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? "").href) {
  try {
    const { port } = await startBridge(await readOptions())
    console.log(`WebSocket: ws://127.0.0.1:${port}/   (Ctrl+C ends the bridge)`)
  } catch (error) {
    console.error(error.message)
    process.exitCode = 1
  }
}
