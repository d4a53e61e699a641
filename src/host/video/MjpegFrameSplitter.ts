// Cuts a stream of bytes into JPEG images, each from its start marker to its end marker. Every byte is searched
// once and copied once, however many chunks an image takes.

const START = Buffer.of(0xff, 0xd8)
const END = Buffer.of(0xff, 0xd9)
const MAX_BYTES = 64 * 1024 * 1024

export class MjpegFrameSplitter {
  /** The image that has begun. Empty between two images. */
  #parts: Buffer[] = []
  #heldBytes = 0
  /** May be the first half of a marker. */
  #lastByte: number | undefined

  /** Returns the images that these bytes complete, oldest first. */
  push(bytes: Buffer): Buffer[] {
    if (this.#heldBytes + bytes.length > MAX_BYTES) throw new Error("Video frame exceeds limit")
    const images: Buffer[] = []
    let at = 0
    while (at < bytes.length) {
      const isInImage = this.#parts.length > 0
      const after = this.#findEndOf(isInImage ? END : START, bytes, at)
      if (isInImage) this.#hold(bytes.subarray(at, after))
      if (after === undefined) break
      if (isInImage) images.push(this.#takeImage())
      else this.#hold(START)
      at = after
    }
    this.#lastByte = bytes.at(-1) ?? this.#lastByte
    return images
  }

  #findEndOf(marker: Buffer, bytes: Buffer, from: number): number | undefined {
    if (from === 0 && this.#lastByte === marker[0] && bytes[0] === marker[1]) return 1
    const found = bytes.indexOf(marker, from)
    return found < 0 ? undefined : found + marker.length
  }

  #hold(part: Buffer): void {
    this.#parts.push(part)
    this.#heldBytes += part.length
  }

  #takeImage(): Buffer {
    const image = Buffer.concat(this.#parts)
    this.#parts = []
    this.#heldBytes = 0
    return image
  }
}
