// Answers what is documented about a parameter of one vehicle and release, and judges values by it.

import { withoutUndefined } from "../basics/records"
import type { ParameterDefinition } from "../contracts/profiles"
import type { TableReference, WorkbookReference } from "../contracts/reference"
import { hasVersionTag, parseNumber, parseOptions, parseRange, selectVersionText } from "./cells"
import { isSince, RELEASE_LINES } from "./releases"
import {
  isAvailableIn,
  type WorkbookCells,
  type WorkbookEntry,
  workbookEntry,
  workbookKeys,
} from "./workbookData"

export {
  firmwareReferenceBucket,
  nearestWorkbookContext,
  workbookContextFromFirmware,
} from "./workbookContext"

const NO_TRANSLATION = { title: "", description: "", notes: "", unit: "", options: "", bitmask: "" }

/** Lists of pins name those of some boards, lists of baud rates the usual ones. Other values are as good. */
export const listsExamples = (id: string): boolean => /_(?:PIN\d*|BAUD|BD)$/.test(id)

/**
 * What only the firmware may write, though its documentation lacks the mark. Another FORMAT_VERSION erases all
 * parameters at the next start; another count erases the stored fence or rally points, or brings old ones back.
 */
export const isKeptByFirmware = (id: string): boolean =>
  id === "FORMAT_VERSION" || id === "FENCE_TOTAL" || id === "RALLY_TOTAL"

/** No range is documented for them. The vehicle takes a negative one for 0, which switches the protection off. */
const BATTERY_LIMIT = /^BATT.?_(?:(?:ARM|CRT|LOW)_(?:MAH|VOLT)|CAPACITY|WATT_MAX)$/

/** The drivers of a battery monitor that document a parameter each for itself, by the monitor's type. */
export function batteryMonitorDriver(monitor: number | undefined): string | undefined {
  if (monitor === 28) return "AP_BattMonitor_AD7091R5"
  return monitor !== undefined && [3, 4, 25, 31].includes(monitor) ? "AP_BattMonitor_Analog" : undefined
}

/** Always answers. A parameter without exactly one fitting entry is not `available`, and accepts every value. */
export function lookupWorkbookReference(
  id: string,
  reference: TableReference | undefined,
): WorkbookReference {
  const entries = reference ? fittingEntries(id, reference) : []
  const [entry, ...others] = entries
  if (!reference || !entry) return unavailableWorkbookReference(id)
  if (others.length === 0) return describe(id, entry, reference)
  return { ...unavailableWorkbookReference(id), ambiguous: entries.map(({ key }) => key) }
}

export function unavailableWorkbookReference(id: string): WorkbookReference {
  return {
    id,
    available: false,
    title: "",
    description: "",
    notes: "",
    unit: "",
    range: "",
    options: [],
    exhaustive: false,
    bitmask: false,
    calibration: false,
    readOnly: false,
    volatile: false,
    rebootRequired: false,
    translation: NO_TRANSLATION,
    translationCombined: false,
  }
}

/** Nothing when the value may be written, else "<ID>：<reason>". */
export function validateWorkbookValue(
  id: string,
  value: number,
  reference: TableReference | undefined,
  allowOutOfRange = false,
): string | undefined {
  return judgeWorkbookValue(lookupWorkbookReference(id, reference), value, allowOutOfRange)
}

export function judgeWorkbookValue(
  documented: WorkbookReference,
  value: number,
  allowOutOfRange: boolean,
): string | undefined {
  const { id, minimum, maximum, bitmask, options, exhaustive } = documented
  const refuse = (reason: string) => `${id}：${reason}`
  if (!Number.isFinite(value)) return refuse("请输入有效数值。")
  if (documented.readOnly || documented.volatile) return refuse("该参数由固件管理，不能修改。")
  const isListed = !bitmask && options.some(option => option.value === value)
  if (!allowOutOfRange && !isListed && isOutside(value, minimum, maximum)) {
    return refuse(`数值超出工作簿范围 ${rangeText(documented)}。`)
  }
  // A set of checks to skip, in which -1 is the documented way to skip all.
  if (id === "ARMING_SKIPCHK" && value === -1) return undefined
  if (bitmask) return Number.isSafeInteger(value) && value >= 0 ? undefined : refuse("位掩码须为非负整数。")
  return exhaustive && !isListed ? refuse("请选择工作簿列出的枚举值。") : undefined
}

/** The Chinese of a parameter's listed values, or of its bits. */
export function chineseOptionLabels({
  bitmask,
  translation,
}: WorkbookReference): ReadonlyMap<number, string> {
  const options = parseOptions((bitmask ? translation.bitmask : translation.options).replaceAll("；", ";"))
  return new Map(options.map(({ value, label }) => [value, label]))
}

/** In the 32 bits in which a vehicle keeps its values: its 0.1745 is a little more than ours. */
export function isOutside(value: number, minimum = -Infinity, maximum = Infinity): boolean {
  const stored = Math.fround(value)
  return stored < Math.fround(minimum) || stored > Math.fround(maximum)
}

/** The range that judges the values, also where the release itself documents none. */
export function rangeText({ range, minimum, maximum }: WorkbookReference): string {
  if (range || minimum === undefined) return range
  return maximum === undefined ? `不小于 ${minimum}` : `${minimum} to ${maximum}`
}

export function workbookEntryToDefinition(reference: WorkbookReference): ParameterDefinition | undefined {
  if (!reference.available) return undefined
  const { id, title, description, unit, minimum, maximum, step, rebootRequired, options, bitmask } = reference
  return withoutUndefined({
    id,
    label: title || id,
    description,
    category: id.split("_", 1)[0] ?? id,
    unit: unit || undefined,
    minimum,
    maximum,
    step,
    rebootRequired: rebootRequired || undefined,
    options: options.length > 0 ? options : undefined,
    bitmask: bitmask || undefined,
  })
}

function fittingEntries(
  id: string,
  { vehicle, version, isHelicopter, monitor }: TableReference,
): WorkbookEntry[] {
  const entries = workbookKeys(id)
    .flatMap(key => workbookEntry(key) ?? [])
    .filter(({ versions }) => isAvailableIn(versions[vehicle], version))
  if (entries.length < 2) return entries
  const airframe = isHelicopter ? "_Heli)" : "_Multi)"
  const ofAirframe = vehicle === "Copter" && entries.find(({ key }) => key.endsWith(airframe))
  if (ofAirframe) return [ofAirframe]
  const driver = entries.find(({ key }) => key === `${id} (${batteryMonitorDriver(monitor)})`)
  return driver ? [driver] : entries
}

function rangeOfLaterLine(cell: string, reference: TableReference): string {
  const later = RELEASE_LINES.filter(line => isSince(line, reference.version))
  return later.map(version => selectVersionText(cell, { ...reference, version })).find(Boolean) ?? ""
}

function describe(id: string, entry: WorkbookEntry, reference: TableReference): WorkbookReference {
  const { cells } = entry
  const read = (column: keyof WorkbookCells) => selectVersionText(cells[column], reference)
  const bitmask = read("bitmask")
  const notes = read("notes")
  const range = read("range")
  const options = parseOptions(bitmask || read("values"))
  // Beside a range, the listed values only name some of its settings. 4.6 lists the same ones without the range.
  const isList = bitmask === "" && options.length > 0
  const limits = range || (isList ? rangeOfLaterLine(cells.range, reference) : "")
  // One Chinese text for all releases cannot be cut down to this one, so the reader is sent to the English text.
  const translationCombined =
    cells.chineseDescription !== "" &&
    hasVersionTag(cells.description) &&
    !hasVersionTag(cells.chineseDescription)
  return withoutUndefined({
    id,
    key: entry.key,
    sourceRow: (reference.vehicle === "Copter" && entry.copterRow) || entry.row,
    translationRow: entry.row,
    available: true,
    title: read("title"),
    description: read("description"),
    notes,
    unit: read("units"),
    range,
    ...(limits === "" && BATTERY_LIMIT.test(id) ? { minimum: 0 } : parseRange(limits)),
    step: parseNumber(read("increment")),
    options,
    exhaustive: isList && limits === "" && !listsExamples(id),
    bitmask: bitmask !== "",
    calibration: read("calibration") === "True",
    readOnly: read("readOnly") === "True" || isKeptByFirmware(id),
    volatile: read("volatile") === "True",
    rebootRequired: /reboot required/i.test(notes),
    translation: {
      title: read("chineseTitle"),
      description: translationCombined ? "" : read("chineseDescription"),
      notes: read("chineseNotes"),
      unit: read("chineseUnits"),
      options: read("chineseValues"),
      bitmask: read("chineseBitmask"),
    },
    translationCombined,
  })
}
