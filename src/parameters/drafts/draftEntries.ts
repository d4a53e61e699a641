// Typed texts as checked changes. A screen that prepares several changes at once shows these entries: what may
// be written, what may not and why, and where the user may insist.

import { withoutUndefined } from "../../basics/records"
import type { ParameterEntry } from "../../contracts/parameters"
import type { ParameterDefinition } from "../../contracts/profiles"
import { inferParameterCategory } from "../../metadata/tables/categoryRules"
import { parameterValuesEqual } from "../values"

export type ParameterDraftStatus = "invalid" | "unchanged" | "staged"

export type ParameterDraftEntry = {
  readonly id: string
  readonly label: string
  readonly category: string
  readonly definition?: ParameterDefinition
  /** As typed. */
  readonly rawValue: string
  readonly currentValue?: number
  readonly nextValue?: number
  readonly delta?: number
  readonly status: ParameterDraftStatus
  /** Why the entry is invalid, or that it changes nothing. */
  readonly reason?: string
  /** Only documentation speaks against the value: the user may insist. */
  readonly overridable?: boolean
  /** The user has insisted. */
  readonly override?: boolean
}

export function deriveParameterDraftEntry(
  entry: ParameterEntry | undefined,
  rawValue: string,
  id: string,
  override = false,
): ParameterDraftEntry {
  const definition = entry?.definition
  const facts = {
    id,
    label: definition?.label ?? id,
    category: definition?.category ?? inferParameterCategory(id) ?? "uncategorized",
    ...withoutUndefined({ definition, currentValue: entry?.value }),
    rawValue,
  }
  const invalid = (reason: string, overridable = false, nextValue?: number): ParameterDraftEntry => ({
    ...facts,
    ...withoutUndefined({ nextValue }),
    status: "invalid",
    reason,
    overridable,
  })
  if (!entry) return invalid("Parameter is not present in the synced snapshot.")
  if (rawValue.trim() === "") return invalid("Enter a numeric value before staging this parameter.")
  const nextValue = Number(rawValue)
  if (!Number.isFinite(nextValue))
    return invalid("Only finite numeric values can be written to the controller.")
  const objection = override ? undefined : findObjection(nextValue, definition)
  if (objection !== undefined) return invalid(objection, true, nextValue)
  if (parameterValuesEqual(nextValue, entry.value, entry.paramType)) {
    const reason = "Draft matches the current controller value."
    return { ...facts, nextValue, delta: 0, status: "unchanged", reason }
  }
  return { ...facts, nextValue, delta: nextValue - entry.value, status: "staged", override }
}

/** What the documentation says against a value. */
function findObjection(value: number, definition: ParameterDefinition | undefined): string | undefined {
  if (!definition) return undefined
  const { minimum, maximum, options = [], bitmask } = definition
  if (minimum !== undefined && value < minimum) return `Value is below the documented minimum of ${minimum}.`
  if (maximum !== undefined && value > maximum) return `Value is above the documented maximum of ${maximum}.`
  const highest = bitmaskMaximum(definition)
  if (maximum === undefined && highest !== undefined && value > highest)
    return `Value is above ${highest}, the highest value these ${options.length} bits can represent.`
  if (!bitmask && options.length > 0 && !options.some(option => Object.is(option.value, value)))
    return "Value is outside the known enum values for this parameter."
  return undefined
}

/** The largest value that the documented bits can form; nothing when they say too little to tell. */
export function bitmaskMaximum({ bitmask, options = [] }: ParameterDefinition): number | undefined {
  const isTellable = options.every(({ value }) => Number.isInteger(value) && value >= 0 && value <= 30)
  if (!bitmask || options.length === 0 || !isTellable) return undefined
  return options.reduce((mask, { value }) => mask | (1 << value), 0)
}

/** One entry for each draft, by category and name. */
export function deriveParameterDraftEntries(
  parameters: readonly ParameterEntry[],
  drafts: Readonly<Record<string, string>>,
  overrides: ReadonlySet<string> = new Set(),
): readonly ParameterDraftEntry[] {
  const entries = new Map(parameters.map(entry => [entry.id, entry]))
  return Object.entries(drafts)
    .map(([id, text]) => deriveParameterDraftEntry(entries.get(id), text, id, overrides.has(id)))
    .sort(compareDraftEntries)
}

export const compareDraftEntries = (a: ParameterDraftEntry, b: ParameterDraftEntry): number =>
  a.category.localeCompare(b.category) || a.id.localeCompare(b.id)
