// What DroneCAN transfers carry: one pair of functions for each data type that we exchange with nodes.
// A payload that is too short or makes no sense decodes to nothing; texts that are too long are cut.

import { joinBytes } from "../../basics/bytes"
import type {
  BeginFirmwareUpdateRequest,
  BeginFirmwareUpdateResponse,
  EscStatus,
  ExecuteOpcodeResult,
  FileReadRequest,
  FileReadResponse,
  NodeInfo,
  NodeStatus,
} from "../../contracts/droneCan"
import {
  float16ToNumber,
  littleEndian,
  numberToFloat16,
  readBitField,
  readSigned,
  readSignedBitField,
  readUnsigned,
  writeBitField,
} from "./bits"
import { decodeText, encodeText } from "./text"

// A signature is a fingerprint of a data type's definition, published with it.
export const NODE_STATUS_SIGNATURE = 0x0f0868d0c1a7c6f1n
export const ESC_STATUS_SIGNATURE = 0xa9af28aea2fbb254n
export const GET_NODE_INFO_SIGNATURE = 0xee468a8121c46a9en
export const RESTART_NODE_SIGNATURE = 0x569e05394a3017f0n
export const EXECUTE_OPCODE_SIGNATURE = 0x3b131ac5eb69d2cdn
export const PARAM_GETSET_SIGNATURE = 0xa7b622f939d1a4d5n
export const BEGIN_FIRMWARE_UPDATE_SIGNATURE = 0xb7d725df72724126n
export const FILE_READ_SIGNATURE = 0x8dcdca939f33f678n

/**
 * Message types have 16 bits in the CAN id, service types only 8.
 */
export const NODE_STATUS_TYPE_ID = 341
export const ESC_STATUS_TYPE_ID = 1034

/** Services, by their type id. */
export const DRONECAN_SERVICE = {
  GET_NODE_INFO: 1,
  RESTART_NODE: 5,
  EXECUTE_OPCODE: 10,
  PARAM_GETSET: 11,
  BEGIN_FIRMWARE_UPDATE: 40,
  FILE_READ: 48,
} as const

/**
 * Other ids give undefined, which a TransferReassembler takes as an unknown type whose checksum it
 * can't test.
 */
export const SERVICE_SIGNATURES: ReadonlyMap<number, bigint> = new Map([
  [DRONECAN_SERVICE.GET_NODE_INFO, GET_NODE_INFO_SIGNATURE],
  [DRONECAN_SERVICE.RESTART_NODE, RESTART_NODE_SIGNATURE],
  [DRONECAN_SERVICE.EXECUTE_OPCODE, EXECUTE_OPCODE_SIGNATURE],
  [DRONECAN_SERVICE.PARAM_GETSET, PARAM_GETSET_SIGNATURE],
  [DRONECAN_SERVICE.BEGIN_FIRMWARE_UPDATE, BEGIN_FIRMWARE_UPDATE_SIGNATURE],
  [DRONECAN_SERVICE.FILE_READ, FILE_READ_SIGNATURE],
])

/** A node restarts only when it is asked with this number. */
export const RESTART_NODE_MAGIC = 0xacce551b1e

/**
 * These limits count bytes, not characters: a letter beyond ASCII takes two or more.
 */
const LONGEST_NODE_NAME = 80
const LONGEST_PATH = 200
const LONGEST_ERROR_MESSAGE = 127
const LONGEST_FILE_PIECE = 256

export function encodeNodeStatus(status: NodeStatus): Uint8Array {
  const { uptimeSec, health, mode, subMode, vendorSpecificStatusCode } = status
  // The masks keep a value that is too large from spilling into its neighbours in the shared byte.
  return joinBytes([
    littleEndian(uptimeSec, 4),
    [((health & 3) << 6) | ((mode & 7) << 3) | (subMode & 7)],
    littleEndian(vendorSpecificStatusCode, 2),
  ])
}

export function decodeNodeStatus(bytes: Uint8Array): NodeStatus | undefined {
  // At least 7, not exactly 7: a node info answer begins with a status and hands over its whole
  // payload.
  if (bytes.length < 7) return undefined
  const state = bytes[4] ?? 0
  return {
    uptimeSec: Number(readUnsigned(bytes, 0, 4)),
    health: state >> 6,
    mode: (state >> 3) & 7,
    subMode: state & 7,
    vendorSpecificStatusCode: Number(readUnsigned(bytes, 5, 2)),
  }
}

export function encodeGetNodeInfoResponse(info: NodeInfo): Uint8Array {
  const { softwareVersion: software, hardwareVersion: hardware } = info
  // The id has a fixed width and no length, so a shorter one is filled up with zeros. A longer one
  // must be cut first, or `set` would throw.
  const uniqueId = new Uint8Array(16)
  uniqueId.set(hardware.uniqueId.subarray(0, 16))
  // Its length has to fit the single byte written in front of it.
  const certificate = hardware.certificateOfAuthenticity.subarray(0, 255)
  return joinBytes([
    encodeNodeStatus(info.status),
    [software.major, software.minor, software.optionalFieldFlags],
    littleEndian(software.vcsCommit, 4),
    littleEndian(software.imageCrc, 8),
    [hardware.major, hardware.minor],
    uniqueId,
    [certificate.length],
    certificate,
    encodeText(info.name, LONGEST_NODE_NAME),
  ])
}

export function decodeGetNodeInfoResponse(bytes: Uint8Array): NodeInfo | undefined {
  const status = decodeNodeStatus(bytes)
  // Byte 40 holds the certificate's length, after 7 bytes of status, 15 of software version, 2 of
  // hardware version and 16 of id. A certificate of 2 bytes puts the name at 43. If byte 40 is
  // missing, the start is 41, beyond the end, and the answer is refused.
  const nameStart = 41 + (bytes[40] ?? 0)
  if (!status || bytes.length < nameStart) return undefined
  return {
    status,
    softwareVersion: {
      major: bytes[7] ?? 0,
      minor: bytes[8] ?? 0,
      optionalFieldFlags: bytes[9] ?? 0,
      vcsCommit: Number(readUnsigned(bytes, 10, 4)),
      imageCrc: readUnsigned(bytes, 14, 8),
    },
    hardwareVersion: {
      major: bytes[22] ?? 0,
      minor: bytes[23] ?? 0,
      uniqueId: bytes.slice(24, 40),
      certificateOfAuthenticity: bytes.slice(41, nameStart),
    },
    name: decodeText(bytes.subarray(nameStart)),
  }
}

/** Opcode 0 saves the node's parameters. */
export function encodeExecuteOpcodeRequest(opcode: number, argument = 0): Uint8Array {
  // The argument is cut to 48 bits, a negative one in two's complement.
  return joinBytes([[opcode], littleEndian(argument, 6)])
}

export function encodeExecuteOpcodeResponse(argument: number, ok: boolean): Uint8Array {
  return joinBytes([littleEndian(argument, 6), encodeFlag(ok)])
}

export function decodeExecuteOpcodeResponse(bytes: Uint8Array): ExecuteOpcodeResult | undefined {
  if (bytes.length < 7) return undefined
  // 48 bits fit a number exactly, so nothing is lost in leaving bigint. Any bit set in the last
  // byte counts as success.
  return { argument: Number(readSigned(bytes, 0, 6)), ok: bytes[6] !== 0 }
}

export function encodeRestartNodeRequest(magic = RESTART_NODE_MAGIC): Uint8Array {
  // The number fills all 5 bytes and goes lowest first, starting with 0x1e.
  return littleEndian(magic, 5)
}

export function encodeRestartNodeResponse(ok: boolean): Uint8Array {
  return encodeFlag(ok)
}

export function decodeRestartNodeResponse(bytes: Uint8Array): { readonly ok: boolean } | undefined {
  return bytes.length < 1 ? undefined : { ok: bytes[0] !== 0 }
}

export function encodeBeginFirmwareUpdateRequest(request: BeginFirmwareUpdateRequest): Uint8Array {
  return joinBytes([[request.sourceNodeId], encodeText(request.imageFileRemotePath, LONGEST_PATH)])
}

export function decodeBeginFirmwareUpdateRequest(bytes: Uint8Array): BeginFirmwareUpdateRequest | undefined {
  const [sourceNodeId] = bytes
  // Only an empty payload has no first byte; a missing path is read as an empty one.
  if (sourceNodeId === undefined) return undefined
  return { sourceNodeId, imageFileRemotePath: decodeText(bytes.subarray(1)) }
}

export function encodeBeginFirmwareUpdateResponse(error: number, message = ""): Uint8Array {
  return joinBytes([[error], encodeText(message, LONGEST_ERROR_MESSAGE)])
}

export function decodeBeginFirmwareUpdateResponse(
  bytes: Uint8Array,
): BeginFirmwareUpdateResponse | undefined {
  const [error] = bytes
  if (error === undefined) return undefined
  const message = decodeText(bytes.subarray(1))
  // Without a message the key is left out altogether, not set to an empty text.
  return message === "" ? { error } : { error, optionalErrorMessage: message }
}

export function encodeFileReadRequest({ offset, path }: FileReadRequest): Uint8Array {
  // In two's complement an offset of -1 would be read back as 2 ** 40 - 1, so negative ones become
  // 0.
  return joinBytes([littleEndian(Math.max(0, offset), 5), encodeText(path, LONGEST_PATH)])
}

export function decodeFileReadRequest(bytes: Uint8Array): FileReadRequest | undefined {
  if (bytes.length < 5) return undefined
  return { offset: Number(readUnsigned(bytes, 0, 5)), path: decodeText(bytes.subarray(5)) }
}

export function encodeFileReadResponse(error: number, data: Uint8Array): Uint8Array {
  // Data beyond 256 bytes is dropped silently, so the caller has to cut a file into pieces.
  return joinBytes([littleEndian(error, 2), data.subarray(0, LONGEST_FILE_PIECE)])
}

export function decodeFileReadResponse(bytes: Uint8Array): FileReadResponse | undefined {
  if (bytes.length < 2) return undefined
  // The error is signed: ff ff reads as -1. The data is a copy, and is empty when only the error
  // came.
  return { error: Number(readSigned(bytes, 0, 2)), data: bytes.slice(2) }
}

export function encodeEscStatus(status: EscStatus): Uint8Array {
  // The fields take 110 bits, so the last two of the 112 stay 0.
  const bytes = new Uint8Array(14)
  writeBitField(bytes, 0, 32, status.errorCount)
  writeBitField(bytes, 32, 16, numberToFloat16(status.voltage))
  writeBitField(bytes, 48, 16, numberToFloat16(status.current))
  writeBitField(bytes, 64, 16, numberToFloat16(status.temperature))
  // From here the fields no longer end with a byte. An rpm of -4800 is 0x3ed40 in 18 bits: 0x40,
  // 0xed, then the top two bits, 11. A power of 40 and index 3 follow directly, which makes the
  // last bytes d4 0c. Rpm outside -131072 to 131071 would wrap round.
  writeBitField(bytes, 80, 18, status.rpm)
  writeBitField(bytes, 98, 7, status.powerRatingPct)
  writeBitField(bytes, 105, 5, status.escIndex)
  return bytes
}

export function decodeEscStatus(bytes: Uint8Array): EscStatus | undefined {
  // Offsets and widths below must match those of the encoder, since nothing in the payload
  // describes them.
  if (bytes.length < 14) return undefined
  return {
    errorCount: readBitField(bytes, 0, 32),
    voltage: float16ToNumber(readBitField(bytes, 32, 16)),
    current: float16ToNumber(readBitField(bytes, 48, 16)),
    temperature: float16ToNumber(readBitField(bytes, 64, 16)),
    rpm: readSignedBitField(bytes, 80, 18),
    powerRatingPct: readBitField(bytes, 98, 7),
    escIndex: readBitField(bytes, 105, 5),
  }
}

/** One bit, which DroneCAN writes at the top of its byte. */
function encodeFlag(value: boolean): Uint8Array {
  return Uint8Array.of(value ? 0x80 : 0)
}
