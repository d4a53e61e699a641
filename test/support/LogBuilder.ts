// Writes a binary flight log, record by record, as a vehicle would. Field values are given as they are
// stored: a latitude in 1e-7 degrees, for example.
import { DataFlashFormatChars, dataFlashFormatSize } from "../../src/protocol/dataFlashFields"

/**
 * Builds a log in a buffer that grows as needed. `define` writes a format record and remembers its
 * layout, and `add` looks that layout up to place the values, so a name has to be defined before
 * it is used. Both begin their record with `#open`, which makes room, writes the header and moves
 * the end on. `build` hands out a copy, so the builder can go on afterwards.
 */
export type FieldValue = number | bigint | string | readonly number[]
type Message = { readonly type: number; readonly length: number; readonly format: string }

export class LogBuilder {
  #bytes = new Uint8Array(4096)
  #view = new DataView(this.#bytes.buffer)
  #size = 0
  readonly #messages = new Map<string, Message>()

  get size(): number {
    return this.#size
  }

  /** The length counts the 3 header bytes; a wrong one makes a damaged log. */
  define(type: number, name: string, format: string, columns: string, length?: number): this {
    const message = { type, length: length ?? 3 + dataFlashFormatSize(format), format }
    this.#messages.set(name, message)
    // 3 header bytes, type and length, 4 for the name, 16 for the format and 64 for the columns
    // make 89. Texts aren't cut, so longer ones would run into what follows.
    const at = this.#open(128, 89)
    this.#view.setUint8(at, type)
    this.#view.setUint8(at + 1, message.length)
    this.#putText(at + 2, name)
    this.#putText(at + 6, format)
    this.#putText(at + 22, columns)
    return this
  }

  add(name: string, ...values: readonly FieldValue[]): this {
    const message = this.#messages.get(name)
    if (!message) throw new Error(`${name} has no format yet`)
    // Values that are missing become 0, and those beyond the format are ignored.
    let at = this.#open(message.type, message.length)
    ;[...message.format].forEach((character, index) => {
      this.#put(at, character, values[index] ?? 0)
      at += DataFlashFormatChars.get(character)?.size ?? 0
    })
    return this
  }

  /** Bytes as they stand, to damage a log. */
  raw(...bytes: readonly number[]): this {
    this.#reserve(bytes.length)
    this.#bytes.set(bytes, this.#size)
    this.#size += bytes.length
    return this
  }

  build(): Uint8Array<ArrayBuffer> {
    return this.#bytes.slice(0, this.#size)
  }

  #open(type: number, length: number): number {
    // Has to come first: it may replace the buffer and its view, and positions are written through
    // both.
    this.#reserve(length)
    this.#bytes.set([0xa3, 0x95, type], this.#size)
    const at = this.#size + 3
    // Moves on by the stated length, not by what the fields take. After a length that is too
    // short, the next record overwrites the rest of the fields.
    this.#size += length
    return at
  }

  #reserve(length: number): void {
    // One spare record, since a damaged length may be shorter than the fields.
    const needed = this.#size + length + 512
    if (needed <= this.#bytes.length) return
    // At least doubles, so that many small records don't copy the log each time: 4096 bytes become
    // 8192.
    const grown = new Uint8Array(Math.max(needed, this.#bytes.length * 2))
    grown.set(this.#bytes)
    this.#bytes = grown
    this.#view = new DataView(grown.buffer)
  }

  #putText(at: number, text: string): void {
    this.#bytes.set(new TextEncoder().encode(text), at)
  }

  #put(at: number, character: string, value: FieldValue): void {
    // Texts and lists are recognised by the value, not by the format character. A list is written
    // as 16-bit numbers, two bytes apart.
    if (typeof value === "string") {
      this.#putText(at, value)
      return
    }
    if (typeof value === "object") {
      for (const [index, each] of value.entries()) this.#view.setInt16(at + 2 * index, each, true)
      return
    }
    const number = Number(value)
    // Signed setters serve unsigned fields as well, since the bits are the same: 200 is stored as
    // 0xC8 either way.
    if ("bBM".includes(character)) this.#view.setInt8(at, number)
    else if ("hHcCg".includes(character)) this.#view.setInt16(at, number, true)
    else if ("iIeEL".includes(character)) this.#view.setInt32(at, number, true)
    else if (character === "f") this.#view.setFloat32(at, number, true)
    else if (character === "d") this.#view.setFloat64(at, number, true)
    else this.#view.setBigInt64(at, typeof value === "bigint" ? value : BigInt(Math.round(number)), true)
  }
}
