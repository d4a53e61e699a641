// Reads a text log: one record a line, its message name first and then one value per column. Values are
// checked once, here, and kept column by column. A line that breaks a rule is left out, and counted.
import type { FieldReader } from "../../protocol/dataFlashFields"
import { LogCollector, type LogFormat, type ParsedLog, PROGRESS_STEP, type ReportProgress } from "./ParsedLog"
import type { RecordLayout } from "./RecordList"
import { splitLogLine } from "./splitLogLine"
import { ListColumn, ModeColumn, NumberColumn, type TextLogColumn, WordColumn } from "./textLogColumns"

/** The records of one message, as long as its format stays the same. */
type TextTable = {
  readonly columns: readonly TextLogColumn[]
  readonly layout: RecordLayout
  rows: number
}

export function parseDataFlashText(text: string, report?: ReportProgress): ParsedLog {
  const collector = new LogCollector()
  const formats = new Map<string, LogFormat>()
  const tables = new Map<string, TextTable>()
  const formatTable = textTable("BBnNZ", ["Type", "Length", "Name", "Format", "Columns"], false)
  let skipped = 0
  let nextReport = 0

  const readLine = (line: string): boolean => {
    const fields = splitLogLine(line)
    const name = (fields[0] ?? "").trim()
    if (name === "FMT") {
      const format = readFormatLine(fields)
      if (!format) return false
      formats.set(format.name, format)
      tables.set(format.name, textTable(format.format, format.columns, true))
      const { type, length, columns } = format
      const row = [String(type), String(length), format.name, format.format, columns.join(",")]
      addRow(formatTable, row)
      collector.of(name).add(formatTable.rows++, formatTable.layout)
      return true
    }
    const table = tables.get(name)
    if (!table || !addRow(table, fields.slice(1))) return false
    collector.of(name).add(table.rows++, table.layout)
    return true
  }

  for (let start = 0; start < text.length; ) {
    const lineFeed = text.indexOf("\n", start)
    const next = lineFeed < 0 ? text.length : lineFeed
    const end = lineFeed > start && text[lineFeed - 1] === "\r" ? lineFeed - 1 : next
    const line = text.slice(start, end)
    const trimmed = line.trim()
    if (next >= nextReport) {
      report?.(Math.min(next + 1, text.length), text.length)
      nextReport = next + PROGRESS_STEP
    }
    if (trimmed && !trimmed.startsWith("#") && !readLine(trimmed)) skipped += line.length
    start = next + 1
  }
  report?.(text.length, text.length)
  return { messagesByType: collector.finish(), formats, skippedBytes: skipped }
}

function readFormatLine(fields: readonly string[]): LogFormat | undefined {
  const [, type = "", length = "", name = "", format = "", ...columns] = fields
  if (!name || !format || !columns.length) return undefined
  return {
    type: Number(type),
    length: Number(length),
    name,
    format,
    columns: columns.map(each => each.trim()),
  }
}

/** `checked`: a text in place of a number spoils its line. Format lines are taken as they are. */
function textTable(format: string, names: readonly string[], checked: boolean): TextTable {
  const columns = names.map((_, index): TextLogColumn => {
    const character = format[index] ?? ""
    if (character === "a") return new ListColumn()
    if (character === "M") return new ModeColumn()
    return "nNZ".includes(character) && character ? new WordColumn() : new NumberColumn(checked)
  })
  const layout = new Map<string, FieldReader>()
  names.forEach((name, index) => {
    const column = columns[index]
    if (column) layout.set(name, column.reader)
  })
  return { columns, layout, rows: 0 }
}

/** All or nothing: a row that was refused half-way is overwritten by the next one. */
function addRow(table: TextTable, values: readonly string[]): boolean {
  const last = table.columns.length - 1
  return table.columns.every((column, index) => {
    const value = values[index]
    if (value === undefined) return false
    // A closing text may hold commas of its own.
    const whole = index === last && column instanceof WordColumn ? values.slice(index).join(", ") : value
    return column.put(table.rows, whole)
  })
}
