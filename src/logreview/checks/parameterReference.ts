// What the parameter workbook says about the parameters of a log. The checks judge logged values by it.
import type { WorkbookCheckDefinition } from "../../contracts/logChecks"
import type { TimeRange } from "../../contracts/logReview"
import type { TableReference } from "../../contracts/reference"
import { HELICOPTER_CLASSES } from "../../metadata/tables/airframes"
import { lookupWorkbookReference, nearestWorkbookContext } from "../../metadata/workbook"
import type { LogDocument } from "../engine/LogDocument"
import { logMessages } from "../engine/ParsedLog"
import { ParameterTimeline } from "./ParameterTimeline"

/**
 * Collects what the workbook says about each parameter in the log, for the checks to compare with.
 * findReference must first settle on one Copter release from the banners; without it the result is
 * empty. The parameter values at the start of the range then refine the lookup, because it also
 * takes the frame type and each battery's monitor type into account.
 */
const BANNER = /^(Ardu(?:Copter|Plane|Rover|Sub))\s+V?(\d+\.\d+\.\S+)/

/** Empty unless the log comes from a Copter of one release line. */
export function workbookDefinitionsForLog(
  document: LogDocument,
  range: TimeRange,
): readonly WorkbookCheckDefinition[] {
  const found = findReference(document)
  if (!found) return []
  const parameters = new ParameterTimeline(document)
  // A log without FRAME_CLASS is treated as class 0.
  const isHelicopter = HELICOPTER_CLASSES.includes(parameters.atOrFirst("FRAME_CLASS", range.start) ?? 0)
  const reference: TableReference = isHelicopter ? { ...found, isHelicopter } : found
  return document.parameters.flatMap(({ name }) => {
    // The prefix leads to the monitor of the same battery: BATT2_CAPACITY gives BATT2_ and so
    // reads BATT2_MONITOR. Other names give undefined, and their lookup goes without a monitor.
    const battery = /^BATT[2-9A-G]?_/.exec(name)?.[0]
    const monitor = battery === undefined ? undefined : parameters.atOrFirst(`${battery}MONITOR`, range.start)
    const entry = lookupWorkbookReference(name, { ...reference, ...(monitor !== undefined && { monitor }) })
    // An empty list makes flatMap drop the parameter, so each definition returned has a workbook
    // row.
    if (!entry.available || entry.sourceRow === undefined) return []
    const { sourceRow: row, minimum, maximum, bitmask, exhaustive, unit, options } = entry
    return [
      {
        name,
        row,
        ...(minimum === undefined ? {} : { minimum }),
        ...(maximum === undefined ? {} : { maximum }),
        options: options.map(({ value }) => value),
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
  // One banner of another vehicle, of a different workbook version or without a workbook context
  // spoils the agreement. With no banners at all, every is true for the empty list, but first is
  // undefined, so the result is still undefined.
  const agree = references.every(each => each?.vehicle === "Copter" && each.version === first?.version)
  return agree ? first : undefined
}
