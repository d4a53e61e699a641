// Newer firmware can restart as a USB drive that shows the vehicle's storage card.
import type { FirmwareVersionParts } from "../../contracts/vehicle"
import { isFirmwareAtLeast } from "../../metadata/releases"

/** Why the vehicle can't do that; empty when it can. */
export function massStorageSupport(version: FirmwareVersionParts | undefined): string {
  const parts = version && [version.major, version.minor, version.patch]
  const isKnown = parts?.every(part => Number.isInteger(part) && part >= 0) && version?.major !== 0
  if (!version || !isKnown)
    return "尚未读取到固件版本，无法确认大容量存储模式支持情况，请等待版本信息后重试。"
  return isFirmwareAtLeast(version, 4, 8)
    ? ""
    : "当前固件不支持大容量存储模式，需要 ArduPilot 4.8 或更新版本（包含 dev 开发版）。"
}
