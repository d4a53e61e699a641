// A snapshot library keeps whole parameter tables under labels and tags, newest first. The order of the fields in
// these records is that of the file.
import { withoutUndefined } from "../../basics/records"
import type { BACKUP_APPLICATION, ParameterBackup } from "../backup/ParameterBackup"
import {
  defaultLabel,
  type LibrarySelector,
  normalizeTags,
  selectEntry,
  sortNewestFirst,
  trimmedOrAbsent,
} from "./libraryEntries"
import {
  hasFields,
  isAbsentOr,
  isBoolean,
  isListOf,
  isOneOf,
  isStoredBackup,
  isText,
  libraryHeader,
  readLibraryFile,
} from "./libraryFile"

export const SNAPSHOT_LIBRARY_KIND = "parameter-snapshot-library"

/**
 * Also the list that a file's source is checked against, so a value removed here would refuse
 * libraries that contain it.
 */
const SOURCES = ["captured", "imported", "library"] as const

export type ParameterSnapshot = {
  readonly id: string
  readonly label: string
  readonly capturedAt: string
  readonly source: (typeof SOURCES)[number]
  readonly note?: string
  readonly tags: readonly string[]
  readonly protected: boolean
  readonly backup: ParameterBackup
}

/**
 * The id, label, time and backup are left out because the snapshot tools set them themselves.
 */
export type ParameterSnapshotOptions = Partial<
  Pick<ParameterSnapshot, "source" | "note" | "tags" | "protected">
>

export type ParameterSnapshotLibrary = {
  readonly schemaVersion: 1
  readonly application: typeof BACKUP_APPLICATION
  readonly kind: typeof SNAPSHOT_LIBRARY_KIND
  readonly name: string
  readonly updatedAt: string
  readonly snapshots: readonly ParameterSnapshot[]
}

/**
 * Tags and the protected flag must be present here, unlike in a provisioning library. One entry
 * that fails refuses the file with all its snapshots.
 */
const isSnapshotLibrary = hasFields({
  ...libraryHeader(SNAPSHOT_LIBRARY_KIND),
  snapshots: isListOf(
    hasFields({
      id: isText,
      label: isText,
      capturedAt: isText,
      source: isOneOf(...SOURCES),
      note: isAbsentOr(isText),
      tags: isListOf(isText),
      protected: isBoolean,
      backup: isStoredBackup,
    }),
  ),
})

export const snapshotLibraryName = (name: string | undefined): string =>
  trimmedOrAbsent(name) ?? "Corvane Configurator Snapshot Library"

export const defaultSnapshotLabel = (backup: ParameterBackup): string => defaultLabel(backup, "snapshot")

/**
 * Used for new snapshots and for each entry of a file. It trims texts, fills in defaults and
 * leaves the backup as it is, so values that JSON cannot hold must be removed beforehand.
 */
export function normalizeSnapshot(
  given: Pick<ParameterSnapshot, "id" | "label" | "capturedAt" | "backup"> & ParameterSnapshotOptions,
): ParameterSnapshot {
  // Taking the known fields out by name leaves the unknown ones in the rest object. The name
  // protected is reserved in strict code and needs another one as a variable.
  const {
    id,
    label,
    capturedAt,
    source,
    note,
    tags,
    protected: isProtected,
    backup,
    ...unknownFields
  } = given
  // The unknown fields can stand last without overwriting anything, since no known name is left
  // among them.
  return withoutUndefined({
    id,
    label: trimmedOrAbsent(label) ?? defaultSnapshotLabel(backup),
    capturedAt,
    source: source ?? "captured",
    note: trimmedOrAbsent(note),
    tags: normalizeTags(tags),
    protected: isProtected ?? false,
    backup,
    ...unknownFields,
  })
}

/**
 * Compares times as text, newest first; equal times are ordered by label and then by id. The list
 * passed in is not changed.
 */
export const sortParameterSnapshots = (snapshots: readonly ParameterSnapshot[]) =>
  sortNewestFirst(snapshots, snapshot => snapshot.capturedAt)

/**
 * Without a selector this returns the first entry, or undefined from an empty library. It relies
 * on the list being sorted already.
 */
export const selectParameterSnapshotFromLibrary = (
  library: ParameterSnapshotLibrary,
  selector?: LibrarySelector,
) => selectEntry(library.snapshots, selector)

/**
 * Sorts a copy for the file and leaves updatedAt alone; whoever changes the library must set that.
 */
export const serializeParameterSnapshotLibrary = (library: ParameterSnapshotLibrary): string =>
  JSON.stringify({ ...library, snapshots: sortParameterSnapshots(library.snapshots) }, null, 2)

export function parseParameterSnapshotLibrary(text: string): ParameterSnapshotLibrary {
  const file = readLibraryFile<ParameterSnapshotLibrary>(text, isSnapshotLibrary, {
    notJson: "Snapshot library is not valid JSON:",
    wrongShape: "Snapshot library does not match the expected Corvane Configurator snapshot-library schema.",
  })
  // Sorting has to follow normalizing, because a blank label gets its default there and labels
  // decide between equal times.
  const snapshots = sortParameterSnapshots(file.snapshots.map(normalizeSnapshot))
  // The file is spread first, so its updatedAt and unknown fields stay while the tidied name and
  // snapshots replace the raw ones.
  return { ...file, name: snapshotLibraryName(file.name), snapshots }
}
