// What the entries of snapshot and provisioning libraries have in common: a label, tags, a backup, and an order.
import type { ParameterBackup } from "../backup/ParameterBackup"

/** An id wins over a label. With neither, the newest entry is meant. */
export type LibrarySelector = { readonly id?: string; readonly label?: string }

type Entry = { readonly id: string; readonly label: string }

export const trimmedOrAbsent = (text: string | undefined): string | undefined => text?.trim() || undefined

export const normalizeTags = (tags: readonly string[] = []): readonly string[] =>
  [...new Set(tags.map(tag => tag.trim()))].filter(tag => tag !== "")

/** For example "ArduCopter snapshot 2024-05-01 12:00:00 UTC". */
export function defaultLabel(backup: Partial<ParameterBackup>, kind: string): string {
  // A backup from a file may lack anything but its parameters.
  const time = backup.exportedAt?.replace("T", " ").replace(/\..*/s, " UTC") ?? ""
  return `${backup.vehicle?.vehicle ?? backup.firmware ?? "Unknown"} ${kind} ${time}`.trimEnd()
}

/** JSON has no NaN, which a vehicle may report: one such value would make the whole library unreadable. */
export function withStorableValues(backup: ParameterBackup): ParameterBackup {
  const parameters = backup.parameters.filter(({ value }) => Number.isFinite(value))
  if (parameters.length === backup.parameters.length) return backup
  return { ...backup, parameterCount: parameters.length, parameters }
}

export const sortNewestFirst = <Item extends Entry>(
  entries: readonly Item[],
  timeOf: (entry: Item) => string,
): readonly Item[] =>
  entries.toSorted(
    (a, b) =>
      timeOf(b).localeCompare(timeOf(a)) || a.label.localeCompare(b.label) || a.id.localeCompare(b.id),
  )

export function selectEntry<Item extends Entry>(
  sorted: readonly Item[],
  { id, label }: LibrarySelector = {},
): Item | undefined {
  if (id) return sorted.find(entry => entry.id === id)
  if (!label) return sorted[0]
  const wanted = label.trim().toLowerCase()
  return sorted.find(entry => entry.label.trim().toLowerCase() === wanted)
}
