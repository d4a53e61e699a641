// Speaks with the serial bootloader of a flight controller. A command is a code, its arguments and an end byte; the
// answer is its value, if any, and two bytes: "in sync" and how it went. Numbers have four bytes, the lowest first.
// One command at a time. The line belongs to the caller, who closes it.
import { joinBytes, viewOf } from "../../basics/bytes"
import { errorText } from "../../basics/errorText"
import type { BootloaderIdentity, FlashProgress } from "../../contracts/desktop"
import { crc32 } from "../../protocol/crc32"
import { hex, littleEndian } from "../numbers"
import { type BootloaderIo, ReadTimeoutError } from "./BootloaderIo"
import { checkBoardCompatibility, checkImageFitsFlash, type Verdict } from "./compatibility"

/**
 * The clock is read only to measure how long something has taken, so its zero point doesn't
 * matter. The codec turns the bytes of the version answer into text.
 */
export type BootloaderHost = {
  readonly nowMs: () => number
  readonly codec: { readonly decode: (bytes: Uint8Array) => string }
}

/**
 * Travels as a pair because flash needs both numbers to compare them. Leaving the pair out skips
 * the board check there, but not the check of the size.
 */
export type BoardIds = { readonly firmwareBoardId: number; readonly connectedBoardId: number }

const COMMAND = {
  sync: 0x21,
  info: 0x22,
  erase: 0x23,
  startReadBack: 0x24,
  program: 0x27,
  readBack: 0x28,
  crc: 0x29,
  version: 0x2f,
  reboot: 0x30,
  extfErase: 0x34,
  extfProgram: 0x35,
  extfCrc: 0x37,
} as const
const INFO = { revision: 1, boardId: 2, boardRevision: 3, flashSize: 4 } as const
const END_OF_COMMAND = 0x20
const IN_SYNC = 0x12
const OK = 0x10
const FAILED = 0x11
const INVALID = 0x13
const UNSUPPORTED_CHIP = 0x14

const BAD_SILICON = "bootloader: programming not supported for this silicon revision"
const REFUSALS: Readonly<Record<number, string>> = {
  [FAILED]: "bootloader reports OPERATION FAILED",
  [INVALID]: "bootloader reports INVALID OPERATION",
  [UNSUPPORTED_CHIP]: BAD_SILICON,
}
const ERASE_REFUSALS: Readonly<Record<number, string>> = {
  [FAILED]: "bootloader reports chip erase FAILED",
  [INVALID]: "bootloader reports INVALID OPERATION during chip erase",
  [UNSUPPORTED_CHIP]: BAD_SILICON,
}

/**
 * Must fit in one byte, since the length of a chunk is sent as one, and must be a multiple of 4,
 * so that an aligned image splits into whole words. An image of 304 bytes goes as 128, 128 and 48.
 */
const CHUNK_BYTES = 128
/** This one knows no CRC, and doesn't answer the reboot. */
const OLDEST_REVISION = 2
const NEWEST_REVISION = 5
/**
 * The length comes as a four-byte number, so noise on the line could announce gigabytes. Whatever
 * is longer than this is not read at all.
 */
const LONGEST_VERSION_BYTES = 32
const REPLY_MS = 3000
/**
 * The longest silence that one look for the end of an erase puts up with. The loops check their
 * time limit only between looks, so they may run over it by a look.
 */
const ERASE_POLL_MS = 1000
const EXTF_ERASE_MS = 60_000
const EXTF_PROGRESS_MS = 2000
const EXTF_CRC_MS = 10_000
/** From here on the next byte may be the end of the erase instead of a percentage. */
const EXTF_NEARLY_ERASED_PERCENT = 90
const MIB = 1024 * 1024

export class BootloaderClient {
  readonly #io: BootloaderIo
  readonly #host: BootloaderHost

  constructor(io: BootloaderIo, host: BootloaderHost) {
    this.#io = io
    this.#host = host
  }

  // ---- Who is there

  async sync(timeoutMs = REPLY_MS): Promise<void> {
    await this.#ask(COMMAND.sync)
    await this.getSync(timeoutMs)
  }

  /** Reads how a command went, and fails unless it went well. */
  async getSync(timeoutMs = REPLY_MS): Promise<void> {
    // A wrong first byte fails at once, without waiting for a second. What is left of such an
    // answer stays in the input until the next #ask drops it.
    const first = await this.#readByte(timeoutMs)
    if (first !== IN_SYNC) throw new Error(`bootloader: expected INSYNC (0x12), got ${hex(first)}`)
    const status = await this.#readByte(timeoutMs)
    if (status !== OK)
      throw new Error(REFUSALS[status] ?? `bootloader: expected OK (0x10), got ${hex(status)}`)
  }

  /** Whether an erase has ended. Silence means that it goes on. */
  async trySync(): Promise<boolean> {
    // Silence and any byte other than "in sync" both count as "not yet". The external erase relies
    // on this: percentages that still arrive are swallowed here one by one.
    if ((await this.#pollByte(ERASE_POLL_MS)) !== IN_SYNC) return false
    const status = await this.#pollByte(ERASE_POLL_MS)
    // Silence gives false and a status without an entry gives undefined, so only the listed
    // refusals throw.
    const refusal = status !== undefined && ERASE_REFUSALS[status]
    if (refusal) throw new Error(refusal)
    return status === OK
  }

  async getInfo(parameter: number): Promise<number> {
    await this.#ask(COMMAND.info, [parameter])
    return this.#readAnswer()
  }

  async identify({ syncTimeoutMs = REPLY_MS } = {}): Promise<BootloaderIdentity> {
    // The sync comes first, to find out whether a bootloader is listening at all. The revision
    // follows, because the later questions make sense only in a known protocol.
    await this.sync(syncTimeoutMs)
    const bootloaderRevision = await this.getInfo(INFO.revision)
    if (bootloaderRevision < OLDEST_REVISION || bootloaderRevision > NEWEST_REVISION) {
      throw new Error(
        `bootloader: unsupported protocol revision ${bootloaderRevision} (supported ${OLDEST_REVISION}-${NEWEST_REVISION})`,
      )
    }
    const boardId = await this.getInfo(INFO.boardId)
    const boardRevision = await this.getInfo(INFO.boardRevision)
    const flashSize = await this.getInfo(INFO.flashSize)
    // Asked last, as it is the one question that may go unanswered. A silent board costs a full
    // read timeout here, and then a new sync.
    const bootloaderVersion = await this.getVersion()
    // Spreading undefined adds nothing, so without a version the key is absent rather than present
    // and undefined.
    return {
      bootloaderRevision,
      boardId,
      boardRevision,
      flashSize,
      ...(bootloaderVersion && { bootloaderVersion }),
    }
  }

  /** Never fails: boards with little flash leave this question unanswered. */
  async getVersion(): Promise<string | undefined> {
    try {
      await this.#ask(COMMAND.version)
      // Not #readAnswer: the text stands between its length and the closing two bytes, so those
      // may be read only after it.
      const length = await this.#readNumber(REPLY_MS)
      if (length > 0 && length <= LONGEST_VERSION_BYTES) {
        const text = await this.#io.read(length, REPLY_MS)
        await this.getSync()
        // Zero bytes that pad the end are cut off. A text with nothing else in it counts as no
        // version.
        return this.#host.codec.decode(text).replace(/\0+$/, "").trim() || undefined
      }
    } catch {
      // Whatever is wrong with the line shows again at the next command.
    }
    // Reached after a failure and after a length of zero or more than 32. The sync first drops
    // what is left of the answer, so that the next command starts level with the board. Its own
    // failure is swallowed to keep the promise above.
    await this.sync().catch(() => {})
    return undefined
  }

  // ---- The main flash

  async erase(progress?: FlashProgress, flashSize?: number): Promise<void> {
    await this.#send(COMMAND.erase)
    // Without a size the longer limit for an unknown flash applies.
    const timeoutMs = chipEraseTimeoutMs(flashSize)
    const waitedMs = this.#startWatch()
    // The share is time passed, not work done: 5 s into a limit of 20 s shows 0.25. It stops at
    // 0.99, because 1 is kept for the board's own confirmation.
    while (waitedMs() < timeoutMs) {
      // The board doesn't say how far it is.
      progress?.("erase", Math.min(0.99, waitedMs() / timeoutMs))
      if (await this.trySync()) return progress?.("erase", 1)
    }
    throw new Error("bootloader: timed out waiting for chip erase")
  }

  /**
   * Expects an erased flash. The commands carry no address, so the board counts the position
   * itself: chunks must go in order from the first, and one chunk can't be sent again on its own.
   */
  async program(image: Uint8Array, progress?: FlashProgress): Promise<void> {
    requireWords(image, "bootloader: image must be 4-byte aligned before programming")
    await this.#sendChunks(COMMAND.program, image, ratio => progress?.("program", ratio))
  }

  async verify(image: Uint8Array, flashSize: number, progress?: FlashProgress): Promise<void> {
    progress?.("verify", 0.01)
    // Also refuses an unaligned image, before anything is sent.
    const expected = firmwareCrc(image, flashSize)
    const found = await this.#askCrc()
    // The words "verify failed" in this message are a signal: flash looks for them to decide
    // whether to write once more. Reworded, a bad write would no longer be repeated.
    if (found !== expected) {
      throw new Error(`bootloader: CRC verify failed (expected ${hex(expected)}, got ${hex(found)})`)
    }
    progress?.("verify", 1)
  }

  /** Whether the board holds just this image already. */
  async currentMatches(image: Uint8Array, flashSize: number): Promise<boolean> {
    requireWords(image, "bootloader: image must be 4-byte aligned before CRC check")
    // The CRC covers the whole flash, so the remains of a longer firmware behind the same image
    // make this false. A difference is an answer here, not an error.
    return (await this.#askCrc()) === firmwareCrc(image, flashSize)
  }

  /**
   * For boards without a CRC. Only the length of the image is compared, not the erased rest behind
   * it.
   */
  async verifyByReadback(image: Uint8Array, progress?: FlashProgress): Promise<void> {
    requireWords(image, "bootloader: image must be 4-byte aligned before verify")
    progress?.("verify", 0)
    // Sets the board to the beginning. The requests that follow name just a length, and each goes
    // on where the last one ended.
    await this.#ask(COMMAND.startReadBack)
    await this.getSync()
    for (let start = 0; start < image.length; start += CHUNK_BYTES) {
      const expected = image.subarray(start, start + CHUNK_BYTES)
      await this.#ask(COMMAND.readBack, [expected.length])
      const found = await this.#io.read(expected.length, REPLY_MS)
      // Read before comparing, so that the answer is complete whatever its bytes are.
      await this.getSync()
      // Gives -1 when all bytes agree. The offset in the message counts from the start of the
      // image: a wrong byte 43 in the chunk that starts at 256 is reported as 0x12b, which is 299.
      const at = expected.findIndex((byte, index) => byte !== found[index])
      if (at >= 0) {
        throw new Error(
          `bootloader: verify failed at offset ${hex(start + at)} (expected ${hex(expected[at] ?? 0)}, got ${hex(found[at] ?? 0)})`,
        )
      }
      progress?.("verify", (start + expected.length) / image.length)
    }
  }

  // ---- The external flash

  async eraseExtflash(size: number, progress?: FlashProgress): Promise<void> {
    if (size <= 0 || size % 4 !== 0)
      throw new Error("bootloader: extflash size must be a positive 4-byte multiple")
    await this.#ask(COMMAND.extfErase, littleEndian(size))
    // This pair only says that the erase has begun. A second one marks its end, and trySync waits
    // for that below.
    await this.getSync()
    const waitedMs = this.#startWatch()
    let percent = 0
    while (waitedMs() < EXTF_ERASE_MS) {
      // The end can't be looked for from the beginning: "in sync" is 0x12, which is also 18
      // percent. Below 90 each byte is therefore a percentage, and from 90 on only the end counts.
      // Bytes 50 and 90 report 0.5 and 0.9, and the closing pair reports 1.
      if (percent < EXTF_NEARLY_ERASED_PERCENT) {
        // Silence keeps the last percentage, so a board that stops at 50 is asked again until the
        // time is up.
        const told = (await this.#pollByte(EXTF_PROGRESS_MS)) ?? percent
        if (told !== percent) progress?.("extf-erase", Math.min(0.99, told / 100))
        percent = told
      } else if (await this.trySync()) return progress?.("extf-erase", 1)
    }
    throw new Error("bootloader: timed out waiting for extflash erase")
  }

  async programExtflash(image: Uint8Array, progress?: FlashProgress): Promise<void> {
    requireWords(image, "bootloader: extflash image must be 4-byte aligned before programming")
    await this.#sendChunks(COMMAND.extfProgram, image, ratio => progress?.("extf-program", ratio))
  }

  async verifyExtflash(image: Uint8Array, progress?: FlashProgress): Promise<void> {
    progress?.("extf-verify", 0.01)
    // Taken over the image alone, unlike firmwareCrc. That is why the board has to be told how
    // many bytes to count.
    const expected = crc32(image)
    await this.#ask(COMMAND.extfCrc, littleEndian(image.length))
    // The longer limit holds for the number only; the two bytes after it have the usual one.
    const found = await this.#readAnswer(EXTF_CRC_MS)
    if (found !== expected) {
      throw new Error(`bootloader: extflash CRC verify failed (expected ${hex(expected)}, got ${hex(found)})`)
    }
    progress?.("extf-verify", 1)
  }

  // ---- All of it

  reboot(): Promise<void> {
    // Done when the bytes are written. Whether an answer follows depends on the revision, so
    // waiting for it is left to the caller.
    return this.#send(COMMAND.reboot)
  }

  /** After a failure the board stays in its bootloader, and the whole write can be repeated. */
  async flash(
    image: Uint8Array,
    flashSize: number,
    progress: FlashProgress | undefined,
    extfImage: Uint8Array | undefined,
    bootloaderRevision: number,
    compatibility?: BoardIds,
  ): Promise<void> {
    // All refusals stand before the first erase. The text that requireAccepted adds, that nothing
    // was erased, is true only as long as this order is kept.
    if (compatibility) {
      const { firmwareBoardId, connectedBoardId } = compatibility
      requireAccepted(
        checkBoardCompatibility(firmwareBoardId, connectedBoardId, bootloaderRevision, flashSize),
      )
    }
    requireAccepted(checkImageFitsFlash(image.length, flashSize))
    requireWords(image, "bootloader: image must be 4-byte aligned before programming")

    // Written before the main flash is erased, so a failure here leaves the main firmware as it
    // was. An empty image is skipped, since eraseExtflash refuses a size of zero.
    if (extfImage && extfImage.length > 0) {
      await this.eraseExtflash(extfImage.length, progress)
      await this.programExtflash(extfImage, progress)
      await this.verifyExtflash(extfImage, progress)
    }
    const isOldest = bootloaderRevision === OLDEST_REVISION
    // Begins with the erase, because a repeated write can't go on top of the bytes of the first.
    const write = async () => {
      await this.erase(progress, flashSize)
      await this.program(image, progress)
      await (isOldest ? this.verifyByReadback(image, progress) : this.verify(image, flashSize, progress))
    }
    // One repetition, and only after a comparison that failed. Refusals, timeouts and a lost line
    // are thrown on at once, and so is a second mismatch.
    await write().catch((failure: unknown) => {
      if (!/verify failed/i.test(errorText(failure, ""))) throw failure
      return write()
    })
    // The oldest revision sends no answer to wait for, and an error while it leaves is ignored.
    // Later ones must confirm.
    await (isOldest ? this.reboot().catch(() => {}) : this.#start())
  }

  /**
   * The bootloader holds the beginning of the image back until now, so that half a firmware never starts. The CRC
   * counts those bytes as written: only this answer says that they are.
   */
  async #start(): Promise<void> {
    try {
      // A reboot that can't be sent and one that is refused end in the same message, with the
      // reason in brackets and the first error as its cause.
      await this.reboot()
      await this.getSync()
    } catch (cause) {
      const reason = errorText(cause, "no answer")
      throw new Error(`飞控未确认固件写入完成，可能无法启动，请重新刷写。（${reason}）`, { cause })
    }
  }

  // ---- Bytes

  /** In one write: the bootloader waits only 2 ms for the end byte. */
  #send(command: number, ...args: readonly ArrayLike<number>[]): Promise<void> {
    // Asking for the board id, for example, sends 22 02 20, and a chunk of four bytes sends 27 04,
    // the four bytes and 20.
    return this.#io.write(joinBytes([[command], ...args, [END_OF_COMMAND]]))
  }

  async #ask(command: number, ...args: readonly ArrayLike<number>[]): Promise<void> {
    // A late answer to an earlier command would otherwise be taken for the answer to this one.
    await this.#io.flushInput?.()
    await this.#send(command, ...args)
  }

  async #askCrc(): Promise<number> {
    await this.#ask(COMMAND.crc)
    return this.#readAnswer()
  }

  /**
   * Waits for the board's answer after each chunk before sending the next. For 304 bytes the
   * ratios are about 0.42, 0.84 and 1. An empty image sends and reports nothing.
   */
  async #sendChunks(command: number, image: Uint8Array, report: (ratio: number) => void): Promise<void> {
    for (let start = 0; start < image.length; start += CHUNK_BYTES) {
      const chunk = image.subarray(start, start + CHUNK_BYTES)
      await this.#ask(command, [chunk.length], chunk)
      await this.getSync()
      report((start + chunk.length) / image.length)
    }
  }

  /**
   * The value is handed out only after the closing two bytes have confirmed it.
   */
  async #readAnswer(timeoutMs = REPLY_MS): Promise<number> {
    const value = await this.#readNumber(timeoutMs)
    await this.getSync()
    return value
  }

  async #readNumber(timeoutMs: number): Promise<number> {
    const bytes = await this.#io.read(4, timeoutMs)
    // Unsigned, so that it can be compared directly with a CRC computed here. Bytes 01 02 03 04
    // give 0x04030201.
    return viewOf(bytes).getUint32(0, true)
  }

  async #readByte(timeoutMs: number): Promise<number> {
    // A read gives exactly one byte or fails, so the 0 is there for the types.
    return (await this.#io.read(1, timeoutMs))[0] ?? 0
  }

  /** Nothing after a silence. A line that is gone fails. */
  #pollByte(timeoutMs: number): Promise<number | undefined> {
    // Depends on the class of the error. A line that reports its timeouts with any other error
    // turns a normal silent erase into a failure.
    return this.#readByte(timeoutMs).catch((failure: unknown) => {
      if (failure instanceof ReadTimeoutError) return undefined
      throw failure
    })
  }

  #startWatch(): () => number {
    const startMs = this.#host.nowMs()
    return () => this.#host.nowMs() - startMs
  }
}

/** What the bootloader reports for a flash that holds the image and is erased everywhere else. */
export function firmwareCrc(image: Uint8Array, flashSize: number): number {
  // The rest is counted in words, which works only if the image ends on one.
  requireWords(image, "firmwareCrc: image must be 4-byte aligned before CRC")
  const erased = new Uint8Array(4096).fill(0xff)
  let crc = crc32(image)
  // The flash size is rounded up to a whole word, and the CRC runs on over the rest in blocks of
  // 0xff. With 304 bytes in a flash of 4096, one round adds 3792 bytes. A flash no larger than the
  // image adds none.
  for (let left = Math.ceil(flashSize / 4) * 4 - image.length; left > 0; left -= erased.length) {
    crc = crc32(erased.subarray(0, left), crc)
  }
  return crc
}

/**
 * An unknown size gets 40 s. Up to 2 MiB it is 20 s, and each further MiB, even one just begun,
 * adds 4 s: 16 MiB make 20 + 14 * 4 = 76 s.
 */
export function chipEraseTimeoutMs(flashSize = 0): number {
  if (!Number.isFinite(flashSize) || flashSize <= 0) return 40_000
  return 20_000 + Math.max(0, Math.ceil(flashSize / MIB) - 2) * 4000
}

function requireWords(image: Uint8Array, refusal: string): void {
  if (image.length % 4 !== 0) throw new Error(refusal)
}

function requireAccepted(verdict: Verdict): void {
  if (!verdict.ok)
    throw new Error(`${verdict.reason} No erase was performed; the board still has its firmware.`)
}
