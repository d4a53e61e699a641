// Reads a log, and hands it over only with proof that it is whole and didn't change meanwhile. There are three
// kinds of proof, and the report names the one that was used:
//   log-coverage               every byte came, none came twice with two values, and the list agrees before and after
//   independent-log-reread     the same, and a second read gave the same bytes
//   remote-crc32-before-after  the vehicle's own checksum of the file, before and after, is that of the bytes
import type { LogDownloadPhase, LogSelection, LogTransferReport, VerifiedLog } from "../../contracts/services"
import { assertIntegerInRange, type ByteCoverageBuffer } from "./ByteCoverageBuffer"
import { FtpReads, type RemoteLogFile } from "./FtpReads"
import { LARGEST_LOG_BYTES, LOG_DATA_BYTES, type LogTarget } from "./logMessages"
import {
  closeOpenLog,
  type LogEntry,
  readLogEntry,
  readLogInWindows,
  readLogList,
  streamLog,
} from "./logReads"
import { type LogReaderWire, ReaderChannel, type ReadProgress } from "./ReaderChannel"

const METHODS = ["log", "log-window", "log-stream", "ftp-read", "ftp-burst"] as const
export type LogDownloadMethod = (typeof METHODS)[number]

export type VerifiedLogReaderOptions = {
  readonly timeoutMs?: number
  readonly retries?: number
  readonly maxBytes?: number
  readonly progress?: ReadProgress
  readonly verificationProgress?: ReadProgress
  /** The size is that of the log once it is closed, which may be more than was asked for. */
  readonly onPhase?: (phase: LogDownloadPhase, sizeBytes: number) => void
  /** The window of the second read. */
  readonly verificationPackets?: number
}

/** One way to download, once the checks before the transfer have passed. */
type Plan = Pick<LogTransferReport, "method" | "selection" | "packets" | "verification"> & {
  readonly transfer: () => Promise<ByteCoverageBuffer>
  readonly verify: (buffer: ByteCoverageBuffer) => Promise<void>
}

const DIRECTORY_CHANGED = "Log directory changed; refresh selection"

export class VerifiedLogReader {
  readonly #channel: ReaderChannel<LogReaderWire>
  readonly #files: FtpReads
  readonly #options: VerifiedLogReaderOptions
  readonly #maxBytes: number
  #busy = false

  constructor(wire: LogReaderWire, target: LogTarget, options: VerifiedLogReaderOptions = {}) {
    const { timeoutMs = 4000, retries = 4, maxBytes = 256 * 1024 * 1024 } = options
    assertIntegerInRange(timeoutMs, 10, 120_000, "timeoutMs")
    assertIntegerInRange(retries, 0, 20, "retries")
    assertIntegerInRange(maxBytes, 0, LARGEST_LOG_BYTES, "maxBytes")
    this.#channel = new ReaderChannel(wire, target, timeoutMs, retries)
    this.#files = new FtpReads(this.#channel)
    this.#options = options
    this.#maxBytes = maxBytes
  }

  listLogs(): Promise<readonly LogEntry[]> {
    return this.#exclusively(() => readLogList(this.#channel))
  }

  /** The ".bin" files of a directory. */
  listFiles(directory: string): Promise<readonly RemoteLogFile[]> {
    return this.#exclusively(() => this.#files.listFiles(directory))
  }

  downloadStream(chosen: LogSelection): Promise<VerifiedLog> {
    return this.#run(async () => {
      assertIntegerInRange(chosen.id, 1, 0xffff, "log id")
      assertIntegerInRange(chosen.sizeBytes, 1, this.#maxBytes, "file size")
      const selection = await this.#settleSelection(chosen)
      return {
        method: "log-stream",
        selection,
        packets: null,
        verification: "log-coverage",
        transfer: () => streamLog(this.#channel, selection, this.#options.progress),
        verify: async () => checkLogSelection(await readLogEntry(this.#channel, selection.id), selection),
      }
    })
  }

  download(selection: LogSelection, method: LogDownloadMethod, windowPackets = 32): Promise<VerifiedLog> {
    return this.#run(async () => {
      const { verificationPackets = 1 } = this.#options
      if (!METHODS.includes(method)) throw new Error("Unknown download method")
      assertIntegerInRange(selection.sizeBytes, 0, this.#maxBytes, "file size")
      assertIntegerInRange(windowPackets, 1, 0xffff, "window packets")
      assertIntegerInRange(verificationPackets, 1, 0xffff, "verification packets")
      return method.startsWith("ftp")
        ? this.#planFileRead(selection, method)
        : this.#planDoubleRead(selection, method, windowPackets)
    })
  }

  async #planFileRead(selection: LogSelection, method: LogDownloadMethod): Promise<Plan> {
    const { path = "", sizeBytes } = selection
    const before = await this.#files.remoteCrc(path)
    return {
      method,
      selection,
      packets: null,
      verification: "remote-crc32-before-after",
      transfer: () => this.#files.read({ path, sizeBytes }, method === "ftp-burst", this.#options.progress),
      verify: async buffer => {
        const after = await this.#files.remoteCrc(path)
        if (buffer.checksum() !== before || after !== before)
          throw new Error("CRC32 mismatch: remote file changed or download is corrupt")
      },
    }
  }

  async #planDoubleRead(
    chosen: LogSelection,
    method: LogDownloadMethod,
    windowPackets: number,
  ): Promise<Plan> {
    assertIntegerInRange(chosen.id, 1, 0xffff, "log id")
    const selection = await this.#settleSelection(chosen)
    const wholeLog = Math.max(1, Math.ceil(selection.sizeBytes / LOG_DATA_BYTES))
    const packets = method === "log" ? 1 : method === "log-stream" ? wholeLog : windowPackets
    const { progress, verificationProgress, verificationPackets = wholeLog } = this.#options
    return {
      method,
      selection,
      packets,
      verification: "independent-log-reread",
      transfer: () => readLogInWindows(this.#channel, selection, packets, progress),
      verify: async ({ bytes }) => {
        const again = await readLogInWindows(
          this.#channel,
          selection,
          verificationPackets,
          verificationProgress,
        )
        if (!again.bytes.every((byte, at) => byte === bytes[at]))
          throw new Error("Independent reread mismatch: log changed or transfer is corrupt")
        checkLogSelection(await readLogEntry(this.#channel, selection.id), selection)
      },
    }
  }

  /**
   * The size and time that hold for this download. The last log may still be open: then it may grow, and its
   * time is the present in every list. Both stand still once it is closed.
   */
  async #settleSelection(chosen: LogSelection): Promise<LogSelection> {
    const listed = await readLogEntry(this.#channel, chosen.id)
    // Asking for a log of no size makes the vehicle answer all requests with nothing for some seconds.
    if (listed?.numLogs !== chosen.id || listed.size === 0 || chosen.sizeBytes === 0) {
      checkLogSelection(listed, chosen)
      return chosen
    }
    await closeOpenLog(this.#channel, chosen.id)
    const closed = await readLogEntry(this.#channel, chosen.id)
    if (!closed || closed.size < chosen.sizeBytes) throw new Error(DIRECTORY_CHANGED)
    assertIntegerInRange(closed.size, 1, this.#maxBytes, "file size")
    return { ...chosen, sizeBytes: closed.size, timeUtc: closed.timeUtc }
  }

  #run(prepare: () => Promise<Plan>): Promise<VerifiedLog> {
    const channel = this.#channel
    const mark = () => ({ ms: channel.wire.nowMs(), requests: channel.requests, retries: channel.retryCount })
    return this.#exclusively(async () => {
      const start = mark()
      const { transfer, verify, selection, ...how } = await prepare()
      const { sizeBytes } = selection
      const before = mark()
      this.#options.onPhase?.("downloading", sizeBytes)
      const buffer = await transfer()
      const after = mark()
      this.#options.onPhase?.("verifying", sizeBytes)
      await verify(buffer)
      const end = mark()
      const transferMs = after.ms - before.ms
      const totalMs = end.ms - start.ms
      const report: LogTransferReport = {
        ...how,
        selection: { ...selection },
        sizeBytes,
        transferMs,
        verificationMs: totalMs - transferMs,
        totalMs,
        bytesPerSecond: transferMs > 0 ? (sizeBytes * 1000) / transferMs : 0,
        requests: end.requests - start.requests,
        retries: end.retries - start.retries,
        transferRequests: after.requests - before.requests,
        transferRetries: after.retries - before.retries,
        crc32: buffer.checksum().toString(16).padStart(8, "0"),
      }
      return { bytes: buffer.bytes, report }
    })
  }

  async #exclusively<Result>(operation: () => Promise<Result>): Promise<Result> {
    if (this.#busy) throw new Error("A log transfer operation is already running")
    this.#busy = true
    try {
      this.#channel.wire.clear()
      return await operation()
    } finally {
      this.#busy = false
    }
  }
}

function checkLogSelection(entry: LogEntry | undefined, { sizeBytes, timeUtc }: LogSelection): void {
  if (entry?.size !== sizeBytes || (timeUtc !== undefined && entry.timeUtc !== timeUtc))
    throw new Error(DIRECTORY_CHANGED)
}
