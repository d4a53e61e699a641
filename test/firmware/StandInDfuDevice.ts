// An STM32 in DFU mode, as a USB device. It keeps to the states of DFU and to the times it has announced, stalls
// whatever else it is asked, and takes bytes only where it is erased.
import type { UsbDevice, UsbSetup } from "../../src/contracts/usb"

export type DfuDeviceOptions = {
  /** The numbers of sectors that can only be read. */
  readonly lockedSectors?: readonly number[]
  /** Says nothing about its sectors. */
  readonly withoutMap?: boolean
  readonly flippedAddress?: number
  readonly neverReady?: boolean
}

const START = 0x08000000
const SECTOR_BYTES = 1024
const SECTORS = 4
const TRANSFER_BYTES = 512
const POLL_MS = 10
const [IDLE, SYNC, BUSY, DOWNLOAD_IDLE, MANIFEST_SYNC, MANIFEST, UPLOAD_IDLE, ERROR] = [
  2, 3, 4, 5, 6, 7, 9, 10,
]
const [ERR_WRITE, ERR_ERASE, ERR_ADDRESS, ERR_STALLED] = [3, 4, 8, 15]
/** The configuration, its interface, and what DFU adds: there the size of a transfer. */
const DESCRIPTORS = [
  9, 2, 27, 0, 1, 1, 0, 0xc0, 50, 9, 4, 0, 0, 0, 0xfe, 1, 2, 4, 9, 0x21, 11, 255, 0, 0, 2, 0x1a, 1,
]

export class StandInDfuDevice implements UsbDevice {
  readonly productName = "STM32  BOOTLOADER"
  readonly serialNumber = "200364500000"
  readonly configuration: NonNullable<UsbDevice["configuration"]>
  /** It begins with an older firmware. */
  readonly flash = Buffer.alloc(SECTORS * SECTOR_BYTES, 0x5a)
  erases = 0
  stalls = 0
  opened = false
  /** It has left DFU, and runs its firmware. */
  started = false
  readonly #options: DfuDeviceOptions
  #claimed = false
  #alternate = 0
  #state = IDLE
  #status = 0
  #pointer = START
  #readyAtMs = 0
  #work = (): number => 0

  constructor(options: DfuDeviceOptions = {}) {
    this.#options = options
    const sectors = Array.from(
      { length: SECTORS },
      (_, index) => `01*001K${this.#isLocked(index) ? "a" : "g"}`,
    )
    const flashName = options.withoutMap ? "@Internal Flash" : `@Internal Flash  /0x08000000/${sectors}`
    const alternates = ["@Option Bytes  /0x1FFFC000/01*016 e", flashName].map(
      (interfaceName, alternateSetting) => ({
        alternateSetting,
        interfaceName,
        interfaceClass: 0xfe,
        interfaceSubclass: 1,
      }),
    )
    this.configuration = { interfaces: [{ interfaceNumber: 0, alternates }] }
  }

  async open() {
    this.opened = true
  }

  async close() {
    this.opened = false
    this.#claimed = false
    this.#alternate = 0
  }

  async selectConfiguration() {}

  async claimInterface() {
    this.#claimed = this.opened
  }

  async releaseInterface() {
    this.#claimed = false
  }

  async selectAlternateInterface(_interface: number, alternate: number) {
    this.#alternate = alternate
  }

  async controlTransferIn(setup: UsbSetup, length: number) {
    const bytes =
      setup.requestType === "standard" ? DESCRIPTORS : this.#listens(setup) && this.#answer(setup, length)
    return bytes ? { status: "ok", data: new DataView(Uint8Array.from(bytes).buffer) } : this.#stall()
  }

  async controlTransferOut(setup: UsbSetup, data = new ArrayBuffer(0)) {
    return this.#listens(setup) && this.#take(setup, Buffer.from(data)) ? { status: "ok" } : this.#stall()
  }

  #listens({ recipient, index }: UsbSetup): boolean {
    if (this.started || !this.opened) throw new Error("No such device")
    return this.#claimed && this.#alternate === 1 && recipient === "interface" && index === 0
  }

  #stall() {
    this.stalls++
    this.#state = ERROR
    this.#status = ERR_STALLED
    return { status: "stall" }
  }

  #answer({ request, value }: UsbSetup, length: number): Iterable<number> | false {
    if (request === 3)
      return this.#advance() && [this.#status, this.#state === BUSY ? POLL_MS : 0, 0, 0, this.#state, 0]
    if (request !== 2 || value < 2 || length > TRANSFER_BYTES || ![IDLE, UPLOAD_IDLE].includes(this.#state))
      return false
    this.#state = UPLOAD_IDLE
    const at = this.#offsetOf(value)
    return this.flash.subarray(at, at + length)
  }

  #advance(): boolean {
    if (this.#state === SYNC) {
      this.#state = BUSY
      // A timer may end a little early by the clock.
      this.#readyAtMs = Date.now() + POLL_MS - 2
    } else if (this.#state === BUSY && !this.#options.neverReady) {
      if (Date.now() < this.#readyAtMs) return false
      this.#status = this.#work()
      this.#state = this.#status === 0 ? DOWNLOAD_IDLE : ERROR
    } else if (this.#state === MANIFEST_SYNC) {
      this.#state = MANIFEST
      this.started = this.#pointer === START
    }
    return true
  }

  #take({ request, value }: UsbSetup, data: Buffer): boolean {
    const allowed = { 1: [IDLE, DOWNLOAD_IDLE], 4: [ERROR], 6: [IDLE, DOWNLOAD_IDLE, UPLOAD_IDLE] }[request]
    if (!allowed?.includes(this.#state) || data.length > TRANSFER_BYTES) return false
    this.#status = 0
    if (request !== 1) this.#state = IDLE
    else this.#state = data.length === 0 ? MANIFEST_SYNC : SYNC
    this.#work = () => (value === 0 ? this.#command(data) : this.#write(this.#offsetOf(value), data))
    return true
  }

  #command(data: Buffer): number {
    if (data.length === 1)
      return Math.max(...Array.from({ length: SECTORS }, (_, sector) => this.#erase(sector)))
    const address = data.readUInt32LE(1)
    if (address < START || address >= START + this.flash.length) return ERR_ADDRESS
    if (data[0] === 0x41) return this.#erase(Math.floor((address - START) / SECTOR_BYTES))
    this.#pointer = address
    return 0
  }

  #erase(sector: number): number {
    if (this.#isLocked(sector)) return ERR_ERASE
    this.erases++
    this.flash.fill(0xff, sector * SECTOR_BYTES, (sector + 1) * SECTOR_BYTES)
    return 0
  }

  #write(at: number, data: Buffer): number {
    if (!data.every((_, index) => this.flash[at + index] === 0xff)) return ERR_WRITE
    this.flash.set(
      data.map((byte, index) => (START + at + index === this.#options.flippedAddress ? byte ^ 1 : byte)),
      at,
    )
    return 0
  }

  #offsetOf(block: number): number {
    return this.#pointer - START + (block - 2) * TRANSFER_BYTES
  }

  #isLocked(sector: number): boolean {
    return this.#options.lockedSectors?.includes(sector) ?? false
  }
}
