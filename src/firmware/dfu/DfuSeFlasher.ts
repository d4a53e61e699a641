// Writes an STM32 through the bootloader that its maker put into the chip, with ST's extension of USB DFU. Block 0
// carries commands, blocks from 2 on carry data, and nothing happens until the device is asked for its status.
import { steadyNowMs } from "../../basics/steadyClock"
import { countBytes, type Segment } from "../images/intelHex"
import { hex, littleEndian } from "../numbers"
import {
  coversSegment,
  DfuProtectedSectorError,
  type DfuSector,
  isProtected,
  type ProtectedSector,
  sectorsUnder,
} from "./sectors"

/** Class requests to the DFU interface. The value is the number of the block. */
export type DfuChannel = {
  readonly controlOut: (request: number, value: number, data: Uint8Array) => Promise<void>
  readonly controlIn: (request: number, value: number, length: number) => Promise<Uint8Array>
}

/**
 * The ratio runs up to 1 within each phase and starts again in the next, so it is no measure of
 * the whole attempt.
 */
export type DfuProgress = {
  readonly phase: "erase" | "program" | "verify" | "manifest"
  readonly ratio: number
  readonly label: string
}
export type ReportDfuProgress = (progress: DfuProgress) => void

/**
 * `pollTimeoutMs` is the time that the device wants to be left alone before it is asked again.
 */
export type DfuStatus = { readonly status: number; readonly pollTimeoutMs: number; readonly state: number }
/**
 * Both count as false when left out: only the sectors under the image are erased, and a protected
 * one among them refuses the image.
 */
export type DfuFlashOptions = { readonly fullErase?: boolean; readonly allowProtectedSectors?: boolean }

const REQUEST = { download: 1, upload: 2, getStatus: 3, clearStatus: 4, abort: 6 } as const
const STATE = {
  idle: 2,
  downloadSync: 3,
  downloadBusy: 4,
  downloadIdle: 5,
  manifestSync: 6,
  manifest: 7,
  error: 10,
}
/**
 * While the device is in one of these, polling goes on. Any other state ends it, the error state
 * included.
 */
const BUSY_STATES = [STATE.downloadSync, STATE.downloadBusy, STATE.manifestSync, STATE.manifest]
const STATUS_OK = 0
const STATUS_BYTES = 6
const SET_ADDRESS = 0x21
const ERASE = 0x41
const FIRST_DATA_BLOCK = 2
const LONGEST_BUSY_MS = 60_000
const NOTHING = new Uint8Array()

/**
 * Keeps nothing about an attempt in its fields. The address pointer and the DFU state live in the
 * device, so the order of requests matters. `flash` runs all phases in turn. The public methods
 * below send parts of the same sequence and don't repeat its checks of the image.
 */
export class DfuSeFlasher {
  readonly #channel: DfuChannel
  readonly #sectors: readonly DfuSector[]
  readonly #transferSize: number
  readonly #sleep: (ms: number) => Promise<void>

  constructor(
    channel: DfuChannel,
    sectors: readonly DfuSector[],
    transferSize: number,
    sleep: (ms: number) => Promise<void>,
  ) {
    this.#channel = channel
    this.#sectors = sectors
    this.#transferSize = transferSize
    this.#sleep = sleep
  }

  /** Whatever is refused is refused before the erase. After a later failure the device stays in DFU mode. */
  async flash(segments: readonly Segment[], progress: ReportDfuProgress, options: DfuFlashOptions = {}) {
    const [first] = segments
    if (!first) throw new Error("Nothing to flash: the firmware image is empty")
    // Only protected sectors under the image count here. Others don't stop the attempt and are
    // left out of the erase.
    const locked = this.protectedSectorsFor(segments)
    if (locked.length > 0 && !options.allowProtectedSectors) throw new DfuProtectedSectorError(locked)
    // Without a sector map the range can't be checked, so the image is accepted as it is and the
    // whole chip is erased later.
    if (this.#sectors.length > 0 && !segments.every(segment => coversSegment(this.#sectors, segment))) {
      throw new Error("Firmware image lies outside the device flash memory map — refusing to flash")
    }
    // Has to come before the first command, since a device left in its error state wouldn't take
    // an erase.
    await this.clearErrorState()
    await this.#erase(segments, progress, options.fullErase ?? false)
    await this.#program(segments, progress)
    await this.verify(segments, countBytes(segments), progress)
    // The device is started at the address of the first segment in the list, so the order of the
    // segments matters even though each is written by its own address.
    await this.#leave(first.address, progress)
  }

  protectedSectorsFor(segments: readonly Segment[]): ProtectedSector[] {
    return sectorsUnder(this.#sectors, segments)
      .filter(isProtected)
      .map(({ start, size, erasable, writable }) => ({ start, size, erasable, writable }))
  }

  async verify(segments: readonly Segment[], totalBytes: number, progress: ReportDfuProgress): Promise<void> {
    let done = 0
    for (const segment of segments) {
      // Commands and reading each begin from the idle state only.
      await this.abort()
      await this.setAddress(segment.address)
      // Setting the address leaves the device in its download state. This second abort brings it
      // back to idle, from where it can be read.
      await this.abort()
      for (const { block, address, data } of this.#blocks(segment)) {
        // Asks for a full block even where the last piece is shorter, and compares only the bytes
        // of the image. A reply that is too short fails as well, since a missing byte is undefined
        // and equals none.
        const found = await this.#channel.controlIn(REQUEST.upload, block, this.#transferSize)
        if (data.some((byte, at) => byte !== found[at])) {
          // Names the start of the block, not the byte: with blocks of 1024, a wrong byte at
          // offset 1324 is reported at offset 0x400.
          throw new Error(
            `Verification failed at ${hex(address)} — flash read-back does not match the firmware image`,
          )
        }
        done += data.length
        progress({ phase: "verify", ratio: done / totalBytes, label: `Verifying ${share(done, totalBytes)}` })
      }
    }
  }

  async #erase(segments: readonly Segment[], progress: ReportDfuProgress, fullErase: boolean): Promise<void> {
    // Without a map there are no sector addresses to erase one by one. The whole chip goes even if
    // no full erase was asked for, and only the label tells the two apart.
    if (this.#sectors.length === 0) {
      await this.massErase()
      progress({
        phase: "erase",
        ratio: 1,
        label: fullErase ? "Full chip erase" : "Full chip erase (no sector map)",
      })
      return
    }
    const needed = sectorsUnder(this.#sectors, segments)
    // A protected sector would stop the erase halfway. One under the image was allowed by the caller.
    const sectors = fullErase
      ? this.#sectors.filter(sector => !isProtected(sector) || needed.includes(sector))
      : needed
    const label = fullErase
      ? `Full chip erase (${sectors.length} sectors)`
      : `Erasing ${sectors.length} sector(s)`
    for (const [index, { start }] of sectors.entries()) {
      await this.eraseSector(start)
      progress({ phase: "erase", ratio: (index + 1) / sectors.length, label })
    }
  }

  async #program(segments: readonly Segment[], progress: ReportDfuProgress): Promise<void> {
    const totalBytes = countBytes(segments)
    let done = 0
    for (const segment of segments) {
      // Set once for each segment. The device works out where a block goes from this address and
      // the block's number, which is why the numbers start again at 2.
      await this.setAddress(segment.address)
      for (const { block, data } of this.#blocks(segment)) {
        await this.download(block, data)
        // A block must be finished before the next is sent. A write error therefore shows at the
        // block that caused it, and progress counts only what the device has confirmed.
        await this.pollUntilIdle()
        done += data.length
        progress({ phase: "program", ratio: done / totalBytes, label: `Flashing ${share(done, totalBytes)}` })
      }
    }
  }

  async #leave(startAddress: number, progress: ReportDfuProgress): Promise<void> {
    const label = "Finishing and rebooting"
    progress({ phase: "manifest", ratio: 0, label })
    try {
      // A device that has just been read refuses the address, and would never start.
      await this.abort()
      await this.setAddress(startAddress)
      // An empty download after the address tells the device to leave DFU mode, and the status
      // request makes it act. It is asked once and not polled, as it may no longer be there.
      await this.download(0, NOTHING)
      await this.getStatus()
    } catch {
      // It restarts, and may be gone before it answers.
    }
    // Reported even when a request above failed. The image has been verified by then, so 1 means
    // that the attempt is over, not that a restart was seen.
    progress({ phase: "manifest", ratio: 1, label })
  }

  /**
   * With blocks of 1024, a segment of 1325 bytes gives block 2 with 1024 bytes at offset 0 and
   * block 3 with 301 at offset 1024. The pieces are views into the segment, not copies. Empty data
   * gives no block.
   */
  *#blocks({ address, data }: Segment): Generator<Segment & { readonly block: number }> {
    const size = this.#transferSize
    for (let at = 0; at < data.length; at += size) {
      yield { block: FIRST_DATA_BLOCK + at / size, address: address + at, data: data.subarray(at, at + size) }
    }
  }

  // ---- Single requests

  async getStatus(): Promise<DfuStatus> {
    const reply = await this.#channel.controlIn(REQUEST.getStatus, 0, STATUS_BYTES)
    if (reply.length < STATUS_BYTES) throw new Error("DFU GETSTATUS returned a short response")
    // The wait takes three bytes, lowest first: 0x2c, 0x01, 0x00 is 300 ms. The sixth byte isn't
    // used.
    const [status = 0, low = 0, middle = 0, high = 0, state = 0] = reply
    return { status, pollTimeoutMs: low | (middle << 8) | (high << 16), state }
  }

  clearStatus(): Promise<void> {
    return this.#channel.controlOut(REQUEST.clearStatus, 0, NOTHING)
  }

  abort(): Promise<void> {
    return this.#channel.controlOut(REQUEST.abort, 0, NOTHING)
  }

  /** An earlier attempt may have left the device in any state. */
  async clearErrorState(): Promise<void> {
    // Polls first, so that an operation still running from before can end. An error has to be
    // cleared by its own request, after which the state is read again.
    let { state } = await this.#pollWhileBusy()
    if (state === STATE.error) {
      await this.clearStatus()
      state = (await this.getStatus()).state
    }
    // Idle and download idle both take a command. Anything else, such as a read that was broken
    // off, is aborted back to idle.
    if (state !== STATE.idle && state !== STATE.downloadIdle) await this.abort()
  }

  download(block: number, data: Uint8Array): Promise<void> {
    return this.#channel.controlOut(REQUEST.download, block, data)
  }

  async pollUntilIdle(): Promise<DfuStatus> {
    const answer = await this.#pollWhileBusy()
    // The two are checked apart, so that a bad status counts as a failure even in a state other
    // than error.
    if (answer.status !== STATUS_OK || answer.state === STATE.error) {
      throw new Error(`DFU operation failed (status ${hex(answer.status)}, state ${answer.state})`)
    }
    return answer
  }

  /**
   * The command byte is followed by the address, lowest byte first: 0x08000400 goes out as 21 00
   * 04 00 08.
   */
  setAddress(address: number): Promise<DfuStatus> {
    return this.#command(SET_ADDRESS, ...littleEndian(address))
  }

  eraseSector(address: number): Promise<DfuStatus> {
    return this.#command(ERASE, ...littleEndian(address))
  }

  /**
   * The same command as for a sector, but without an address, which means the whole chip.
   */
  massErase(): Promise<DfuStatus> {
    return this.#command(ERASE)
  }

  async #command(...bytes: readonly number[]): Promise<DfuStatus> {
    await this.download(0, Uint8Array.from(bytes))
    return this.pollUntilIdle()
  }

  async #pollWhileBusy(): Promise<DfuStatus> {
    // One deadline covers the whole wait, however many answers come. The state is looked at before
    // the clock, so a device that is ready at the last moment still succeeds.
    const deadlineMs = steadyNowMs() + LONGEST_BUSY_MS
    for (;;) {
      const answer = await this.getStatus()
      if (!BUSY_STATES.includes(answer.state)) return answer
      const leftMs = deadlineMs - steadyNowMs()
      if (leftMs <= 0) throw new Error(`DFU device is still busy after ${LONGEST_BUSY_MS / 1000} s`)
      // The wait is cut to the time left, so a long one can't carry the loop far past the
      // deadline. With 0 the device is asked again at once.
      if (answer.pollTimeoutMs > 0) await this.#sleep(Math.min(answer.pollTimeoutMs, leftMs))
    }
  }
}

/**
 * Rounds to whole KiB, so 1536 bytes read "2 KiB" while 1000 stay "1000 bytes". Only the labels
 * use it; the ratios come from exact counts.
 */
const sizeText = (bytes: number) => (bytes >= 1024 ? `${Math.round(bytes / 1024)} KiB` : `${bytes} bytes`)
const share = (done: number, total: number) => `${sizeText(done)} / ${sizeText(total)}`
