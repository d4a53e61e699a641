// The firmware server lists every file that it has in one manifest. Here it is read, and asked about one board.

import { isRecord, withoutUndefined } from "../../basics/records"
import { steadyNowMs } from "../../basics/steadyClock"
import type { FirmwareManifestEntry } from "../../contracts/desktop"

export type FirmwareManifest = {
  readonly formatVersion: string
  readonly entries: readonly FirmwareManifestEntry[]
}

type Entries = Pick<FirmwareManifest, "entries">

export const MANIFEST_PATH = "/manifest.json.gz"
export const SERVER_TIMEOUT_MS = 60_000
const MANIFEST_LIFETIME_MS = 3_600_000

const VEHICLE_TYPES = ["Copter", "Plane", "Rover", "Sub", "AntennaTracker", "AP_Periph", "Blimp"] as const
const NAMED_RELEASES = ["OFFICIAL", "BETA", "LATEST", "DEV", "DIRTY"]
/**
 * The third number may be missing: "STABLE-4.6" passes, "STABLE-4" doesn't.
 */
const NUMBERED_RELEASE = /^STABLE-(\d+)\.(\d+)(?:\.(\d+))?$/

/** Everybody who asks meanwhile shares one download. A failure isn't kept. */
export function keptForAnHour<Manifest>(fetchManifest: () => Promise<Manifest>): () => Promise<Manifest> {
  let manifest: Promise<Manifest> | undefined
  let fetchedAtMs = 0
  return () => {
    if (!manifest || steadyNowMs() - fetchedAtMs >= MANIFEST_LIFETIME_MS) {
      // The hour counts from the start of the download, not from its end. Setting the time before
      // the call also lets callers during the download find it fresh.
      fetchedAtMs = steadyNowMs()
      // The promise itself is kept, not its result, which is how callers share it. On a failure,
      // those already waiting all get the error, and the next call downloads again.
      manifest = fetchManifest().catch((failure: unknown) => {
        manifest = undefined
        throw failure
      })
    }
    return manifest
  }
}

/** Entries that can't be used are left out. `schemeOf` answers like "https:", and may throw. */
export function parseFirmwareManifest(
  text: string,
  schemeOf = (address: string) => new URL(address).protocol,
): FirmwareManifest {
  let manifest: unknown
  try {
    manifest = JSON.parse(text)
  } catch {
    throw new Error("Invalid manifest: not valid JSON")
  }
  if (!isRecord(manifest)) throw new Error("Invalid manifest: expected a JSON object")
  if (!Array.isArray(manifest.firmware)) throw new Error('Invalid manifest: missing "firmware" array')
  // `new URL` throws on an address without a scheme. Caught here, that costs one row and not the
  // whole manifest.
  const isSecure = (address: string) => {
    try {
      return schemeOf(address) === "https:"
    } catch {
      return false
    }
  }
  // A row that is no record, or that `readEntry` refuses, becomes an empty array, which `flatMap`
  // drops.
  return {
    formatVersion: asText(manifest["format-version"]) ?? "",
    entries: manifest.firmware.flatMap(row => (isRecord(row) && readEntry(row, isSecure)) || []),
  }
}

function readEntry(
  row: Readonly<Record<string, unknown>>,
  isSecure: (address: string) => boolean,
): FirmwareManifestEntry | undefined {
  const vehicletype = VEHICLE_TYPES.find(type => type === row.vehicletype)
  // "140" becomes 140. A blank text is left as it is and fails the number check below; `Number("
  // ")` would be 0 and pass for a real board id.
  const boardId = asText(row.board_id)?.trim() ? Number(row.board_id) : row.board_id
  const url = asText(row.url)
  // A missing type becomes an empty text, which neither the names nor the pattern accept, so the
  // row is dropped.
  const releaseType = asText(row["mav-firmware-version-type"])?.toUpperCase() ?? ""
  if (!vehicletype || typeof boardId !== "number" || !Number.isFinite(boardId)) return undefined
  if (!NAMED_RELEASES.includes(releaseType) && !NUMBERED_RELEASE.test(releaseType)) return undefined
  if (url === undefined || !isSecure(url)) return undefined
  return withoutUndefined({
    vehicletype,
    platform: asText(row.platform) ?? "",
    boardId,
    url,
    releaseType,
    versionStr: asText(row["mav-firmware-version-str"]) ?? "",
    latest: row.latest === 1 || row.latest === true,
    format: asText(row.format) ?? "apj",
    brandName: asText(row.brand_name),
    manufacturer: asText(row.manufacturer),
    imageSize: typeof row.image_size === "number" ? row.image_size : undefined,
    gitSha: asText(row["git-sha"]),
  })
}

const asText = (value: unknown) => (typeof value === "string" ? value : undefined)

/**
 * Only "apj" files count here, so a release that a board has in other formats alone isn't listed
 * for it. Without a vehicle type, or with an empty one, all types match.
 */
export function selectBoardEntries({ entries }: Entries, boardId: number, vehicletype?: string) {
  return entries.filter(
    entry =>
      entry.boardId === boardId &&
      entry.format === "apj" &&
      (!vehicletype || entry.vehicletype === vehicletype),
  )
}

/** The named ones in their fixed order, then the numbered ones, newest first. */
export function listReleaseTypes(manifest: Entries, boardId: number, vehicletype?: string): string[] {
  const present = new Set(selectBoardEntries(manifest, boardId, vehicletype).map(entry => entry.releaseType))
  const numbered = [...present].filter(type => NUMBERED_RELEASE.test(type))
  // Filtering the fixed list, rather than sorting what was found, is what gives the named releases
  // their order. The set has already removed duplicates.
  return [...NAMED_RELEASES.filter(type => present.has(type)), ...numbered.sort(newestReleaseFirst)]
}

/**
 * The first differing number decides. With "STABLE-4.10.2" and "STABLE-4.6" the majors are equal
 * and the minors give 6 - 10 = -4, so 4.10.2 comes first. A missing third number counts as 0.
 */
function newestReleaseFirst(one: string, other: string): number {
  const part = (type: string, index: number) => Number(NUMBERED_RELEASE.exec(type)?.[index] ?? 0)
  return (
    [1, 2, 3].map(index => part(other, index) - part(one, index)).find(difference => difference !== 0) ?? 0
  )
}

/** Firmware for the nodes on a CAN bus. A node may not tell its board. */
export function selectDronecanEntries(
  manifest: Entries,
  { boardId, releaseType }: { readonly boardId?: number; readonly releaseType?: string },
): FirmwareManifestEntry[] {
  // An unknown board gets nothing rather than the firmware of all boards. An empty release type,
  // like a missing one, doesn't filter.
  const entries = boardId === undefined ? [] : selectBoardEntries(manifest, boardId, "AP_Periph")
  return entries.filter(entry => !releaseType || entry.releaseType === releaseType)
}

/**
 * The types come from "AP_Periph" entries alone, as in `selectDronecanEntries`, so a listed type
 * has at least one build there for the same board.
 */
export function listDronecanReleaseTypes(manifest: Entries, boardId: number | undefined): string[] {
  return boardId === undefined ? [] : listReleaseTypes(manifest, boardId, "AP_Periph")
}
