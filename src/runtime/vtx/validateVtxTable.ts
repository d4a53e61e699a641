// The check that every band table passes before it is edited or written. It trusts no type: a table may come
// straight from a user's file.
import { isRecord } from "../../basics/records"
import type { VtxTable } from "../../contracts/services"
import { HIGHEST_MHZ, LOWEST_MHZ, MAX_BANDS, MAX_CHANNELS } from "./bands"

/**
 * Only the outer shape is taken for granted: `bands` has to be an array, and what is in it may be
 * anything.
 */
type UncheckedTable = {
  readonly version: unknown
  readonly numChannels: unknown
  readonly bands: readonly unknown[]
}

/**
 * Both bounds are included. Text such as "5800" is refused and not converted, and so are NaN and
 * fractions.
 */
export function assertVtxInteger(value: unknown, minimum: number, maximum: number, label: string): number {
  if (typeof value === "number" && Number.isInteger(value) && value >= minimum && value <= maximum)
    return value
  throw new Error(`${label}：数值或范围无效。`)
}

export function validateVtxTable(table: UncheckedTable, maxBands = MAX_BANDS): asserts table is VtxTable {
  // Settled first, because each band's list is measured against it.
  const numChannels = assertVtxInteger(table.numChannels, 1, MAX_CHANNELS, "频道数量")
  assertVtxInteger(table.bands.length, 1, maxBands, "频段数量")
  if (table.version !== 2) throw new Error("仅支持版本 2 的频段表。")
  // An entry that is no record is checked as an empty one, so it fails on its name.
  for (const band of table.bands) validateBand(isRecord(band) ? band : {}, numChannels)
}

const matches = (text: unknown, pattern: RegExp): boolean => typeof text === "string" && pattern.test(text)

function validateBand(band: Readonly<Record<string, unknown>>, numChannels: number): void {
  const { name, letter, isFactory, frequencies } = band
  // Names may hold spaces, but the letter may not be one. Both patterns admit printable ASCII
  // only.
  if (!matches(name, /^[ -~]{1,8}$/) || !matches(letter, /^[!-~]$/) || typeof isFactory !== "boolean")
    throw new Error("频段名称须为 1～8 个 ASCII 字符，标识须为一个字符。")
  if (!Array.isArray(frequencies) || frequencies.length !== numChannels)
    throw new Error("各频段的频道数量必须一致。")
  for (const frequency of frequencies) {
    const mhz = assertVtxInteger(frequency, 0, HIGHEST_MHZ, "频道频率")
    // The range check lets 0 through for disabled channels, and with it 1 to 999, which are
    // refused here.
    if (mhz > 0 && mhz < LOWEST_MHZ) throw new Error("频率须为 1000～6000 MHz，或 0（禁用）。")
  }
}
