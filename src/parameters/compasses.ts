// Which compasses a vehicle can use, as its parameters tell.
import { deepFreeze } from "../basics/snapshotStore"

export const COMPASS_SLOTS = deepFreeze([
  { use: "COMPASS_USE", prioId: "COMPASS_PRIO1_ID", devId: "COMPASS_DEV_ID" },
  { use: "COMPASS_USE2", prioId: "COMPASS_PRIO2_ID", devId: "COMPASS_DEV_ID2" },
  { use: "COMPASS_USE3", prioId: "COMPASS_PRIO3_ID", devId: "COMPASS_DEV_ID3" },
] as const)

/** From 0 to 3. A compass counts when it is switched on and no id says that its slot is empty. */
export function countUsableCompasses(parameters: ReadonlyMap<string, { readonly value: number }>): number {
  const rounded = (id: string) => {
    const entry = parameters.get(id)
    return entry && Math.round(entry.value)
  }
  return COMPASS_SLOTS.filter(slot => {
    const ids = [rounded(slot.prioId), rounded(slot.devId)].filter(id => id !== undefined)
    return (rounded(slot.use) ?? 0) > 0 && (ids.length === 0 || ids.some(id => id !== 0))
  }).length
}
