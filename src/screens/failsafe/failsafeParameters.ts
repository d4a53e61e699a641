// How the failsafe screen reads parameter names.

/** The firmware counts or sets these by itself. */
export const FAILSAFE_READ_ONLY_PARAMETERS: readonly string[] = Object.freeze([
  "AFS_TERMINATE",
  "FENCE_TOTAL",
  "RALLY_TOTAL",
])

/** Monitors are numbered BATT, BATT2 to BATT16; newer firmware goes on with letters. There is no BATT1. */
const BATTERY_PREFIX = /^BATT(?:[2-9]|1[0-6]|[A-G])?_/

/** What a setting is called on every battery alike: BATT2_CAPACITY is CAPACITY. */
export function stripBatteryPrefix(paramId: string): string {
  return paramId.replace(BATTERY_PREFIX, "")
}

/** "BATT2" of BATT2_CAPACITY; nothing for what belongs to no battery. */
export const batteryPrefixOf = (paramId: string): string | undefined =>
  BATTERY_PREFIX.exec(paramId)?.[0].slice(0, -1)

export { nearestWorkbookContext as failsafeReferenceContext } from "../../metadata/workbookContext"
