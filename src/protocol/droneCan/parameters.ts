// The parameters of a DroneCAN node: asked for and written one at a time, by index or by name.

import { joinBytes } from "../../basics/bytes"
import type { ParamGetSetRequest, ParamGetSetResponse } from "../../contracts/droneCan"
import { encodeText } from "./text"
import { decodeName, decodeParamValue, encodeParamValue, readTagged, taggedBytes } from "./values"

const LONGEST_NAME = 92

/** 13 bits of index and 3 of the value's tag share the first two bytes. */
export function encodeGetSetRequest({ index, value, name }: ParamGetSetRequest): Uint8Array {
  const { tag, content } = taggedBytes(value, "any")
  // Index 300 is 0x12c: 0x2c goes first, then 1 << 3 with the tag in the low bits, 0x08 for an
  // empty value. An index must stay below 8192 to fit its 13 bits.
  return joinBytes([[index & 0xff, ((index >> 8) << 3) | tag], content, encodeText(name, LONGEST_NAME)])
}

export function decodeGetSetRequest(bytes: Uint8Array): ParamGetSetRequest | undefined {
  const [low = 0, high = 0] = bytes
  // The tag comes from the second byte here, so the content starts at 2 without a tag byte of its
  // own, unlike the values of a response.
  const decoded = readTagged(bytes, 2, high & 7, "any")
  // Missing bytes were read as 0 above, so the length still has to be tested.
  if (!decoded || bytes.length < 2) return undefined
  const name = decodeName(bytes.subarray(decoded.next))
  return { index: low | ((high >> 3) << 8), value: decoded.value, name }
}

export function encodeGetSetResponse(response: ParamGetSetResponse): Uint8Array {
  return joinBytes([
    encodeParamValue(response.value, "any"),
    encodeParamValue(response.defaultValue, "any"),
    encodeParamValue(response.maxValue, "numeric"),
    encodeParamValue(response.minValue, "numeric"),
    encodeText(response.name, LONGEST_NAME),
  ])
}

export function decodeGetSetResponse(bytes: Uint8Array): ParamGetSetResponse | undefined {
  // Each value starts where the one before it ended. The first that fails leaves all later ones
  // undefined, so testing `minValue` covers all four.
  const value = decodeParamValue(bytes, 0, "any")
  const defaultValue = value && decodeParamValue(bytes, value.next, "any")
  const maxValue = defaultValue && decodeParamValue(bytes, defaultValue.next, "numeric")
  const minValue = maxValue && decodeParamValue(bytes, maxValue.next, "numeric")
  if (!minValue) return undefined
  return {
    value: value.value,
    defaultValue: defaultValue.value,
    maxValue: maxValue.value,
    minValue: minValue.value,
    name: decodeName(bytes.subarray(minValue.next)),
  }
}
