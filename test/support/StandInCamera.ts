// An RTSP camera that sends a recorded stream round and round: a white ball that moves on black. It has the path
// "/live" and whatever lies below it.
import { readFileSync } from "node:fs"
import { createServer, type Socket } from "node:net"
import { listen } from "../../src/host/web/listen"

const RATES = { "640x360": 25, "1920x1080": 30 }
const TICKS_PER_MS = 90
const DESCRIPTION = ["v=0", "o=- 1 1 IN IP4 127.0.0.1", "s=Camera", "t=0 0", "m=video 0 RTP/AVP 96"]
  .concat(
    "c=IN IP4 0.0.0.0",
    "a=rtpmap:96 H264/90000",
    "a=fmtp:96 packetization-mode=1",
    "a=control:stream=0",
    "",
  )
  .join("\r\n")

export class StandInCamera {
  /** "user:password", where it wants one. */
  login: string | undefined
  /** Keeps its connections and sends no pictures. */
  silent = false
  /** How wrong the time stamp of the next picture is. */
  clockErrorMs = (): number => 0
  /** Those that were told to play and are still there. */
  readonly viewers = new Set<Socket>()
  readonly #sockets = new Set<Socket>()
  readonly #server = createServer({ noDelay: true }, socket => this.#serve(socket))
  #pictures: readonly Buffer[][] = []
  #periodMs = 0

  constructor(size: keyof typeof RATES = "640x360") {
    this.show(size)
  }

  /** Also in the middle of a stream. */
  show(size: keyof typeof RATES): void {
    this.#pictures = splitPictures(readFileSync(new URL(`../recordings/camera-${size}.bin`, import.meta.url)))
    this.#periodMs = 1000 / RATES[size]
  }

  /** Answers its address. */
  async start(): Promise<string> {
    return `rtsp://127.0.0.1:${await listen(this.#server, 0)}/live`
  }

  close(): void {
    for (const socket of this.#sockets) socket.destroy()
    this.#server.close()
  }

  #serve(socket: Socket): void {
    this.#sockets.add(socket)
    socket.on("error", () => socket.destroy())
    socket.on("close", () => this.viewers.delete(socket))
    socket.on("data", data => {
      const request = data.toString("latin1")
      const [, method, address = "", number] = /([A-Z_]+) (rtsp:\S+) RTSP.*?CSeq: (\d+)/s.exec(request) ?? []
      if (!method) return
      const [status, ...rest] = this.#answer(method, address, request)
      socket.write([`RTSP/1.0 ${status}`, `CSeq: ${number}`, ...rest].join("\r\n"))
      if (method === "PLAY") this.#play(socket)
    })
  }

  #answer(method: string, address: string, request: string): string[] {
    if (this.login && !request.includes(`Basic ${btoa(this.login)}\r`)) {
      return ["401 Unauthorized", 'WWW-Authenticate: Basic realm="camera"', "", ""]
    }
    if (method === "DESCRIBE" && !address.includes("/live")) return ["404 Not Found", "", ""]
    if (method === "DESCRIBE") return ["200 OK", `Content-Length: ${DESCRIPTION.length}`, "", DESCRIPTION]
    return ["200 OK", "Session: 1", "Transport: RTP/AVP/TCP;unicast;interleaved=0-1", "", ""]
  }

  #play(socket: Socket): void {
    this.viewers.add(socket)
    const startMs = performance.now()
    let [sent, sequence] = [0, 0]
    const sendDue = () => {
      for (; sent * this.#periodMs <= performance.now() - startMs; sent++) {
        if (this.silent) continue
        const ticks = (10_000 + sent * this.#periodMs + this.clockErrorMs()) * TICKS_PER_MS
        for (const recorded of this.#pictures[sent % this.#pictures.length] ?? []) {
          const packet = Buffer.from(recorded)
          packet.writeUInt16BE(sequence++ & 0xffff, 6)
          packet.writeUInt32BE(ticks >>> 0, 8)
          socket.write(packet)
        }
      }
    }
    const timer = setInterval(sendDue, 4)
    socket.on("close", () => clearInterval(timer))
  }
}

/** Each packet is "$", a channel, a length, then RTP, whose marker bit ends a picture. */
function splitPictures(recording: Buffer): Buffer[][] {
  const pictures: Buffer[][] = [[]]
  for (let at = 0; at < recording.length; at += 4 + recording.readUInt16BE(at + 2)) {
    pictures.at(-1)?.push(recording.subarray(at, at + 4 + recording.readUInt16BE(at + 2)))
    if (recording.readUInt8(at + 5) & 0x80) pictures.push([])
  }
  return pictures.slice(0, -1)
}
