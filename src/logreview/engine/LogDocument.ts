// The open log. It knows its groups, parameters, events and tracks from the start, and reads tables, series
// and exports out of the file whenever the screen asks.

import { extent, mean } from "../../basics/numbers"
import type {
  GpsTrack,
  LogEvent,
  LogParameter,
  LogSeries,
  LogSummary,
  LogTablePage,
  MessageGroup,
  TimeRange,
} from "../../contracts/logReview"
import { formatCsv } from "./formatCsv"
import { readTracks } from "./gpsTracks"
import { firmwareLines, readEvents } from "./logEvents"
import { formatParameterFile, readParameters } from "./logParameters"
import { compareGroups, groupMessages } from "./messageGroups"
import type { ParsedLog, ReportProgress } from "./ParsedLog"
import { parseDataFlashBinary } from "./parseDataFlashBinary"
import { parseDataFlashText } from "./parseDataFlashText"
import { plainValue } from "./plainValues"
import type { RecordList } from "./RecordList"
import { findTimeSpan } from "./timeSpan"
import { documentTimes } from "./times"
import { buildTrace, decimateSeries, decimateUniform } from "./traces"

/**
 * Holds even when a caller asks for a larger page.
 */
const MOST_ROWS = 200
const ROWS_PER_PART = 10_000
const MOST_TRACK_POINTS = 6000
/** In characters. A browser holds no text that is much longer. */
const LONGEST_EXPORT = 500_000_000

export function openLogDocument(
  input: string | ArrayBuffer | Uint8Array,
  report?: ReportProgress,
): LogDocument {
  // Text and bytes go to different parsers, but both give a `ParsedLog`, so nothing further on
  // depends on the kind of file.
  return new LogDocument(
    typeof input === "string" ? parseDataFlashText(input, report) : parseDataFlashBinary(input, report),
  )
}

/**
 * The constructor works out once what the summary needs; `table`, `series` and `exportTable` read
 * records on demand. Groups are addressed by key, and the ranges passed in count from the log's
 * start, not on its own clock.
 */
export class LogDocument {
  readonly log: ParsedLog
  /** By name, then by instance. */
  readonly groups: readonly MessageGroup[]
  /** On the log's own clock, in seconds, like `end`. */
  readonly start: number
  readonly end: number
  readonly parameters: readonly LogParameter[]
  readonly events: readonly LogEvent[]
  readonly tracks: readonly GpsTrack[]
  /** By group key. */
  readonly rows: ReadonlyMap<string, RecordList>
  /** By message name. */
  readonly instanceColumns: ReadonlyMap<string, string | undefined>

  constructor(log: ParsedLog) {
    // FMT records only describe the others. A log without any records fails here too, as `some`
    // finds nothing in an empty list.
    if (![...log.messagesByType.keys()].some(name => name !== "FMT"))
      throw new Error("未找到可解析的 DataFlash 数据，请选择 .bin 或带 FMT 定义的 .log 文件。")
    const groups = groupMessages(log)
    // Found before the events and tracks, whose times are counted from its start.
    const span = findTimeSpan(log)
    this.log = log
    this.start = span.start
    this.end = span.end
    this.parameters = readParameters(log)
    this.events = readEvents(log, span.start)
    this.tracks = readTracks(groups, span.start)
    this.rows = new Map(groups.map(({ group, records }) => [group.key, records]))
    // Groups that differ only in their instance write to the same name, so each message has one
    // entry.
    this.instanceColumns = new Map(groups.map(({ group, instanceColumn }) => [group.name, instanceColumn]))
    this.groups = groups.map(({ group }) => group).sort(compareGroups)
  }

  /**
   * Only the copy for the screen has thinned tracks; `tracks` itself keeps every point for other
   * readers.
   */
  summary(): LogSummary {
    return {
      duration: this.end - this.start,
      start: this.start,
      messages: [...this.log.messagesByType.values()].reduce((sum, records) => sum + records.count, 0),
      skippedBytes: this.log.skippedBytes,
      groups: this.groups,
      parameters: this.parameters,
      events: this.events,
      tracks: this.tracks.map(track => ({
        ...track,
        points: decimateUniform(track.points, MOST_TRACK_POINTS),
      })),
      firmware: firmwareLines(this.events),
    }
  }

  group(key: string): MessageGroup {
    const group = this.groups.find(each => each.key === key)
    if (!group) throw new Error("日志消息类型不存在。")
    return group
  }

  records(key: string): RecordList {
    // `group` throws for an unknown key. For a known one the cast holds, because `rows` and
    // `groups` come from the same list.
    return this.rows.get(this.group(key).key) as RecordList
  }

  /**
   * `total` counts all rows in the range, not those on the page, so the screen can tell how many
   * pages there are. An offset beyond the end gives an empty page.
   */
  table(key: string, offset = 0, limit = 100, range?: TimeRange): LogTablePage {
    const { columns, records } = this.#select(key, range)
    const first = Math.max(0, offset)
    const last = Math.min(records.count, first + Math.min(MOST_ROWS, limit))
    return { columns, rows: readRows(records, columns, first, last), total: records.count }
  }

  series(key: string, fieldName: string, range: TimeRange, target = 2400): LogSeries {
    const group = this.group(key)
    const field = group.fields.find(each => each.name === fieldName)
    // An unknown field and one that holds text end in the same error.
    if (!field?.numeric) throw new Error("该字段不含数值数据。")
    const records = this.records(key)
    const times = this.#timesInside(records, range)
    // Turns recorded numbers into the unit shown: 1234 with a factor of 0.01 becomes 12.34. Values
    // stay in step with `times`, index by index.
    const shown = records.column(fieldName).map(value => value * field.factor)
    const trace = buildTrace(times, shown)
    const instance = group.instance ? `[${group.instance}]` : ""
    // Only `points` is thinned. The count, the extremes and the mean come from the full trace, so
    // they do not depend on `target`.
    return {
      key: JSON.stringify([key, fieldName]),
      label: `${group.name}${instance}.${fieldName}`,
      unit: field.unit,
      points: decimateSeries(trace, target),
      count: trace.value.length,
      ...statistics(trace.value),
    }
  }

  exportTable(key: string, range?: TimeRange): string {
    const { columns, records } = this.#select(key, range)
    // The column names are a part of their own, so a range without records still exports a header.
    const parts = [formatCsv([columns])]
    let length = 0
    // In parts: the rows of a long flight would fill the memory.
    for (let first = 0; first < records.count; first += ROWS_PER_PART) {
      const last = Math.min(records.count, first + ROWS_PER_PART)
      const part = formatCsv(readRows(records, columns, first, last))
      // An example for the check below: 2,000,000 characters after the first 10,000 of 3,000,000
      // rows foretell 600,000,000, which is refused before the other rows are read.
      length += part.length
      // Rows are about equally long, so the first ones already tell whether all will fit.
      if ((length / last) * records.count > LONGEST_EXPORT)
        throw new Error("表格过长，无法导出。请选择较短的时间范围后重试。")
      parts.push(part)
    }
    return parts.join("\r\n")
  }

  exportParameters(): string {
    return formatParameterFile(this.parameters)
  }

  /** The group's records in the range. A message that knows no time is in every range. */
  #select(key: string, range: TimeRange | undefined): { columns: readonly string[]; records: RecordList } {
    const columns = this.group(key).fields.map(field => field.name)
    const records = this.records(key)
    if (!range || !(records.has("TimeUS") || records.has("TimeMS"))) return { columns, records }
    const times = this.#timesInside(records, range)
    // `times` has one entry per record, in the same order, so the index fits both.
    return { columns, records: records.where(index => !Number.isNaN(times[index])) }
  }

  /** Since the log's start. NaN for a record outside the range. */
  #timesInside(records: RecordList, range: TimeRange): Float64Array {
    const times = documentTimes(records)
    for (let index = 0; index < times.length; index++) {
      // On a log that starts at 50 s, a record at 60 s has time 10. Both ends of the range belong
      // to it, and a time that is already NaN fails the comparison and stays NaN.
      const time = (times[index] as number) - this.start
      times[index] = time >= range.start && time <= range.end ? time : Number.NaN
    }
    return times
  }
}

function readRows(records: RecordList, columns: readonly string[], first: number, last: number) {
  // One reader per column, made once and then used for every row. A `last` before `first` gives no
  // rows.
  const readers = columns.map(column => records.values(column))
  return Array.from({ length: Math.max(0, last - first) }, (_, row) =>
    readers.map(read => plainValue(read(first + row))),
  )
}

function statistics(values: Float64Array): { minimum: number; maximum: number; mean: number } {
  // Without values there are no extremes and no mean, so a series without points reports zeros.
  if (!values.length) return { minimum: 0, maximum: 0, mean: 0 }
  const [minimum, maximum] = extent(values)
  return { minimum, maximum, mean: mean(values) }
}
