// A screen's own reference table, cut out of the workbook's column for Copter:
//   const WINCH_REFERENCE = referenceTables(["WINCH_TYPE"], ({ options }) => ({ choices: options }))
//   WINCH_REFERENCE["4.7.1"].WINCH_TYPE
import { deepFreeze } from "../basics/snapshotStore"
import type { ReleaseLine, WorkbookReference } from "../contracts/reference"
import { REFERENCE_RELEASES, RELEASE_LINES, type ReferenceRelease } from "../metadata/releases"
import { lookupWorkbookReference } from "../metadata/workbook"
import { workbookState } from "../metadata/workbookData"

type Table<Entry> = Readonly<Record<string, Entry | undefined>>

/** Each release's table is made when it is first read, and is empty until the workbook has arrived. */
export function referenceTables<Entry>(
  ids: readonly string[],
  toEntry: (documented: WorkbookReference) => Entry,
): Readonly<Record<ReferenceRelease, Table<Entry>>> {
  const made: Partial<Record<ReleaseLine, Table<Entry>>> = {}
  const table = (version: ReleaseLine): Table<Entry> => {
    if (workbookState().phase !== "ready") return {}
    made[version] ??= deepFreeze(
      Object.fromEntries(
        ids
          .map(id => lookupWorkbookReference(id, { vehicle: "Copter", version }))
          .filter(({ available }) => available)
          .map(documented => [documented.id, toEntry(documented)]),
      ),
    )
    return made[version]
  }
  const tables = {} as Record<ReferenceRelease, Table<Entry>>
  for (const line of RELEASE_LINES)
    Object.defineProperty(tables, REFERENCE_RELEASES[line], { get: () => table(line) })
  return tables
}
