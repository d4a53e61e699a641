// Bytes that came in and aren't used up yet. What remains after a round of decoding is less than a frame,
// so the same memory serves the whole life of a link.

export class ReceiveBuffer {
  bytes = new Uint8Array(4096)
  /** The first byte that isn't used up. */
  start = 0
  /** Not included. */
  end = 0

  get length(): number {
    return this.end - this.start
  }

  append(added: Uint8Array): void {
    if (this.end + added.length > this.bytes.length) this.#makeRoom(added.length)
    this.bytes.set(added, this.end)
    this.end += added.length
  }

  /** Drops everything before the next `byte`, or all when there is none. */
  skipTo(byte: number): void {
    while (this.start < this.end && this.bytes[this.start] !== byte) this.start++
    if (this.start === this.end) this.clear()
  }

  clear(): void {
    this.start = 0
    this.end = 0
  }

  #makeRoom(addedLength: number): void {
    const rest = this.bytes.subarray(this.start, this.end)
    if (rest.length + addedLength > this.bytes.length)
      this.bytes = new Uint8Array(2 * (rest.length + addedLength))
    this.bytes.set(rest)
    this.start = 0
    this.end = rest.length
  }
}
