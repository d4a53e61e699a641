// Directory listings as the vehicle sends them: entries parted by NUL, "D<name>" for a directory,
// "F<name>" TAB "<size>" for a file, "S<n>" for n entries that it skipped.
import type { RemoteEntry } from "../../contracts/files"
import { joinRemotePath } from "./paths"

export type ListingReply = {
  readonly entries: readonly RemoteEntry[]
  /** How far the listing got, entries that say nothing included. */
  readonly count: number
}

export function parseListingReply(text: string, directory: string): ListingReply {
  const tokens = text.split("\0").filter(token => token !== "")
  return {
    entries: tokens.flatMap(token => parseListingEntry(token, directory) ?? []),
    count: tokens.reduce((sum, token) => sum + Number(/^S(\d+)$/.exec(token)?.[1] ?? 1), 0),
  }
}

export function parseListingEntry(token: string, directory: string): RemoteEntry | undefined {
  const trimmed = token.trim()
  const kind = trimmed.startsWith("D") ? "directory" : trimmed.startsWith("F") ? "file" : undefined
  if (kind === undefined) return undefined
  const [first = "", sizeText = ""] = kind === "file" ? trimmed.slice(1).split("\t") : [trimmed.slice(1)]
  const name = kind === "file" ? first.trim() : first
  if (!isListingEntryName(name)) return undefined
  const sizeBytes = sizeText.trim() === "" ? Number.NaN : Number(sizeText)
  const path = joinRemotePath(directory, name)
  return { name, path, kind, ...(Number.isFinite(sizeBytes) && { sizeBytes }) }
}

/** A name is a name: nothing in it may lead to another directory. */
const isListingEntryName = (name: string): boolean =>
  name !== "" && name !== "." && name !== ".." && !/[/\\]/.test(name)

const byName = new Intl.Collator(undefined, { sensitivity: "base", numeric: true })

/** Directories first, then by name, with LOG2 before LOG10. */
export function compareRemoteEntries(a: RemoteEntry, b: RemoteEntry): number {
  if (a.kind !== b.kind) return a.kind === "directory" ? -1 : 1
  return byName.compare(a.name, b.name)
}
