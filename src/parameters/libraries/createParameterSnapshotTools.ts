// Everything that can be done with snapshot libraries, over one clock and one source of ids.
import { errorText } from "../../basics/errorText"
import { createParameterBackupTools, type ParameterToolsHost } from "../backup/createParameterBackupTools"
import { BACKUP_APPLICATION, type BackupSource, type ParameterBackup } from "../backup/ParameterBackup"
import { NOT_A_BACKUP } from "../backup/parseBackup"
import { type LibrarySelector, withStorableValues } from "./libraryEntries"
import { isStoredBackup } from "./libraryFile"
import {
  normalizeSnapshot,
  type ParameterSnapshot,
  type ParameterSnapshotLibrary,
  type ParameterSnapshotOptions,
  parseParameterSnapshotLibrary,
  SNAPSHOT_LIBRARY_KIND,
  selectParameterSnapshotFromLibrary,
  serializeParameterSnapshotLibrary,
  snapshotLibraryName,
  sortParameterSnapshots,
} from "./snapshotLibrary"

/** A file that was given for a snapshot. */
export type ParameterSnapshotInput =
  | { readonly kind: "library"; readonly library: ParameterSnapshotLibrary }
  | { readonly kind: "backup"; readonly backup: ParameterBackup }

/**
 * The backup tools are built over the same host, so backups and snapshots share one clock and one
 * source of ids.
 */
export function createParameterSnapshotTools(host: ParameterToolsHost) {
  const backups = createParameterBackupTools(host)
  const now = () => new Date(host.nowUnixMs()).toISOString()

  // The fields set after the spread win over the options. An empty label is passed on as it is,
  // and normalizeSnapshot then makes one from the backup.
  const createParameterSnapshot = (
    backup: ParameterBackup,
    label = "",
    options: ParameterSnapshotOptions = {},
  ) =>
    normalizeSnapshot({
      ...options,
      id: host.nextId("snapshot"),
      label,
      // A backup file that somebody wrote by hand may lack its time.
      capturedAt: backup.exportedAt ?? now(),
      backup: withStorableValues(backup),
    })

  return Object.freeze({
    createParameterSnapshot,
    // Goes by way of a backup, so a live snapshot gets the same treatment as a file: its time is
    // the export time of that backup.
    createParameterSnapshotFromLiveSnapshot: (
      live: BackupSource,
      label?: string,
      options?: ParameterSnapshotOptions,
    ) => createParameterSnapshot(backups.createParameterBackup(live), label, options),
    createParameterSnapshotLibrary: (
      name?: string,
      snapshots: readonly ParameterSnapshot[] = [],
    ): ParameterSnapshotLibrary => ({
      schemaVersion: 1,
      application: BACKUP_APPLICATION,
      kind: SNAPSHOT_LIBRARY_KIND,
      name: snapshotLibraryName(name),
      updatedAt: now(),
      snapshots: sortParameterSnapshots(snapshots),
    }),
    sortParameterSnapshots,
    // Every entry with the snapshot's id is dropped before the new one is added, so the id stands
    // once afterwards. Appending at the end is enough because the sort decides the place. The
    // library passed in is left unchanged.
    upsertParameterSnapshotInLibrary: (
      library: ParameterSnapshotLibrary,
      snapshot: ParameterSnapshot,
    ): ParameterSnapshotLibrary => ({
      ...library,
      updatedAt: now(),
      snapshots: sortParameterSnapshots([
        ...library.snapshots.filter(({ id }) => id !== snapshot.id),
        snapshot,
      ]),
    }),
    selectParameterSnapshotFromLibrary,
    serializeParameterSnapshotLibrary,
    parseParameterSnapshotLibrary,
    parseParameterSnapshotInput: (text: string) => parseInput(text, backups.parseParameterBackup),
    // A library gives back an entry with its stored id, while a backup becomes a new snapshot with
    // a new id on each call.
    resolveParameterSnapshotInput: (input: ParameterSnapshotInput, selector: LibrarySelector = {}) => {
      if (input.kind === "library") return takeFromLibrary(input.library, selector)
      // Empty texts count as no selection, so { label: "" } still accepts a single backup. The
      // refusal comes before an id is drawn from the host.
      if (selector.id || selector.label)
        throw new Error(
          "Snapshot selection by id or label only applies to snapshot-library files, not a single backup file.",
        )
      // The undefined label falls back to "", so the snapshot is named after its backup.
      return createParameterSnapshot(input.backup, undefined, { source: "imported" })
    },
  })
}

/**
 * Tries the text as a library first and as a backup second. The first failure is only remembered,
 * because it matters just when the second attempt fails too; the final error then gives both
 * reasons.
 */
function parseInput(text: string, parseBackup: (text: string) => ParameterBackup): ParameterSnapshotInput {
  let asLibrary: string
  try {
    return { kind: "library", library: parseParameterSnapshotLibrary(text) }
  } catch (error) {
    asLibrary = errorText(error, "Unknown library parse error.")
  }
  // The shape check stands inside this try so that its refusal is reported in the combined error
  // as well.
  try {
    const backup = parseBackup(text)
    // What goes into a library must be readable there again.
    if (!isStoredBackup(backup)) throw new Error(NOT_A_BACKUP)
    return { kind: "backup", backup }
  } catch (error) {
    const asBackup = errorText(error, "Unknown backup parse error.")
    throw new Error(
      `Input is neither a snapshot library nor a parameter backup. Library error: ${asLibrary} Backup error: ${asBackup}`,
    )
  }
}

/**
 * Turns the undefined of a failed selection into an error that names what was sought.
 */
function takeFromLibrary(library: ParameterSnapshotLibrary, selector: LibrarySelector): ParameterSnapshot {
  const snapshot = selectParameterSnapshotFromLibrary(library, selector)
  // Marks a copy, so the entry in the library keeps its own source.
  if (snapshot) return { ...snapshot, source: "library" }
  const { id, label } = selector
  // Asks for the id before the label, the same precedence as the selection itself. With id "x" and
  // label "A" the message names only the id.
  const wanted = id ? `id "${id}"` : label ? `label "${label}"` : "the latest snapshot"
  throw new Error(`Could not find ${wanted} in snapshot library "${library.name}".`)
}
