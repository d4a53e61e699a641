// What the vehicle's small binary files have in common: texts in fields of a fixed width, one byte a character,
// and a checksum behind the contents.
import { viewOf } from "../basics/bytes"
import { crc32 } from "../protocol/crc32"

export const BLOB_CRC_BYTES = 4

/** Zeros and blanks at the end are padding. Within the text they stay. */
export function decodeFixedAscii(bytes: Uint8Array): string {
  const length = bytes.findLastIndex(byte => byte !== 0 && byte !== 0x20) + 1
  return String.fromCharCode(...bytes.subarray(0, length))
}

/** A longer text is cut, and each character keeps the low byte of its code. */
export function encodeFixedAscii(text: string, width: number): Uint8Array {
  return Uint8Array.from({ length: width }, (_, at) => (at < text.length ? text.charCodeAt(at) : 0))
}

/** For fields whose last byte must stay 0. */
export const encodeFixedCString = (text: string, width: number): Uint8Array =>
  encodeFixedAscii(text.slice(0, width - 1), width)

export const littleEndian16 = (value: number): number[] => [value & 0xff, (value >> 8) & 0xff]

export function withCrc(contents: readonly number[]): Uint8Array {
  const file = new Uint8Array(contents.length + BLOB_CRC_BYTES)
  file.set(contents)
  viewOf(file).setUint32(contents.length, crc32(file.subarray(0, contents.length)), true)
  return file
}

/** The file must be long enough for the contents and their checksum. What follows is ignored. */
export const hasValidCrc = (file: Uint8Array, contentBytes: number): boolean =>
  crc32(file.subarray(0, contentBytes)) === viewOf(file).getUint32(contentBytes, true)
