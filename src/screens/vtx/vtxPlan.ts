// Turns drafts and a pending table into what must be written: parameters, and at most one file.
import { errorText } from "../../basics/errorText"
import type { VtxTable } from "../../contracts/services"
import type { Drafts } from "../../editing/drafts"
import { sameVtxTable } from "../../runtime/vtx/bands"
import type { VtxImportedPower, VtxTableImport } from "../../runtime/vtx/tableImport"
import { validateVtxTable } from "../../runtime/vtx/validateVtxTable"
import { parameterTable, userBandValues } from "./userBands"
import { VTX_POWER_TABLE_PARAMETERS } from "./vtxParameters"

/** pending: nothing is read yet. builtin: the vehicle gave no table, so the factory's stands in. */
export type VtxTableSource = "pending" | "parameters" | "ftp" | "builtin"

export type VtxWrite = { readonly id: string; readonly value: number; readonly before: number | undefined }

export type VtxPlan = {
  readonly writes: readonly VtxWrite[]
  /** The file to upload. */
  readonly table: VtxTable | undefined
  /** The table as the vehicle will hold it afterwards. */
  readonly preview: VtxTable | undefined
  readonly error: string
}

export type VtxPlanInput = {
  readonly drafts: Drafts
  readonly imported: VtxTableImport | undefined
  readonly includePower: boolean
  readonly source: VtxTableSource
  readonly current: VtxTable | undefined
  readonly live: (id: string) => number | undefined
  /** Throws what speaks against a value. */
  readonly validate: (id: string, value: number) => void
}

const UNUSED_POWER_SLOT = -1

/** After an error, the writes gathered until then stay listed. */
export function planVtxWrites(input: VtxPlanInput): VtxPlan {
  const { imported, source, current, live } = input
  const values = new Map([...input.drafts].map(([id, { value }]) => [id, value]))
  const planned = (id: string) => values.get(id) ?? live(id)
  let table: VtxTable | undefined
  let preview = current
  let error = ""
  try {
    if (imported && source === "ftp") {
      validateVtxTable(imported.table)
      preview = imported.table
      table = sameVtxTable(preview, current) ? undefined : preview
    } else if (imported && source === "parameters") {
      for (const [id, value] of userBandValues(imported.table)) values.set(id, value)
      preview = parameterTable(planned)
    } else if (imported) throw new Error("飞控未提供可写频段表；可预览导入内容，不能写入。")
    if (imported && input.includePower)
      for (const [id, value] of powerValues(imported.powers)) values.set(id, value)
    for (const [id, value] of values) {
      input.validate(id, value)
      if (value === live(id)) values.delete(id)
    }
    if (values.has("VTX_BAND") || values.has("VTX_CHANNEL"))
      checkChannel(preview, planned("VTX_BAND"), planned("VTX_CHANNEL"))
  } catch (failure) {
    error = errorText(failure, "操作失败。")
  }
  const writes = [...values].map(([id, value]) => ({ id, value, before: live(id) }))
  return { writes, table, preview, error }
}

function powerValues(powers: readonly VtxImportedPower[]): (readonly [id: string, value: number])[] {
  if (powers.length > VTX_POWER_TABLE_PARAMETERS.length)
    throw new Error("飞控最多保存 6 个功率槽，不能截断导入。")
  if (powers.some(power => power.milliwatts === undefined))
    throw new Error("请为每个导入功率确认 mW 数值，或取消导入功率。")
  return [
    ...VTX_POWER_TABLE_PARAMETERS.map(
      (id, slot) => [id, powers[slot]?.milliwatts ?? UNUSED_POWER_SLOT] as const,
    ),
    ["VTX_PWRTBL_EN", 1],
  ]
}

function checkChannel(
  table: VtxTable | undefined,
  band: number | undefined,
  channel: number | undefined,
): void {
  if (!table || band === undefined || channel === undefined) return
  if (!table.bands[band]?.frequencies[channel]) throw new Error("所选频段与频道未启用，请选择有效频道。")
}

const WRITE_RANKS: Readonly<Record<string, number>> = {
  VTX_BAND: 1,
  VTX_CHANNEL: 1,
  VTX_PWRTBL_EN: 2,
  VTX_ENABLE: 3,
}

/** What chooses from a table, or switches it on, comes after the table. */
export const inWriteOrder = (writes: readonly VtxWrite[]): VtxWrite[] =>
  writes.toSorted((one, other) => (WRITE_RANKS[one.id] ?? 0) - (WRITE_RANKS[other.id] ?? 0))
