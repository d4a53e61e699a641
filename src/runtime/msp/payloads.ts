// What a board says in its MSP answers. A payload that is too short gives nothing.
import { viewOf } from "../../basics/bytes"
import { withoutUndefined } from "../../basics/records"

export type MspSerialPortConfig = {
  readonly identifier: number
  readonly functionMask: number
  readonly mspBaudIndex: number
  readonly gpsBaudIndex: number
  readonly telemetryBaudIndex: number
  readonly blackboxBaudIndex: number
}

/**
 * The texts start here, so bytes 6 and 7, after the 16-bit revision at 4, are passed over unread.
 */
const BOARD_TEXTS_AT = 8
const SERIAL_ENTRY_BYTES = 7

/**
 * Destructuring a short array leaves the missing names undefined, so testing the last one covers
 * all three. A minor version of 0 still counts as present.
 */
export function decodeApiVersion([protocolVersion, apiMajor, apiMinor]: Uint8Array) {
  return apiMinor === undefined ? undefined : { protocolVersion, apiMajor, apiMinor }
}

export const decodeFcVariant = (payload: Uint8Array): string | undefined =>
  payload.length < 4 ? undefined : decodeText(payload.subarray(0, 4))

export const decodeFcVersion = (payload: Uint8Array): string | undefined =>
  payload.length < 3 ? undefined : payload.subarray(0, 3).join(".")

export function decodeBoardInfo(payload: Uint8Array) {
  if (payload.length < 6) return undefined
  let at = BOARD_TEXTS_AT
  /** Of a text that is empty or cut off, only the length byte is passed. */
  const nextText = (): string | undefined => {
    // Past the end of the payload this reads undefined, which the next check treats like a length
    // of 0.
    const length = payload[at++]
    if (!length || at + length > payload.length) return undefined
    at += length
    return decodeText(payload.subarray(at - length, at))
  }
  // The three calls of `nextText` share `at`, so these properties must stay in the order of the
  // texts in the payload.
  return withoutUndefined({
    boardIdentifier: decodeText(payload.subarray(0, 4)),
    hardwareRevision: viewOf(payload).getUint16(4, true),
    targetName: nextText(),
    boardName: nextText(),
    manufacturerId: nextText(),
  })
}

/**
 * Bytes after the last whole entry are ignored: 16 bytes give two entries and leave two bytes
 * unread.
 */
export function decodeSerialConfig(payload: Uint8Array): MspSerialPortConfig[] {
  const view = viewOf(payload)
  return Array.from({ length: Math.floor(payload.length / SERIAL_ENTRY_BYTES) }, (_, index) => {
    const at = index * SERIAL_ENTRY_BYTES
    return {
      identifier: view.getUint8(at),
      functionMask: view.getUint16(at + 1, true),
      mspBaudIndex: view.getUint8(at + 3),
      gpsBaudIndex: view.getUint8(at + 4),
      telemetryBaudIndex: view.getUint8(at + 5),
      blackboxBaudIndex: view.getUint8(at + 6),
    }
  })
}

/**
 * Cuts the zero padding at the end but keeps zeros inside. For 65, 66, 0, 0 the last non-zero
 * index is 1, so two bytes remain; with nothing but zeros it is -1, which gives an empty text.
 */
const decodeText = (bytes: Uint8Array): string =>
  String.fromCharCode(...bytes.subarray(0, bytes.findLastIndex(byte => byte !== 0) + 1))
