// DroneCAN packs its fields bit by bit: the highest bit of a byte first, but the lowest byte of a number first.
// Fields that begin and end with a byte are plain little-endian numbers.

/** An unsigned number of at most 32 bits. */
export function readBitField(bytes: Uint8Array, bitOffset: number, width: number): number {
  let value = 0
  for (let done = 0; done < width; done += 8) {
    let part = 0
    for (let bit = done; bit < Math.min(width, done + 8); bit++)
      part = (part << 1) | bitAt(bytes, bitOffset + bit)
    value += part * 2 ** done
  }
  return value
}

export function readSignedBitField(bytes: Uint8Array, bitOffset: number, width: number): number {
  const value = readBitField(bytes, bitOffset, width)
  return value >= 2 ** (width - 1) ? value - 2 ** width : value
}

/** Cut to the width; a negative number in two's complement. */
export function writeBitField(bytes: Uint8Array, bitOffset: number, width: number, value: number): void {
  for (let done = 0; done < width; done += 8) {
    const partWidth = Math.min(8, width - done)
    const part = Math.floor(Math.trunc(value) / 2 ** done)
    for (let bit = 0; bit < partWidth; bit++)
      setBit(bytes, bitOffset + done + bit, (part >> (partWidth - 1 - bit)) & 1)
  }
}

function bitAt(bytes: Uint8Array, bitOffset: number): number {
  return ((bytes[bitOffset >> 3] ?? 0) >> (7 - (bitOffset & 7))) & 1
}

function setBit(bytes: Uint8Array, bitOffset: number, bit: number): void {
  const mask = 0x80 >> (bitOffset & 7)
  const byte = bytes[bitOffset >> 3] ?? 0
  bytes[bitOffset >> 3] = bit ? byte | mask : byte & ~mask
}

/** A number of `count` bytes, cut to that width; a negative one in two's complement. */
export function littleEndian(value: number | bigint, count: number): Uint8Array {
  const bytes = new Uint8Array(count)
  let rest = BigInt.asUintN(8 * count, typeof value === "bigint" ? value : BigInt(Math.trunc(value)))
  for (let index = 0; index < count; index++) {
    bytes[index] = Number(rest & 0xffn)
    rest >>= 8n
  }
  return bytes
}

/** Bytes beyond the end count as 0. */
export function readUnsigned(bytes: Uint8Array, at: number, count: number): bigint {
  let value = 0n
  for (let index = count - 1; index >= 0; index--) value = (value << 8n) | BigInt(bytes[at + index] ?? 0)
  return value
}

export function readSigned(bytes: Uint8Array, at: number, count: number): bigint {
  return BigInt.asIntN(8 * count, readUnsigned(bytes, at, count))
}

export function float16ToNumber(half: number): number {
  const sign = half & 0x8000 ? -1 : 1
  const exponent = (half >> 10) & 31
  const fraction = half & 1023
  if (exponent === 0) return sign * fraction * 2 ** -24
  if (exponent === 31) return fraction === 0 ? sign * Number.POSITIVE_INFINITY : Number.NaN
  return sign * (1 + fraction / 1024) * 2 ** (exponent - 15)
}

const HALF_INFINITY = 0x7c00

/** The nearest half float; of two equally near ones the larger. */
export function numberToFloat16(value: number): number {
  if (Number.isNaN(value)) return 0x7e00
  const sign = value < 0 || Object.is(value, -0) ? 0x8000 : 0
  const size = Math.abs(value)
  // Below this a half float has no leading 1, and its steps are all the same.
  if (size < 2 ** -14) return sign | Math.round(size * 2 ** 24)
  if (size >= 2 ** 16) return sign | HALF_INFINITY
  let exponent = Math.floor(Math.log2(size))
  // log2 rounds, so just below a power of two it may already name that power.
  if (2 ** exponent > size) exponent--
  // A fraction that is rounded up to 1024 carries into the exponent, and from the largest into infinity.
  return sign | (((exponent + 15) << 10) + Math.round((size / 2 ** exponent - 1) * 1024))
}
