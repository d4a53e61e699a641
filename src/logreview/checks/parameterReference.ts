// What the parameter workbook says about the parameters of a log. The checks judge logged values by it.
import type { WorkbookCheckDefinition } from "../../contracts/logChecks"
import type { TimeRange } from "../../contracts/logReview"
import type { TableReference } from "../../contracts/reference"
import { lookupWorkbookReference, nearestWorkbookContext } from "../../metadata/workbook"
import type { LogDocument } from "../engine/LogDocument"
import { recordsOf } from "../engine/ParsedLog"
import { logMessages } from "./logIdentity"

const BANNER = /^(Ardu(?:Copter|Plane|Rover|Sub))\s+V?(\d+\.\d+\.\S+)/

/** Empty unless the log comes from a Copter of one release line. */
export function workbookDefinitionsForLog(
  document: LogDocument,
  range: TimeRange,
): readonly WorkbookCheckDefinition[] {
  const reference = findReference(document)
  if (!reference) return []
  const earlier = valuesBefore(document, document.start + range.start)
  return document.parameters.flatMap(({ name }) => {
    const battery = /^BATT[2-9A-G]?_/.exec(name)?.[0]
    const monitor = battery === undefined ? undefined : earlier.get(`${battery}MONITOR`)
    const { vehicle, version } = reference
    const found = lookupWorkbookReference(name, {
      vehicle,
      version,
      ...(monitor === undefined ? {} : { monitor }),
    })
    if (!found.available || found.sourceRow === undefined) return []
    const { sourceRow: row, minimum, maximum, bitmask, exhaustive, unit } = found
    return [
      {
        name,
        row,
        ...(minimum === undefined ? {} : { minimum }),
        ...(maximum === undefined ? {} : { maximum }),
        options: found.options.map(({ value }) => value),
        bitmask,
        exhaustive,
        unit,
      },
    ]
  })
}

function findReference(document: LogDocument): TableReference | undefined {
  const references = logMessages(document.log).flatMap(message => {
    const [, vehicle, version] = BANNER.exec(message) ?? []
    return vehicle ? [nearestWorkbookContext(vehicle, version)] : []
  })
  const [first] = references
  const agree = references.every(each => each?.vehicle === "Copter" && each.version === first?.version)
  return agree ? first : undefined
}

/** The last values that were logged up to a moment on the log's own clock. */
function valuesBefore(document: LogDocument, latest: number): ReadonlyMap<string, number> {
  const records = recordsOf(document.log, "PARM")
  const names = records.texts("Name")
  const values = records.column("Value")
  const known = new Map<string, number>()
  records.column("TimeUS").forEach((micros, index) => {
    const name = names(index)
    const value = values[index] ?? Number.NaN
    if (name !== undefined && !Number.isNaN(value) && micros / 1e6 <= latest) known.set(name, value)
  })
  return known
}
