// A screen's own reference table, cut out of the workbook's column for Copter:
//   const WINCH_REFERENCE = referenceTables(["WINCH_TYPE"], ({ options }) => ({ choices: options }))
//   WINCH_REFERENCE["4.7.1"].WINCH_TYPE
import { deepFreeze } from "../basics/snapshotStore"
import type { TableReference, WorkbookReference } from "../contracts/reference"
import { lookupWorkbookReference } from "../metadata/workbook"
import { workbookState } from "../metadata/workbookData"
import type { ReferenceRelease } from "./vehicleFacts"

type Table<Entry> = Readonly<Record<string, Entry | undefined>>

/** Each release's table is made when it is first read, and is empty until the workbook has arrived. */
export function referenceTables<Entry>(
  ids: readonly string[],
  toEntry: (documented: WorkbookReference) => Entry,
): Readonly<Record<ReferenceRelease, Table<Entry>>> {
  const made: Partial<Record<TableReference["version"], Table<Entry>>> = {}
  const table = (version: TableReference["version"]): Table<Entry> => {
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
  return {
    get "4.6.3"() {
      return table("4.6")
    },
    get "4.7.1"() {
      return table("4.7")
    },
  }
}
