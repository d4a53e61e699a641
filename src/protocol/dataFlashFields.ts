// How a log stores one field: each character of a format stands for a size and a way to read it.
// A reader is made once per field of a format, and then runs for every record of it.

/** Two sync bytes and the number of the message stand before each record. */
export const HEADER_BYTES = 3
export const FORMAT_TYPE = 128
/** Whatever the log says about its own format records. */
export const FORMAT_BYTES = 89

export type LogFormat = {
  readonly type: number
  /** Of a whole binary record, its 3 header bytes included. */
  readonly length: number
  readonly name: string
  /** One character per field. */
  readonly format: string
  readonly columns: readonly string[]
}

/** Reads one field of the record whose first field byte is at `place`. */
export type FieldReader =
  | NumberReader
  | { readonly kind: "text"; readonly read: (place: number) => string }
  | {
      readonly kind: "list"
      readonly read: (place: number) => readonly number[]
      /** Given when every record holds as many numbers. */
      readonly length?: number
    }

export type NumberReader = {
  /** "whole" numbers come from integers: they are always finite. */
  readonly kind: "whole" | "number"
  /** A text log may name what others count. */
  readonly read: (place: number) => number | string
  /** Many records in one go, which is several times faster: from `start` up to, not including, `end`. */
  readonly readAll: (places: Uint32Array, start: number, end: number, into: Float64Array) => void
}

type FormatCharacter = { readonly size: number; readonly kind: FieldReader["kind"] }

export const DataFlashFormatChars: ReadonlyMap<string, FormatCharacter> = new Map<string, FormatCharacter>([
  ["b", { size: 1, kind: "whole" }],
  ["B", { size: 1, kind: "whole" }],
  ["M", { size: 1, kind: "whole" }],
  ["h", { size: 2, kind: "whole" }],
  ["H", { size: 2, kind: "whole" }],
  ["c", { size: 2, kind: "whole" }],
  ["C", { size: 2, kind: "whole" }],
  ["i", { size: 4, kind: "whole" }],
  ["I", { size: 4, kind: "whole" }],
  ["e", { size: 4, kind: "whole" }],
  ["E", { size: 4, kind: "whole" }],
  ["L", { size: 4, kind: "whole" }],
  ["q", { size: 8, kind: "whole" }],
  ["Q", { size: 8, kind: "whole" }],
  ["g", { size: 2, kind: "number" }],
  ["f", { size: 4, kind: "number" }],
  ["d", { size: 8, kind: "number" }],
  ["n", { size: 4, kind: "text" }],
  ["N", { size: 16, kind: "text" }],
  ["Z", { size: 64, kind: "text" }],
  ["a", { size: 64, kind: "list" }],
])

/** NaN when the format holds a character that nobody knows. */
export function dataFlashFormatSize(format: string): number {
  let size = 0
  for (const character of format) size += DataFlashFormatChars.get(character)?.size ?? Number.NaN
  return size
}

/** `at`: the first field byte of a format record. */
export function readFormat(log: DataView, at: number): LogFormat {
  const columns = decodeLogString(log, at + 22, 64)
  return {
    type: log.getUint8(at),
    length: log.getUint8(at + 1),
    name: decodeLogString(log, at + 2, 4),
    format: decodeLogString(log, at + 6, 16),
    columns: columns ? columns.split(",") : [],
  }
}

/** Of two columns with one name, the later one counts. A field without a name is called after its position. */
export function binaryLayout(
  log: DataView,
  format: string,
  columns: readonly string[],
): ReadonlyMap<string, FieldReader> {
  const layout = new Map<string, FieldReader>()
  let offset = 0
  ;[...format].forEach((character, index) => {
    const reader = binaryFieldReader(log, character, offset)
    if (reader) layout.set(columns[index] ?? `f${index}`, reader)
    offset += DataFlashFormatChars.get(character)?.size ?? 0
  })
  return layout
}

/** `offset`: how far the field stands from the record's first field byte. */
function binaryFieldReader(log: DataView, character: string, offset: number): FieldReader | undefined {
  const known = DataFlashFormatChars.get(character)
  if (!known) return undefined
  const { kind, size } = known
  if (kind === "text") return { kind, read: place => decodeLogString(log, place + offset, size) }
  if (kind === "list") return { kind, length: 32, read: place => readShorts(log, place + offset) }
  const code = character.charCodeAt(0)
  return {
    kind,
    read: place => readNumber(log, code, place + offset),
    readAll: (places, start, end, into) => {
      for (let index = start; index < end; index++)
        into[index] = readNumber(log, code, (places[index] as number) + offset)
    },
  }
}

/** Scaled values are multiplied, never divided: a stored 35 of `c` is 0.35000000000000003 everywhere. */
function readNumber(log: DataView, character: number, at: number): number {
  switch (character) {
    case 0x66: // f
      return log.getFloat32(at, true)
    case 0x51: // Q
      return log.getUint32(at + 4, true) * 0x1_0000_0000 + log.getUint32(at, true)
    case 0x42: // B
      return log.getUint8(at)
    case 0x62: // b
    case 0x4d: // M
      return log.getInt8(at)
    case 0x68: // h
      return log.getInt16(at, true)
    case 0x48: // H
      return log.getUint16(at, true)
    case 0x69: // i
      return log.getInt32(at, true)
    case 0x49: // I
      return log.getUint32(at, true)
    case 0x63: // c
      return log.getInt16(at, true) * 0.01
    case 0x43: // C
      return log.getUint16(at, true) * 0.01
    case 0x65: // e
      return log.getInt32(at, true) * 0.01
    case 0x45: // E
      return log.getUint32(at, true) * 0.01
    case 0x4c: // L
      return log.getInt32(at, true) * 1e-7
    case 0x64: // d
      return log.getFloat64(at, true)
    case 0x71: // q
      return log.getInt32(at + 4, true) * 0x1_0000_0000 + log.getUint32(at, true)
    default: // g
      return readHalf(log.getUint16(at, true))
  }
}

/** A float of two bytes: sign, 5 bits of exponent, 10 bits of fraction. */
function readHalf(bits: number): number {
  const sign = bits & 0x8000 ? -1 : 1
  const exponent = (bits >> 10) & 0x1f
  const fraction = (bits & 0x3ff) / 1024
  if (exponent === 0x1f) return fraction ? Number.NaN : sign * Number.POSITIVE_INFINITY
  return exponent ? sign * 2 ** (exponent - 15) * (1 + fraction) : sign * 2 ** -14 * fraction
}

function readShorts(log: DataView, at: number): readonly number[] {
  return Array.from({ length: 32 }, (_, index) => log.getInt16(at + 2 * index, true))
}

/** What the bytes 0x80 to 0x9F mean in windows-1252. Every other byte is the character of its own number. */
const WINDOWS_1252 = "€\u0081‚ƒ„…†‡ˆ‰Š‹Œ\u008dŽ\u008f\u0090‘’“”•–—˜™š›œ\u009džŸ"

/** A text of fixed width ends at its first zero byte, or fills the field. */
export function decodeLogString(log: DataView, at: number, width: number): string {
  let decoded = ""
  for (let index = at; index < at + width; index++) {
    const byte = log.getUint8(index)
    if (byte === 0) break
    decoded += byte >= 0x80 && byte < 0xa0 ? WINDOWS_1252[byte - 0x80] : String.fromCharCode(byte)
  }
  return decoded
}
