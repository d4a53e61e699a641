// Corrections come as a plain stream of RTCM 3 frames, and go to the vehicle in messages of at most 180 bytes:
//   0xD3 | 6 zero bits, 10 bits of length | payload, whose first 12 bits are its type | 3 bytes of CRC-24Q
import { joinBytes } from "../../basics/bytes"
import type { MessageOf } from "../../contracts/messages"

const PREAMBLE = 0xd3
const RESERVED_BITS = 0xfc
const HEADER_BYTES = 3
const CRC_BYTES = 3
const LONGEST_FRAME = HEADER_BYTES + 1023 + CRC_BYTES
const SHORTEST_TYPED_FRAME = HEADER_BYTES + 2 + CRC_BYTES

/** Finds the frames whose checksum holds. Whatever else comes only moves the counters. */
export class RtcmFrameExtractor {
  crcErrors = 0
  discarded = 0
  readonly types = new Map<number, number>()
  /** The beginning of a frame whose end has not come yet. */
  #buffer: Uint8Array = new Uint8Array()

  /** The frames that this chunk completes, each in memory of its own. */
  push(chunk: Uint8Array): Uint8Array[] {
    const bytes = joinBytes([this.#buffer, chunk])
    const registers = crcRegisters(bytes)
    const frames: Uint8Array[] = []
    let at = 0
    while (at < bytes.length) {
      const lengthHigh = bytes[at + 1] ?? 0
      if (bytes[at] !== PREAMBLE || lengthHigh & RESERVED_BITS) {
        this.discarded++
        at++
        continue
      }
      const end = at + HEADER_BYTES + (lengthHigh << 8) + (bytes[at + 2] ?? 0) + CRC_BYTES
      if (end > bytes.length) break
      if (crcHolds(registers, at, end)) {
        frames.push(this.#count(bytes.slice(at, end)))
        at = end
      } else {
        // A good frame may begin inside this one.
        this.crcErrors++
        at++
      }
    }
    this.#buffer = bytes.slice(at)
    return frames
  }

  #count(frame: Uint8Array): Uint8Array {
    if (frame.length < SHORTEST_TYPED_FRAME) return frame
    const type = ((frame[3] ?? 0) << 4) | ((frame[4] ?? 0) >> 4)
    this.types.set(type, (this.types.get(type) ?? 0) + 1)
    return frame
  }
}

// ---- The checksum

const POLYNOMIAL = 0x1864cfb

const timesX = (register: number): number => (register << 1) ^ (register & 0x800000 ? POLYNOMIAL : 0)

const TABLE = Uint32Array.from({ length: 256 }, (_, byte) => {
  let register = byte << 16
  for (let bit = 0; bit < 8; bit++) register = timesX(register)
  return register
})

const withByte = (register: number, byte: number): number =>
  ((register << 8) & 0xffffff) ^ (TABLE[(register >> 16) ^ byte] as number)

/** By n: the factor by which n zero bytes multiply the register. */
const ZERO_RUNS = new Uint32Array(LONGEST_FRAME + 1).fill(1)
for (let length = 1; length <= LONGEST_FRAME; length++)
  ZERO_RUNS[length] = withByte(ZERO_RUNS[length - 1] as number, 0)

export function crc24q(bytes: Uint8Array): number {
  return bytes.reduce(withByte, 0)
}

/** By n: the checksum of the first n bytes. */
function crcRegisters(bytes: Uint8Array): Uint32Array {
  const registers = new Uint32Array(bytes.length + 1)
  for (let at = 0, register = 0; at < bytes.length; at++) {
    register = withByte(register, bytes[at] as number)
    registers[at + 1] = register
  }
  return registers
}

/**
 * A frame with its own checksum at its end moves the register just as that many zero bytes would. So one
 * multiplication judges a candidate of any length, and a stream of false starts costs hardly more than a good one.
 */
function crcHolds(registers: Uint32Array, start: number, end: number): boolean {
  const before = registers[start] as number
  const factor = ZERO_RUNS[end - start] as number
  let product = 0
  for (let bit = 23; bit >= 0; bit--) product = timesX(product) ^ ((factor >> bit) & 1 ? before : 0)
  return product === registers[end]
}

// ---- The way to the vehicle

const FRAGMENT_BYTES = 180
const BLOCK_BYTES = 4 * FRAGMENT_BYTES
const SEQUENCES = 32

/** The messages that carry one frame, in sending order. Go on with `sequenceAfter`. */
export function fragmentRtcmForMavlink(frame: Uint8Array, sequence: number): MessageOf<"GPS_RTCM_DATA">[] {
  return Array.from({ length: blockCount(frame) }, (_, index) =>
    fragmentBlock(
      frame.subarray(index * BLOCK_BYTES, (index + 1) * BLOCK_BYTES),
      (sequence + index) % SEQUENCES,
    ),
  ).flat()
}

export const sequenceAfter = (frame: Uint8Array, sequence: number): number =>
  (sequence + blockCount(frame)) % SEQUENCES

const blockCount = (frame: Uint8Array): number => Math.ceil(frame.length / BLOCK_BYTES)

function fragmentBlock(block: Uint8Array, sequence: number): MessageOf<"GPS_RTCM_DATA">[] {
  const type = "GPS_RTCM_DATA"
  if (block.length <= FRAGMENT_BYTES) return [{ type, flags: sequence << 3, len: block.length, data: block }]
  // The vehicle passes a block on after its fourth fragment, or after one that isn't full: an empty one if need be.
  const count = Math.min(4, Math.floor(block.length / FRAGMENT_BYTES) + 1)
  return Array.from({ length: count }, (_, index) => {
    const data = block.subarray(index * FRAGMENT_BYTES, (index + 1) * FRAGMENT_BYTES)
    return { type, flags: (sequence << 3) | (index << 1) | 1, len: data.length, data }
  })
}
