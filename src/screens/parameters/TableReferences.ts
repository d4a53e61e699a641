// What is documented about each parameter of the connected vehicle. A lookup goes through long texts, so each is
// kept; but only once the workbook is there, or "not documented" would be kept for good.
import type { TableReference, WorkbookReference } from "../../contracts/reference"
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import { whyTooOld } from "../../editing/laterOptions"
import { lookupWorkbookReference } from "../../metadata/workbook"
import { workbookState } from "../../metadata/workbookData"
import { parameterReference } from "../../parameters/tableReference"

export class TableReferences {
  readonly #metaCache = new Map<string, WorkbookReference>()

  lookup(id: string, snapshot: RuntimeSnapshot): WorkbookReference {
    const reference = parameterReference(snapshot, id)
    const key = `${id} ${referenceKey(reference)}`
    const known = this.#metaCache.get(key)
    if (known) return known
    const documented = lookupWorkbookReference(id, reference)
    const firmware = snapshot.hardware.board?.firmwareVersionParts
    const options = documented.options.filter(option => !whyTooOld(id, option.value, firmware))
    const found = { ...documented, options }
    if (workbookState().phase === "ready") this.#metaCache.set(key, found)
    return found
  }

  clear(): void {
    this.#metaCache.clear()
  }
}

/** Equal texts for equal references. */
export const referenceKey = (reference: TableReference | undefined): string =>
  reference ? [reference.vehicle, reference.version, reference.isHelicopter, reference.monitor].join(" ") : ""
