// A vehicle's compasses. Each has two numbers: its slot, by which offsets and orientation are kept, and its priority,
// by which it is switched on and named in the messages of a calibration.
import { COMPASS_SLOTS } from "../../parameters/compasses"

export type ReadParameter = (id: string) => number | undefined

export type CompassDevice = {
  /** From 1. */
  readonly slot: number
  /** 0 when the vehicle tells of no ids at all. */
  readonly deviceId: number
  /** From 0; -1 when it has none. */
  readonly priority: number
  readonly useId: string | null
  readonly enabled: boolean
  readonly canEnable: boolean
  readonly orientationId: string
  readonly orientation: number | null
}

export type CompassVerdict = "unknown" | "disabled" | "calibrated" | "not-calibrated"

const slotSuffix = (slot: number): string => (slot === 1 ? "" : String(slot))

export const offsetIds = ({ slot }: CompassDevice): string[] =>
  ["X", "Y", "Z"].map(axis => `COMPASS_OFS${slotSuffix(slot)}_${axis}`)

export const compassEnabled = (read: ReadParameter): boolean => read("COMPASS_ENABLE") !== 0

export function compasses(read: ReadParameter): CompassDevice[] {
  const priorities = COMPASS_SLOTS.map(({ prioId }) => read(prioId))
  const hasPriorities = priorities.some(id => id !== undefined)
  // Simulated vehicles have no ids, and one compass: its switch has to stand for it.
  const isNameless =
    !hasPriorities &&
    COMPASS_SLOTS.every(({ devId }) => read(devId) === undefined) &&
    read(COMPASS_SLOTS[0].use) !== undefined
  return COMPASS_SLOTS.flatMap(({ devId }, index) => {
    const deviceId = isNameless && index === 0 ? 0 : read(devId) || Number.NaN
    if (!Number.isFinite(deviceId)) return []
    const priority = hasPriorities ? priorities.indexOf(deviceId) : index
    const useId = COMPASS_SLOTS[priority]?.use ?? null
    const use = useId === null ? undefined : read(useId)
    const orientationId = `COMPASS_ORIENT${slotSuffix(index + 1)}`
    return {
      slot: index + 1,
      deviceId,
      priority,
      useId,
      enabled: use === 1,
      canEnable: use !== undefined,
      orientationId,
      orientation: read(orientationId) ?? null,
    }
  })
}

export function compassVerdict(read: ReadParameter): CompassVerdict {
  if (!compassEnabled(read)) return "disabled"
  const detected = compasses(read)
  const used = detected.filter(device => device.enabled)
  if (used.length === 0) return detected.length > 0 ? "disabled" : "unknown"
  const offsets = used.map(device => offsetIds(device).map(id => read(id) ?? Number.NaN))
  if (!offsets.flat().every(Number.isFinite)) return "unknown"
  return offsets.every(axes => axes.some(offset => Math.abs(offset) > 1e-6)) ? "calibrated" : "not-calibrated"
}
