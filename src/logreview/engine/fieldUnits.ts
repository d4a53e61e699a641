// Which unit a field is shown in, and the factor that takes its stored value there. The log says so itself,
// in records that give every column a letter for its unit and one for its multiplier. Where it says nothing,
// the firmware's version helps.

import { toDegrees } from "../../basics/numbers"
import type { FieldInfo } from "../../contracts/logReview"
import { isSince } from "../../metadata/releases"
import type { LogFormat, ParsedLog } from "./ParsedLog"
import { logMessages, recordsOf } from "./ParsedLog"
import type { RecordList } from "./RecordList"

/**
 * Units and multipliers are keyed by the character code of their letter, not by the letter itself.
 */
export type UnitTables = {
  readonly units: ReadonlyMap<number, string>
  readonly multipliers: ReadonlyMap<number, number>
  /** The letters of each message number, one per column. */
  readonly letters: ReadonlyMap<number, ColumnLetters>
  readonly firmware: FirmwareClass
}

/**
 * The character at position `i` of either text belongs to column `i`, so the texts must keep their
 * full length.
 */
export type ColumnLetters = { readonly units: string; readonly multipliers: string }

/** `since47` is missing when the log's banners disagree. */
type FirmwareClass = { readonly copterOnly: boolean; readonly since47?: boolean }

/** Texts that leave the unit open. */
export const UNKNOWN_UNITS: ReadonlySet<string> = new Set(["", "-", "?", "UNKNOWN", "unknown", "记录值"])

export function readUnitTables(log: ParsedLog): UnitTables {
  const units = recordsOf(log, "UNIT")
  const multipliers = recordsOf(log, "MULT")
  const columns = recordsOf(log, "FMTU")
  // These lists run parallel to their records, so one index picks the label, multiplier or letters
  // that go with an id.
  const [labels, mults] = [units.texts("Label"), multipliers.column("Mult")]
  const [unitIds, multIds] = [columns.texts("UnitIds"), columns.texts("MultIds")]
  return {
    units: tableById(units, "Id", index => labels(index)),
    multipliers: tableById(multipliers, "Id", index => finite(plainMultiplier(mults[index] ?? Number.NaN))),
    letters: tableById(columns, "FmtType", index => ({
      units: unitIds(index) ?? "",
      multipliers: multIds(index) ?? "",
    })),
    firmware: readFirmwareClass(log),
  }
}

/** Everything about a column but whether it holds numbers. */
export function describeField(
  format: LogFormat | undefined,
  message: string,
  name: string,
  position: number,
  tables: UnitTables,
): Omit<FieldInfo, "numeric"> {
  const letters = format && tables.letters.get(format.type)
  const unitLetter = letters?.units[position]
  const multiplierLetter = letters?.multipliers[position]
  // An empty label counts as logged and doesn't fall back to the default, but `overrideUnit` still
  // treats it as unknown.
  const logged = unitLetter && tables.units.get(unitLetter.charCodeAt(0))
  // The log's own entry for the letter "0" goes first; without one it means a factor of 1.
  const multiplier =
    (multiplierLetter && tables.multipliers.get(multiplierLetter.charCodeAt(0))) ??
    (multiplierLetter === "0" ? 1 : undefined)
  // Reading the field may have applied part of the multiplier already, and that part must not
  // count twice. A column of format "c" with multiplier 0.01 gets 0.01 / 0.01 = 1. A multiplier
  // that is unknown or marked "-" also leaves the value as read.
  const factor =
    typeof multiplier !== "number" || multiplierLetter === "-"
      ? 1
      : multiplier / builtInScale(format?.format[position])
  const unit = overrideUnit(message, name, logged ?? defaultUnit(name), tables.firmware)
  // This comes after the override, so it covers rad/s from the log as well as rad/s that was
  // filled in. Unit and factor change together; changing one alone would show wrong values.
  if (RATE_LOOPS.has(message) && TRACKED.has(name) && unit === "rad/s")
    return { name, unit: "deg/s", factor: toDegrees(factor) }
  return { name, unit, factor }
}

const RATE_LOOPS = new Set(["PIDR", "PIDP", "PIDY"])
const POSITION_LOOPS = new Set(["PIDN", "PIDE"])
const TRACKED = new Set(["Tar", "Act", "Err"])
const GAINS = new Set(["P", "I", "D", "FF", "DFF"])
const THROTTLES = new Set(["ThI", "ThO", "ThH", "ABst"])

/**
 * A unit that the log states wins over these rules, which apply to unknown units in logs of
 * ArduCopter alone.
 */
function overrideUnit(message: string, field: string, unit: string, firmware: FirmwareClass): string {
  if (!firmware.copterOnly || !UNKNOWN_UNITS.has(unit)) return unit
  const { since47 } = firmware
  if (message === "CTUN") return THROTTLES.has(field) ? "%/100" : unit
  const rateLoop = RATE_LOOPS.has(message)
  const positionLoop = POSITION_LOOPS.has(message)
  // Past this line the message is one of the rate loops, one of the position loops, or PIDA, which
  // is handled last.
  if (!rateLoop && !positionLoop && message !== "PIDA") return unit
  if (field === "Dmod") return "1"
  if (field === "Flags") return "bitmask"
  if (rateLoop) return GAINS.has(field) ? "1" : TRACKED.has(field) ? "rad/s" : unit
  // From here on the unit depends on the version. When the banners don't settle it, the unit stays
  // unknown rather than risk being off by a factor of 100.
  if (since47 === undefined) return unit
  if (positionLoop && TRACKED.has(field)) return since47 ? "m/s" : "cm/s"
  if (positionLoop && GAINS.has(field)) return since47 ? "m/s²" : "cm/s²"
  // The position loops have returned by now for these fields, so this and the next line decide for
  // PIDA.
  if (TRACKED.has(field)) return since47 ? "m/s²" : "cm/s²"
  if (GAINS.has(field)) return since47 ? "1" : "‰"
  return unit
}

function defaultUnit(field: string): string {
  if (field === "TimeUS") return "µs"
  return field === "TimeMS" ? "ms" : "记录值"
}

/** What reading a field has already multiplied it by. */
function builtInScale(character: string | undefined): number {
  // These must match the scaling done when the columns are read, or `describeField` divides by the
  // wrong amount.
  if (character === "L") return 1e-7
  return character && "cCeE".includes(character) ? 0.01 : 1
}

/** The firmware writes 0.01 as 0.0099999998: a float of 4 bytes in a field of 8. Take what it meant. */
function plainMultiplier(logged: number): number {
  // A value that survives rounding to 4 bytes unchanged is cut to 7 digits, about what such a
  // float can carry: 0.0099999998 becomes 0.01. A true 8-byte 0.01 doesn't survive it and is
  // returned as it stands, as is NaN.
  return Math.fround(logged) === logged ? Number(logged.toPrecision(7)) : logged
}

/**
 * Undefined makes `tableById` leave the entry out, so that an unusable multiplier counts as none.
 */
function finite(value: number): number | undefined {
  return Number.isFinite(value) ? value : undefined
}

function tableById<Value>(
  records: RecordList,
  idField: string,
  read: (index: number) => Value | undefined,
): ReadonlyMap<number, Value> {
  const ids = records.column(idField)
  const table = new Map<number, Value>()
  ids.forEach((id, index) => {
    // Entries without a usable id or value are skipped, and a later record with the same id
    // replaces the earlier one.
    const value = read(index)
    if (!Number.isNaN(id) && value !== undefined) table.set(id, value)
  })
  return table
}

function readFirmwareClass(log: ParsedLog): FirmwareClass {
  const vehicles = new Set<string>()
  // A set shows whether the banners agree: 4.6 and 4.7 in one log give both false and true, while
  // 4.5 and 4.6 give just false.
  const since47 = new Set<boolean>()
  for (const message of logMessages(log)) {
    const vehicle = /^(ArduCopter|ArduPlane|ArduRover|ArduSub|AntennaTracker|Blimp)\s/.exec(message)?.[1]
    if (vehicle) vehicles.add(vehicle)
    // The patch number is dropped: "ArduCopter V4.6.3" is compared as 4.6.
    const version = /^ArduCopter V(\d+\.\d+)\./.exec(message)?.[1]
    if (version) since47.add(isSince(version, "4.7"))
  }
  // A banner of another vehicle in the same log turns the ArduCopter rules off altogether.
  const copterOnly = vehicles.size === 1 && vehicles.has("ArduCopter")
  const [only] = since47
  return copterOnly && since47.size === 1 && only !== undefined
    ? { copterOnly, since47: only }
    : { copterOnly }
}
