// Shows one camera: asks the relay for it, draws its pictures, and connects again by itself when they stop. A picture
// on the canvas is always a live one; without a connection the canvas is black.

import { errorText } from "../../basics/errorText"
import { isRecord } from "../../basics/records"
import { steadyNowMs } from "../../basics/steadyClock"
import { type IsCurrent, Turns } from "../../basics/Turns"
import type { VideoStreamConfig } from "../../basics/videoStreamConfig"
import { PlayerSurface } from "./PlayerSurface"
import { resolveVideoEndpoint, VIDEO_RELAY_EVENT, type VideoRelaySettings } from "./relayAccess"

const CONNECT_MS = 25_000
const MAX_DELAY_S = 15

type Connection = {
  readonly socket: WebSocket
  readonly isCurrent: IsCurrent
  readonly startedMs: number
  /** After "ended" and "refused" the relay closes the connection. A refusal would only be repeated. */
  phase: "open" | "ended" | "refused"
}

export const createVideoPlayer = (container: HTMLElement, config: VideoStreamConfig): VideoPlayer =>
  new VideoPlayer(container, config)

export class VideoPlayer {
  readonly #surface: PlayerSurface
  readonly #turns = new Turns()
  #config: VideoStreamConfig
  #socket: WebSocket | undefined
  /** The time-out of a connection, or the delay before the next. */
  #timer: ReturnType<typeof setTimeout> | undefined
  #failedAttempts = 0
  #decoding = false
  #closed = false

  constructor(container: HTMLElement, config: VideoStreamConfig) {
    this.#surface = new PlayerSurface(container)
    this.#config = config
    addEventListener(VIDEO_RELAY_EVENT, this.#startOver)
    void this.#connect()
  }

  update(config: VideoStreamConfig): void {
    const before = this.#config
    this.#config = config
    if (config.url !== before.url || config.enabled !== before.enabled) this.#startOver()
  }

  close(): void {
    this.#closed = true
    this.#tearDown()
    removeEventListener(VIDEO_RELAY_EVENT, this.#startOver)
    this.#surface.remove()
  }

  readonly #startOver = (): void => {
    this.#failedAttempts = 0
    this.#surface.forgetFailure()
    void this.#connect()
  }

  #tearDown(): IsCurrent {
    clearTimeout(this.#timer)
    this.#socket?.close()
    this.#socket = undefined
    this.#surface.blank()
    return this.#turns.begin()
  }

  async #connect(): Promise<void> {
    const isCurrent = this.#tearDown()
    if (this.#closed) return
    if (!this.#config.enabled) return this.#surface.show("stopped", "已停止")
    if (!this.#config.url) return this.#surface.show("error", "请填写 RTSP 地址")
    this.#surface.show("waiting", "正在连接本地中继…")
    try {
      const endpoint = await resolveVideoEndpoint()
      if (isCurrent()) this.#open(endpoint, isCurrent)
    } catch (failure) {
      if (isCurrent()) this.#surface.show("error", errorText(failure, "请先配置本地视频中继。"))
    }
  }

  #open({ url, token }: VideoRelaySettings, isCurrent: IsCurrent): void {
    const socket = openSocket(url)
    const connection: Connection = { socket, isCurrent, startedMs: steadyNowMs(), phase: "open" }
    this.#socket = socket
    this.#timer = setTimeout(() => {
      this.#surface.showFailure("连接超时，请启动本地中继并允许浏览器访问本地网络。")
      this.#lose(connection)
    }, CONNECT_MS)
    socket.onopen = () => socket.send(JSON.stringify({ type: "start", token, url: this.#config.url }))
    socket.onmessage = ({ data }) => {
      if (!isCurrent()) return
      if (typeof data === "string") this.#takeStatus(connection, data)
      else void this.#takePicture(connection, data)
    }
    socket.onerror = () => {
      if (isCurrent()) this.#surface.showFailure("无法连接中继，请检查程序是否运行及本地网络访问权限。")
    }
    socket.onclose = () => {
      if (isCurrent()) this.#lose(connection)
    }
  }

  #takeStatus(connection: Connection, text: string): void {
    const { type, state, message } = parseRecord(text)
    if (type !== "status" || typeof message !== "string") return
    if (state === "connecting") {
      this.#surface.show(state, message)
    } else if (state === "error") {
      connection.phase = "ended"
      this.#surface.showFailure(message)
    } else if (state === "denied" || state === "invalid") {
      connection.phase = "refused"
      this.#surface.forgetFailure()
      this.#surface.show(state, message)
    }
  }

  /** Pictures that come while one is being decoded are dropped, so a slow display never falls behind. */
  async #takePicture(connection: Connection, image: Blob): Promise<void> {
    if (this.#decoding) return
    this.#decoding = true
    const picture = await createImageBitmap(image).catch(() => undefined)
    this.#decoding = false
    try {
      if (!connection.isCurrent() || connection.phase !== "open") return
      if (!picture) return this.#surface.show("error", "视频帧无法解码")
      clearTimeout(this.#timer)
      this.#failedAttempts = 0
      this.#surface.draw(picture)
    } finally {
      picture?.close()
    }
  }

  #lose({ phase, startedMs }: Connection): void {
    this.#tearDown()
    if (phase === "refused") return
    this.#failedAttempts += 1
    const delayS = Math.min(MAX_DELAY_S, 2 ** this.#failedAttempts)
    if (steadyNowMs() - startedMs >= CONNECT_MS) this.#failedAttempts = 1
    this.#surface.show("error", `视频连接中断，${delayS} 秒后重连…`)
    this.#timer = setTimeout(() => void this.#connect(), delayS * 1000)
  }
}

function openSocket(url: string): WebSocket {
  try {
    return new WebSocket(url)
  } catch {
    throw new Error("无法连接本地中继，请检查地址和浏览器权限。")
  }
}

function parseRecord(text: string): Readonly<Record<string, unknown>> {
  try {
    const value: unknown = JSON.parse(text)
    return isRecord(value) ? value : {}
  } catch {
    return {}
  }
}
