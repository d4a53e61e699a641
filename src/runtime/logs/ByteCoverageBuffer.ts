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

  get isComplete(): boolean {
    return this.#frontier === this.bytes.length
  }

  /** Takes the first `length` bytes of the data. Returns how many of them were new. */
  add(offset: number, data: Uint8Array, length = data.length): number {
    const { bytes } = this
    const seen = this.#seen
    assertIntegerInRange(offset, 0, bytes.length, "offset")
    if (length === 0 || offset + length > bytes.length)
      throw new Error("Unexpected EOF or data outside declared file size")
    let added = 0
    for (let index = 0, at = offset; index < length; index++, at++) {
      if (seen[at] === 0) {
        seen[at] = 1
        bytes[at] = data[index] as number
        added++
      } else if (bytes[at] !== data[index]) {
        throw new Error("Conflicting duplicate: file changed or corrupt transfer")
      }
    }
    this.#received += added
    let frontier = this.#frontier
    while (frontier < seen.length && seen[frontier] === 1) frontier++
    this.#frontier = frontier
    if (frontier - this.#crcEnd >= CHECKSUM_STEP_BYTES) this.checksum()
    return added
  }

  /** Where the first gap ends. */
  missingEnd(): number {
    const end = this.#seen.indexOf(1, this.#frontier)
    return end < 0 ? this.bytes.length : end
  }

  /** Of everything before the frontier. */
  checksum(): number {
    this.#crc = crc32(this.bytes.subarray(this.#crcEnd, this.#frontier), this.#crc)
    this.#crcEnd = this.#frontier
    return this.#crc
  }
}
