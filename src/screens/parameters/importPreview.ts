// What a loaded file would change on this vehicle, before anything is changed.

import { withoutUndefined } from "../../basics/records"
import type { ParameterEntry } from "../../contracts/parameters"
import { parameterValuesEqual } from "../../parameters/values"
import type { ImportedParameter, ParameterImportFile } from "./importFile"

export type ImportStatus = "changed" | "unchanged" | "missing" | "excluded" | "invalid"

export type ImportPreviewRow = ImportedParameter & {
  /** On the vehicle now. */
  readonly current?: number
  readonly status: ImportStatus
  readonly reason: string
}

export type ParameterImportPreview = {
  readonly name: string
  readonly isCutOff: boolean
  /** In the order of the file. */
  readonly rows: readonly ImportPreviewRow[]
  readonly counts: Readonly<Record<ImportStatus, number>>
  /** Rows that will replace a draft with another value. */
  readonly overwrites: number
}

export type PreviewRules = {
  /** The name under which this vehicle knows the parameter. */
  readonly nameOf: (id: string) => string
  readonly entry: (id: string) => ParameterEntry | undefined
  readonly exclusion: (id: string) => string
  readonly validate: (entry: ParameterEntry, text: string) => string
  readonly draft: (id: string) => string | undefined
}

export function previewImport(
  { name, parameters, isCutOff }: ParameterImportFile,
  rules: PreviewRules,
): ParameterImportPreview {
  const named = new Set(parameters.map(({ id }) => id))
  const rows = parameters.map(({ id, value }) => {
    const present = rules.nameOf(id)
    return previewRow({ id: named.has(present) ? id : present, value }, rules)
  })
  const counts = { changed: 0, unchanged: 0, missing: 0, excluded: 0, invalid: 0 }
  for (const { status } of rows) counts[status]++
  const replaces = ({ id, value, status }: ImportPreviewRow) => {
    const draft = rules.draft(id)
    return status === "changed" && draft !== undefined && Number(draft) !== value
  }
  return { name, isCutOff, rows, counts, overwrites: rows.filter(replaces).length }
}

function previewRow(parameter: ImportedParameter, rules: PreviewRules): ImportPreviewRow {
  const { id, value } = parameter
  const entry = rules.entry(id)
  const facts = { id, value, ...withoutUndefined({ current: entry?.value }) }
  const excluded = rules.exclusion(id)
  if (excluded) return { ...facts, status: "excluded", reason: excluded }
  if (!entry) return { ...facts, status: "missing", reason: "当前飞控不存在此参数" }
  // What is there already needs no write, so nothing can be wrong with it.
  if (parameterValuesEqual(entry.value, value, entry.paramType))
    return { ...facts, status: "unchanged", reason: "" }
  const reason = rules.validate(entry, String(value))
  return { ...facts, status: reason ? "invalid" : "changed", reason }
}
