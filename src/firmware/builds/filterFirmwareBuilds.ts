// Which builds suit a board and a vehicle, and which of two versions is the newer.
import type { FirmwareManifestEntry } from "../../contracts/desktop"
import type { HardwareBoard } from "../../contracts/vehicle"

/** The name is that of the build target: several targets may share one id. */
export type BoardTarget = { readonly name: string; readonly boardId: number }
export type FirmwareVehicle = "Copter" | "Heli" | "Plane" | "Rover"
export type FirmwareChannel = "all" | "stable" | "beta" | "dev"

const CHANNELS: Readonly<Record<FirmwareChannel, RegExp>> = {
  all: /^/,
  stable: /^(OFFICIAL$|STABLE-)/,
  beta: /^BETA$/,
  dev: /^(DEV|LATEST|DIRTY)$/,
}
/** In the order in which a version goes through them. A release comes after all. */
const STAGES = ["dev", "alpha", "beta", "rc"]

/** A helicopter's firmware is a Copter's, built apart. */
export const vehicleTypeOf = (vehicle: FirmwareVehicle) => (vehicle === "Heli" ? "Copter" : vehicle)

export function matchesBoardPlatform({ platform }: FirmwareManifestEntry, boardName: string): boolean {
  const name = boardName.toLowerCase()
  return [name, `${name}-heli`].includes(platform.toLowerCase())
}

/** Newest first. */
export function filterFirmwareBuilds(
  entries: readonly FirmwareManifestEntry[],
  target: BoardTarget,
  vehicle: FirmwareVehicle,
  channel: FirmwareChannel,
): FirmwareManifestEntry[] {
  return entries
    .filter(
      entry =>
        entry.format === "apj" &&
        entry.boardId === target.boardId &&
        matchesBoardPlatform(entry, target.name) &&
        entry.vehicletype === vehicleTypeOf(vehicle) &&
        isHelicopterBuild(entry) === (vehicle === "Heli") &&
        CHANNELS[channel].test(entry.releaseType),
    )
    .sort(
      (one, other) =>
        compareFirmwareVersions(other.versionStr, one.versionStr) ||
        Number(other.latest) - Number(one.latest),
    )
}

/**
 * The build that a list of builds, newest first, offers by itself: the newest release, as it is announced. A
 * development build is only for those who have asked for that channel.
 */
export function suggestBuild(
  builds: readonly FirmwareManifestEntry[],
  channel: FirmwareChannel,
): FirmwareManifestEntry | undefined {
  const newest = (kind: FirmwareChannel) => builds.find(({ releaseType }) => CHANNELS[kind].test(releaseType))
  return newest("stable") ?? newest("beta") ?? (channel === "dev" ? builds[0] : undefined)
}

/** Most carry the plain name of their board, and only the address tells. */
const isHelicopterBuild = ({ url, platform }: FirmwareManifestEntry) =>
  /-heli(\/|$)/i.test(url) || /-heli$/i.test(platform)

/** Above 0 when the first is newer. 0 also when either text names no version. */
export function compareFirmwareVersions(one: string, other: string): number {
  const [first, second] = [readVersion(one), readVersion(other)]
  if (!first || !second) return 0
  return first.map((part, index) => part - (second[index] ?? 0)).find(difference => difference !== 0) ?? 0
}

function readVersion(text: string): number[] | undefined {
  const found = /\bv?(\d+)\.(\d+)\.(\d+)(.*)/is.exec(text)
  if (!found) return undefined
  const [, stage, number] = /(dev|alpha|beta|rc)\s*(\d*)/.exec(found[4]?.toLowerCase() ?? "") ?? []
  return [
    ...found.slice(1, 4).map(Number),
    stage ? STAGES.indexOf(stage) : STAGES.length,
    Number(number ?? 0),
  ]
}

/** The vehicle's own words say more ("4.6.2-beta1"), but count only where they agree with its numbers. */
export function installedFirmwareVersion(
  board: Pick<HardwareBoard, "reportedFirmwareString" | "firmwareVersion">,
): string {
  const [, reported, reportedNumbers] =
    /\bv?((\d+\.\d+\.\d+)\S*)/i.exec(board.reportedFirmwareString ?? "") ?? []
  const numbers = /\d+\.\d+\.\d+/.exec(board.firmwareVersion ?? "")?.[0]
  return reported && (!numbers || numbers === reportedNumbers) ? reported : (board.firmwareVersion ?? "")
}
