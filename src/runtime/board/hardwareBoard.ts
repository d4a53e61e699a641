// Reads AUTOPILOT_VERSION: which board this is, and which firmware runs on it.

import { toHex } from "../../basics/bytes"
import type { MessageOf } from "../../contracts/messages"
import type { FirmwareVersionParts, HardwareBoard } from "../../contracts/vehicle"
import { MAV_PROTOCOL_CAPABILITY } from "../../protocol/enumerations"

/** What the boot banner has told so far. */
export type BannerFacts = Pick<HardwareBoard, "reportedBoardName" | "reportedFirmwareString">

/** The lowest byte of a version word. An official release says nothing. */
const VERSION_SUFFIXES: ReadonlyMap<number, string> = new Map([
  [0, " (dev)"],
  [64, " (alpha)"],
  [128, " (beta)"],
  [192, " (rc)"],
])

export function readHardwareBoard(
  message: MessageOf<"AUTOPILOT_VERSION">,
  banner: BannerFacts,
  nowMs: number,
): HardwareBoard {
  const uid = formatBoardUid(message.uid, message.uid2)
  const firmwareVersion = formatFirmwareVersion(message.flightSwVersion)
  const parts = firmwareVersionParts(message.flightSwVersion)
  const firmwareGitHash = decodeFirmwareGitHash(message.flightCustomVersion)
  return {
    ...banner,
    boardVersion: message.boardVersion,
    boardType: boardTypeFromVersion(message.boardVersion),
    vendorId: message.vendorId,
    productId: message.productId,
    ...(uid !== undefined && { uid }),
    ftpSupported: (message.capabilities & MAV_PROTOCOL_CAPABILITY.FTP) !== 0n,
    ...(firmwareVersion !== undefined && { firmwareVersion }),
    ...(parts && { firmwareVersionParts: parts }),
    ...(firmwareGitHash !== undefined && { firmwareGitHash }),
    lastUpdatedAtMs: nowMs,
  }
}

export function boardTypeFromVersion(boardVersion: number): number {
  return boardVersion >>> 16
}

export function firmwareVersionParts(word: number): FirmwareVersionParts | undefined {
  if (!word) return undefined
  return { major: word >>> 24, minor: (word >>> 16) & 255, patch: (word >>> 8) & 255 }
}

export function formatFirmwareVersion(word: number): string | undefined {
  const parts = firmwareVersionParts(word)
  if (!parts) return undefined
  return `${parts.major}.${parts.minor}.${parts.patch}${VERSION_SUFFIXES.get(word & 255) ?? ""}`
}

export function formatBoardUid(uid: bigint, uid2?: Uint8Array): string | undefined {
  if (uid2?.some(byte => byte !== 0)) return toHex(uid2)
  return uid === 0n ? undefined : uid.toString(16).padStart(16, "0")
}

export function decodeFirmwareGitHash(bytes: Uint8Array): string | undefined {
  const text = String.fromCharCode(...bytes.filter(byte => byte >= 32 && byte <= 126)).trim()
  return /^[0-9a-f]{4,16}$/i.test(text) ? text : undefined
}
