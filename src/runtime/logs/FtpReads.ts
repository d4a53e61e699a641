// The verified reader's exchanges over MAVLink FTP. Unlike the file manager's client they run on the reader's own
// wire, and take nothing that doesn't fit exactly.

import { viewOf } from "../../basics/bytes"
import type { MavlinkMessage } from "../../contracts/messages"
import { isRefusal, MavftpRequestError } from "../../parameters/mavftp/errors"
import {
  decodeFtpPayload,
  encodeFtpPayload,
  type FtpPayload,
  MAVFTP_HEADER_BYTES,
  MAVFTP_MAX_DATA_BYTES,
} from "../../parameters/mavftp/payload"
import { MAV_FTP_ERR, MAV_FTP_OPCODE } from "../../protocol/enumerations"
import { assertIntegerInRange, ByteCoverageBuffer } from "./ByteCoverageBuffer"
import type { LogReaderWire, ReaderChannel, ReadProgress } from "./ReaderChannel"

export type RemoteLogFile = { readonly path: string; readonly sizeBytes: number }

type Request = Pick<FtpPayload, "opcode"> & Partial<Pick<FtpPayload, "session" | "offset" | "size" | "data">>

/**
 * Bounds the listing, should a vehicle keep sending pages without ever reporting the end.
 */
const MOST_ENTRIES = 100_000

/** Sequence numbers wrap: the half of the circle that follows a number lies ahead of it. */
const isAtOrAfter = (number: number, other: number): boolean => ((number - other) & 0xffff) < 0x8000

/**
 * `#sequence` holds the number for the next request. `#send` sets it one past the number just
 * sent, and `#decode` moves it on past replies heard, so all exchanges share one running count.
 */
export class FtpReads {
  readonly #channel: ReaderChannel<LogReaderWire>
  #sequence = 0

  constructor(channel: ReaderChannel<LogReaderWire>) {
    this.#channel = channel
  }

  /**
   * The limit is on encoded bytes, not characters: an accented letter takes two in UTF-8.
   */
  pathBytes(path: string): Uint8Array {
    const bytes = this.#channel.wire.encodeText(path)
    if (bytes.length === 0 || bytes.length >= MAVFTP_MAX_DATA_BYTES || bytes.includes(0))
      throw new Error("MAVFTP path must be 1..238 UTF-8 bytes without NUL")
    return bytes
  }

  /**
   * The offset counts entries, not bytes. After ten entries from offset 0 the next request asks
   * for 10, even if some of the ten were directories and gave no file.
   */
  async listFiles(directory: string): Promise<readonly RemoteLogFile[]> {
    const data = this.pathBytes(directory)
    const files: RemoteLogFile[] = []
    for (let offset = 0; offset <= MOST_ENTRIES; ) {
      const page = await this.#ask({ opcode: MAV_FTP_OPCODE.LIST_DIRECTORY, offset, data }).catch(endOfFile)
      if (!page) return files
      // A page must end with NUL; otherwise its last entry may be cut off and name the wrong file
      // or size.
      if (page.offset !== offset || page.data.at(-1) !== 0) throw new Error("Malformed MAVFTP directory")
      const entries = this.#channel.wire.decodeText(page.data).split("\0").filter(Boolean)
      // Without this check the offset would stand still and the same page would be asked for again
      // and again.
      if (entries.length === 0) throw new Error("Empty MAVFTP directory page")
      files.push(...entries.flatMap(entry => logFileOf(entry, directory) ?? []))
      offset += entries.length
    }
    throw new Error("Directory exceeds entry limit")
  }

  async remoteCrc(path: string): Promise<number> {
    const crc = numberIn(
      await this.#ask({ opcode: MAV_FTP_OPCODE.CALC_FILE_CRC32, data: this.pathBytes(path) }),
    )
    if (crc === undefined) throw new Error("Invalid remote CRC32 response")
    return crc
  }

  /**
   * Each round asks for data from the buffer's frontier on, so bytes lost in one round are asked
   * for again in the next.
   */
  async read(
    { path, sizeBytes }: RemoteLogFile,
    inBursts: boolean,
    progress?: ReadProgress,
  ): Promise<ByteCoverageBuffer> {
    const channel = this.#channel
    const opened = await this.#ask({ opcode: MAV_FTP_OPCODE.OPEN_FILE_RO, data: this.pathBytes(path) })
    const { session } = opened
    try {
      // Checked inside the `try`, so that the session just opened is closed on a mismatch too.
      if (numberIn(opened) !== sizeBytes) throw new Error("Remote file size changed; refresh directory")
      const buffer = new ByteCoverageBuffer(sizeBytes)
      // Counts rounds in a row without a new byte. With 3 retries the fourth such round gives up,
      // while a single new byte starts the count afresh. A file of size 0 is complete at once and
      // skips the loop.
      for (let stalls = 0; !buffer.isComplete; ) {
        const before = buffer.received
        const isClean = await (inBursts
          ? this.#readBurst(session, buffer, progress)
          : this.#readPiece(session, buffer, progress))
        stalls = buffer.received > before ? 0 : stalls + 1
        if (stalls > 0 || !(isClean || buffer.isComplete)) channel.retryCount++
        if (stalls > channel.retries) throw new Error("MAVFTP stalled with missing bytes")
      }
      return buffer
    } finally {
      // A failed close must neither spoil a finished read nor replace the error that ended it.
      await this.#ask({ opcode: MAV_FTP_OPCODE.TERMINATE_SESSION, session }).catch(() => {})
    }
  }

  /**
   * A reply shorter than asked is fine, as the next call starts at the new frontier. An empty one
   * makes `add` throw.
   */
  async #readPiece(session: number, buffer: ByteCoverageBuffer, progress?: ReadProgress): Promise<true> {
    const offset = buffer.frontier
    const size = Math.min(MAVFTP_MAX_DATA_BYTES, buffer.bytes.length - offset)
    const reply = await this.#ask({ opcode: MAV_FTP_OPCODE.READ_FILE, session, offset, size })
    if (reply.offset !== offset) throw new Error("MAVFTP read offset mismatch")
    buffer.add(offset, reply.data)
    progress?.(buffer.received, buffer.bytes.length)
    return true
  }

  /** True when the burst came to its end and left no gap. */
  async #readBurst(session: number, buffer: ByteCoverageBuffer, progress?: ReadProgress): Promise<boolean> {
    const channel = this.#channel
    const opcode = MAV_FTP_OPCODE.BURST_READ_FILE
    // Kept aside because `#send` and `#decode` move `#sequence` on while the burst runs.
    const number = this.#sequence
    await this.#send({ opcode, session, offset: buffer.frontier, size: MAVFTP_MAX_DATA_BYTES }, number)
    let deadline = channel.deadlineIn()
    for (let heard = await channel.nextInTime(deadline); heard; heard = await channel.nextInTime(deadline)) {
      const reply = this.#decode(heard)
      // Drops what precedes this request. After request 10 the replies count from 11 on, and after
      // 65535 from 0 on.
      if (
        reply?.reqOpcode !== opcode ||
        reply.session !== session ||
        !isAtOrAfter(reply.seqNumber, number + 1)
      )
        continue
      if (reply.opcode === MAV_FTP_OPCODE.NAK) {
        // Throws for any refusal other than the end of the file, which is a normal way for a burst
        // to finish.
        endOfFile(MavftpRequestError.from(reply))
        // The two are equal only without a gap: 600 bytes received with the frontier at 400 means
        // that some arrived beyond a hole.
        return buffer.received === buffer.frontier
      }
      // Repeated bytes don't extend the deadline, so a vehicle that sends only known data can't
      // keep the burst open.
      if (buffer.add(reply.offset, reply.data) > 0) deadline = channel.deadlineIn()
      progress?.(buffer.received, buffer.bytes.length)
      if (reply.burstComplete || buffer.isComplete) return buffer.received === buffer.frontier
    }
    // Silence before the end of the burst counts as unclean, even if what came has no gap.
    return false
  }

  /** Every attempt carries the same number, so that the vehicle repeats its answer and not the deed. */
  async #ask(request: Request): Promise<FtpPayload> {
    const channel = this.#channel
    const number = this.#sequence
    for (let attempt = 0; attempt <= channel.retries; attempt++) {
      if (attempt > 0) channel.retryCount++
      await this.#send(request, number)
      const deadline = channel.deadlineIn()
      for (
        let heard = await channel.nextInTime(deadline);
        heard;
        heard = await channel.nextInTime(deadline)
      ) {
        const reply = this.#decode(heard)
        // Replies to something else are passed over and leave the attempt's deadline as it was.
        if (!reply || !answers(reply, request, number)) continue
        // A refusal is an answer, so it ends the request without another attempt.
        if (reply.opcode === MAV_FTP_OPCODE.NAK) throw MavftpRequestError.from(reply)
        return reply
      }
    }
    throw new Error(`MAVFTP opcode ${request.opcode} timed out`)
  }

  #send(request: Request, seqNumber: number): Promise<void> {
    // `size` follows the data unless given: reads send no data and state how many bytes they want.
    const { opcode, session = 0, offset = 0, data = new Uint8Array(), size = data.length } = request
    const payload = encodeFtpPayload({
      seqNumber,
      opcode,
      session,
      offset,
      data,
      size,
      reqOpcode: 0,
      burstComplete: false,
    })
    this.#sequence = (seqNumber + 1) & 0xffff
    return this.#channel.send({
      type: "FILE_TRANSFER_PROTOCOL",
      targetNetwork: 0,
      ...this.#channel.target,
      payload,
    })
  }

  #decode(message: MavlinkMessage): FtpPayload | undefined {
    if (message.type !== "FILE_TRANSFER_PROTOCOL" || message.payload.length < MAVFTP_HEADER_BYTES)
      return undefined
    const reply = decodeFtpPayload(message.payload)
    if (reply.size > MAVFTP_MAX_DATA_BYTES || reply.size !== reply.data.length) return undefined
    if (reply.opcode !== MAV_FTP_OPCODE.ACK && reply.opcode !== MAV_FTP_OPCODE.NAK) return undefined
    // Runs even for replies the caller then drops. If a burst asked for with 10 ends with reply
    // 14, the next request carries 15. An older reply doesn't turn the count back.
    if (isAtOrAfter(reply.seqNumber + 1, this.#sequence)) this.#sequence = (reply.seqNumber + 1) & 0xffff
    return reply
  }
}

/**
 * The reply to an open request brings a session number the request couldn't know, so it isn't
 * compared there.
 */
function answers(reply: FtpPayload, { opcode, session = 0 }: Request, number: number): boolean {
  const isOfSession = opcode === MAV_FTP_OPCODE.OPEN_FILE_RO || reply.session === session
  return isOfSession && reply.reqOpcode === opcode && reply.seqNumber === ((number + 1) & 0xffff)
}

/** Lets only the vehicle's "end of file" pass. */
function endOfFile(error: unknown): undefined {
  if (!isRefusal(error, MAV_FTP_ERR.EOF)) throw error
  return undefined
}

/**
 * Little-endian: the bytes 0, 1, 0, 0 give 256. Any other length gives `undefined`, which both
 * callers turn into an error.
 */
function numberIn({ data }: FtpPayload): number | undefined {
  return data.length === 4 ? viewOf(data).getUint32(0, true) : undefined
}

/**
 * "Fa.BIN", a tab and "2048" in "/logs/" give the path "/logs/a.BIN" with 2048 bytes. Other kinds
 * of entry and other endings are skipped, but a malformed file entry fails the whole listing.
 */
function logFileOf(entry: string, directory: string): RemoteLogFile | undefined {
  if (!entry.startsWith("F")) return undefined
  const [name = "", size] = entry.slice(1).split("\t")
  // `Number("")` is 0, so without the NaN a missing size would pass as an empty file.
  const sizeBytes = Number(size || Number.NaN)
  assertIntegerInRange(sizeBytes, 0, 0xffff_ffff, "directory size")
  // The name gets joined to the directory, so it must not lead out of it.
  if (name === "" || name === ".." || /[/\\]/.test(name)) throw new Error("Invalid directory filename")
  return /\.bin$/i.test(name) ? { path: `${directory.replace(/\/$/, "")}/${name}`, sizeBytes } : undefined
}
