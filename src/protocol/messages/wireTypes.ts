// How single values lie in a MAVLink payload: little-endian, without gaps.
// Numbers are cut to the width of their field when written, so -1 in 16 bits reads back as 65535.
// A value that the record lacks is written as 0, unless its wire type says otherwise.

export type WireType<Value> = {
  readonly bytes: number
  /** Where it begins in the payload, when that isn't right after the field before it. */
  readonly at?: number
  read(payload: DataView, at: number): Value
  write(payload: DataView, at: number, value: Value | undefined, fieldName: string): void
}

export const uint8: WireType<number> = {
  bytes: 1,
  read: (payload, at) => payload.getUint8(at),
  write: (payload, at, value = 0) => payload.setUint8(at, value),
}
export const int8: WireType<number> = {
  bytes: 1,
  read: (payload, at) => payload.getInt8(at),
  write: (payload, at, value = 0) => payload.setInt8(at, value),
}
export const uint16: WireType<number> = {
  bytes: 2,
  read: (payload, at) => payload.getUint16(at, true),
  write: (payload, at, value = 0) => payload.setUint16(at, value, true),
}
export const int16: WireType<number> = {
  bytes: 2,
  read: (payload, at) => payload.getInt16(at, true),
  write: (payload, at, value = 0) => payload.setInt16(at, value, true),
}
export const uint32: WireType<number> = {
  bytes: 4,
  read: (payload, at) => payload.getUint32(at, true),
  write: (payload, at, value = 0) => payload.setUint32(at, value, true),
}
export const int32: WireType<number> = {
  bytes: 4,
  read: (payload, at) => payload.getInt32(at, true),
  write: (payload, at, value = 0) => payload.setInt32(at, value, true),
}
export const float: WireType<number> = {
  bytes: 4,
  read: (payload, at) => payload.getFloat32(at, true),
  write: (payload, at, value = 0) => payload.setFloat32(at, value, true),
}

/** Exact, for bits and identities. */
export const uint64: WireType<bigint> = {
  bytes: 8,
  read: (payload, at) => payload.getBigUint64(at, true),
  write: (payload, at, value = 0n) => payload.setBigUint64(at, value, true),
}
/** For times, which stay far below 2^53. Written without its fraction; a negative time as 0. */
export const time64: WireType<number> = {
  bytes: 8,
  read: (payload, at) => payload.getUint32(at, true) + payload.getUint32(at + 4, true) * 2 ** 32,
  write: (payload, at, value = 0) => payload.setBigUint64(at, BigInt(Math.max(0, Math.trunc(value))), true),
}

/** Always `count` numbers when read. Missing ones are written as `missing`, surplus ones not at all. */
export function list(type: WireType<number>, count: number, missing = 0): WireType<readonly number[]> {
  return {
    bytes: type.bytes * count,
    read: (payload, at) => {
      const values: number[] = []
      for (let index = 0; index < count; index++) values.push(type.read(payload, at + index * type.bytes))
      return values
    },
    write: (payload, at, values = [], fieldName) => {
      for (let index = 0; index < count; index++)
        type.write(payload, at + index * type.bytes, values[index] ?? missing, fieldName)
    },
  }
}

/** Always `count` bytes when read. Surplus ones are not written. */
export function bytes(count: number): WireType<Uint8Array> {
  return {
    bytes: count,
    read: (payload, at) => room(payload, at, count).slice(),
    write: (payload, at, value) => {
      if (value) room(payload, at, count).set(value.subarray(0, count))
    },
  }
}

/** UTF-8 up to the first NUL, and none when the text fills its room. A longer text is cut. */
export function text(count: number): WireType<string> {
  return {
    bytes: count,
    read: (payload, at) => decodeTextField(payload, at, count),
    write: (payload, at, value = "") => {
      room(payload, at, count).set(utf8Encoder.encode(value).subarray(0, count))
    },
  }
}

/** As bytes(), but what doesn't fit is refused: half an identity would be a wrong one. */
export function wholeBytes(count: number): WireType<Uint8Array> {
  return {
    ...bytes(count),
    write: (payload, at, value, name) => writeWhole(room(payload, at, count), value, name),
  }
}

/** As text(), but what doesn't fit is refused. */
export function wholeText(count: number): WireType<string> {
  return {
    ...text(count),
    write: (payload, at, value = "", name) =>
      writeWhole(room(payload, at, count), utf8Encoder.encode(value), name),
  }
}

/** Written as `value` when the record lacks it. */
export function orElse(type: WireType<number>, value: number): WireType<number> {
  return { ...type, write: (payload, at, given = value, name) => type.write(payload, at, given, name) }
}

/** The same type at a place of its own: what lies before it is not carried. */
export function at<Value>(offset: number, type: WireType<Value>): WireType<Value> {
  return { ...type, at: offset }
}

/** Takes no room: the message itself says the value. */
export function implied(value: number): WireType<number> {
  return { bytes: 0, read: () => value, write: () => {} }
}

const utf8Encoder = new TextEncoder()
const utf8Decoder = new TextDecoder("utf-8", { ignoreBOM: true })

function room(payload: DataView, at: number, count: number): Uint8Array {
  return new Uint8Array(payload.buffer, payload.byteOffset + at, count)
}

function writeWhole(field: Uint8Array, value: Uint8Array | undefined, fieldName: string): void {
  if (!value) return
  if (value.length > field.length) throw new RangeError(`${fieldName} is too long`)
  field.set(value)
}

// Nearly all texts are short and plain ASCII, and for those a call of the decoder costs more than the text.
function decodeTextField(payload: DataView, at: number, count: number): string {
  let result = ""
  for (let index = 0; index < count; index++) {
    const code = payload.getUint8(at + index)
    if (code === 0) break
    if (code > 127) return decodeUntilNul(room(payload, at, count))
    result += String.fromCharCode(code)
  }
  return result
}

function decodeUntilNul(field: Uint8Array): string {
  const end = field.indexOf(0)
  return utf8Decoder.decode(end < 0 ? field : field.subarray(0, end))
}
