// Holds the open log of the review screen: takes a file, has a worker parse it, starts its first spectrum, and
// passes the screen's questions on. The log has one worker; each spectrum has another, so that browsing never
// waits for it. Every answer that comes after the user has moved on is dropped.

import { toHex } from "../../basics/bytes"
import { errorText } from "../../basics/errorText"
import { ListenerSet } from "../../basics/ListenerSet"
import { Turns } from "../../basics/Turns"
import type {
  AnalysisArguments,
  FieldReference,
  LogReviewArguments,
  LogReviewKind,
  LogReviewState,
  LogReviewValue,
  TimeRange,
} from "../../contracts/logReview"
import type { SnapshotSource } from "../../contracts/pages"
import type { NoiseContext } from "../../contracts/spectrum"
import { largestWindow } from "../engine/largestWindow"
import { sampleBuffers } from "../engine/sampleBuffers"
import {
  LogReviewWorkerClient,
  type LogWorker,
  type ReportShare,
  startLogWorker,
  WORKER_FAILED,
} from "./LogReviewWorkerClient"
import { logNoiseContext } from "./logFacts"
import { planSpectrumImport } from "./planSpectrumImport"

export type LogFile = Pick<File, "name" | "size" | "arrayBuffer">
/** What the user adds to the log's own parameters. */
export type NoiseChoices = Pick<NoiseContext, "mcu" | "sources">
type AnalysisKind = "hardware" | "mag" | "pid" | "auto"

const LARGEST_FILE = 512 * 1024 * 1024

/** What the state's error says when nothing went wrong: the user wanted it so. */
export const CANCELLED = { log: "已取消日志解析。", spectrum: "已取消 FFT 计算，日志仍可查看。" }

const UNREADABLE = "无法读取日志文件，它可能仍在写入。请等写入结束后重新打开。"

const EMPTY: LogReviewState = {
  status: "empty",
  fileName: "",
  size: 0,
  progress: 0,
  error: "",
  fftBusy: false,
  fftProgress: 0,
}

export class LogReviewController implements SnapshotSource<LogReviewState> {
  readonly #startWorker: () => LogWorker
  readonly #listeners = new ListenerSet<void>()
  #state = EMPTY
  #log: LogReviewWorkerClient | undefined
  #spectrum: LogReviewWorkerClient | undefined
  /** A turn lasts as long as one file is open. */
  readonly #logTurns = new Turns()
  /** A turn ends when its spectrum is given up, as it is with its file. */
  readonly #spectrumTurns = new Turns()

  constructor(startWorker: () => LogWorker = startLogWorker) {
    this.#startWorker = startWorker
  }

  readonly getSnapshot = (): LogReviewState => this.#state

  readonly subscribe = (listener: () => void): (() => void) => this.#listeners.add(listener)

  /** Never fails: what goes wrong is told by the state. */
  async open(file: LogFile): Promise<void> {
    this.close()
    const isCurrent = this.#logTurns.begin()
    const refusal = refuseFile(file)
    if (refusal) return this.#change({ status: "error", error: refusal })
    this.#change({ status: "loading", fileName: file.name, size: file.size })
    const client = new LogReviewWorkerClient(this.#startWorker(), () => this.#loseLog(client))
    this.#log = client
    try {
      const bytes = await file.arrayBuffer().catch(() => Promise.reject(new Error(UNREADABLE)))
      if (!isCurrent()) return
      const fileHash = await hashBytes(bytes)
      if (!isCurrent()) return
      const isText = /\.log$/i.test(file.name)
      const source = isText ? { text: new TextDecoder().decode(bytes) } : { bytes }
      const summary = await client.call("open", source, isText ? [] : [bytes], progress => {
        if (isCurrent()) this.#change({ progress })
      })
      if (!isCurrent()) return
      const gyro = summary.sensors.find(({ sensor, stage }) => sensor === "gyro" && stage === "pre")
      const importPlan = planSpectrumImport(summary.duration, gyro)
      const hash = fileHash === undefined ? {} : { fileHash }
      this.#change({ status: "ready", summary, ...hash, progress: 1, importPlan })
      // A listener may have closed the log meanwhile.
      if (importPlan.eligible && gyro && isCurrent())
        await this.fft(gyro.id, importPlan.range, largestWindow(gyro.maxSegmentSamples))
    } catch (error) {
      if (!isCurrent()) return
      client.close()
      this.#change({ status: "error", error: errorText(error, String(error)) }, ["summary"])
    }
  }

  /** Drops the log and everything that belongs to it. */
  close(): void {
    this.#logTurns.begin()
    this.#dropSpectrumWorker()
    this.#log?.close()
    this.#log = undefined
    this.#state = EMPTY
    this.#listeners.tell()
  }

  /** Gives up the file while it loads, afterwards the spectrum. */
  cancel(): void {
    if (this.#state.status === "loading") {
      this.close()
      this.#change({ error: CANCELLED.log })
      return
    }
    this.#dropSpectrumWorker()
    this.#change({ fftBusy: false, error: CANCELLED.spectrum })
  }

  clearSpectrum(): void {
    this.#dropSpectrumWorker()
    this.#change({ fftBusy: false, fftProgress: 0, error: "" }, ["fft"])
  }

  /** Never fails: what goes wrong is told by the state. */
  async fft(sensor: string, range: TimeRange, windowSize: number, choices: NoiseChoices = {}): Promise<void> {
    this.clearSpectrum()
    const isCurrent = this.#spectrumTurns.begin()
    this.#change({ fftBusy: true, error: "", fftProgress: 0 })
    try {
      const pair = await this.#ask("sensor-pair", { sensor })
      if (!isCurrent()) return
      const client = new LogReviewWorkerClient(this.#startWorker())
      this.#spectrum = client
      const noiseContext = {
        ...logNoiseContext(this.#state.summary ?? { parameters: [], firmware: [] }),
        ...choices,
      }
      const args = { ...pair, range, windowSize, noiseContext }
      const fft = await client.call("fft", args, sampleBuffers(pair), fftProgress => {
        if (isCurrent()) this.#change({ fftProgress })
      })
      client.close()
      if (isCurrent()) this.#change({ fft, fftBusy: false, fftProgress: 1 })
    } catch (error) {
      if (isCurrent()) this.#change({ fftBusy: false, error: errorText(error, String(error)) })
    }
  }

  series(fields: readonly FieldReference[], range: TimeRange, points?: number) {
    return this.#ask("series", { fields, range, ...(points === undefined ? {} : { points }) })
  }

  table(key: string, offset: number, range: TimeRange) {
    return this.#ask("table", { key, offset, range })
  }

  exportTable(key: string, range: TimeRange) {
    return this.#ask("export-table", { key, range })
  }

  exportParameters() {
    return this.#ask("export-parameters", {})
  }

  automaticChecks() {
    return this.#ask("auto-checks", {})
  }

  async analyze<Kind extends AnalysisKind>(
    kind: Kind,
    range: TimeRange,
    options: AnalysisArguments["options"] = {},
    report?: ReportShare,
  ): Promise<LogReviewValue<Kind>> {
    const isCurrent = this.#logTurns.join()
    const complete = kind === "auto" ? { ...options, advanced: options.advanced !== false } : options
    const args = { range, options: complete } as LogReviewArguments<Kind>
    const value = await this.#ask(kind, args, report)
    if (!isCurrent()) throw new Error("日志已切换，请重新分析。")
    return value
  }

  async #ask<Kind extends LogReviewKind>(
    kind: Kind,
    args: LogReviewArguments<Kind>,
    report?: ReportShare,
  ): Promise<LogReviewValue<Kind>> {
    if (!this.#log || this.#state.status !== "ready") throw new Error("请先打开日志。")
    return this.#log.call(kind, args, [], report)
  }

  /** The log went with its worker: without this, the screen would go on showing what nobody can answer for. */
  #loseLog(client: LogReviewWorkerClient): void {
    if (client !== this.#log) return
    this.#logTurns.begin()
    this.#dropSpectrumWorker()
    this.#log = undefined
    this.#change({ status: "error", error: WORKER_FAILED, fftBusy: false }, ["summary", "importPlan", "fft"])
  }

  #dropSpectrumWorker(): void {
    this.#spectrumTurns.begin()
    this.#spectrum?.close()
    this.#spectrum = undefined
  }

  #change(changed: Partial<LogReviewState>, removed: readonly (keyof LogReviewState)[] = []): void {
    const state = { ...this.#state, ...changed }
    for (const key of removed) Reflect.deleteProperty(state, key)
    this.#state = state
    this.#listeners.tell()
  }
}

function refuseFile({ name, size }: LogFile): string | undefined {
  if (!/\.(bin|log)$/i.test(name)) return "请选择 DataFlash .bin 或 .log 文件。"
  return size === 0 || size > LARGEST_FILE ? "文件为空或超过当前 512 MiB 解析上限。" : undefined
}

/** Nothing where the browser offers no digest, as on a page without a safe origin. */
async function hashBytes(bytes: ArrayBuffer): Promise<string | undefined> {
  if (!globalThis.crypto?.subtle) return undefined
  const digest = new Uint8Array(await crypto.subtle.digest("SHA-256", bytes))
  return toHex(digest)
}
