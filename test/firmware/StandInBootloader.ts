// A board in its serial bootloader, as strict as a real one (see recordings/firmware/bootloader.txt): no erase before
// the questions, no write before the erase, and the first 32 bytes reach the flash only with the final reboot.
import { crc32 } from "node:zlib"
import { PseudoTerminal } from "../support/PseudoTerminal"

export type BootloaderOptions = {
  readonly boardId?: number
  readonly revision?: number
  readonly flashSize?: number
  /** Empty: the question stays unanswered. */
  readonly version?: string
  /** So many writes come out with one wrong bit. */
  readonly badWrites?: number
  readonly cannotStart?: boolean
}

const OK = [0x12, 0x10]
const FAILED = [0x12, 0x11]
const INVALID = [0x12, 0x13]
const HELD_BYTES = 32
const ARGUMENT_BYTES = new Map([
  [0x22, 1],
  [0x28, 1],
  [0x34, 4],
  [0x37, 4],
])

export class StandInBootloader {
  readonly flash: Buffer
  external = Buffer.alloc(0)
  /** The first byte of each command that it has heard. */
  readonly commands: number[] = []
  started = false
  /** After each command. Answering false keeps the board from answering. */
  onCommand: (command: number) => boolean = () => true
  readonly #options: Required<BootloaderOptions>
  readonly #asked = new Set<number>()
  readonly #held = Buffer.alloc(HELD_BYTES, 0xff)
  #erases = 0
  #at = 0
  #unread = Buffer.alloc(0)

  constructor(options: BootloaderOptions = {}) {
    const usual = { boardId: 1013, revision: 5, flashSize: 1703936, version: "8264a9b4a205c152" }
    this.#options = { ...usual, badWrites: 0, cannotStart: false, ...options }
    // An older firmware.
    this.flash = Buffer.alloc(this.#options.flashSize, 0x5a)
  }

  /** Behind a serial port. The terminal may cut a write into pieces, which USB would not. */
  async plugIn(): Promise<PseudoTerminal> {
    const terminal = await PseudoTerminal.open()
    this.#unread = Buffer.alloc(0)
    terminal.onData(bytes => {
      this.#unread = Buffer.concat([this.#unread, bytes])
      while (this.#unread.length > 0 && this.#unread.length >= commandLength(this.#unread)) {
        const command = this.#unread.subarray(0, commandLength(this.#unread))
        this.#unread = this.#unread.subarray(command.length)
        terminal.send(this.hear(command))
      }
    })
    return terminal
  }

  /** One write is one whole command, or its end byte would come too late. */
  hear(write: Uint8Array): Uint8Array {
    const bytes = Buffer.from(write)
    const [command = 0] = bytes
    if (bytes.length !== commandLength(bytes) || bytes.at(-1) !== 0x20) return Uint8Array.from(INVALID)
    this.commands.push(command)
    const answer = this.#obey(command, bytes.subarray(1, -1))
    return Uint8Array.from(this.onCommand(command) ? answer : [])
  }

  #obey(command: number, args: Buffer): number[] {
    const { revision, boardId, flashSize, version, badWrites, cannotStart } = this.#options
    const [first = 0] = args
    switch (command) {
      case 0x21:
        return OK
      case 0x22:
        this.#asked.add(first)
        return [...word([revision, boardId, 0, flashSize][first - 1] ?? 0), ...OK]
      case 0x2f:
        return version ? [...word(version.length), ...Buffer.from(version), ...OK] : []
      case 0x23:
        if (![1, 2, 4].every(question => this.#asked.has(question))) return INVALID
        this.flash.fill(0xff)
        this.#held.fill(0xff)
        this.#erases++
        this.#at = 0
        return OK
      case 0x27:
        if (this.#erases === 0 || first % 4 !== 0 || this.#at + first > flashSize) return INVALID
        for (const byte of args.subarray(1)) {
          const isSpoilt = this.#at === 299 && this.#erases <= badWrites
          const memory = this.#at < HELD_BYTES && revision > 2 ? this.#held : this.flash
          memory[this.#at++] = isSpoilt ? byte ^ 1 : byte
        }
        return OK
      case 0x24:
        this.#at = 0
        return OK
      case 0x28:
        this.#at += first
        return [...this.flash.subarray(this.#at - first, this.#at), ...OK]
      case 0x29:
        return revision > 2
          ? [...checksum(Buffer.concat([this.#held, this.flash.subarray(HELD_BYTES)])), ...OK]
          : INVALID
      case 0x30:
        if (cannotStart) return FAILED
        this.started = true
        if (revision === 2) return []
        this.#held.copy(this.flash)
        return OK
      case 0x34:
        this.external = Buffer.alloc(0)
        return [...OK, 0, 18, 16, 50, 95, 100, ...OK]
      case 0x35:
        this.external = Buffer.concat([this.external, args.subarray(1)])
        return OK
      case 0x37:
        return [...checksum(this.external.subarray(0, args.readUInt32LE())), ...OK]
      default:
        return INVALID
    }
  }
}

function commandLength([command = 0, count = 0]: Buffer): number {
  return command === 0x27 || command === 0x35 ? count + 3 : (ARGUMENT_BYTES.get(command) ?? 0) + 2
}

const word = (value: number) => [...new Uint8Array(Uint32Array.of(value).buffer)]

/** The board's sum is that of zip files without its two inversions. */
const checksum = (bytes: Buffer) => word(~crc32(bytes, 0xffffffff))
