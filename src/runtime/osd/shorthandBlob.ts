// The autopilot shortens the messages on its display by a table of text pairs. This is that table's file:
//   header    magic (2, little-endian), version, count
//   an entry  the text to look for (16), its replacement (10)
//   the end   checksum (4)
import { viewOf } from "../../basics/bytes"
import type { OsdShorthandTable } from "../../contracts/services"
import {
  BLOB_CRC_BYTES,
  decodeFixedAscii,
  encodeFixedCString,
  hasValidCrc,
  littleEndian16,
  withCrc,
} from "../../parameters/blobFiles"

export const OSD_SHORTHAND_PATH = "@OSD/shorthand.dat"
export const OSD_SHORTHAND_MAGIC = 0x534f
export const MAX_SHORTHANDS = 16

const VERSION = 1
const FROM_BYTES = 16
const TO_BYTES = 10
/**
 * Two bytes of magic, one of version, one of count.
 */
const OSD_SHORTHAND_HEADER_BYTES = 4
const OSD_SHORTHAND_ENTRY_BYTES = FROM_BYTES + TO_BYTES
const OSD_SHORTHAND_CRC_BYTES = BLOB_CRC_BYTES

export class OsdShorthandFormatError extends Error {}

/**
 * With the entry count as its argument this gives the place of the checksum: for one entry 4 + 26
 * = 30.
 */
const startOf = (entry: number) => OSD_SHORTHAND_HEADER_BYTES + entry * OSD_SHORTHAND_ENTRY_BYTES

/**
 * The order of the checks matters: each one makes the bytes used by the next meaningful, and the
 * count must be accepted before it serves to find the checksum.
 */
export function decodeOsdShorthand(bytes: Uint8Array): OsdShorthandTable {
  // An empty table is the shortest file, 4 + 4 = 8 bytes.
  if (bytes.length < OSD_SHORTHAND_HEADER_BYTES + OSD_SHORTHAND_CRC_BYTES)
    throw new OsdShorthandFormatError("OSD shorthand blob too short for its header.")
  // Little-endian, so the file begins with 4f 53 for 0x534f.
  const magic = viewOf(bytes).getUint16(0, true)
  if (magic !== OSD_SHORTHAND_MAGIC)
    throw new OsdShorthandFormatError(`OSD shorthand bad magic 0x${magic.toString(16)}.`)
  // The default only satisfies the type; the length check has already made sure of all four header
  // bytes.
  const [version, count = 0] = bytes.subarray(2, OSD_SHORTHAND_HEADER_BYTES)
  if (version !== VERSION) throw new OsdShorthandFormatError(`Unsupported OSD shorthand version ${version}.`)
  if (count > MAX_SHORTHANDS)
    throw new OsdShorthandFormatError(`OSD shorthand count ${count} exceeds ${MAX_SHORTHANDS}.`)
  // This is a lower bound only: with one entry, 33 bytes are refused and 34 pass.
  if (bytes.length < startOf(count) + OSD_SHORTHAND_CRC_BYTES)
    throw new OsdShorthandFormatError("OSD shorthand blob truncated.")
  if (!hasValidCrc(bytes, startOf(count))) throw new OsdShorthandFormatError("OSD shorthand CRC mismatch.")
  const entries = Array.from({ length: count }, (_, at) => {
    // Entry 1 spans bytes 30 to 55, of which the first 16 are `from` and the other 10 `to`.
    const entry = bytes.subarray(startOf(at), startOf(at + 1))
    return {
      from: decodeFixedAscii(entry.subarray(0, FROM_BYTES)),
      to: decodeFixedAscii(entry.subarray(FROM_BYTES)),
    }
  })
  return { entries }
}

/** Entries and texts beyond what the file can hold are cut. */
export function encodeOsdShorthand(table: OsdShorthandTable): Uint8Array {
  // The count byte is taken from this shortened list, so it agrees with the entries that follow
  // it.
  const entries = table.entries.slice(0, MAX_SHORTHANDS)
  const texts = entries.flatMap(({ from, to }) => [
    ...encodeFixedCString(from, FROM_BYTES),
    ...encodeFixedCString(to, TO_BYTES),
  ])
  return withCrc([...littleEndian16(OSD_SHORTHAND_MAGIC), VERSION, entries.length, ...texts])
}
