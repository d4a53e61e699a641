// The 251 bytes of a MAVLink FTP request or reply, little-endian: a header of 12 bytes, then the data.
import { viewOf } from "../../basics/bytes"

export const MAVFTP_HEADER_BYTES = 12
export const MAVFTP_MAX_DATA_BYTES = 239
/** How much is read or written at a time, but for bursts. */
export const MAVFTP_CHUNK_BYTES = 200

export type FtpPayload = {
  /** A reply carries the number of its request plus one. */
  readonly seqNumber: number
  readonly session: number
  /** MAV_FTP_OPCODE. */
  readonly opcode: number
  /** How many data bytes count; in a read request, how many are wanted. */
  readonly size: number
  /** In replies, the opcode of the request that is answered. */
  readonly reqOpcode: number
  readonly burstComplete: boolean
  /** In the file; or the number of the first entry of a listing. */
  readonly offset: number
  readonly data: Uint8Array
}

export function encodeFtpPayload(payload: FtpPayload): Uint8Array {
  const bytes = new Uint8Array(MAVFTP_HEADER_BYTES + MAVFTP_MAX_DATA_BYTES)
  const view = new DataView(bytes.buffer)
  view.setUint16(0, payload.seqNumber, true)
  view.setUint8(2, payload.session)
  view.setUint8(3, payload.opcode)
  view.setUint8(4, payload.size)
  view.setUint8(5, payload.reqOpcode)
  view.setUint8(6, payload.burstComplete ? 1 : 0)
  view.setUint32(8, payload.offset, true)
  const dataBytes = Math.min(payload.size & 0xff, MAVFTP_MAX_DATA_BYTES)
  bytes.set(payload.data.subarray(0, dataBytes), MAVFTP_HEADER_BYTES)
  return bytes
}

export function decodeFtpPayload(bytes: Uint8Array): FtpPayload {
  const view = viewOf(bytes)
  const size = view.getUint8(4)
  return {
    seqNumber: view.getUint16(0, true),
    session: view.getUint8(2),
    opcode: view.getUint8(3),
    size,
    reqOpcode: view.getUint8(5),
    burstComplete: view.getUint8(6) === 1,
    offset: view.getUint32(8, true),
    data: bytes.slice(MAVFTP_HEADER_BYTES, MAVFTP_HEADER_BYTES + size),
  }
}
