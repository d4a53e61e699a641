// What a backup would change on the vehicle that is connected now.

import { withoutUndefined } from "../../basics/records"
import type { ParameterEntry } from "../../contracts/parameters"
import { parameterValuesEqual } from "../values"
import {
  type ImportExclusionCategory,
  isInternalUseOnlyParameter,
  isStatisticsParameter,
  parameterImportExclusionCategory,
} from "./importExclusion"
import { isExcludedFromBackup, type ParameterBackup } from "./ParameterBackup"

/**
 * Each matched parameter is either changed or unchanged, so those two counts add up to
 * matchedCount, and draftValues has one entry for each changed id.
 */
export type BackupDraftComparison = {
  readonly draftValues: Readonly<Record<string, string>>
  readonly matchedCount: number
  readonly changedCount: number
  readonly unchangedCount: number
  /** In the backup, but not on the vehicle. */
  readonly unknownParameterIds: readonly string[]
  /** On the vehicle, but not in the backup. */
  readonly newParameterIds: readonly string[]
  /**
   * Parameters left out by category or as internal to the firmware. Statistics in the backup are
   * not counted here.
   */
  readonly excludedCount: number
}

/**
 * Narrows the backup in steps: saved drops the statistics, wanted the excluded ids, matched those
 * that the vehicle lacks, and changed those whose value is equal. The counts are differences
 * between these lists, so the order of the steps matters.
 */
export function deriveDraftValuesFromParameterBackup(
  liveEntries: readonly ParameterEntry[],
  backup: ParameterBackup,
  { excludeCategories = [] }: { readonly excludeCategories?: readonly ImportExclusionCategory[] } = {},
): BackupDraftComparison {
  const live = new Map(liveEntries.map(entry => [entry.id, entry]))
  const isExcluded = (id: string) => {
    const category = parameterImportExclusionCategory(id)
    // Internal parameters are left out even when the caller excludes no category.
    return isInternalUseOnlyParameter(id) || (category !== undefined && excludeCategories.includes(category))
  }
  const saved = backup.parameters.filter(({ id }) => !isStatisticsParameter(id))
  const wanted = saved.filter(({ id }) => !isExcluded(id))
  const matched = wanted.flatMap(({ id, value }) => {
    const entry = live.get(id)
    return entry ? [{ id, value, entry }] : []
  })
  // Compared by the type that the vehicle reports, as a backup entry has none of its own.
  const changed = matched.filter(
    ({ value, entry }) => !parameterValuesEqual(entry.value, value, entry.paramType),
  )
  // Taken from the whole backup and not from wanted: otherwise a parameter that was merely
  // excluded would be reported as new on the vehicle.
  const savedIds = new Set(backup.parameters.map(({ id }) => id))
  const isNew = (entry: ParameterEntry) =>
    !savedIds.has(entry.id) && !isExcludedFromBackup(entry) && !isInternalUseOnlyParameter(entry.id)
  return {
    draftValues: Object.fromEntries(changed.map(({ id, value }) => [id, String(value)])),
    matchedCount: matched.length,
    changedCount: changed.length,
    unchangedCount: matched.length - changed.length,
    unknownParameterIds: sortedIds(wanted.filter(({ id }) => !live.has(id))),
    newParameterIds: sortedIds(liveEntries.filter(isNew)),
    excludedCount: saved.length - wanted.length,
  }
}

/**
 * Sorting works in place, but on the array that map has just made, so the caller's list keeps its
 * order.
 */
const sortedIds = (entries: readonly { readonly id: string }[]): readonly string[] =>
  entries.map(({ id }) => id).sort((a, b) => a.localeCompare(b))

/** The backup as a table of parameters, for screens that show one without its vehicle. */
export function buildParametersFromBackup(
  backup: ParameterBackup,
  liveEntries: ReadonlyMap<string, ParameterEntry>,
): readonly ParameterEntry[] {
  // Filtered first, because index and count describe the shortened list: of three entries with one
  // statistic, two remain, with indices 0 and 1 and a count of 2. They are not the vehicle's own
  // indices.
  const saved = backup.parameters.filter(({ id }) => !isStatisticsParameter(id))
  return saved.map(({ id, value }, index) =>
    withoutUndefined({ id, value, index, count: saved.length, definition: liveEntries.get(id)?.definition }),
  )
}
