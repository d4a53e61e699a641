// Runs the verified reader's stream download against the connected vehicle, one log at a time. A cancel or the
// end of the link stops it at once.
import type {
  LogDownloadPhase,
  OnTransferProgress,
  VerifiedLog,
  VerifiedLogDownloadHost,
  VerifiedLogOptions,
} from "../../contracts/services"
import type { VehicleIdentity } from "../../contracts/vehicle"
import { LiveLogWire } from "./LiveLogWire"
import { LOGS_BUSY, type LogTarget, targetOf } from "./logMessages"
import { VerifiedLogReader, type VerifiedLogReaderOptions } from "./VerifiedLogReader"

const PROGRESS_PERIOD_MS = 100
const END_AGAIN_MS = 1000
const STREAM_WATCH_MS = 60_000
/** What comes after such a pause was asked for by somebody else. */
const STREAM_END_MS = 2000

export class VerifiedLogDownload {
  readonly #host: VerifiedLogDownloadHost
  #wire: LiveLogWire | undefined
  #isReading = false

  constructor(host: VerifiedLogDownloadHost) {
    this.#host = host
  }

  get busy(): boolean {
    return this.#wire !== undefined
  }

  /** The log itself is on its way. Before and after it, the vehicle lists its logs, and may take its time. */
  get isReading(): boolean {
    return this.#isReading
  }

  async download(
    id: number,
    sizeBytes: number,
    onProgress?: OnTransferProgress,
    { timeUtc, signal, onPhase }: VerifiedLogOptions = {},
  ): Promise<VerifiedLog> {
    if (this.#wire) throw new Error(LOGS_BUSY)
    const vehicle = this.#host.getVehicle()
    if (!vehicle || vehicle.armed) throw new Error("请连接飞控并解除解锁状态。")
    const target = targetOf(vehicle)
    const { text, nowMs, getVehicle } = this.#host
    const wire = new LiveLogWire(this.#host, () => {
      const now = getVehicle()
      return now && !now.armed && isFrom(target, now) ? "" : "飞控状态已改变，日志下载已停止。"
    })
    this.#wire = wire
    const stopListening = this.#listen(wire, target, signal)
    const enter = (phase: LogDownloadPhase) => {
      this.#isReading = phase === "downloading"
      onPhase?.(phase)
    }
    try {
      const readerWire = { ...wire, encodeText: text.encode, decodeText: text.decode }
      const reader = new VerifiedLogReader(readerWire, target, reporting(nowMs, onProgress, enter))
      return await reader
        .downloadStream({ id, sizeBytes, ...(timeUtc !== undefined && { timeUtc }) })
        .finally(() => wire.throwIfFailed())
    } finally {
      stopListening()
      wire.fail(new Error("日志任务已结束。"))
      this.#wire = undefined
      this.#isReading = false
      this.#endStream(id, target)
    }
  }

  cancelAll(error: Error): void {
    this.#wire?.fail(error)
  }

  /** A vehicle that has missed the end streams on, for minutes over a radio, and can't be armed: it is told again. */
  #endStream(id: number, target: LogTarget): void {
    const { session, scheduler, nowMs, isReadElsewhere } = this.#host
    let toldAtMs = nowMs()
    let heardAtMs = toldAtMs
    const stopWatching = session.onMessage(({ message }) => {
      if (message.type !== "LOG_DATA" || message.id !== id || this.#wire || isReadElsewhere()) return
      const pauseMs = nowMs() - heardAtMs
      heardAtMs += pauseMs
      if (pauseMs > STREAM_END_MS) return stopWatching()
      if (nowMs() - toldAtMs < END_AGAIN_MS) return
      toldAtMs = nowMs()
      session.send({ type: "LOG_REQUEST_END", ...target }).catch(() => {})
    })
    scheduler.schedule(stopWatching, STREAM_WATCH_MS)
  }

  #listen(wire: LiveLogWire, target: LogTarget, signal: AbortSignal | undefined): () => void {
    const { session } = this.#host
    const stopMessages = session.onMessage(({ header, message }) => {
      const isOfLogs = message.type === "LOG_DATA" || message.type === "LOG_ENTRY"
      if (isOfLogs && isFrom(target, header)) wire.receive(message)
    })
    const stopStatus = session.onStatus(({ kind }) => {
      if (kind === "error" || kind === "disconnected") wire.fail(new Error("日志下载连接已断开。"))
    })
    const cancel = () => wire.fail(new Error("日志下载已取消。"))
    signal?.addEventListener("abort", cancel, { once: true })
    if (signal?.aborted) cancel()
    return () => {
      stopMessages()
      stopStatus()
      signal?.removeEventListener("abort", cancel)
    }
  }
}

const isFrom = (
  { targetSystem, targetComponent }: LogTarget,
  { systemId, componentId }: Pick<VehicleIdentity, "systemId" | "componentId">,
): boolean => systemId === targetSystem && componentId === targetComponent

/** Each phase begins with an empty bar. In between, progress is told a few times a second, and at its end. */
function reporting(
  nowMs: () => number,
  onProgress: OnTransferProgress | undefined,
  onPhase: (phase: LogDownloadPhase) => void,
): VerifiedLogReaderOptions {
  let reportedMs = Number.NEGATIVE_INFINITY
  const progress = (bytesReceived: number, totalBytes: number) => {
    const now = nowMs()
    if (bytesReceived < totalBytes && now - reportedMs < PROGRESS_PERIOD_MS) return
    reportedMs = now
    onProgress?.({ bytesReceived, totalBytes })
  }
  return {
    progress,
    onPhase: (phase, sizeBytes) => {
      reportedMs = Number.NEGATIVE_INFINITY
      onPhase(phase)
      progress(0, sizeBytes)
    },
  }
}
