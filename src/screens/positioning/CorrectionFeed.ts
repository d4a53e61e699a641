// One connection to a live source of corrections, from its start until its injection run ends. Whatever the source
// still says or does after that is ignored.
import { errorText } from "../../basics/errorText"
import type { Transport } from "../../contracts/link"
import { buildNtripRequest, type Caster, NtripStreamDecoder } from "./ntrip"
import type { PositioningController } from "./PositioningController"

const FIRST_DATA_MS = 15_000
const GGA_PERIOD_MS = 10_000

export class CorrectionFeed {
  readonly #session: PositioningController
  readonly #token: number
  readonly #stopWaitingForData: () => void
  /** What the end of the run undoes. */
  readonly #undo: (() => void)[] = []
  #isStopped = false
  #hasFailed = false

  /** Begins the run. From here on the screen shows it as active. */
  constructor(session: PositioningController, label: string) {
    this.#session = session
    this.#token = session.startInjection(label, () => this.#stop())
    const silent = () => this.fail("差分来源 15 秒内未返回数据，请检查基站输出或服务设置。")
    const timer = session.clock.schedule(silent, FIRST_DATA_MS)
    this.#stopWaitingForData = () => timer.cancel()
    this.#undo.push(this.#stopWaitingForData)
  }

  /** Ends the run with these words, unless it has ended already. */
  fail(message: string): void {
    if (this.#isStopped) return
    this.#hasFailed = true
    this.#session.sourceFailed(message, this.#token)
  }

  async fromTransport(transport: Transport, decode = (bytes: Uint8Array) => bytes): Promise<void> {
    this.#undo.push(
      transport.onFrame(bytes => this.#take(bytes, decode)),
      transport.onStatus(({ kind }) => {
        if (kind === "error" || kind === "disconnected") this.fail("差分来源连接已断开。")
      }),
      () => void transport.disconnect().catch(() => {}),
    )
    try {
      await transport.connect()
    } catch (failure) {
      // A connect that the user has broken off has not failed.
      if (this.#hasFailed || !this.#isStopped) throw failure
    }
    if (this.#isStopped) await transport.disconnect().catch(() => {})
  }

  /** `position` gives a GGA sentence, for a caster that wants to know where the vehicle is. */
  async fromCaster(
    transport: Transport,
    caster: Caster,
    position: (() => string) | undefined,
  ): Promise<void> {
    const decoder = new NtripStreamDecoder()
    const say = (text: string) => transport.send(new TextEncoder().encode(text))
    await this.fromTransport(transport, bytes => decoder.push(bytes))
    if (!this.#isStopped) await say(buildNtripRequest(caster))
    if (this.#isStopped || !position) return
    const tellPosition = () => say(position()).catch(() => this.fail("GGA 发送失败。"))
    const timer = this.#session.clock.repeat(tellPosition, GGA_PERIOD_MS)
    this.#undo.push(() => timer.cancel())
    await tellPosition()
  }

  /** Completes when the bridge has answered, or the run has ended. */
  async fromWebSocket(url: string): Promise<void> {
    const { protocol, username, password, href } = new URL(url)
    if (!["ws:", "wss:"].includes(protocol) || username || password)
      throw new Error("请填写 ws:// 或 wss:// 网桥地址。")
    const socket = new WebSocket(href)
    socket.binaryType = "arraybuffer"
    socket.onmessage = ({ data }) => {
      if (data instanceof ArrayBuffer) this.#take(new Uint8Array(data))
      else this.fail("网桥必须提供二进制 RTCM 数据。")
    }
    socket.onerror = () => this.fail("RTCM 网桥连接失败。")
    socket.onclose = () => this.fail("RTCM 网桥已断开。")
    await new Promise<void>(resolve => {
      socket.onopen = () => resolve()
      this.#undo.push(() => socket.close(), resolve)
    })
  }

  #take(received: Uint8Array, decode = (bytes: Uint8Array) => bytes): void {
    if (this.#isStopped) return
    try {
      const bytes = decode(received)
      if (bytes.length === 0) return
      this.#stopWaitingForData()
      // What fails in there has ended the run already, with words of its own.
      this.#session.inject(bytes, this.#token).catch(() => {})
    } catch (failure) {
      this.fail(errorText(failure, "差分数据无法读取。"))
    }
  }

  #stop(): void {
    this.#isStopped = true
    for (const undo of this.#undo.splice(0)) undo()
  }
}
