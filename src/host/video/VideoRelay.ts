// Turns RTSP cameras into pictures that a page can draw. A page opens a WebSocket on the loopback address, sends
// the relay's token and one camera's address, and from then on gets one JPEG image in each binary message.
import { type ChildProcess, type SpawnOptions, spawn } from "node:child_process"
import { createHash, randomBytes, timingSafeEqual } from "node:crypto"
import { createServer, type IncomingMessage } from "node:http"
import type { Duplex } from "node:stream"
import { setTimeout as pause } from "node:timers/promises"
import { type WebSocket, WebSocketServer } from "ws"
import { errorText } from "../../basics/errorText"
import { listen } from "../web/listen"
import { buildFfmpegArgs, endProcess, validateRtspUrl } from "./ffmpeg"
import { CLOSE_CODES, type FrameTimeouts, RelayedStream, sendStatus } from "./RelayedStream"
import { answerRelayRequest } from "./relayPages"

export type VideoRelayOptions = FrameTimeouts & {
  readonly ffmpegPath: string
  /**
   * With 0 the system picks a free port, which url then shows.
   */
  readonly port: number
  readonly token: string
  /** Addresses of the pages that may connect. Only their origins count. */
  readonly allowedOrigins: readonly string[]
  /** Of different cameras at the same time. */
  readonly maxStreams: number
  /**
   * Must return a child with piped output, since RelayedStream reads its pictures and errors from
   * there.
   */
  readonly spawnProcess: (program: string, args: string[], options: SpawnOptions) => ChildProcess
}

/**
 * Counted over all cameras together, including clients that haven't sent their message yet.
 */
const MAX_CLIENTS = 256
const MAX_MESSAGE_BYTES = 8192
const START_WITHIN_MS = 5000
const PROCESSES_END_MS = 2000

/**
 * The relay is listening when this resolves, so its url is complete. Given options replace the
 * defaults, even where a key is present but undefined. Without allowedOrigins no page gets in
 * until allowOrigin is called.
 */
export async function startVideoRelay(options: Partial<VideoRelayOptions> = {}): Promise<VideoRelay> {
  const relay = new VideoRelay({
    ffmpegPath: process.env.FFMPEG_PATH || "ffmpeg",
    port: 0,
    token: randomBytes(24).toString("base64url"),
    allowedOrigins: [],
    maxStreams: 16,
    spawnProcess: spawn,
    firstFrameTimeout: 20_000,
    idleFrameTimeout: 12_000,
    ...options,
  })
  await relay.listen()
  return relay
}

export class VideoRelay {
  readonly token: string
  readonly maxStreams: number
  readonly #options: VideoRelayOptions
  readonly #server = createServer()
  /**
   * Has no server of its own, so #admit can refuse a request before any WebSocket exists. JPEG
   * images are compressed already, and deflating them again would cost time for almost nothing.
   */
  readonly #sockets = new WebSocketServer({
    noServer: true,
    maxPayload: MAX_MESSAGE_BYTES,
    perMessageDeflate: false,
  })
  readonly #origins = new Set<string>()
  /** By the digest of the camera's address. */
  readonly #streams = new Map<string, RelayedStream>()
  /** Also those that were asked to end and haven't yet. */
  readonly #processes = new Set<ChildProcess>()
  /**
   * Empty until listen() has finished, and url is unusable until then.
   */
  #host = ""
  #closed = false

  constructor(options: VideoRelayOptions) {
    const { token, maxStreams } = options
    if (!Number.isInteger(maxStreams) || maxStreams < 1 || maxStreams > 128) {
      throw new RangeError("maxStreams must be 1–128")
    }
    this.#options = options
    this.token = token
    this.maxStreams = maxStreams
    for (const address of options.allowedOrigins) this.allowOrigin(address)
    this.#server.on("upgrade", (request, socket, head) => this.#admit(request, socket, head))
    this.#server.on("request", (request, response) => {
      // Gathered anew for each request, because the host is known only after listening and the
      // number of streams changes.
      const facts = { host: this.#host, url: this.url, token, streams: this.#streams.size, maxStreams }
      answerRelayRequest(facts, request, response)
    })
  }

  get url(): string {
    return `ws://${this.#host}/video`
  }

  async listen(): Promise<void> {
    this.#host = `127.0.0.1:${await listen(this.#server, this.#options.port)}`
  }

  /**
   * Keeps only scheme, host and port, so any page of that origin may connect. Throws if the
   * address can't be parsed.
   */
  allowOrigin(address: string): void {
    this.#origins.add(new URL(address).origin)
  }

  /**
   * There can be more processes than streams, as a stream is forgotten at once when it ends but
   * its process only when it closes.
   */
  getStats(): { readonly streams: number; readonly clients: number; readonly processes: number } {
    return {
      streams: this.#streams.size,
      clients: this.#sockets.clients.size,
      processes: this.#processes.size,
    }
  }

  /**
   * Streams end first, so that their status is sent before the connections are cut. Ending one
   * removes it from the map during the loop, which a Map allows. Processes then get up to two
   * seconds to close, and those still left are told to end once more. A second call returns at
   * once without waiting.
   */
  async close(): Promise<void> {
    if (this.#closed) return
    this.#closed = true
    for (const stream of this.#streams.values()) stream.end("中继已关闭。")
    for (const client of this.#sockets.clients) client.terminate()
    this.#sockets.close()
    this.#server.closeAllConnections()
    this.#server.close()
    const ends = [...this.#processes].map(child => new Promise(resolve => child.once("close", resolve)))
    await Promise.race([Promise.all(ends), pause(PROCESSES_END_MS, undefined, { ref: false })])
    for (const child of this.#processes) endProcess(child)
  }

  #admit(request: IncomingMessage, socket: Duplex, head: Buffer): void {
    // Whoever is refused may break off at any moment. Unheard, that would end the whole host.
    socket.on("error", () => socket.destroy())
    const { host, origin = "" } = request.headers
    // The host must be the very address and port that the relay listens on, so a request that came
    // by another name is refused. A missing origin becomes an empty text, which no parsed address
    // yields.
    const isKnown = request.url === "/video" && host === this.#host && this.#origins.has(origin)
    if (this.#closed || !isKnown || this.#sockets.clients.size >= MAX_CLIENTS) {
      socket.end("HTTP/1.1 403 Forbidden\r\nConnection: close\r\n\r\n")
      return
    }
    this.#sockets.handleUpgrade(request, socket, head, client => this.#serve(client))
  }

  /** A client has one message to say. */
  #serve(client: WebSocket): void {
    const late = setTimeout(
      () => client.close(CLOSE_CODES.refused, "Authentication required"),
      START_WITHIN_MS,
    )
    // A second message closes the connection, even while pictures are flowing.
    let hasSpoken = false
    client.on("close", () => clearTimeout(late))
    // An error event without a listener would be thrown, for instance after a message over the
    // size limit. The close that follows does the tidying.
    client.on("error", () => undefined)
    client.on("message", (data, isBinary) => {
      clearTimeout(late)
      // A message can still arrive after the time limit has begun to close the client; it must not
      // start a decoder.
      if (hasSpoken || isBinary || client.readyState !== client.OPEN) client.close(CLOSE_CODES.refused)
      else this.#start(client, data.toString())
      hasSpoken = true
    })
  }

  /**
   * The token is checked before the address is looked at. A wrong token gives "denied", while
   * broken JSON, a bad address or a failure to start the decoder gives "invalid". Only a client
   * that was handed to #join skips the close at the end.
   */
  #start(client: WebSocket, text: string): void {
    try {
      const message = JSON.parse(text)
      if (message?.type === "start" && this.#isToken(message.token)) {
        this.#join(client, validateRtspUrl(message.url))
        return
      }
      sendStatus(client, "denied", "本地中继连接码无效。")
    } catch (failure) {
      sendStatus(client, "invalid", errorText(failure, "请输入有效的 RTSP 地址。"))
    }
    client.close(CLOSE_CODES.refused)
  }

  #isToken(token: unknown): boolean {
    if (typeof token !== "string") return false
    const [given, own] = [Buffer.from(token), Buffer.from(this.token)]
    // timingSafeEqual throws on unequal lengths, so these are compared first, in bytes rather than
    // characters.
    return given.length === own.length && timingSafeEqual(given, own)
  }

  #join(client: WebSocket, address: string): void {
    const key = createHash("sha256").update(address).digest("hex")
    // Only a new camera can hit the limit. With 16 streams running, a 17th camera is turned away,
    // but another watcher of a running one still joins.
    if (!this.#streams.has(key) && this.#streams.size >= this.maxStreams) {
      sendStatus(client, "error", `中继最多同时解码 ${this.maxStreams} 路视频，请停止其他流后重试。`)
      client.close(CLOSE_CODES.full)
      return
    }
    const stream = this.#streams.get(key) ?? this.#openStream(key, address)
    stream.join(client)
  }

  /**
   * The caller must join a client right away, since the stream counts on its last watcher leaving
   * to end it.
   */
  #openStream(key: string, address: string): RelayedStream {
    const { spawnProcess, ffmpegPath } = this.#options
    const child = spawnProcess(ffmpegPath, buildFfmpegArgs(address), {
      stdio: ["ignore", "pipe", "pipe"],
      windowsHide: true,
    })
    this.#processes.add(child)
    child.on("close", () => this.#processes.delete(child))
    // A stream reports its end once and before its key can be used again, so this never removes a
    // successor.
    const stream = new RelayedStream(child, this.#options, () => this.#streams.delete(key))
    this.#streams.set(key, stream)
    return stream
  }
}
