// The release lines of ArduPilot that the tables document. A firmware is explained and judged by its own line, or else by
// the last one before it: so a release that isn't taken in yet has all that the newest line has. For the same reason the
// program asks "is it 4.7 or newer?" and never "is it 4.7?". data/parameters/README.md tells how a line is taken in.
import type { ReleaseLine } from "../contracts/reference"
import type { FirmwareVersionParts } from "../contracts/vehicle"

type Version = Pick<FirmwareVersionParts, "major" | "minor">

/** The release by which the feature tables know a line. */
export type ReferenceRelease = "4.6.3" | "4.7.1"

/** Oldest first. */
export const REFERENCE_RELEASES: Readonly<Record<ReleaseLine, ReferenceRelease>> = {
  "4.6": "4.6.3",
  "4.7": "4.7.1",
}

export const RELEASE_LINES = Object.keys(REFERENCE_RELEASES) as [ReleaseLine, ...ReleaseLine[]]
export const NEWEST_LINE = RELEASE_LINES.at(-1) ?? RELEASE_LINES[0]

export const documentedLine = (firmware: Version): ReleaseLine =>
  RELEASE_LINES.findLast(line => isSince(firmware, line)) ?? RELEASE_LINES[0]

/** Nothing while the version isn't known. */
export function isFirmwareAtLeast(
  version: Version | undefined,
  major: number,
  minor: number,
): boolean | undefined {
  if (!version) return undefined
  return version.major > major || (version.major === major && version.minor >= minor)
}

/** "4.7.1" is since "4.7", and so are "4.7" itself and all that is newer. */
export function isSince(version: Version | string, line: ReleaseLine): boolean {
  const [major = 0, minor = 0] = line.split(".").map(Number)
  const known = typeof version === "string" ? versionIn(version) : version
  return isFirmwareAtLeast(known, major, minor) === true
}

/** The first "<major>.<minor>" that is a word of its own: 4.6.3 and V4.7.1 have one, 4.6rc1 has none. */
export function versionIn(text: string | undefined): Version | undefined {
  const [, major, minor] = /(?:^|\D)(\d+)\.(\d+)\b/.exec(text ?? "") ?? []
  return major === undefined ? undefined : { major: Number(major), minor: Number(minor) }
}

/** Which firmware a line speaks for: "< 4.7", "≥ 4.7". */
export function firmwareRange(line: ReleaseLine): string {
  const next = RELEASE_LINES[RELEASE_LINES.indexOf(line) + 1]
  if (next === undefined) return `≥ ${line}`
  return line === RELEASE_LINES[0] ? `< ${next}` : line
}
