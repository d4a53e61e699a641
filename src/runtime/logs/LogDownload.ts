// The plain log engine: it lists the vehicle's logs, and reads one without asking whether it has changed meanwhile.
// It holds one request at a time; a second one is refused, never queued.
import type { MessageOf } from "../../contracts/messages"
import type { LogDownloadHost, OnboardLogEntry, OnTransferProgress } from "../../contracts/services"
import { LogSilence } from "./askUntilWhole"
import { LiveLogWire } from "./LiveLogWire"
import { LARGEST_LOG_BYTES, targetOf } from "./logMessages"
import { readLogList, streamLog } from "./logReads"
import { ReaderChannel } from "./ReaderChannel"

const REQUEST_TIMEOUT_MS = 20_000
const RESUMES = 3
const NO_VEHICLE = "Log retrieval requires an identified vehicle."

export class LogDownload {
  readonly #host: LogDownloadHost
  readonly #timeoutMs: number
  #channel: ReaderChannel<LiveLogWire> | undefined
  /** The log that is being read, and the size that it was listed with. */
  #log: { readonly id: number; readonly sizeBytes: number } | undefined

  constructor(host: LogDownloadHost & { readonly requestTimeoutMs?: number }) {
    this.#host = host
    this.#timeoutMs = host.requestTimeoutMs ?? REQUEST_TIMEOUT_MS
  }

  get busy(): boolean {
    return this.#channel !== undefined
  }

  /** Needs room on a full link: a log, and a list of which part got lost, but not a card that takes its time to list. */
  get isReading(): boolean {
    return this.#log !== undefined || this.#channel?.hasLost === true
  }

  /** By rising number. */
  async listLogs(): Promise<readonly OnboardLogEntry[]> {
    const entries = await this.#read(
      channel => readLogList(channel, { mayChange: true }),
      this.#timeoutMs / (RESUMES + 1),
      () => `Timed out waiting for log list response after ${this.#timeoutMs}ms.`,
    )
    return entries.map(({ id, size, timeUtc }) => ({ id, sizeBytes: size, timeUtc }))
  }

  async downloadLog(id: number, sizeBytes: number, onProgress?: OnTransferProgress): Promise<Uint8Array> {
    let received = 0
    const progress = (bytesReceived: number) => {
      received = bytesReceived
      onProgress?.({ bytesReceived, totalBytes: sizeBytes })
    }
    const readLog = (channel: ReaderChannel) => {
      if (!(sizeBytes >= 0 && sizeBytes <= LARGEST_LOG_BYTES))
        throw new Error(
          `Log size ${sizeBytes} bytes is out of range (max ${LARGEST_LOG_BYTES}); refusing to allocate.`,
        )
      this.#log = { id, sizeBytes }
      return streamLog(channel, this.#log, progress)
    }
    const { bytes } = await this.#read(readLog, this.#timeoutMs, () =>
      received === 0
        ? `No log data arrived after ${this.#timeoutMs}ms and ${RESUMES} retries. The autopilot may consider another log transfer active — disconnect other ground stations, or reboot the flight controller, and try again.`
        : `Timed out waiting for log data response after ${this.#timeoutMs}ms.`,
    )
    return bytes
  }

  handleLogEntry(entry: MessageOf<"LOG_ENTRY">): void {
    this.#channel?.wire.receive(entry)
  }

  handleLogData(packet: MessageOf<"LOG_DATA">): void {
    // A log that is still being written may have grown since it was listed.
    const size = packet.id === this.#log?.id ? this.#log.sizeBytes : Number.POSITIVE_INFINITY
    const ofs = Math.min(packet.ofs, size)
    this.#channel?.wire.receive({ ...packet, ofs, count: Math.min(packet.count, size - ofs) })
  }

  cancelAll(error: Error): void {
    this.#channel?.wire.fail(error)
  }

  async #read<Result>(
    read: (channel: ReaderChannel) => Promise<Result>,
    timeoutMs: number,
    silenceText: () => string,
  ): Promise<Result> {
    if (this.#channel) throw new Error("A log operation is already in progress.")
    const { getVehicle } = this.#host
    const vehicle = getVehicle()
    if (!vehicle) throw new Error(NO_VEHICLE)
    const wire = new LiveLogWire(this.#host, () => (getVehicle() ? "" : NO_VEHICLE))
    this.#channel = new ReaderChannel(wire, targetOf(vehicle), timeoutMs, RESUMES)
    try {
      return await read(this.#channel)
    } catch (failure) {
      throw failure instanceof LogSilence ? new Error(silenceText()) : failure
    } finally {
      this.#channel = undefined
      this.#log = undefined
    }
  }
}
