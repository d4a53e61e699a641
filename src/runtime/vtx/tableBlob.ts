// The band table as the vehicle keeps it. Numbers are little-endian.
//   header   magic (2), version, bands, channels
//   a band   name (8), letter, factory flag, a frequency (2) for each channel
//   the end  checksum (4)
import { viewOf } from "../../basics/bytes"
import { wholeNumbers } from "../../basics/numbers"
import type { VtxBand, VtxTable } from "../../contracts/services"
import {
  BLOB_CRC_BYTES,
  decodeFixedAscii,
  encodeFixedAscii,
  hasValidCrc,
  littleEndian16,
  withCrc,
} from "../../parameters/blobFiles"
import { BAND_NAME_LENGTH, fitChannels, MAX_BANDS, MAX_CHANNELS } from "./bands"
import { VtxTableFormatError, VtxTableLegacyVersionError } from "./errors"

export const VTX_TABLE_PATH = "@VTX/vtxtable.dat"
/**
 * Stored with the low byte first, so a file begins with 54 56.
 */
export const VTX_TABLE_MAGIC = 0x5654

const VERSION = 2
const HEADER_BYTES = 5
/**
 * The bytes of a band in front of its frequencies: eight of name, one of letter, one of flag.
 */
const FREQUENCIES_AT = BAND_NAME_LENGTH + 2

/**
 * The order of the checks matters. The counts have to be within their limits before offsets are
 * worked out from them, and the length has to suffice before the checksum at `end` is read.
 */
export function decodeVtxTable(bytes: Uint8Array): VtxTable {
  if (bytes.length < HEADER_BYTES) throw new VtxTableFormatError("VTX table blob too short for its header.")
  const magic = viewOf(bytes).getUint16(0, true)
  if (magic !== VTX_TABLE_MAGIC) throw new VtxTableFormatError(`VTX table bad magic 0x${magic.toString(16)}.`)
  // The zeros only satisfy the compiler, as the length check has made sure of all five header
  // bytes.
  const [version, bandCount = 0, numChannels = 0] = bytes.subarray(2, HEADER_BYTES)
  if (version === 1) throw new VtxTableLegacyVersionError()
  if (version !== VERSION) throw new VtxTableFormatError(`Unsupported VTX table version ${version}.`)
  if (bandCount === 0 || numChannels === 0)
    throw new VtxTableFormatError("VTX table must have at least one band and one channel.")
  if (bandCount > MAX_BANDS || numChannels > MAX_CHANNELS)
    throw new VtxTableFormatError("VTX table counts exceed the supported limits.")
  // With eight channels a band takes 10 + 16 = 26 bytes. Eleven bands then end at 5 + 286 = 291,
  // where the checksum starts.
  const startOf = (band: number) => HEADER_BYTES + band * (FREQUENCIES_AT + 2 * numChannels)
  const end = startOf(bandCount)
  // A longer file passes; whatever follows the checksum is not looked at.
  if (bytes.length < end + BLOB_CRC_BYTES) throw new VtxTableFormatError("VTX table blob truncated.")
  if (!hasValidCrc(bytes, end)) throw new VtxTableFormatError("VTX table CRC mismatch.")
  // Each slice runs on to the end of the file, so `decodeBand` must stop by itself after
  // `numChannels` frequencies.
  const bands = wholeNumbers(0, bandCount - 1).map(at => decodeBand(bytes.subarray(startOf(at)), numChannels))
  return { version, numChannels, bands }
}

function decodeBand(record: Uint8Array, numChannels: number): VtxBand {
  // A letter byte of 0 becomes an empty string, and any flag other than 0 means a factory band.
  const [letter, factoryFlag] = record.subarray(BAND_NAME_LENGTH, FREQUENCIES_AT)
  const view = viewOf(record)
  return {
    name: decodeFixedAscii(record.subarray(0, BAND_NAME_LENGTH)),
    letter: letter ? String.fromCharCode(letter) : "",
    isFactory: factoryFlag !== 0,
    frequencies: wholeNumbers(0, numChannels - 1).map(at => view.getUint16(FREQUENCIES_AT + 2 * at, true)),
  }
}

/** Checks nothing: see `validateVtxTable`. */
export function encodeVtxTable({ numChannels, bands }: VtxTable): Uint8Array {
  // `fitChannels` gives every record the length that the header promises. One frequency too many
  // or too few would shift all the bands behind it when `decodeVtxTable` computes their offsets.
  const records = bands.flatMap(({ name, letter, isFactory, frequencies }) => [
    ...encodeFixedAscii(name, BAND_NAME_LENGTH),
    ...encodeFixedAscii(letter, 1),
    Number(isFactory),
    ...fitChannels(frequencies, numChannels).flatMap(littleEndian16),
  ])
  return withCrc([...littleEndian16(VTX_TABLE_MAGIC), VERSION, bands.length, numChannels, ...records])
}
