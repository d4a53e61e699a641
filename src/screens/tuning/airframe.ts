// What the size of the propellers and the battery say about a multicopter before it has ever flown.
import { rounded } from "../../basics/numbers"
import { deepFreeze } from "../../basics/snapshotStore"

export const BATTERY_CHEMISTRIES = deepFreeze({
  LiPo: { label: "LiPo", maxCellV: 4.2, minCellV: 3.3 },
  "LiPo HV": { label: "LiPo HV", maxCellV: 4.35, minCellV: 3.3 },
  "Li-ion": { label: "Li-ion", maxCellV: 4.2, minCellV: 2.7 },
  "Li-ion HV": { label: "Li-ion HV", maxCellV: 4.35, minCellV: 2.7 },
} as const)

export type BatteryChemistry = keyof typeof BATTERY_CHEMISTRIES

export const isBatteryChemistry = (name: string): name is BatteryChemistry =>
  Object.hasOwn(BATTERY_CHEMISTRIES, name)

/** To tens with -1, to hundreds with -2. It never gives decimals. */
export function roundTo(value: number, digits: number): number {
  if (digits >= 0) return Math.round(value)
  const step = 10 ** -digits
  const raised = value + step / 2
  return Math.round(raised - (raised % step))
}

/** Accelerations are in centidegrees per second squared. The expo has no upper limit yet. */
export function propellerCurves(inches: number) {
  const rollPitch = -2.613267 * inches ** 3 + 343.39216 * inches ** 2 - 15083.7121 * inches + 235771
  const gyroHz = Math.max(20, Math.round(289.22 * inches ** -0.838))
  const yawAcceleration = Math.max(8000, roundTo(-900 * inches + 36000, -2))
  return {
    rollPitchAcceleration: Math.max(10000, roundTo(rollPitch, -2)),
    yawAcceleration,
    /** In degrees per second: what half a second of that acceleration reaches. */
    acroYawRate: yawAcceleration / 200,
    gyroHz,
    rateFilterHz: Math.max(10, gyroHz / 2),
    thrustExpo: rounded(0.15686 * Math.log(inches) + 0.23693, 2),
  }
}

export function packVoltages(cells: number, fullCellV: number, emptyCellV: number) {
  const low = (emptyCellV + 0.3) * cells
  return {
    full: fullCellV * cells,
    arm: (cells - 1) * 0.1 + low,
    low,
    critical: (emptyCellV + 0.2) * cells,
    empty: emptyCellV * cells,
  }
}

/** What the names of the attitude controller's and the motors' parameters begin with. */
export const hoverPrefixes = (isQuadPlane: boolean) =>
  isQuadPlane ? { attitude: "Q_A", motors: "Q_M" } : { attitude: "ATC", motors: "MOT" }
