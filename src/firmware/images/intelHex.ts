// Intel HEX is what DFU gets: lines of a few bytes, each with its address. They are joined into unbroken segments.
import { joinBytes } from "../../basics/bytes"

export type Segment = { readonly address: number; readonly data: Uint8Array }

/**
 * Without any data the list is empty and the three numbers are 0.
 */
export type HexImage = {
  /** Ascending, with a gap between each two. */
  readonly segments: readonly Segment[]
  readonly minAddress: number
  /** Not included. */
  readonly endAddress: number
  readonly totalBytes: number
}

const DATA = 0
const END_OF_FILE = 1
const SEGMENT_ADDRESS = 2
const START_SEGMENT = 3
const LINEAR_ADDRESS = 4
const START_LINEAR = 5
/** Count, two of address, type and checksum. */
const FRAME_BYTES = 5

type HexRecord = { readonly type: number; readonly offset: number; readonly data: Uint8Array }
type Invalid = (reason: string) => Error

/**
 * `base` carries over from line to line: an address record sets it, and the data records that
 * follow add their 16-bit offset to it. The lines must therefore be read in file order; sorting is
 * possible only once the addresses are complete. Line numbers in errors count blank lines too.
 */
export function parseIntelHex(text: string): HexImage {
  const records: Segment[] = []
  let base = 0
  let ended = false
  for (const [index, rawLine] of text.split("\n").entries()) {
    const line = rawLine.trim()
    if (line === "") continue
    const invalid: Invalid = reason => new Error(`Invalid Intel HEX (line ${index + 1}): ${reason}`)
    const { type, offset, data } = readRecord(line, invalid)
    if (ended) throw invalid("record found after end-of-file")
    switch (type) {
      case DATA:
        // One without bytes would pass for a segment, and so for a bootloader that isn't there.
        if (data.length > 0) records.push({ address: (base + offset) >>> 0, data })
        break
      case END_OF_FILE:
        if (data.length > 0) throw invalid("end-of-file record carries data")
        ended = true
        break
      case LINEAR_ADDRESS:
        if (data.length !== 2) throw invalid("extended linear address record must be 2 bytes")
        // Multiplied, because a shift by 16 would make an upper half of 0x8000 or more negative.
        // 0x0800 gives 0x08000000, and the largest sum with an offset is 0xffffffff, which still
        // fits 32 bits.
        base = wordAt(data, 0) * 0x10000
        break
      case SEGMENT_ADDRESS:
        if (data.length !== 2) throw invalid("extended segment address record must be 2 bytes")
        base = wordAt(data, 0) * 16
        break
      // A start address matters for running a program, not for placing its bytes.
      case START_SEGMENT:
      case START_LINEAR:
        break
      default:
        throw invalid(`unsupported record type 0x${type.toString(16)}`)
    }
  }
  // A file cut off at a line break still consists of valid records; the missing end is what gives
  // it away.
  if (!ended) throw new Error("Invalid Intel HEX: missing end-of-file (:00000001FF) record")
  return mergeHexRecords(records)
}

/**
 * Once the records are sorted, comparing with the last run is enough to find both a touch and an
 * overlap. Two bytes at 0 and one at 2 make a run from 0 to 3, while a record at 0x10 opens a new
 * run. Sorting makes a copy, so the caller's array keeps its order.
 */
export function mergeHexRecords(records: readonly Segment[]): HexImage {
  const runs: { readonly address: number; end: number; readonly parts: Uint8Array[] }[] = []
  for (const { address, data } of records.toSorted((one, other) => one.address - other.address)) {
    const run = runs.at(-1)
    if (run && address < run.end) {
      throw new Error(
        `Invalid Intel HEX: overlapping data at 0x${address.toString(16)} — refusing to flash an ambiguous image`,
      )
    }
    if (run?.end === address) {
      run.parts.push(data)
      run.end += data.length
    } else runs.push({ address, end: address + data.length, parts: [data] })
  }
  // The pieces of a run are joined once, at the end; joining at each record would copy the growing
  // run again and again.
  const segments = runs.map(({ address, parts }) => ({ address, data: joinBytes(parts) }))
  return {
    segments,
    minAddress: runs[0]?.address ?? 0,
    endAddress: runs.at(-1)?.end ?? 0,
    totalBytes: countBytes(segments),
  }
}

export const countBytes = (segments: readonly Segment[]): number =>
  segments.reduce((sum, { data }) => sum + data.length, 0)

function readRecord(line: string, invalid: Invalid): HexRecord {
  if (!line.startsWith(":")) throw invalid("record does not start with ':'")
  const digits = line.slice(1)
  if (digits.length % 2 !== 0 || digits.length < FRAME_BYTES * 2) {
    throw invalid("record has an odd or short length")
  }
  // This has to come before the parsing, since `parseInt` reads "0G" as 0 without complaint.
  if (/[^0-9a-f]/i.test(digits)) throw invalid("non-hex characters in record")
  const bytes = new Uint8Array(digits.length / 2)
  let sum = 0
  for (let at = 0; at < bytes.length; at++) {
    const byte = Number.parseInt(digits.slice(at * 2, at * 2 + 2), 16)
    bytes[at] = byte
    sum += byte
  }
  const count = bytes[0] ?? 0
  if (bytes.length !== count + FRAME_BYTES) throw invalid(`byte count ${count} does not match record length`)
  // The checksum byte is part of the sum: `:020000000102FB` gives 2 + 1 + 2 + 251 = 256.
  if (sum % 256 !== 0) throw invalid("checksum mismatch")
  return { type: bytes[3] ?? 0, offset: wordAt(bytes, 1), data: bytes.slice(4, -1) }
}

/**
 * The high byte comes first: 0x08 and 0x00 give 0x0800.
 */
const wordAt = (bytes: Uint8Array, at: number): number => (bytes[at] ?? 0) * 256 + (bytes[at + 1] ?? 0)
