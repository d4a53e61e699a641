// The frames of MSP v1, the serial protocol of boards that run Betaflight:
//   "$" "M" direction size command payload… checksum
import { joinBytes } from "../../basics/bytes"

export const MSP_COMMANDS = Object.freeze({
  API_VERSION: 1,
  FC_VARIANT: 2,
  FC_VERSION: 3,
  BOARD_INFO: 4,
  BUILD_INFO: 5,
  CF_SERIAL_CONFIG: 54,
  REBOOT: 68,
  UID: 160,
})

export const MSP_REBOOT_MODES = Object.freeze({
  FIRMWARE: 0,
  BOOTLOADER_ROM: 1,
  MSC: 2,
  MSC_UTC: 3,
  BOOTLOADER_FLASH: 4,
})

export type MspFrame = { readonly command: number; readonly payload: Uint8Array; readonly isError: boolean }

const START = [0x24, 0x4d] as const // "$M"
const REQUEST = 0x3c // "<"
const ERROR_RESPONSE = 0x21 // "!"
const HEADER_BYTES = 5
const MAX_PAYLOAD_BYTES = 255

export const mspChecksum = (size: number, command: number, payload: Uint8Array): number =>
  payload.reduce((sum, byte) => sum ^ byte, size ^ command) & 0xff

export function encodeMspRequest(command: number, payload: Uint8Array = new Uint8Array()): Uint8Array {
  const size = payload.length
  if (size > MAX_PAYLOAD_BYTES) throw new Error(`MSP v1 payload too large: ${size} > ${MAX_PAYLOAD_BYTES}`)
  return joinBytes([[...START, REQUEST, size, command], payload, [mspChecksum(size, command, payload)]])
}

/** Finds the frames in a stream of bytes, however it is cut, and skips whatever else is in it. */
export class MspFrameDecoder {
  #buffer: Uint8Array = new Uint8Array()

  /** The frames that these bytes complete. */
  push(bytes: Uint8Array): MspFrame[] {
    const frames: MspFrame[] = []
    let rest = fromNextStart(joinBytes([this.#buffer, bytes]))
    while (rest.length > HEADER_BYTES) {
      const [, , direction, size = 0, command = 0] = rest
      const checksumAt = HEADER_BYTES + size
      if (rest.length <= checksumAt) break
      const payload = rest.slice(HEADER_BYTES, checksumAt)
      const isValid = rest[checksumAt] === mspChecksum(size, command, payload)
      if (isValid) frames.push({ command, payload, isError: direction === ERROR_RESPONSE })
      // A real frame may begin within a false one.
      rest = fromNextStart(rest.subarray(isValid ? checksumAt + 1 : START.length))
    }
    this.#buffer = rest
    return frames
  }

  reset(): void {
    this.#buffer = new Uint8Array()
  }
}

/** Without a start, the last byte stays: it may be the first half of one. */
function fromNextStart(bytes: Uint8Array): Uint8Array {
  const start = bytes.findIndex((byte, at) => byte === START[0] && bytes[at + 1] === START[1])
  return start < 0 ? bytes.subarray(-1) : bytes.subarray(start)
}
