// The bytes of one transfer, and for each of them whether it has arrived. A byte that has arrived never changes.
import { crc32 } from "../../protocol/crc32"

/** The checksum follows the frontier in steps, so that a long log doesn't hold up the page at its end. */
const CHECKSUM_STEP_BYTES = 64 * 1024

export function assertIntegerInRange(value: number, min: number, max: number, name: string): void {
  if (!Number.isSafeInteger(value) || value < min || value > max) throw new Error(`Invalid ${name}: ${value}`)
}

export class ByteCoverageBuffer {
  readonly bytes: Uint8Array
  readonly #seen: Uint8Array
  #received = 0
  #frontier = 0
  #end = 0
  #crc = 0
  #crcEnd = 0

  constructor(size: number) {
    this.bytes = new Uint8Array(size)
    this.#seen = new Uint8Array(size)
  }

  get received(): number {
    return this.#received
  }

  /** The first byte that is missing; the size when none is. */
  get frontier(): number {
    return this.#frontier
  }

  /** Nothing from here on has arrived. */
  get end(): number {
    return this.#end
  }

  get isComplete(): boolean {
    return this.#frontier === this.bytes.length
  }

  /** Takes the first `length` bytes of the data. Returns how many of them were new. */
  add(offset: number, data: Uint8Array, length = data.length): number {
    const end = offset + length
    assertIntegerInRange(offset, 0, this.bytes.length, "offset")
    if (length === 0 || end > this.bytes.length)
      throw new Error("Unexpected EOF or data outside declared file size")
    const piece = length === data.length ? data : data.subarray(0, length)
    // Nearly every packet lies behind all others, and needs no look at its single bytes.
    const added = offset >= this.#end ? length : this.#countNew(offset, piece)
    this.bytes.set(piece, offset)
    this.#seen.fill(1, offset, end)
    this.#received += added
    this.#end = Math.max(this.#end, end)
    if (offset <= this.#frontier) this.#advanceFrontier(end)
    return added
  }

  #countNew(offset: number, piece: Uint8Array): number {
    let added = 0
    for (let index = 0; index < piece.length; index++) {
      if (this.#seen[offset + index] === 0) added++
      else if (this.bytes[offset + index] !== piece[index])
        throw new Error("Conflicting duplicate: file changed or corrupt transfer")
    }
    return added
  }

  #advanceFrontier(from: number): void {
    const missing = this.#seen.indexOf(0, Math.max(from, this.#frontier))
    this.#frontier = missing < 0 ? this.bytes.length : missing
    if (this.#frontier - this.#crcEnd >= CHECKSUM_STEP_BYTES) this.checksum()
  }

  /** Where the first gap ends. Gaps with no more than so many bytes between them count as one. */
  missingEnd(apart = 0): number {
    let end = this.#frontier
    let gap = end
    while (gap >= 0 && gap - end <= apart) {
      end = this.#seen.indexOf(1, gap)
      if (end < 0) return this.bytes.length
      gap = this.#seen.indexOf(0, end)
    }
    return end
  }

  /** Of everything before the frontier. */
  checksum(): number {
    this.#crc = crc32(this.bytes.subarray(this.#crcEnd, this.#frontier), this.#crc)
    this.#crcEnd = this.#frontier
    return this.#crc
  }
}
