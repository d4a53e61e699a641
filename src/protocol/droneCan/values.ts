// The values of a node's parameters: a tag that tells the kind, then the value itself.

import { joinBytes } from "../../basics/bytes"
import type { DroneCanValue } from "../../contracts/droneCan"
import { littleEndian, readSigned } from "./bits"
import { decodeText, encodeText } from "./text"

const LONGEST_STRING = 128

/** What may stand in a value: limits are numbers, everything else may also be a boolean or a text. */
type Allowed = "any" | "numeric"

export const canEmptyValue: DroneCanValue = Object.freeze({ tag: "empty" })

export function canInt64Value(value: number | bigint): DroneCanValue {
  return { tag: "int64", int64: BigInt(value) }
}

export function canReal32Value(value: number): DroneCanValue {
  return { tag: "real32", real32: value }
}

/** What isn't allowed is written as empty. */
export function encodeParamValue(value: DroneCanValue, allowed: Allowed): Uint8Array {
  const { tag, content } = taggedBytes(value, allowed)
  return joinBytes([[tag], content])
}

export function taggedBytes(value: DroneCanValue, allowed: Allowed): { tag: number; content: Uint8Array } {
  if (value.tag === "int64") return { tag: 1, content: littleEndian(value.int64, 8) }
  if (value.tag === "real32") return { tag: 2, content: new Uint8Array(Float32Array.of(value.real32).buffer) }
  if (value.tag === "bool" && allowed === "any") return { tag: 3, content: Uint8Array.of(Number(value.bool)) }
  if (value.tag === "string" && allowed === "any") {
    const text = encodeText(value.string, LONGEST_STRING)
    return { tag: 4, content: joinBytes([[text.length], text]) }
  }
  return { tag: 0, content: new Uint8Array() }
}

type DecodedValue = { readonly value: DroneCanValue; readonly next: number }

/** Empty at the end of the bytes; nothing for a value that isn't allowed there. */
export function decodeParamValue(bytes: Uint8Array, at: number, allowed: Allowed): DecodedValue | undefined {
  return at >= bytes.length
    ? { value: canEmptyValue, next: at }
    : readTagged(bytes, at + 1, bytes[at] ?? 0, allowed)
}

export function readTagged(
  bytes: Uint8Array,
  at: number,
  tag: number,
  allowed: Allowed,
): DecodedValue | undefined {
  if (tag === 0) return { value: canEmptyValue, next: at }
  if (tag === 1) return { value: canInt64Value(readSigned(bytes, at, 8)), next: at + 8 }
  if (tag === 2) return { value: canReal32Value(readFloat(bytes, at)), next: at + 4 }
  if (allowed === "numeric") return undefined
  if (tag === 3) return { value: { tag: "bool", bool: (bytes[at] ?? 0) !== 0 }, next: at + 1 }
  if (tag !== 4) return undefined
  const next = at + 1 + (bytes[at] ?? 0)
  return { value: { tag: "string", string: decodeName(bytes.subarray(at + 1, next)) }, next }
}

/** Names and texts lose the blanks and NULs at their end. */
export function decodeName(bytes: Uint8Array): string {
  return decodeText(bytes).replace(/[\s\0]+$/, "")
}

function readFloat(bytes: Uint8Array, at: number): number {
  const content = new Uint8Array(4)
  content.set(bytes.subarray(at, at + 4))
  return new DataView(content.buffer).getFloat32(0, true)
}

/** The unique id of a node that isn't there: always the same for the same node id. */
export function simulatedUniqueId(nodeId: number): Uint8Array {
  return Uint8Array.from({ length: 16 }, (_, index) => nodeId * 31 + index * 7)
}
