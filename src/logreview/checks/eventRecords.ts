// Messages that are written when something happens, not at a rate. There are few of them, so the checks may
// take them one by one.

import { isFiniteNumber } from "../../basics/numbers"
import type { LogValue } from "../../contracts/logReview"
import { plainValue } from "../engine/plainValues"
import type { AnalysisContext } from "./AnalysisContext"

export type EventRecord = {
  /** Seconds since the log's start. */
  readonly time: number | undefined
  readonly fields: ReadonlyMap<string, LogValue>
}

/** Of the whole file, in its order. */
export function allRecords(context: AnalysisContext, message: string): readonly EventRecord[] {
  return context.list([message]).flatMap(stream => {
    const readers = stream.rows.fieldNames.map(name => [name, stream.rows.values(name)] as const)
    return Array.from(context.times(stream), (time, index) => ({
      time: Number.isNaN(time) ? undefined : time,
      fields: new Map(readers.map(([name, read]) => [name, plainValue(read(index))])),
    }))
  })
}

/** Of the selected time, armed or not. Old firmware wrote no times: such a record may belong to any selection. */
export function selectedRecords(context: AnalysisContext, message: string): readonly EventRecord[] {
  return allRecords(context, message).filter(
    ({ time }) => time === undefined || context.intervalIndex(time) >= 0,
  )
}

/** What must be said of records that cannot be placed. */
export function timelessLimitation(records: readonly EventRecord[]): readonly string[] {
  const timeless = records.filter(({ time }) => time === undefined).length
  return timeless ? [`${timeless} 条记录没有时间，无法确定是否发生在所选区间内。`] : []
}

export function numberIn({ fields }: EventRecord, field: string): number | undefined {
  const value = fields.get(field)
  return isFiniteNumber(value) ? value : undefined
}

/** As logged: what a number stands for depends on the vehicle. */
export function modeIn({ fields }: EventRecord): string {
  return String(fields.get("ModeNum") ?? fields.get("Mode") ?? "")
}
