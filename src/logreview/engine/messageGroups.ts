// Splits the records of a message by instance: two barometers log under one name, and the screen shows them
// apart. Which column tells them apart stands in the log; older logs leave it to well-known names.
import type { MessageGroup } from "../../contracts/logReview"
import { compareNames } from "./compareNames"
import { describeField, readUnitTables, type UnitTables } from "./fieldUnits"
import type { LogFormat, ParsedLog } from "./ParsedLog"
import type { RecordList } from "./RecordList"

export type GroupedRecords = {
  readonly group: MessageGroup
  readonly records: RecordList
  /** None when the message has only one instance. */
  readonly instanceColumn: string | undefined
}

const INSTANCE_COLUMNS = ["I", "Instance", "Inst", "IMU", "C"]

/** In the order of the log. */
export function groupMessages(log: ParsedLog): readonly GroupedRecords[] {
  const tables = readUnitTables(log)
  return [...log.messagesByType].flatMap(([name, records]) => {
    const format = log.formats.get(name)
    const instanceColumn = format && findInstanceColumn(format, records, tables)
    return splitByInstance(records, instanceColumn).map(([instance, part]) => ({
      group: describeGroup(name, instance, part, format, tables),
      records: part,
      instanceColumn,
    }))
  })
}

export function compareGroups(one: MessageGroup, other: MessageGroup): number {
  return compareNames(one.name, other.name) || compareNames(one.instance, other.instance)
}

function describeGroup(
  name: string,
  instance: string,
  records: RecordList,
  format: LogFormat | undefined,
  tables: UnitTables,
): MessageGroup {
  const columns = format?.columns ?? records.fieldNames
  const fields = columns.map((column, position) => {
    const { unit, factor } = describeField(format, name, column, position, tables)
    return { name: column, numeric: records.isNumeric(column), unit, factor }
  })
  return { key: JSON.stringify([name, instance]), name, instance, count: records.count, fields }
}

function findInstanceColumn(format: LogFormat, records: RecordList, tables: UnitTables): string | undefined {
  const letters = tables.letters.get(format.type)
  if (letters) {
    const position = letters.units.indexOf("#")
    return position < 0 ? undefined : format.columns[position]
  }
  return INSTANCE_COLUMNS.find(column => {
    const character = format.format[format.columns.indexOf(column)]
    return character && "BbHh".includes(character) && records.isNumeric(column)
  })
}

/** In the order in which the instances first occur. */
function splitByInstance(
  records: RecordList,
  column: string | undefined,
): readonly (readonly [instance: string, records: RecordList])[] {
  if (column === undefined) return [["", records]]
  const { names, partOf } = numberInstances(records, column)
  if (names.length === 1) return [[names[0] ?? "", records]]
  const parts = records.split(names.length, partOf)
  return parts.map((part, index) => [names[index] ?? "", part])
}

/** Gives every record the number of its instance. */
function numberInstances(records: RecordList, column: string): { names: string[]; partOf: Int32Array } {
  const numbers = records.column(column)
  const read = records.values(column)
  const partOf = new Int32Array(records.count)
  const names: string[] = []
  const known = new Map<number | string, number>()
  // Most records of a log come through here, and nearly all instances are small numbers.
  const knownSmall = new Int32Array(64).fill(-1)
  for (let index = 0; index < records.count; index++) {
    const number = numbers[index] as number
    let part = knownSmall[number] ?? -1
    if (part < 0) {
      const value = Number.isNaN(number) ? String(read(index) ?? "?") : number
      part = known.get(value) ?? names.push(String(value)) - 1
      known.set(value, part)
      if (number in knownSmall) knownSmall[number] = part
    }
    partOf[index] = part
  }
  return { names, partOf }
}
