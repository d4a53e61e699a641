// The file in which a vehicle hands out all its parameters at once (@PARAM/param.pck). A name keeps what it
// shares with the one before it, and a default stands there only when the value differs from it.
import type { ParameterTypeName, VehicleParameter } from "./parameters"

const PACKED_TYPES: Readonly<Record<ParameterTypeName, { readonly code: number; readonly bytes: number }>> = {
  INT8: { code: 1, bytes: 1 },
  INT16: { code: 2, bytes: 2 },
  INT32: { code: 3, bytes: 4 },
  REAL32: { code: 4, bytes: 4 },
}
const HAS_DEFAULT = 0x10

export function packParameters(
  parameters: ReadonlyMap<string, VehicleParameter>,
  withDefaults: boolean,
): Uint8Array<ArrayBuffer> {
  const count = [parameters.size & 0xff, parameters.size >> 8]
  const packed = [withDefaults ? 0x1c : 0x1b, 0x67, ...count, ...count]
  let previous = ""
  for (const [name, { type, value, defaultValue }] of parameters) {
    const shared = Math.min(15, sharedStart(previous, name))
    const added = [...name.slice(shared)].map(letter => letter.charCodeAt(0))
    const differs = withDefaults && value !== defaultValue
    const valueStart = 2 + added.length
    while (straddles(packed.length + valueStart, PACKED_TYPES[type].bytes, differs)) packed.push(0)
    packed.push(PACKED_TYPES[type].code | (differs ? HAS_DEFAULT : 0), shared | ((added.length - 1) << 4))
    packed.push(...added, ...valueBytes(type, value), ...(differs ? valueBytes(type, defaultValue) : []))
    previous = name
  }
  return Uint8Array.from(packed)
}

/** The vehicle fills up with zeros, so that no value lies across the border of two file transfer packets. */
const PACKET_BYTES = 239

function straddles(at: number, bytes: number, andDefault: boolean): boolean {
  const crosses = (at % PACKET_BYTES) + bytes > PACKET_BYTES
  return crosses || (andDefault && straddles(at + bytes, bytes, false))
}

function sharedStart(one: string, other: string): number {
  let length = 0
  while (length < one.length && length < other.length - 1 && one[length] === other[length]) length++
  return length
}

function valueBytes(type: ParameterTypeName, value: number): Uint8Array {
  const view = new DataView(new ArrayBuffer(4))
  if (type === "REAL32") view.setFloat32(0, value, true)
  else view.setInt32(0, value, true)
  return new Uint8Array(view.buffer, 0, PACKED_TYPES[type].bytes)
}
