// Which stretches of a file have arrived. Packets come in nearly the right order, with some missing.

export type ByteRange = {
  readonly start: number
  /** Not included. */
  readonly end: number
}

export class ReceivedRanges {
  /** In order, never touching each other. */
  readonly #ranges: ByteRange[] = []
  #covered = 0

  /** How many bytes have arrived. */
  get covered(): number {
    return this.#covered
  }

  /** The end of the furthest byte. */
  get end(): number {
    return this.#ranges.at(-1)?.end ?? 0
  }

  /** How many bytes have arrived without a gap from the beginning. */
  get contiguous(): number {
    const first = this.#ranges[0]
    return first?.start === 0 ? first.end : 0
  }

  add(start: number, end: number): void {
    if (end <= start) return
    // Most packets belong at the end, so the search begins there.
    let after = this.#ranges.length
    while (after > 0 && (this.#ranges[after - 1]?.start ?? 0) > end) after--
    let first = after
    let merged: ByteRange = { start, end }
    for (; first > 0; first--) {
      const range = this.#ranges[first - 1]
      if (!range || range.end < start) break
      merged = { start: Math.min(merged.start, range.start), end: Math.max(merged.end, range.end) }
      this.#covered -= range.end - range.start
    }
    this.#covered += merged.end - merged.start
    this.#ranges.splice(first, after - first, merged)
  }

  /** What is missing before the furthest byte. */
  gaps(): readonly ByteRange[] {
    const starts = [0, ...this.#ranges.map(range => range.end)]
    return this.#ranges
      .map((range, index) => ({ start: starts[index] ?? 0, end: range.start }))
      .filter(gap => gap.end > gap.start)
  }
}
