// The frame around a payload, byte by byte:
//   0 start | 1 payload length | 2 flags that a reader must know | 3 flags that it may ignore | 4 sequence
//   5 system | 6 component | 7-9 message id | 10 payload | then the checksum, then perhaps a signature block
import type { MavlinkHeader } from "../contracts/messages"
import { mavlinkCrc } from "./checksum"
import { definitionOf, type MessageDefinition } from "./messageCatalogue"

export const START_BYTE = 0xfd
export const PAYLOAD_START = 10
export const SIGNED_FLAG = 1
const SIGNATURE_BLOCK_BYTES = 13

/** Of a frame without payload and signature: no frame is shorter. */
export const SHORTEST_FRAME = 12

export function signedLength(payloadLength: number): number {
  return SHORTEST_FRAME + payloadLength + SIGNATURE_BLOCK_BYTES
}

/** Where the frame that starts at `at` ends, if it is one. At least three of its bytes must be there. */
export function frameEnd(bytes: Uint8Array, at: number): number {
  const signatureBytes = (bytes[at + 2] ?? 0) & SIGNED_FLAG ? SIGNATURE_BLOCK_BYTES : 0
  return at + SHORTEST_FRAME + (bytes[at + 1] ?? 0) + signatureBytes
}

export function messageIdAt(bytes: Uint8Array, at: number): number {
  return (bytes[at + 7] ?? 0) | ((bytes[at + 8] ?? 0) << 8) | ((bytes[at + 9] ?? 0) << 16)
}

export function headerAt(bytes: Uint8Array, at: number): MavlinkHeader {
  return { systemId: bytes[at + 5] ?? 0, componentId: bytes[at + 6] ?? 0, sequence: bytes[at + 4] ?? 0 }
}

/** The two bytes behind the payload. */
export function checksumAt(bytes: Uint8Array, at: number): number {
  const crcStart = at + PAYLOAD_START + (bytes[at + 1] ?? 0)
  return (bytes[crcStart] ?? 0) | ((bytes[crcStart + 1] ?? 0) << 8)
}

/** The definition of the complete frame at `at`: nothing for an unknown message or a wrong checksum. */
export function soundFrameAt(bytes: Uint8Array, at: number): MessageDefinition | undefined {
  const definition = definitionOf(messageIdAt(bytes, at))
  if (!definition) return undefined
  const payloadEnd = at + PAYLOAD_START + (bytes[at + 1] ?? 0)
  const matches = mavlinkCrc(bytes, definition.crcExtra, at + 1, payloadEnd) === checksumAt(bytes, at)
  return matches ? definition : undefined
}

/** Writes the checksum of the frame that fills `frame` from its first byte, with `payloadLength` bytes in it. */
export function sealFrame(frame: Uint8Array, payloadLength: number, crcExtra: number): void {
  const payloadEnd = PAYLOAD_START + payloadLength
  const crc = mavlinkCrc(frame, crcExtra, 1, payloadEnd)
  frame[payloadEnd] = crc
  frame[payloadEnd + 1] = crc >> 8
}
