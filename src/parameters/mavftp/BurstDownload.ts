// The quick way to read a file: the vehicle streams packets until it has sent enough for one burst. Where the
// link loses some, only the gaps are read again, one by one. The declared size may be an estimate, so a file
// that seems to end early has ended only when the vehicle says so for the very next byte.
import type { TransferProgress } from "../../contracts/files"
import type { Cancellable, Scheduler } from "../../contracts/Scheduler"
import { MAV_FTP_ERR, MAV_FTP_OPCODE } from "../../protocol/enumerations"
import {
  isRefusal,
  MavftpAbortError,
  MavftpRequestError,
  MavftpTimeoutError,
  withPartialTransfer,
} from "./errors"
import type { FtpRequests } from "./FtpRequests"
import { type FtpPayload, MAVFTP_MAX_DATA_BYTES } from "./payload"
import { ReceivedRanges } from "./ReceivedRanges"

const MAVFTP_BURST_RETRIES = 6
/** The vehicle keeps a short queue of requests and drops what does not fit. */
const PARALLEL_READS = 4

export type BurstFile = {
  readonly session: number
  readonly declaredSize: number
  readonly timeoutMs: number
  readonly signal?: AbortSignal | undefined
  readonly onProgress?: ((progress: TransferProgress) => void) | undefined
}

type BurstEnd = "complete" | "end-of-file" | "silence"

export class BurstDownload {
  readonly #requests: FtpRequests
  readonly #scheduler: Scheduler
  readonly #file: BurstFile
  readonly #bytes: Uint8Array
  readonly #ranges = new ReceivedRanges()
  #pause: Cancellable | undefined
  #endBurst: (how: BurstEnd | Error) => void = () => {}
  #failure: Error | undefined
  #interrupt: (error: Error) => void = () => {}

  constructor(requests: FtpRequests, scheduler: Scheduler, file: BurstFile) {
    this.#requests = requests
    this.#scheduler = scheduler
    this.#file = file
    this.#bytes = new Uint8Array(file.declaredSize)
  }

  async run(): Promise<Uint8Array> {
    const { signal, declaredSize } = this.#file
    const interrupted = new Promise<never>((_, reject) => {
      this.#interrupt = reject
    })
    const abort = () => this.fail(new MavftpAbortError())
    signal?.addEventListener("abort", abort, { once: true })
    if (signal?.aborted) abort()
    try {
      return await Promise.race([this.#readAll(), interrupted])
    } catch (error) {
      const bytes = this.#bytes.slice(0, this.#ranges.contiguous)
      throw withPartialTransfer(error, { bytes, declaredSize })
    } finally {
      this.#pause?.cancel()
      signal?.removeEventListener("abort", abort)
    }
  }

  /** Ends the download at once, whatever it waits for. */
  fail(error: Error): void {
    this.#failure ??= error
    this.#interrupt(error)
  }

  async #readAll(): Promise<Uint8Array> {
    for (let retries = 0; ; ) {
      const before = this.#ranges.covered
      if (await this.#advance()) return this.#bytes.subarray(0, this.#ranges.end)
      if (this.#ranges.covered > before) retries = 0
      else if (retries++ === MAVFTP_BURST_RETRIES) throw this.#explainStandstill()
    }
  }

  /** Takes a packet of a burst. */
  handleBurstPacket(reply: FtpPayload): void {
    if (this.#failure || reply.session !== this.#file.session) return
    if (reply.opcode !== MAV_FTP_OPCODE.ACK) {
      const refusal = MavftpRequestError.from(reply)
      this.#endBurst(refusal.errorCode === MAV_FTP_ERR.EOF ? "end-of-file" : refusal)
      return
    }
    this.#store(reply)
    const isNewest = reply.offset + reply.data.length >= this.#ranges.end
    const isWhole = this.#ranges.covered === this.#file.declaredSize
    if (isWhole || (reply.burstComplete && isNewest)) this.#endBurst("complete")
    else this.#restartPause()
  }

  /** One burst and what it left out. Returns whether the file is whole. */
  async #advance(): Promise<boolean> {
    if (this.#failure) throw this.#failure
    const { declaredSize } = this.#file
    let end: BurstEnd = "complete"
    if (this.#ranges.end < declaredSize) end = await this.#burst()
    if (end === "silence") this.#requests.skipLostPackets()
    await this.#fillGaps()
    if (this.#ranges.contiguous < this.#ranges.end) return false
    if (this.#ranges.end >= declaredSize) return true
    return end !== "complete" && (await this.#read(this.#ranges.end)) === "end-of-file"
  }

  #burst(): Promise<BurstEnd> {
    return new Promise((resolve, reject) => {
      this.#endBurst = how => {
        this.#pause?.cancel()
        if (how instanceof Error) reject(how)
        else resolve(how)
      }
      this.#restartPause()
      this.#requests
        .startBurst({ session: this.#file.session, size: MAVFTP_MAX_DATA_BYTES, offset: this.#ranges.end })
        .catch((error: unknown) =>
          this.#endBurst(error instanceof Error ? error : new Error("Unknown MAVFTP burst error.")),
        )
    })
  }

  /** A burst that pauses so long has lost its last packet, or was never asked for. */
  #restartPause(): void {
    this.#pause?.cancel()
    this.#pause = this.#scheduler.schedule(() => this.#endBurst("silence"), this.#requests.patienceMs)
  }

  async #fillGaps(): Promise<void> {
    const offsets = this.#ranges.gaps().flatMap(({ start, end }) => {
      const packets = Math.ceil((end - start) / MAVFTP_MAX_DATA_BYTES)
      return Array.from({ length: packets }, (_, index) => start + index * MAVFTP_MAX_DATA_BYTES)
    })
    const readNext = async () => {
      for (let offset = offsets.shift(); offset !== undefined; offset = offsets.shift())
        if ((await this.#read(offset)) !== "data") offsets.length = 0
    }
    await Promise.all(Array.from({ length: PARALLEL_READS }, readNext))
  }

  /** Reads as much as one packet of a burst holds: the packed parameter file allows no other size. */
  async #read(offset: number): Promise<"data" | "end-of-file" | "silence"> {
    if (this.#failure) throw this.#failure
    const { session, timeoutMs } = this.#file
    const request = { opcode: MAV_FTP_OPCODE.READ_FILE, session, size: MAVFTP_MAX_DATA_BYTES, offset }
    try {
      const reply = await this.#requests.send(request, timeoutMs)
      if (this.#failure) throw this.#failure
      if (reply.data.length === 0) return "end-of-file"
      this.#store({ ...reply, offset })
      return "data"
    } catch (error) {
      if (isRefusal(error, MAV_FTP_ERR.EOF)) return "end-of-file"
      if (error instanceof MavftpTimeoutError) return "silence"
      throw error
    }
  }

  #store({ offset, data }: Pick<FtpPayload, "offset" | "data">): void {
    const { declaredSize, onProgress } = this.#file
    if (offset >= declaredSize) return
    const end = Math.min(offset + data.length, declaredSize)
    const before = this.#ranges.covered
    this.#bytes.set(data.subarray(0, end - offset), offset)
    this.#ranges.add(offset, end)
    if (this.#ranges.covered > before)
      onProgress?.({ bytesReceived: this.#ranges.covered, totalBytes: declaredSize })
  }

  #explainStandstill(): Error {
    const { declaredSize, timeoutMs } = this.#file
    const after = `${MAVFTP_BURST_RETRIES} retries`
    const { contiguous, end } = this.#ranges
    return contiguous < end
      ? new Error(`MAVFTP burst left a gap at ${contiguous}/${declaredSize} bytes after ${after}.`)
      : new Error(`No MAVFTP burst data arrived after ${timeoutMs}ms and ${after}.`)
  }
}
