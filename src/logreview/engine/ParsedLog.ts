// What both parsers make of a file: its records by message name, and the formats that describe them.

import type { TimeRange } from "../../contracts/logReview"
import type { LogFormat } from "../../protocol/dataFlashFields"
import { RecordCollector, RecordList } from "./RecordList"

export type { LogFormat }

export type ParsedLog = {
  /** In the order in which the names first occur. */
  readonly messagesByType: ReadonlyMap<string, RecordList>
  /** The latest format of each name. */
  readonly formats: ReadonlyMap<string, LogFormat>
  readonly skippedBytes: number
  /** When the log begins and ends, in seconds, where the parser could tell on its way. */
  readonly span?: TimeRange
}

/** Told how far the work is, now and then and at the end. */
export type ReportProgress = (completed: number, total: number) => void

export const PROGRESS_STEP = 1024 * 1024

const NO_RECORDS = new RecordList("", new Uint32Array(0), [])

/** The message's records; none when the log lacks it. */
export function recordsOf(log: ParsedLog, name: string): RecordList {
  return log.messagesByType.get(name) ?? NO_RECORDS
}

/** The texts that the vehicle sent while it logged. Copter 3.3 to 3.5 called itself "APM:Copter". */
export function logMessages(log: ParsedLog): readonly string[] {
  const records = recordsOf(log, "MSG")
  const read = records.texts("Message")
  return Array.from({ length: records.count }, (_, index) =>
    (read(index) ?? "").replace(/^APM:Copter/, "ArduCopter"),
  )
}

/** One collector per message name, in order of first use. */
export class LogCollector {
  readonly #collectors = new Map<string, RecordCollector>()

  of(name: string): RecordCollector {
    const known = this.#collectors.get(name)
    if (known) return known
    const collector = new RecordCollector(name)
    this.#collectors.set(name, collector)
    return collector
  }

  finish(): ReadonlyMap<string, RecordList> {
    const messages = new Map<string, RecordList>()
    for (const [name, collector] of this.#collectors) {
      const records = collector.finish()
      if (records.count) messages.set(name, records)
    }
    return messages
  }
}
