// Where corrections come from: a base receiver on a serial port, an NTRIP caster, a WebSocket bridge, or a file.
// One source at a time. A caster's credentials go into its request and nowhere else.
import { errorText } from "../../basics/errorText"
import type { DesktopBridge } from "../../contracts/desktop"
import type { Transport } from "../../contracts/link"
import type { Scheduler } from "../../contracts/Scheduler"
import { NativeSocketTransport } from "../../runtime/links/NativeSocketTransport"
import { type SerialLinkInUse, WebSerialTransport } from "../../runtime/links/WebSerialTransport"
import { CorrectionFeed } from "./CorrectionFeed"
import { buildGgaSentence, type Caster, checkCaster } from "./ntrip"
import { PositioningController } from "./PositioningController"

type SerialSource = { readonly kind: "serial"; readonly path: string; readonly baud: number }

type NtripSource = Caster & {
  readonly kind: "ntrip"
  /** Tell the caster this position. */
  readonly gga: boolean
  readonly latitude: number
  readonly longitude: number
  readonly altitude: number
}

export type CorrectionSourceConfig =
  SerialSource | NtripSource | { readonly kind: "websocket"; readonly url: string }

export type SerialPortChoice = { readonly id: string; readonly label: string }

export type PositioningPlatform = {
  readonly browserScheduler: Scheduler
  readonly getDesktopBridge: () => Partial<Pick<DesktopBridge, "socket" | "listSerialPorts">> | undefined
  readonly devices: { readonly getWebSerialNavigator: () => Pick<Serial, "requestPort"> | undefined }
  readonly files: { readonly readBytes: (file: Blob) => Promise<Uint8Array> }
}

/** A source that has passed its checks, and is not connected yet. */
type CheckedSource = { readonly label: string; readonly open: (feed: CorrectionFeed) => Promise<void> }

const LARGEST_FILE = 4 * 1024 * 1024
const FILE_SLICE_BYTES = 4096

/** The adapter, with a new controller as its `session`. A base may not use the port that `currentVehicleLink` names. */
export function createPositioningAdapter(
  platform: PositioningPlatform,
  currentVehicleLink: () => SerialLinkInUse,
): PositioningAdapter {
  return new PositioningAdapter(platform, currentVehicleLink)
}

export class PositioningAdapter {
  readonly session: PositioningController
  readonly #platform: PositioningPlatform
  readonly #currentVehicleLink: () => SerialLinkInUse
  /** In a plain browser: the port that the user has granted for the base. */
  #grantedPort: SerialPort | undefined
  #isStarting = false

  constructor(platform: PositioningPlatform, currentVehicleLink: () => SerialLinkInUse) {
    this.session = new PositioningController(platform.browserScheduler)
    this.#platform = platform
    this.#currentVehicleLink = currentVehicleLink
  }

  get desktop(): boolean {
    return this.#platform.getDesktopBridge() !== undefined
  }

  async ports(): Promise<readonly SerialPortChoice[]> {
    const bridge = this.#platform.getDesktopBridge()
    if (!bridge) return this.#grantedPort ? [{ id: "web", label: "已授权的基站串口" }] : []
    return ((await bridge.listSerialPorts?.()) ?? []).map(({ path, friendlyName, manufacturer }) => ({
      id: path,
      label: [path, friendlyName || manufacturer].filter(Boolean).join(" · "),
    }))
  }

  /** Lets the browser ask the user for the base's port. */
  async authorize(): Promise<readonly SerialPortChoice[]> {
    this.#grantedPort = await this.#platform.devices.getWebSerialNavigator()?.requestPort()
    return this.ports()
  }

  /** Completes when the source is connected. What goes wrong later ends the run, and is the controller's error. */
  async start(config: CorrectionSourceConfig): Promise<void> {
    const { connected, stale, injection } = this.session.getSnapshot()
    if (this.#isStarting || injection.active) throw new Error("请先停止当前差分连接。")
    if (!connected || stale) throw new Error("请先连接飞控。")
    const { label, open } = this.#check(config)
    const feed = new CorrectionFeed(this.session, label)
    this.#isStarting = true
    try {
      await open(feed)
    } catch (failure) {
      feed.fail(errorText(failure, "差分来源连接失败。"))
      throw failure
    } finally {
      this.#isStarting = false
    }
  }

  /** Sends the whole file once, as fast as the link takes it. */
  async file(file: Blob): Promise<void> {
    const { session } = this
    if (file.size > LARGEST_FILE) throw new Error("RTCM 文件最多 4 MiB。")
    const { identity, injection } = session.getSnapshot()
    if (injection.active) throw new Error("请先停止实时来源。")
    const bytes = await this.#platform.files.readBytes(file)
    if (session.getSnapshot().identity !== identity) throw new Error("读取文件时连接改变。")
    const token = session.startInjection("RTCM 文件（一次性）")
    try {
      for (let at = 0; at < bytes.length; at += FILE_SLICE_BYTES)
        await session.inject(bytes.subarray(at, at + FILE_SLICE_BYTES), token)
      const { active, frames } = session.getSnapshot().injection
      // A run that was stopped in its last slice has not sent the whole file either.
      if (!active) throw new Error("差分注入已停止。")
      if (frames === 0) throw new Error("文件不包含完整且 CRC 正确的 RTCM3 帧。")
    } finally {
      session.stopInjection(token)
    }
  }

  stop(): void {
    this.session.stopInjection()
  }

  #check(config: CorrectionSourceConfig): CheckedSource {
    if (config.kind === "ntrip") return this.#checkCaster(config)
    if (config.kind === "websocket")
      return { label: "RTCM WebSocket", open: feed => feed.fromWebSocket(config.url) }
    if (config.kind !== "serial") throw new Error("未知差分来源。")
    const transport = this.#baseTransport(config)
    return { label: "串口基站", open: feed => feed.fromTransport(transport) }
  }

  #baseTransport({ path, baud: baudRate }: SerialSource): Transport {
    const bridge = this.#platform.getDesktopBridge()?.socket
    const port = this.#grantedPort
    const inUse = this.#currentVehicleLink()
    const isVehicles = bridge ? inUse.path?.toLowerCase() === path.toLowerCase() : port && port === inUse.port
    if (isVehicles) throw new Error("基站必须使用独立串口，不能占用当前飞控连接。")
    if (!Number.isInteger(baudRate) || baudRate < 1200 || baudRate > 4_000_000)
      throw new Error("串口波特率无效。")
    if (bridge)
      return new NativeSocketTransport("rtk-base", { bridge, kind: "native-serial", path, baudRate })
    if (!port) throw new Error("请先授权基站串口。")
    return new WebSerialTransport("rtk-base", { port, baudRate })
  }

  #checkCaster(caster: NtripSource): CheckedSource {
    const bridge = this.#platform.getDesktopBridge()?.socket
    if (!bridge) throw new Error("NTRIP 原生 TCP 连接请使用桌面端；网页可连接 RTCM WebSocket 网桥。")
    checkCaster(caster)
    const { host, port: remotePort, gga, latitude, longitude, altitude } = caster
    const position = gga
      ? () => buildGgaSentence(latitude, longitude, altitude, this.session.clock.nowUnixMs())
      : undefined
    // A position that is none fails now, before anything is connected.
    position?.()
    // The brackets of an IPv6 address belong into the request alone.
    const remoteHost = host.replace(/^\[(.*)\]$/, "$1")
    const transport = new NativeSocketTransport("rtk-ntrip", { bridge, kind: "tcp", remoteHost, remotePort })
    return { label: "NTRIP", open: feed => feed.fromCaster(transport, caster, position) }
  }
}
