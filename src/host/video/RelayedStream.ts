// One camera with its one decoder, and everybody who watches it. It ends with its last watcher, its decoder or its
// pictures; whether to start again is the watchers' affair.
import type { ChildProcess } from "node:child_process"
import type { WebSocket } from "ws"
import type { VideoRelayStatus } from "../../contracts/desktop"
import { endProcess, explainExit, hasNewSize, SOCKET_TIMEOUT_MS } from "./ffmpeg"
import { MjpegFrameSplitter } from "./MjpegFrameSplitter"

export type FrameTimeouts = { readonly firstFrameTimeout: number; readonly idleFrameTimeout: number }

export const CLOSE_CODES = { refused: 1008, streamEnded: 1011, full: 1013 } as const

const WATCHDOG_MS = 1000
/**
 * Each time that ffmpeg gives up waiting for a silent camera, it hands out one old picture that it was still
 * holding. So a picture after a gap of about that length is no sign of life; the next one is.
 */
const LEFTOVER_AFTER_MS = SOCKET_TIMEOUT_MS - 1000
const KEPT_ERROR_OUTPUT = 4096
const INTERRUPTED = "视频已中断，正在等待重连。"
const QUEUE_BYTES = 1024 * 1024

export function sendStatus(client: WebSocket, state: VideoRelayStatus["state"], message: string): void {
  client.send(JSON.stringify({ type: "status", state, message } satisfies VideoRelayStatus))
}

export class RelayedStream {
  readonly #child: ChildProcess
  readonly #onEnded: () => void
  readonly #clients = new Set<WebSocket>()
  readonly #splitter = new MjpegFrameSplitter()
  readonly #timer: NodeJS.Timeout
  #stopped = false
  /** The latest picture, for whoever joins later. */
  #frame: Buffer | undefined
  /** Before the first picture, the time of the start. */
  #lastFrameMs = performance.now()
  /** Like the above, but leftovers count too. */
  #lastOutputMs = 0
  #stderr = ""

  constructor(child: ChildProcess, timeouts: FrameTimeouts, onEnded: () => void) {
    this.#child = child
    this.#onEnded = onEnded
    this.#timer = setInterval(() => this.#watch(timeouts), WATCHDOG_MS).unref()
    child.stdout?.on("data", chunk => this.#read(chunk))
    child.stderr?.on("data", chunk => {
      this.#stderr = (this.#stderr + chunk).slice(-KEPT_ERROR_OUTPUT)
      // Its watchers connect again, and then get the new size.
      if (hasNewSize(this.#stderr)) this.end(INTERRUPTED)
    })
    child.on("error", () => this.end("无法启动 FFmpeg，请检查本地视频中继安装。"))
    // At its exit, its last words may still be on their way.
    child.on("close", () => this.end(explainExit(this.#stderr)))
  }

  join(client: WebSocket): void {
    this.#clients.add(client)
    sendStatus(client, "connecting", "正在连接摄像头…")
    if (this.#frame) client.send(this.#frame)
    client.on("close", () => {
      this.#clients.delete(client)
      if (this.#clients.size === 0) this.end("视频已停止。")
    })
  }

  end(reason: string): void {
    if (this.#stopped) return
    this.#stopped = true
    clearInterval(this.#timer)
    this.#onEnded()
    endProcess(this.#child)
    for (const client of this.#clients) {
      sendStatus(client, "error", reason)
      client.close(CLOSE_CODES.streamEnded, "Stream ended")
    }
    this.#clients.clear()
  }

  #read(chunk: Buffer): void {
    if (this.#stopped) return
    try {
      for (const image of this.#splitter.push(chunk)) this.#pass(image)
    } catch {
      this.end("视频帧过大或格式异常。")
    }
  }

  /** A client that is behind misses the picture, and holds up nobody. */
  #pass(image: Buffer): void {
    const gapMs = performance.now() - this.#lastOutputMs
    this.#lastOutputMs += gapMs
    if (this.#frame && gapMs > LEFTOVER_AFTER_MS) return
    this.#frame = image
    this.#lastFrameMs = this.#lastOutputMs
    const allowed = Math.max(QUEUE_BYTES, 2 * image.length)
    for (const client of this.#clients) {
      if (client.readyState === client.OPEN && client.bufferedAmount < allowed) client.send(image)
    }
  }

  #watch({ firstFrameTimeout, idleFrameTimeout }: FrameTimeouts): void {
    const quietMs = performance.now() - this.#lastFrameMs
    if (!this.#frame && quietMs > firstFrameTimeout) this.end("等待视频超时，请检查 RTSP 地址和网络。")
    if (this.#frame && quietMs > idleFrameTimeout) this.end(INTERRUPTED)
  }
}
