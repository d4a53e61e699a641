// In which order prepared changes are written. The vehicle knows the members of a family, such as FENCE_ALT_MAX,
// only once the family is switched on, by FENCE_ENABLE: so the switch goes first. What keeps the vehicle from taking
// more goes last.
import type { ParameterDefinition } from "../../contracts/profiles"
import { isStationRule } from "../linkRules"

type Draft = { readonly id: string; readonly definition?: Pick<ParameterDefinition, "enableGate"> }
type PlannedDraft = Draft & { readonly value: number }

/** From 4.7 on, a vehicle with a new number hears nothing more that is sent to the old one. */
export const isVehicleNumber = (id: string): boolean => id === "MAV_SYSID" || id === "SYSID_THISMAV"

export function orderDrafts<T extends PlannedDraft>(drafts: readonly T[]): readonly T[] {
  return orderDraftsByEnableGate(drafts).toSorted((one, other) => endsWriting(one) - endsWriting(other))
}

/** The later something stands, the more surely it ends the writing. */
function endsWriting({ id, value }: PlannedDraft): number {
  if (isVehicleNumber(id)) return 4
  // A plane that needs no arming is armed at once, and nothing is written to an armed vehicle.
  if (id === "ARMING_REQUIRE") return 3
  if (!isStationRule(id)) return 0
  // The switch that has the vehicle obey one station alone: it goes on after that station's number, and off before.
  if (id === "SYSID_ENFORCE" || id === "MAV_OPTIONS") return value === 0 ? 0 : 2
  return 1
}

export function orderDraftsByEnableGate<T extends Draft>(drafts: readonly T[]): readonly T[] {
  const gates = new Map<string, number>()
  for (const [position, { id, definition }] of drafts.entries()) {
    const family = familyOf(id)
    if (definition?.enableGate && family !== undefined) gates.set(family, position)
  }
  if (gates.size === 0) return drafts
  const places = drafts.map((draft, position) => ({ draft, position, ...findPlace(draft, position, gates) }))
  return places
    .sort((a, b) => a.key - b.key || a.rank - b.rank || a.position - b.position)
    .map(place => place.draft)
}

/** Every "_ENABLE" comes first; each member of a family stands where its switch stood. */
function findPlace(
  { id, definition }: Draft,
  position: number,
  gates: ReadonlyMap<string, number>,
): { readonly key: number; readonly rank: number } {
  const family = familyOf(id)
  if (definition?.enableGate && family !== undefined)
    return { key: id.endsWith("_ENABLE") ? -1 : position, rank: 0 }
  const gate = family === undefined ? undefined : gates.get(family)
  return gate === undefined ? { key: position, rank: 0 } : { key: gate, rank: 1 }
}

/** The name up to and with its last "_". */
function familyOf(id: string): string | undefined {
  const end = id.lastIndexOf("_")
  return end > 0 ? id.slice(0, end + 1) : undefined
}
