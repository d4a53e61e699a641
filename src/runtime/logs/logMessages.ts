// What both log engines know of the MAVLink log protocol. A vehicle sends one thing at a time, and ignores
// every request until that is done or LOG_REQUEST_END has come. No packet marks the end of a log.
import type { VehicleIdentity } from "../../contracts/vehicle"

export const LOG_DATA_BYTES = 90
/** As a request's count: everything from its offset to the end. */
export const REST_OF_LOG = 0xffff_ffff
export const WHOLE_LIST: EntryRange = { start: 0, end: 0xffff }
export const LARGEST_LOG_BYTES = 512 * 1024 * 1024

export const EARLY_END = "Unexpected EOF before declared log size"
export const LOGS_BUSY = "日志任务正在执行，请稍候。"

export type LogTarget = { readonly targetSystem: number; readonly targetComponent: number }

export const targetOf = ({ systemId, componentId }: VehicleIdentity): LogTarget => ({
  targetSystem: systemId,
  targetComponent: componentId,
})

/** A radio drops the most of what comes at once. */
const ENTRIES_AT_A_TIME = 10

export type EntryRange = { readonly start: number; readonly end: number }
type Entries = ReadonlyMap<number, unknown>

function firstMissing(entries: Entries): number {
  let id = 1
  while (entries.has(id)) id++
  return id
}

/** What to ask for next: the whole list, and then what got lost of it, a few entries at a time. */
export function missingEntries(entries: Entries, count?: number): EntryRange {
  if (count === undefined) return WHOLE_LIST
  const start = firstMissing(entries)
  return { start, end: Math.min(count, start + ENTRIES_AT_A_TIME - 1) }
}

export const isAnswered = ({ end }: EntryRange, entries: Entries): boolean => firstMissing(entries) > end
