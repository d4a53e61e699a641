// What is documented about each parameter of the connected vehicle. A lookup goes through long texts, so each is
// kept; but only once the workbook is there, or "not documented" would be kept for good.
import type { ParameterEntry } from "../../contracts/parameters"
import type { TableReference, WorkbookReference } from "../../contracts/reference"
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import { lookupWorkbookReference, workbookContextFromFirmware } from "../../metadata/workbook"
import { workbookState } from "../../metadata/workbookData"

export class TableReferences {
  readonly #kept = new Map<string, WorkbookReference>()

  /** The vehicle's own column of the workbook, if it has one. */
  context(snapshot: RuntimeSnapshot | undefined): TableReference | undefined {
    const { vehicle, hardware } = snapshot ?? {}
    return workbookContextFromFirmware(vehicle?.vehicle, hardware?.board?.firmwareVersion)
  }

  /** As context(), with the type of the battery monitor that a battery parameter belongs to. */
  forId(id: string, snapshot: RuntimeSnapshot): TableReference | undefined {
    const context = this.context(snapshot)
    const battery = /^BATT\d*_/.exec(id)?.[0]
    if (!context || battery === undefined) return context
    const monitor = ownEntry(snapshot, `${battery}MONITOR`)?.value
    return monitor === undefined ? context : { ...context, monitor }
  }

  lookup(id: string, snapshot: RuntimeSnapshot): WorkbookReference {
    const reference = this.forId(id, snapshot)
    const key = `${id} ${referenceKey(reference)}`
    const known = this.#kept.get(key)
    if (known) return known
    const found = lookupWorkbookReference(id, reference)
    if (workbookState().phase === "ready") this.#kept.set(key, found)
    return found
  }

  clear(): void {
    this.#kept.clear()
  }
}

/** Equal texts for equal references. */
export const referenceKey = (reference: TableReference | undefined): string =>
  reference ? [reference.vehicle, reference.version, reference.monitor].join(" ") : ""

/** A parameter under the name that the vehicle uses, not under its other one. */
export const ownEntry = (snapshot: RuntimeSnapshot, id: string): ParameterEntry | undefined =>
  snapshot.parameters.find(entry => entry.id === id && entry.aliasedFrom === undefined)
