// Remembers for each board which video system its preview imitates. A storage that fails costs only this memory.
import { isRecord } from "../../../basics/records"
import type { RuntimeSnapshot } from "../../../contracts/vehicle"

export type OsdPreviewSetting = {
  readonly version: 1
  readonly videoSystem: string
  readonly analogSubMode: "pal" | "ntsc"
}

/**
 * The storage is handed over as a function so that it is fetched inside the try blocks below,
 * where an error on access is caught too.
 */
type StoragePort = {
  readonly available: () => boolean
  readonly storage: () => Pick<Storage, "getItem" | "setItem">
}

const KEY_PREFIX = "nimbrel.osd-video-system."
/** By the value of a screen's TXT_RES. */
const VIDEO_SYSTEMS = ["analog", "hdzero", "dji_o3"]

export function createOsdPreviewStore({ available, storage }: StoragePort) {
  return {
    deriveOsdPreviewKey({
      connection,
      hardware: { board },
    }: Pick<RuntimeSnapshot, "connection" | "hardware">) {
      // Without a connected board there is no key, and reading and writing with an undefined key
      // do nothing.
      if (connection.kind !== "connected" || !board) return undefined
      const { uid, boardType, vendorId, productId } = board
      // Boards without a uid share one memory if type, vendor and product agree.
      return KEY_PREFIX + (uid ? `uid:${uid}` : `board:${boardType}:${vendorId}:${productId}`)
    },

    readStoredOsdPreview(key: string | undefined): OsdPreviewSetting | undefined {
      try {
        // A missing entry is parsed as "null" and so ends like a missing key: it is not a record,
        // and the result is undefined. Broken JSON throws and ends in the catch.
        const stored: unknown = key && available() && JSON.parse(storage().getItem(key) ?? "null")
        if (!isRecord(stored) || stored.version !== 1 || typeof stored.videoSystem !== "string")
          return undefined
        // Anything but "pal" counts as "ntsc", so a damaged sub-mode does not discard the video
        // system.
        const analogSubMode = stored.analogSubMode === "pal" ? "pal" : "ntsc"
        return { version: 1, videoSystem: stored.videoSystem, analogSubMode }
      } catch {
        return undefined
      }
    },

    writeStoredOsdPreview(key: string | undefined, setting: OsdPreviewSetting): void {
      try {
        if (key && available()) storage().setItem(key, JSON.stringify(setting))
      } catch {}
    },

    // 1 gives "hdzero". An undefined value becomes index -1, which like 3 finds nothing.
    osdVideoSystemFromTxtRes: (value: number | undefined): string | undefined => VIDEO_SYSTEMS[value ?? -1],
  }
}
