// Reads and writes files on the vehicle with the MAVLink File Transfer Protocol. Every operation waits for its
// turn in one queue; the inner steps, which end in "Unlocked", run within the turn of their operation.

import { joinBytes, viewOf } from "../../basics/bytes"
import type {
  MavftpBurstOptions,
  MavftpReadOptions,
  MavftpUploadOptions,
  RemoteEntry,
  RemoteEntryKind,
  RemoteFileClient,
} from "../../contracts/files"
import type { MessageOf } from "../../contracts/messages"
import { MAV_FTP_ERR, MAV_FTP_OPCODE } from "../../protocol/enumerations"
import { isParamPack } from "../paramPack"
import { BurstDownload } from "./BurstDownload"
import { isRefusal, MavftpAbortError } from "./errors"
import { type FtpLink, type FtpRequest, FtpRequests } from "./FtpRequests"
import { compareRemoteEntries, parseListingReply } from "./listing"
import { encodePaths, fitsOneRequest, normalizeRemotePath } from "./paths"
import { type FtpPayload, MAVFTP_CHUNK_BYTES } from "./payload"
import { TransferQueue } from "./TransferQueue"
import { uploadFile } from "./upload"

/**
 * A lower bound: FtpRequests waits for at least six times its patience, which is 3000 ms on a
 * quick link and 18 seconds once answers take 1000 ms.
 */
const MAVFTP_REQUEST_TIMEOUT_MS = 3000
/** A card with thousands of files needs its time for the first answer. */
const MAVFTP_LIST_TIMEOUT_MS = 20_000
const MAVFTP_BURST_TIMEOUT_MS = 6000
const MAVFTP_QUEUE_STALL_MS = 30_000
const MAVFTP_IN_FLIGHT_WINDOW_MS = 3000
/**
 * Bounds the memory used for a file that declares too large a size or never comes to an end.
 */
const MAVFTP_READ_CAP_BYTES = 16 * 1024 * 1024
const PACKED_PARAMETERS = "@PARAM/param.pck"

export type MavftpClientOptions = FtpLink & {
  /** Fails when the vehicle serves no files. */
  readonly ensureSupport: () => Promise<void>
  readonly requestTimeoutMs?: number
  readonly queueStallTimeoutMs?: number
}

type OpenFile = { readonly session: number /** 0 when unknown. */; readonly declaredSize: number }

/**
 * Each file operation takes one turn in the queue and sends its requests through #ask(), one after
 * the other. The answers come back through handleFileTransferProtocol(), without which every
 * request would time out. An inner step must not call a public operation, as that would wait for
 * the turn its own operation still holds.
 */
export class MavftpClient implements RemoteFileClient {
  readonly #options: MavftpClientOptions
  readonly #requests: FtpRequests
  readonly #transferQueue: TransferQueue
  /**
   * Set while a burst runs. Burst packets that come in at other times find nobody here and are
   * dropped.
   */
  #activeBurst: BurstDownload | undefined
  /**
   * Holds for one link: cancelAll() clears it, so that the next vehicle is asked to close its
   * sessions too.
   */
  #staleSessionsCleared = false

  constructor(options: MavftpClientOptions) {
    this.#options = options
    this.#requests = new FtpRequests(options)
    const stallMs = options.queueStallTimeoutMs ?? MAVFTP_QUEUE_STALL_MS
    this.#transferQueue = new TransferQueue(
      options.scheduler,
      stallMs,
      () => this.#requests.lastTransferActivityAtMs,
    )
  }

  /** Takes every FILE_TRANSFER_PROTOCOL message of the vehicle. */
  handleFileTransferProtocol(message: Pick<MessageOf<"FILE_TRANSFER_PROTOCOL">, "payload">): void {
    // receive() goes first, so the sequence number is already up to date when the burst reacts.
    // The test is on the opcode that was asked, so a refusal of the burst reaches it as well as
    // its data.
    const reply = this.#requests.receive(message)
    if (reply.reqOpcode === MAV_FTP_OPCODE.BURST_READ_FILE) this.#activeBurst?.handleBurstPacket(reply)
  }

  /** The vehicle is gone: fails whatever is under way or waits. */
  cancelAll(error: Error): void {
    // With its turn ended, a failed operation is stopped by checkTurn() in #ask() when it still
    // wants to close its session or tidy up. Such requests would otherwise go to whichever vehicle
    // answers next.
    this.#transferQueue.endTurn(error)
    this.#staleSessionsCleared = false
    this.#activeBurst?.fail(error)
    this.#requests.rejectAll(error)
  }

  /**
   * Judged by time alone, so it stays true for a while after an operation has ended. New requests
   * and burst packets renew the time; repetitions of a request don't.
   */
  isTransferInFlight(windowMs = MAVFTP_IN_FLIGHT_WINDOW_MS): boolean {
    return this.#options.scheduler.nowMs() - this.#requests.lastTransferActivityAtMs < windowMs
  }

  // ---- Operations, each in its turn

  listRemoteDirectory(path: string): Promise<readonly RemoteEntry[]> {
    return this.#transferQueue.run(() => this.#listRemoteDirectoryUnlocked(normalizeRemotePath(path)))
  }

  downloadRemoteFile(path: string): Promise<Uint8Array> {
    return this.#transferQueue.run(async () => {
      await this.#options.ensureSupport()
      return this.#readRemoteFileUnlocked(path)
    })
  }

  /**
   * Goes ahead without ensureSupport(), which downloadRemoteFile() awaits first.
   */
  readRemoteFile(path: string, options?: MavftpReadOptions): Promise<Uint8Array> {
    return this.#transferQueue.run(() => this.#readRemoteFileUnlocked(path, options))
  }

  async readRemoteTextFile(path: string, options?: MavftpReadOptions): Promise<string> {
    const bytes = await this.readRemoteFile(path, options)
    // Cuts off zero bytes at the end but keeps those in between: "ab" and two zeros give "ab". For
    // nothing but zeros findLastIndex gives -1, and the text is empty.
    return new TextDecoder().decode(bytes.subarray(0, bytes.findLastIndex(byte => byte !== 0) + 1))
  }

  async readRemoteFilePrefix(
    path: string,
    byteCount: number,
    options?: MavftpReadOptions,
  ): Promise<Uint8Array> {
    // Zero, negative, infinite and NaN counts end here without any request to the vehicle.
    if (!(Number.isFinite(byteCount) && byteCount > 0)) return new Uint8Array()
    return this.readRemoteFile(path, { ...options, byteLimit: byteCount })
  }

  downloadRemoteFileBurst(path: string, options?: MavftpBurstOptions): Promise<Uint8Array> {
    return this.#transferQueue.run(() => this.#downloadRemoteFileBurstUnlocked(path, options))
  }

  uploadRemoteFile(path: string, bytes: Uint8Array, options: MavftpUploadOptions = {}): Promise<void> {
    return this.#transferQueue.run(async () => {
      await this.#options.ensureSupport()
      const refusal = "上传路径无效或超过 MAVFTP 的 238 字节限制。"
      const target = checkedPath(path, refusal)
      // Checked before the first request, so a path that is too long leaves the card untouched.
      if (!fitsOneRequest(target)) throw new Error(refusal)
      await this.#clearStaleSessionsOnce(this.#timeoutMs)
      // Handing over #ask() rather than the requests themselves puts every step of the upload
      // under the check of the turn, with the usual timeout.
      await uploadFile(request => this.#ask(request), target, bytes, options)
    })
  }

  deleteRemotePath(path: string, kind: RemoteEntryKind = "file"): Promise<void> {
    return this.#transferQueue.run(async () => {
      await this.#options.ensureSupport()
      const opcode = kind === "directory" ? MAV_FTP_OPCODE.REMOVE_DIRECTORY : MAV_FTP_OPCODE.REMOVE_FILE
      await this.#ask({ opcode, data: encodePaths(normalizeRemotePath(path)) })
    })
  }

  renameRemotePath(oldPath: string, newPath: string): Promise<void> {
    return this.#transferQueue.run(async () => {
      await this.#options.ensureSupport()
      const paths = [oldPath, newPath].map(path => checkedPath(path, "文件路径无效。"))
      // Both paths travel in one request, so the limit applies to them together: two paths that
      // would each fit may still be refused.
      if (!fitsOneRequest(...paths)) throw new Error("重命名路径超过 MAVFTP 的 238 字节限制。")
      await this.#ask({ opcode: MAV_FTP_OPCODE.RENAME, data: encodePaths(...paths) })
    })
  }

  createRemoteDirectory(path: string): Promise<void> {
    return this.#transferQueue.run(async () => {
      await this.#options.ensureSupport()
      const target = checkedPath(path, "目录路径无效。")
      if (!fitsOneRequest(target)) throw new Error("目录路径超过 MAVFTP 的 238 字节限制。")
      await this.#ask({ opcode: MAV_FTP_OPCODE.CREATE_DIRECTORY, data: encodePaths(target) })
    })
  }

  /** Runs the storage format command while no file is open. */
  formatStorage<T>(format: () => Promise<T>): Promise<T> {
    // Waits like any file operation. If cancelAll() comes while it is still waiting, format is
    // never called.
    return this.#transferQueue.run(format)
  }

  // ---- Inner steps

  get #timeoutMs(): number {
    return this.#options.requestTimeoutMs ?? MAVFTP_REQUEST_TIMEOUT_MS
  }

  /**
   * Being async, it turns a throw from checkTurn() into a rejection, which the catch() calls of
   * #resetSessions() and #terminateSession() can absorb.
   */
  async #ask(request: FtpRequest, timeoutMs = this.#timeoutMs): Promise<FtpPayload> {
    this.#transferQueue.checkTurn()
    return this.#requests.send(request, timeoutMs)
  }

  async #listRemoteDirectoryUnlocked(path: string): Promise<readonly RemoteEntry[]> {
    await this.#options.ensureSupport()
    const data = encodePaths(path)
    const entries: RemoteEntry[] = []
    let offset = 0
    try {
      for (;;) {
        const request = { opcode: MAV_FTP_OPCODE.LIST_DIRECTORY, offset, data }
        const reply = await this.#ask(request, MAVFTP_LIST_TIMEOUT_MS)
        const listed = parseListingReply(new TextDecoder().decode(reply.data), path)
        // Without this, an empty answer would be followed by the same question for ever.
        if (listed.count === 0) break
        entries.push(...listed.entries)
        // The vehicle counts entries that the listing leaves out as well. Moving on by
        // entries.length would ask for some of them twice.
        offset += listed.count
      }
    } catch (error) {
      // A vehicle that can't list a directory repeats its last error, which may be of another path.
      const { FAIL_ERRNO, UNKNOWN_COMMAND, FILE_NOT_FOUND } = MAV_FTP_ERR
      // Only a refusal of the first page may mean that the directory can't be listed. After that,
      // entries have come in and the refusal is a real failure.
      const isVirtual = offset === 0 && isRefusal(error, FAIL_ERRNO, UNKNOWN_COMMAND, FILE_NOT_FOUND)
      if (isVirtual && /^\/?@PARAM$/.test(path) && (await this.#hasPackedParameters()))
        return [{ name: "param.pck", path: `${path}/param.pck`, kind: "file" }]
      if (!isRefusal(error, MAV_FTP_ERR.EOF)) throw error
    }
    return entries.sort(compareRemoteEntries)
  }

  /** Some firmware serves the packed parameter file without listing it. */
  async #hasPackedParameters(): Promise<boolean> {
    // Runs within the turn of the listing. A failed read counts as "no such file", so the caller
    // sees the error of the listing and not this one.
    return this.#readRemoteFileUnlocked(PACKED_PARAMETERS, { byteLimit: 6 }).then(isParamPack, () => false)
  }

  async #readRemoteFileUnlocked(path: string, options: MavftpReadOptions = {}): Promise<Uint8Array> {
    const { timeoutMs = this.#timeoutMs, maxBytes = MAVFTP_READ_CAP_BYTES, byteLimit, signal } = options
    throwIfAborted(signal)
    const remotePath = normalizeRemotePath(path)
    const data = encodePaths(remotePath)
    await this.#clearStaleSessionsOnce(timeoutMs)
    throwIfAborted(signal)
    const { session, declaredSize } = await this.#openFileForRead(data, timeoutMs)
    // A byteLimit wins over the declared size. With neither, reading goes on until the vehicle
    // reports EOF or sends an empty piece.
    const wanted = byteLimit ?? (declaredSize > 0 ? declaredSize : Number.POSITIVE_INFINITY)
    // The packed file is made anew for each reader, in pieces of one size.
    const isPacked = remotePath.startsWith(PACKED_PARAMETERS)
    const chunks: Uint8Array[] = []
    let offset = 0
    try {
      while (offset < wanted) {
        // Asks for nothing more once the cap is reached; the check after each piece catches one
        // that goes past it. With a cap of 500 and an unknown size, offsets run 239, 478, 717, and
        // the third piece fails.
        if (offset >= maxBytes)
          throw new Error(`MAVFTP read exceeded the ${maxBytes}-byte cap (no EOF from the vehicle).`)
        throwIfAborted(signal)
        // An ordinary file of 500 bytes is asked for as 239, 239 and 22. The packed file is asked
        // for in full pieces to the end, so its result can be longer than byteLimit.
        const size = isPacked ? MAVFTP_CHUNK_BYTES : Math.min(MAVFTP_CHUNK_BYTES, wanted - offset)
        const reply = await this.#ask({ opcode: MAV_FTP_OPCODE.READ_FILE, session, size, offset }, timeoutMs)
        throwIfAborted(signal)
        if (reply.data.length === 0) break
        chunks.push(reply.data)
        // Moves on by what arrived, not by what was asked for, so a short answer leaves no gap.
        offset += reply.data.length
        if (offset > maxBytes) throw new Error("MAVFTP read exceeded byte cap.")
        options.onProgress?.({ bytesReceived: offset, totalBytes: declaredSize })
      }
    } catch (error) {
      // EOF before the declared size is no failure: the bytes read so far are the file.
      if (!isRefusal(error, MAV_FTP_ERR.EOF)) throw error
    } finally {
      await this.#terminateSession(session, timeoutMs)
    }
    return joinBytes(chunks)
  }

  async #downloadRemoteFileBurstUnlocked(
    path: string,
    options: MavftpBurstOptions = {},
  ): Promise<Uint8Array> {
    const { timeoutMs = MAVFTP_BURST_TIMEOUT_MS, maxBytes = MAVFTP_READ_CAP_BYTES } = options
    const { signal, onProgress } = options
    throwIfAborted(signal)
    await this.#options.ensureSupport()
    throwIfAborted(signal)
    await this.#clearStaleSessionsOnce(timeoutMs)
    throwIfAborted(signal)
    const { session, declaredSize } = await this.#openFileForRead(
      encodePaths(normalizeRemotePath(path)),
      timeoutMs,
    )
    // Size 0 means empty or unknown, and a burst needs a size to work towards. The plain read
    // opens the file again, so this session is closed first.
    if (declaredSize === 0) {
      await this.#terminateSession(session, timeoutMs)
      return this.#readRemoteFileUnlocked(path, options)
    }
    try {
      // Inside the try, so that a refused file has its session closed as well.
      if (declaredSize > maxBytes) {
        const size = `MAVFTP file size ${declaredSize} bytes`
        throw new Error(`${size} exceeds the ${maxBytes}-byte cap; refusing to allocate.`)
      }
      const file = { session, declaredSize, timeoutMs, signal, onProgress }
      this.#activeBurst = new BurstDownload(this.#requests, this.#options.scheduler, file)
      // The await matters: with a bare return the finally block would run at once, dropping the
      // burst and closing its session while packets are still coming.
      return await this.#activeBurst.run()
    } finally {
      this.#activeBurst = undefined
      await this.#terminateSession(session, timeoutMs)
    }
  }

  /** An earlier link may have left its files open, and the vehicle has few places for them. */
  async #clearStaleSessionsOnce(timeoutMs: number): Promise<void> {
    if (this.#staleSessionsCleared) return
    // Set before the request goes out, and kept even if that fails: one attempt for each link has
    // to do.
    this.#staleSessionsCleared = true
    await this.#resetSessions(timeoutMs)
  }

  async #openFileForRead(path: Uint8Array, timeoutMs: number): Promise<OpenFile> {
    const request = { opcode: MAV_FTP_OPCODE.OPEN_FILE_RO, data: path }
    const { session, data } = await this.#ask(request, timeoutMs).catch(async (error: unknown) => {
      // FAIL may mean that no session is free. All are reset and the file is tried once more; a
      // second refusal, like any other error, goes to the caller.
      if (!isRefusal(error, MAV_FTP_ERR.FAIL)) throw error
      await this.#resetSessions(timeoutMs)
      return this.#ask(request, timeoutMs)
    })
    const view = viewOf(data)
    // The size is a little-endian 32-bit number: the bytes 40 0D 03 00 give 200,000. A shorter
    // answer counts as unknown.
    return { session, declaredSize: data.length >= 4 ? view.getUint32(0, true) : 0 }
  }

  /** Whether this succeeds changes nothing for whoever asks. */
  async #resetSessions(timeoutMs: number): Promise<void> {
    await this.#ask({ opcode: MAV_FTP_OPCODE.RESET_SESSIONS }, timeoutMs).catch(() => {})
  }

  /**
   * Called from finally blocks, where an error thrown here would replace the result or the error
   * that is on its way to the caller.
   */
  async #terminateSession(session: number, timeoutMs: number): Promise<void> {
    await this.#ask({ opcode: MAV_FTP_OPCODE.TERMINATE_SESSION, session }, timeoutMs).catch(() => {})
  }
}

function throwIfAborted(signal: AbortSignal | undefined): void {
  if (signal?.aborted) throw new MavftpAbortError()
}

/**
 * Refuses a blank path before normalizing can make something of it, and one with a zero byte,
 * which would end the path early in the request.
 */
function checkedPath(path: string, refusal: string): string {
  if (path.trim() === "" || path.includes("\0")) throw new Error(refusal)
  return normalizeRemotePath(path)
}
