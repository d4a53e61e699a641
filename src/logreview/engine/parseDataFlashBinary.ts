// Reads a binary log: records that begin with two sync bytes and the number of their message, one after
// the other. Format records, themselves part of the stream, say how long the others are and what they hold.
// Nothing is decoded here. What makes no sense is stepped over byte by byte, and counted.
import { viewOf } from "../../basics/bytes"
import {
  binaryLayout,
  dataFlashFormatSize,
  FORMAT_BYTES,
  FORMAT_TYPE,
  HEADER_BYTES,
  type LogFormat,
  readFormat,
} from "../../protocol/dataFlashFields"
import { LogCollector, type ParsedLog, PROGRESS_STEP, type ReportProgress } from "./ParsedLog"
import type { RecordCollector, RecordLayout } from "./RecordList"
import { LONGEST_SILENCE_S } from "./timeSpan"

const LONGEST_SILENCE_US = LONGEST_SILENCE_S * 1e6

/** How records of one message number are stored, until a later format record says otherwise. */
type MessageKind = {
  readonly length: number
  readonly layout: RecordLayout
  readonly records: RecordCollector
  /** Where a record's microseconds stand behind its header; -1 when it has none, or has them as a fraction. */
  readonly microsAt: number
}

export function parseDataFlashBinary(source: Uint8Array | ArrayBuffer, report?: ReportProgress): ParsedLog {
  const bytes = source instanceof Uint8Array ? source : new Uint8Array(source)
  const log = viewOf(bytes)
  const total = bytes.length
  const kinds = new Array<MessageKind | undefined>(256).fill(undefined)
  const formats = new Map<string, LogFormat>()
  const collector = new LogCollector()
  const formatLayout = binaryLayout(log, "BBnNZ", ["Type", "Length", "Name", "Format", "Columns"])
  let at = 0
  let skipped = 0
  let nextReport = 0
  // Times are gathered here, while the record is at hand: a walk of its own takes longer than all the rest.
  let earliest = Number.POSITIVE_INFINITY
  let latest = Number.NEGATIVE_INFINITY
  let timesAgree = true

  while (at + HEADER_BYTES <= total) {
    if (at >= nextReport) {
      report?.(at, total)
      nextReport = at + PROGRESS_STEP
    }
    const type = canBegin(bytes, at) ? (bytes[at + 2] as number) : -1
    if (type === FORMAT_TYPE) {
      if (at + FORMAT_BYTES > total) break
      const format = readFormat(log, at + HEADER_BYTES)
      formats.set(format.name, format)
      const kind = messageKind(log, format, collector)
      kinds[format.type] = kind
      if (kind && kind.microsAt < 0 && hasTime(kind.layout)) timesAgree = false
      collector.of("FMT").add(at + HEADER_BYTES, formatLayout)
      at += FORMAT_BYTES
      continue
    }
    const kind = kinds[type]
    const next = at + (kind?.length ?? 0)
    if (next > total) break
    // Where no record follows, a lost sector has cut this one short, and what it seems to say is not true.
    if (kind === undefined || !canBegin(bytes, next)) {
      skipped++
      at++
      continue
    }
    kind.records.add(at + HEADER_BYTES, kind.layout)
    if (kind.microsAt >= 0) {
      const timeAt = at + HEADER_BYTES + kind.microsAt
      const micros = log.getUint32(timeAt + 4, true) * 0x1_0000_0000 + log.getUint32(timeAt, true)
      if (micros < earliest) {
        if (earliest - micros > LONGEST_SILENCE_US && latest >= 0) timesAgree = false
        earliest = micros
      }
      if (micros > latest) {
        if (micros - latest > LONGEST_SILENCE_US && latest >= 0) timesAgree = false
        latest = micros
      }
    }
    at = next
  }
  report?.(total, total)
  const inOrder = [...collector.finish()].sort(([, one], [, other]) => one.firstPlace - other.firstPlace)
  const parsed = { messagesByType: new Map(inOrder), formats, skippedBytes: skipped + total - at }
  if (!timesAgree || earliest > latest) return parsed
  return { ...parsed, span: { start: earliest / 1e6, end: latest / 1e6 } }
}

/** Whether a record may stand there, as far as the file goes. */
function canBegin(bytes: Uint8Array, at: number): boolean {
  return at + 1 >= bytes.length || (bytes[at] === 0xa3 && bytes[at + 1] === 0x95)
}

/** Nothing when the format cannot be: a character that nobody knows, or fields longer than the record. */
function messageKind(log: DataView, format: LogFormat, collector: LogCollector): MessageKind | undefined {
  const fits =
    format.length >= HEADER_BYTES && dataFlashFormatSize(format.format) <= format.length - HEADER_BYTES
  if (!fits) return undefined
  const timeColumn = format.columns.lastIndexOf("TimeUS")
  return {
    length: format.length,
    layout: binaryLayout(log, format.format, format.columns),
    records: collector.of(format.name),
    microsAt:
      format.format[timeColumn] === "Q" ? dataFlashFormatSize(format.format.slice(0, timeColumn)) : -1,
  }
}

function hasTime(layout: RecordLayout): boolean {
  return layout.has("TimeUS") || layout.has("TimeMS")
}
