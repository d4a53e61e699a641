// The rows of the parameter table: each parameter with what is known about it and what the user has typed.

import { withoutUndefined } from "../../basics/records"
import type { ParameterEntry } from "../../contracts/parameters"
import type { WorkbookReference } from "../../contracts/reference"
import { parameterValuesEqual } from "../../parameters/values"

export type ParameterRowStatus = "current" | "invalid" | "unchanged" | "staged"

export type ParameterTableRow = {
  readonly id: string
  readonly current: number
  readonly defaultValue?: number
  readonly paramType?: number
  readonly meta: WorkbookReference
  /** As typed; absent without a draft. */
  readonly raw?: string
  readonly status: ParameterRowStatus
  /** What is wrong with the draft. */
  readonly error: string
  /** The name up to its first "_". */
  readonly group: string
}

export type ParameterGroup = { readonly id: string; readonly count: number }

/** In plain character order, so that a family stands together whatever the language of the page. */
export function listRows(
  parameters: readonly ParameterEntry[],
  lookup: (id: string) => WorkbookReference,
): readonly ParameterTableRow[] {
  return parameters
    .filter(entry => entry.aliasedFrom === undefined)
    .map(({ id, value, defaultValue, paramType }) => ({
      id,
      current: value,
      ...withoutUndefined({ defaultValue, paramType }),
      meta: lookup(id),
      status: "current" as const,
      error: "",
      group: id.split("_", 1)[0] || id,
    }))
    .sort((a, b) => (a.id < b.id ? -1 : 1))
}

export function withDraft(row: ParameterTableRow, raw: string, error: string): ParameterTableRow {
  const isSame = error === "" && parameterValuesEqual(row.current, Number(raw), row.paramType)
  return { ...row, raw, error, status: error ? "invalid" : isSame ? "unchanged" : "staged" }
}

export function countGroups(rows: readonly ParameterTableRow[]): readonly ParameterGroup[] {
  const counts = new Map<string, number>()
  for (const { group } of rows) counts.set(group, (counts.get(group) ?? 0) + 1)
  return [...counts].map(([id, count]) => ({ id, count }))
}
