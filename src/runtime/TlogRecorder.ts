// Records what arrives from the vehicle as a telemetry log: each frame after the time at which it came. The page
// has one recorder for its whole life. A recording is kept in memory and saved as one file when it ends; when
// saving fails, nothing is lost and stop() tries again.

import { joinBytes } from "../basics/bytes"
import { errorText } from "../basics/errorText"
import { ListenerSet } from "../basics/ListenerSet"
import { localTimeName } from "../basics/localTimeName"
import { Turns } from "../basics/Turns"
import type { Held } from "../contracts/pages"

const MAX_BYTES = 32 * 1024 * 1024
const TIME_BYTES = 8

export type TlogRecorderPorts = {
  /** Wall clock, for the file's name. */
  readonly now: () => number
  /** Makes sure that there is a place for the file. False when the user wants none. */
  readonly prepare: () => Promise<boolean>
  readonly save: (name: string, bytes: Uint8Array) => Promise<void>
  /** What is known once `save` has completed, before the file's name. */
  readonly savedText?: string
  readonly maxBytes?: number
}

export type TlogSnapshot = {
  readonly connected: boolean
  readonly active: boolean
  /** It is being saved. */
  readonly busy: boolean
  readonly bytes: number
  readonly frames: number
  /** Recorded, but not saved yet. */
  readonly pending: boolean
  readonly error: string
  readonly message: string
}

type State = Omit<TlogSnapshot, "pending">

export class TlogRecorder {
  readonly #ports: TlogRecorderPorts
  readonly #listeners = new ListenerSet<void>()
  #state: State = {
    connected: false,
    active: false,
    busy: false,
    bytes: 0,
    frames: 0,
    error: "",
    message: "",
  }
  #records: Uint8Array[] = []
  #name = ""
  /** A new one whenever the link comes or goes. */
  readonly #turns = new Turns()
  #saving: Promise<void> | undefined

  constructor(ports: TlogRecorderPorts) {
    this.#ports = ports
  }

  getSnapshot(): TlogSnapshot {
    return { ...this.#state, pending: !this.#state.active && this.#state.bytes > 0 }
  }

  subscribe(listener: () => void): () => void {
    return this.#listeners.add(listener)
  }

  held(): Held {
    const { active, bytes, busy } = this.#state
    if (!active && bytes === 0 && !busy) return {}
    return {
      closing: "tlog 记录尚未保存。现在关闭，记录会丢失。",
      restart: "请先停止并保存 tlog 记录，再安装软件更新。",
    }
  }

  setConnected(connected: boolean): void {
    if (connected === this.#state.connected) return
    this.#turns.begin()
    this.#state = { ...this.#state, connected }
    if (!connected && this.#state.active) void this.stop()
    this.#listeners.tell()
  }

  /** Whoever has lost sight of the question for a folder calls this again. */
  async start(): Promise<void> {
    if (this.#state.busy || this.#state.active) return
    if (!this.#state.connected) throw new Error("请先连接飞控。")
    if (this.#state.bytes > 0) throw new Error("请先重试保存上一份 tlog。")
    const isSameLink = this.#turns.join()
    this.#show({ error: "" })
    if (!(await this.#ports.prepare()) || this.#state.active) return
    if (!this.#state.connected || !isSameLink()) throw new Error("连接已变化，请重新开启记录。")
    this.#name = `${localTimeName(this.#ports.now())}.tlog`
    this.#show({ active: true, frames: 0, message: "正在记录地面站接收的 MAVLink 数据。" })
  }

  /** Runs for every frame, so it tells nobody. */
  record(frame: Uint8Array, timeMs: number): void {
    if (!this.#state.active || !(timeMs >= 0 && timeMs < Number.POSITIVE_INFINITY)) return
    const record = new Uint8Array(TIME_BYTES + frame.length)
    new DataView(record.buffer).setBigUint64(0, BigInt(Math.trunc(timeMs * 1000)))
    record.set(frame, TIME_BYTES)
    this.#records.push(record)
    const bytes = this.#state.bytes + record.length
    this.#state = { ...this.#state, bytes, frames: this.#state.frames + 1 }
    if (bytes >= (this.#ports.maxBytes ?? MAX_BYTES)) void this.#end("已达到单次 32 MB 上限，记录已停止。")
  }

  /** Completes when the recording is saved, also when another stop() began to save it. */
  async stop(): Promise<void> {
    if (this.#saving) return this.#saving
    if (this.#state.busy) return
    await this.#end("")
  }

  #end(reason: string): Promise<void> {
    if (this.#records.length === 0) {
      this.#show({ active: false, message: "记录已关闭，未收到数据。" })
      return Promise.resolve()
    }
    this.#saving = this.#save(reason).finally(() => {
      this.#saving = undefined
    })
    return this.#saving
  }

  async #save(reason: string): Promise<void> {
    this.#show({ active: false, busy: true, error: "", ...(reason !== "" && { message: reason }) })
    const { savedText = "已保存" } = this.#ports
    try {
      await this.#ports.save(this.#name, joinBytes(this.#records))
      this.#records = []
      this.#state = { ...this.#state, bytes: 0, message: `${reason}${savedText} ${this.#name}` }
    } catch (failure) {
      const error = `tlog 保存失败，数据已保留，请重试保存：${errorText(failure, "")}`
      this.#state = { ...this.#state, error }
    }
    this.#show({ busy: false })
  }

  #show(changes: Partial<State>): void {
    this.#state = { ...this.#state, ...changes }
    this.#listeners.tell()
  }
}
