// A band table and its power levels from a user's file: a JSON export, or "vtxtable" commands. Nothing is padded,
// cut or guessed, because a wrong frequency or power goes on the air.
import { rounded } from "../../basics/numbers"
import { isRecord } from "../../basics/records"
import type { VtxTable } from "../../contracts/services"
import { HIGHEST_MHZ, MAX_BANDS, MAX_CHANNELS, MAX_POWER_LEVELS } from "./bands"
import { parseVtxTableText, readCommands } from "./tableText"
import { assertVtxInteger, validateVtxTable } from "./validateVtxTable"

export type VtxImportedPower = {
  /** In the transmitter's own protocol. Never written. */
  readonly raw: number
  /**
   * As written, with its spaces; only the reading of the milliwatts trims it.
   */
  readonly label: string
  /** Missing when the label doesn't say it. */
  readonly milliwatts?: number
}

export type VtxTableImport = { readonly table: VtxTable; readonly powers: readonly VtxImportedPower[] }

const MAX_CHARACTERS = 256 * 1024
const MAX_MILLIWATTS = 32767
const BAND_COUNT_DIFFERS = "频段声明数量不一致。"

export const isMilliwatts = (value: number): boolean =>
  Number.isInteger(value) && value >= 0 && value <= MAX_MILLIWATTS

/**
 * Reads "200 mW" and a bare "200" as 200, "1.6W" as 1600 and "pit" as 0. A bare "1.6" might mean
 * watts, but it isn't a whole number of milliwatts, so the power stays open.
 */
export function parseImportedPowerLabel(raw: number, label: string): VtxImportedPower {
  const text = label.trim().toLowerCase()
  if (text === "pit") return { raw, label, milliwatts: 0 }
  // Without a match `number` is undefined and becomes NaN, which `isMilliwatts` refuses.
  const [, number, unit] = /^(\d+(?:\.\d+)?)\s*(mw|w)?$/.exec(text) ?? []
  // 1.005 times 1000 is a hair below 1005.
  const milliwatts = unit === "w" ? rounded(Number(number) * 1000, 9) : Number(number)
  return isMilliwatts(milliwatts) ? { raw, label, milliwatts } : { raw, label }
}

/**
 * Either reader yields a table and its powers. The table then has to pass `validateVtxTable`,
 * which matters most for JSON, whose fields have not been checked for type until then.
 */
export function parseVtxTableImport(text: string): VtxTableImport {
  if (text.length > MAX_CHARACTERS) throw new Error("VTX table 文件过大（最多 256 KiB）。")
  // A byte order mark counts as white space here, so it goes too; `JSON.parse` would stumble over
  // it.
  const trimmed = text.trimStart()
  const { table, powers } = trimmed.startsWith("{") ? readJsonExport(trimmed) : readCommandText(trimmed)
  validateVtxTable(table)
  if (powers.length > MAX_POWER_LEVELS) throw new Error("最多支持 8 个导入功率级。")
  return { table, powers }
}

/**
 * Anything that isn't a record turns into an empty one, so its missing fields are refused below
 * with a proper message instead of a TypeError.
 */
const fieldsOf = (value: unknown) => (isRecord(value) ? value : {})
const powerValue = (value: unknown) => assertVtxInteger(value, 0, 65535, "功率协议值")

function readJsonExport(text: string) {
  const file = fieldsOf(JSON.parse(text))
  if (file.version !== "1.0") throw new Error("不支持的 Betaflight JSON 版本（需要 1.0）。")
  const { bands_list: bandList, powerlevels_list: powerList, ...declared } = fieldsOf(file.vtx_table)
  if (!Array.isArray(bandList) || !Array.isArray(powerList))
    throw new Error("缺少 Betaflight 频段或功率列表。")
  // The declared counts are optional: when absent or null, the length of the list stands in. A
  // declared 5 with one band in the list is refused.
  if ((declared.bands ?? bandList.length) !== bandList.length) throw new Error(BAND_COUNT_DIFFERS)
  if ((declared.powerlevels ?? powerList.length) !== powerList.length) throw new Error("功率声明数量不一致。")
  const bands = bandList.map(fieldsOf).map(({ name, letter, is_factory_band: isFactory, frequencies }) => {
    // Has to be known here already, because the channel count below may come from the length of
    // the first band's list.
    if (!Array.isArray(frequencies)) throw new Error("各频段的频道数量必须一致。")
    return { name, letter, isFactory, frequencies }
  })
  const powers = powerList.map(fieldsOf).map(({ value, label }) => {
    const raw = powerValue(value)
    if (typeof label !== "string") throw new Error("功率标签无效。")
    return parseImportedPowerLabel(raw, label)
  })
  // A declared count wins over the first band's. Either way `validateVtxTable` holds each band
  // against it, and an empty band list leaves undefined, which it refuses.
  const numChannels = declared.channels ?? bands[0]?.frequencies.length
  return { table: { version: 2, numChannels, bands }, powers }
}

/** What the commands declare, and what they hold. */
type Counts = {
  bands?: number
  channels?: number
  powerLevels?: number
  values?: readonly number[]
  labels?: readonly string[]
  readonly channelsByBand: Map<number, number>
}

/**
 * Reads the text twice. The first pass only counts, so that a mismatch is refused before
 * `parseVtxTableText` could pad or cut it out of sight.
 */
function readCommandText(text: string): VtxTableImport {
  const counts: Counts = { channelsByBand: new Map() }
  for (const { command, words } of readCommands(text)) countCommand(counts, command, words)
  const rows = [...counts.channelsByBand.values()]
  if ((counts.bands ?? rows.length) !== rows.length) throw new Error(BAND_COUNT_DIFFERS)
  // Without a channels command the first band sets the measure for the rest. With no bands at all
  // nothing differs here, and `parseVtxTableText` refuses the text.
  if (rows.some(channels => channels !== (counts.channels ?? rows[0])))
    throw new Error("频道数量不一致，不能截断或补零。")
  const { values = [], labels = [], powerLevels = values.length } = counts
  if (values.length !== powerLevels || labels.length !== powerLevels)
    throw new Error("功率值和标签数量不一致。")
  const powers = values.map((raw, level) => parseImportedPowerLabel(raw, labels[level] ?? ""))
  // Only the table is taken from the lenient reader. Its power labels are cut to three characters,
  // which would turn "200 mW" into "200".
  return { table: parseVtxTableText(text).table, powers }
}

function countCommand(counts: Counts, command: string, words: readonly string[]): void {
  // A missing word gives NaN, which the integer checks refuse.
  const first = Number(words[0])
  if (command === "bands") counts.bands = assertVtxInteger(first, 1, MAX_BANDS, "频段数量")
  else if (command === "channels") counts.channels = assertVtxInteger(first, 1, MAX_CHANNELS, "频道数量")
  else if (command === "powerlevels")
    counts.powerLevels = assertVtxInteger(first, 0, MAX_POWER_LEVELS, "功率数量")
  else if (command === "powervalues") counts.values = words.map(word => powerValue(Number(word)))
  else if (command === "powerlabels") counts.labels = words
  else if (command === "band") {
    const index = assertVtxInteger(first, 1, MAX_BANDS, "频段序号")
    if (counts.channelsByBand.has(index)) throw new Error("重复的频段序号。")
    // Index, name, letter and flag come first.
    const frequencies = words.slice(4)
    // This must see the words themselves, since the lenient reader rounds 5800.4 to 5800. A 500
    // gets through here and is stopped later by `validateVtxTable`.
    for (const word of frequencies) assertVtxInteger(Number(word), 0, HIGHEST_MHZ, "频道频率")
    counts.channelsByBand.set(index, frequencies.length)
  } else throw new Error(`不支持的 vtxtable 指令：${command}`)
}
