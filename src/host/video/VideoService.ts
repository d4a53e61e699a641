// The host's side of the camera streams: their list in a file, the relay, and the one window that shows them
// alone. The relay starts when a page first asks for it, and no decoder runs before a stream plays.
import { join } from "node:path"
import { BROWSER_EDITION_ORIGINS } from "../../basics/outsideAddresses"
import { normalizeVideoStreamConfig, type VideoStreamConfig } from "../../basics/videoStreamConfig"
import type { VideoRelayEndpoint } from "../../contracts/desktop"
import type { RequestHandlers } from "../bridge/answerRequest"
import type { BridgeSender } from "../bridge/BridgeSender"
import { isAtOwnAddress, onlyFor } from "../bridge/senderChecks"
import { readReplacedFile, replaceFile } from "../files/replaceFile"
import type { StartOptions } from "../startOptions"
import type { DesktopShell, DesktopWindow } from "../window/DesktopShell"
import { startVideoRelay, type VideoRelay } from "./VideoRelay"

type VideoOptions = Pick<StartOptions, "userDataFolder" | "serviceOrigin" | "packaged">

/**
 * The bridge name also serves as a test: #videoWindowOf compares a sender's bridge with it.
 */
const VIDEO_WINDOW = {
  title: "Corvane · 视频流",
  width: 1000,
  height: 720,
  bridge: "nimbrelVideo",
  confined: true,
} as const
const MAX_RECORDS = 2000
/**
 * Compared with a string's length, so it counts UTF-16 units, not bytes. Exactly 1,048,576 still
 * passes.
 */
const MAX_FILE_LENGTH = 1024 * 1024

export class VideoService {
  readonly #options: VideoOptions
  readonly #openWindow: DesktopShell["openWindow"]
  readonly #file: string
  /**
   * Holds the start itself, not its result, so that requests arriving together share one relay. A
   * failed start clears it.
   */
  #relay: Promise<VideoRelay> | undefined
  #window: Promise<DesktopWindow> | undefined
  #closing = false

  constructor(options: VideoOptions, openWindow: DesktopShell["openWindow"]) {
    this.#options = options
    this.#openWindow = openWindow
    this.#file = join(options.userDataFolder, "video-streams.json")
  }

  handlers(): RequestHandlers {
    const checked = onlyFor(isAtOwnAddress, "视频窗口来源无效。")
    return {
      "video.load": checked(() => this.#load()),
      "video.save": checked((_sender, streams) => this.#save(streams)),
      "video.endpoint": checked(sender => this.#endpoint(sender)),
      "video.openWindow": checked(sender => this.#showWindow(sender)),
      "video.setAlwaysOnTop": checked((sender, onTop) => this.#setAlwaysOnTop(sender, onTop)),
    }
  }

  /**
   * The flag goes up before the wait, so a request for the endpoint that is still waiting for the
   * same start finds it set and fails. A start that failed leaves nothing to close.
   */
  async close(): Promise<void> {
    this.#closing = true
    const relay = await this.#relay?.catch(() => undefined)
    await relay?.close()
  }

  /**
   * Answers null when there is no file yet, and an empty list when the file holds valid JSON that
   * is no array. map also hands each record's index to the normaliser.
   */
  async #load(): Promise<readonly VideoStreamConfig[] | null> {
    try {
      const text = await readReplacedFile(this.#file)
      if (text === undefined) return null
      if (text.length > MAX_FILE_LENGTH) throw new RangeError(`${text.length} characters`)
      const stored: unknown = JSON.parse(text)
      return Array.isArray(stored) ? stored.map(normalizeVideoStreamConfig) : []
    } catch {
      // A parser quotes the text, which holds passwords.
      throw new Error("无法读取桌面视频配置。")
    }
  }

  async #save(streams: unknown): Promise<void> {
    const isList = Array.isArray(streams) && streams.length <= MAX_RECORDS
    if (!isList || streams.some(stream => typeof stream !== "object" || stream === null)) {
      throw new Error("视频配置无效。")
    }
    // Measured after normalising, on the very text that is written, and against the same limit as
    // in #load.
    const text = JSON.stringify(streams.map(normalizeVideoStreamConfig))
    if (text.length > MAX_FILE_LENGTH) throw new Error("视频配置过大。")
    await replaceFile(this.#file, text)
  }

  async #endpoint(sender: BridgeSender): Promise<VideoRelayEndpoint> {
    if (!this.#closing) this.#relay ??= this.#startRelay()
    const relay = await this.#relay
    // Asked again after the wait, because closing may have begun meanwhile. If it began before any
    // relay was started, there is none here at all.
    if (!relay || this.#closing) throw new Error("视频中继正在关闭。")
    // The relay starts with the service's and the browser edition's origins only, so the asking
    // window's address is added before it learns where to connect.
    relay.allowOrigin(sender.window.address)
    const alwaysOnTop = (await this.#videoWindowOf(sender))?.isAlwaysOnTop() ?? false
    return { url: relay.url, token: relay.token, maxStreams: relay.maxStreams, alwaysOnTop }
  }

  #startRelay(): Promise<VideoRelay> {
    const { packaged, serviceOrigin } = this.#options
    const program = packaged?.platform === "win32" ? "ffmpeg.exe" : "ffmpeg"
    return startVideoRelay({
      allowedOrigins: [serviceOrigin, ...BROWSER_EDITION_ORIGINS].filter(origin => origin !== ""),
      ...(packaged && { ffmpegPath: join(packaged.resourcesFolder, "video", program) }),
    }).catch(failure => {
      // Without this, the rejected promise would stay and every later request would fail with it;
      // now the next one starts afresh.
      this.#relay = undefined
      throw failure
    })
  }

  async #showWindow({ window: asking }: BridgeSender): Promise<void> {
    if (this.#window) return (await this.#window).show()
    const forget = () => {
      // A window that closes late must not make the service forget a newer one.
      if (this.#window === opening) this.#window = undefined
    }
    const address = new URL("video.html", asking.address).href
    const opening = this.#openWindow({ ...VIDEO_WINDOW, address }).then(async window => {
      window.onClosed(forget)
      // Where the browser can't, the window is an ordinary one, and its check box says so.
      await window.setAlwaysOnTop(true).catch(() => undefined)
      return window
    })
    // Set before anything is awaited, so a second request during the opening joins it instead of
    // opening another window.
    this.#window = opening
    // Clears a failed opening so that the next request can try again; the asker still gets the
    // failure from the await below.
    opening.catch(forget)
    await opening
  }

  async #setAlwaysOnTop(sender: BridgeSender, onTop: unknown): Promise<boolean> {
    const window = await this.#videoWindowOf(sender)
    if (!window || typeof onTop !== "boolean") throw new Error("只有独立视频窗口可以更改置顶。")
    await window.setAlwaysOnTop(onTop)
    // Read back from the window, so the answer is its real state and not merely what was asked
    // for.
    return window.isAlwaysOnTop()
  }

  async #videoWindowOf(sender: BridgeSender): Promise<DesktopWindow | undefined> {
    // The bridge is compared first, so a sender with another bridge never waits for a window that
    // is still opening. The comparison below then demands the very same window.
    const window = sender.window.bridge === VIDEO_WINDOW.bridge ? await this.#window : undefined
    return window === sender.window ? window : undefined
  }
}
