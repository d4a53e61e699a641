// Prepared changes as a review shows them: counted, and grouped by category.
import type { ParameterEntry } from "../../contracts/parameters"
import {
  compareDraftEntries,
  deriveParameterDraftEntries,
  type ParameterDraftEntry,
  type ParameterDraftStatus,
} from "./draftEntries"

export type ParameterDraftGroup = {
  readonly category: string
  readonly entries: readonly ParameterDraftEntry[]
}

export type ParameterDraftSummary = {
  /**
   * Counts unchanged entries too: 2 staged, 1 invalid and 1 unchanged give 4, not 3.
   */
  readonly totalEntries: number
  readonly stagedCount: number
  readonly invalidCount: number
  /**
   * Each category once, in alphabetical order; a category with only invalid or unchanged entries
   * is absent.
   */
  readonly stagedCategories: readonly string[]
}

export type ParameterDraftReview = {
  readonly parameterDraftEntries: readonly ParameterDraftEntry[]
  readonly parameterDraftSummary: ParameterDraftSummary
  readonly stagedParameterDrafts: readonly ParameterDraftEntry[]
  readonly invalidParameterDrafts: readonly ParameterDraftEntry[]
  /** With those that change nothing. */
  readonly stagedParameterGroups: readonly ParameterDraftGroup[]
  readonly invalidParameterGroups: readonly ParameterDraftGroup[]
  /**
   * Taken from the staged entries alone: a draft that is invalid or changes nothing asks for no
   * reboot.
   */
  readonly rebootRequiredDrafts: readonly ParameterDraftEntry[]
}

type Entries = readonly ParameterDraftEntry[]

/**
 * Derives the entries once and filters all lists from that one result, so they share the same
 * entry objects and the order by category and name.
 */
export function deriveDraftReview(request: {
  readonly snapshot: { readonly parameters: readonly ParameterEntry[] }
  readonly editedValues: Readonly<Record<string, string>>
  /** The names for which the user insists on an undocumented value. */
  readonly enumOverrides?: readonly string[]
}): ParameterDraftReview {
  const { snapshot, editedValues, enumOverrides } = request
  // Without enumOverrides the set is empty. A name in it silences every documented objection, the
  // minimum and maximum as well as the enum values, but not a missing parameter or a text that is
  // no finite number.
  const entries = deriveParameterDraftEntries(snapshot.parameters, editedValues, new Set(enumOverrides))
  const staged = entries.filter(entry => entry.status === "staged")
  return {
    parameterDraftEntries: entries,
    parameterDraftSummary: summarizeParameterDraftEntries(entries),
    stagedParameterDrafts: staged,
    invalidParameterDrafts: entries.filter(entry => entry.status === "invalid"),
    stagedParameterGroups: groupParameterDraftEntries(entries, ["staged", "unchanged"]),
    invalidParameterGroups: groupParameterDraftEntries(entries, ["invalid"]),
    rebootRequiredDrafts: staged.filter(entry => entry.definition?.rebootRequired),
  }
}

export function summarizeParameterDraftEntries(entries: Entries): ParameterDraftSummary {
  const staged = entries.filter(entry => entry.status === "staged")
  const categories = new Set(staged.map(entry => entry.category))
  return {
    totalEntries: entries.length,
    stagedCount: staged.length,
    invalidCount: entries.filter(entry => entry.status === "invalid").length,
    stagedCategories: [...categories].sort((a, b) => a.localeCompare(b)),
  }
}

/**
 * Statuses that are not asked for leave no trace: a category without a chosen entry gets no group,
 * and no entries give an empty list.
 */
export function groupParameterDraftEntries(
  entries: Entries,
  statuses: readonly ParameterDraftStatus[] = ["staged"],
): readonly ParameterDraftGroup[] {
  const groups = new Map<string, ParameterDraftEntry[]>()
  // The filter makes a new array, so sorting in place leaves the caller's list alone. The order
  // matters below: a Map keeps the order of insertion, so sorted entries give groups by category
  // and members by name.
  const chosen = entries.filter(entry => statuses.includes(entry.status)).sort(compareDraftEntries)
  for (const entry of chosen) {
    const group = groups.get(entry.category)
    if (group) group.push(entry)
    else groups.set(entry.category, [entry])
  }
  return [...groups].map(([category, members]) => ({ category, entries: members }))
}

/**
 * Holds only where documentation speaks against a number. Entries that are staged or unchanged
 * carry no overridable flag, and a missing parameter or unreadable text sets it to false.
 */
export const isOverridableInvalidEntry = (entry: ParameterDraftEntry): boolean =>
  entry.status === "invalid" && entry.overridable === true

/** The names for which the user could still insist. */
export const overridableInvalidParamIds = (
  entries: Entries,
  overridden: ReadonlySet<string>,
): readonly string[] =>
  entries
    .filter(entry => isOverridableInvalidEntry(entry) && !overridden.has(entry.id))
    .map(entry => entry.id)

export const paramIdsForGroup = (group: ParameterDraftGroup): readonly string[] =>
  group.entries.map(entry => entry.id)

/**
 * Goes by nextValue, not by status: a number above a documented maximum is kept, while an entry
 * without a parameter or a finite number drops out. The text is written anew from the number, so
 * "5.0" becomes "5" and "0x4" becomes "4".
 */
export const stageableDraftValues = (entries: Entries): Readonly<Record<string, string>> =>
  Object.fromEntries(
    entries.flatMap(({ id, nextValue }) => (nextValue === undefined ? [] : [[id, String(nextValue)]])),
  )
