// What is known of the plans that the vehicle holds: which draft was read from it or proven on it, and where a
// broken write has left old and new items mixed. A draft is a frozen list, so after an edit it is another one.
import type { VehicleIdentity } from "../../../contracts/vehicle"
import { MISSION, type Plan, type PlanKind } from "./missionItems"

type Vehicle = Pick<VehicleIdentity, "systemId" | "componentId"> & {
  /** Of the board. It arrives a little later than the vehicle. */
  uid: string | undefined
}

const NO_MISSION = 65535

export class VehiclePlans {
  #vehicle: Vehicle | undefined
  #proven: Partial<Record<PlanKind, Plan>> = {}
  #mixed: readonly { readonly kind: PlanKind; readonly on: Vehicle }[] = []
  #tellsTotal = false

  /** The vehicle has gone, or another one has come. */
  meet(vehicle: Omit<Vehicle, "uid"> | undefined): void {
    this.#vehicle = vehicle && { ...vehicle, uid: undefined }
    this.#proven = {}
    this.#tellsTotal = false
  }

  /** What was noted of the vehicle before goes by its number, too. */
  recognize(uid: string | undefined): void {
    if (this.#vehicle) this.#vehicle.uid = uid
  }

  /** The vehicle holds exactly this list. */
  prove(kind: PlanKind, plan: Plan): void {
    this.#proven[kind] = plan
    this.#mixed = this.#mixed.filter(({ kind: other, on }) => other !== kind || !this.#isHere(on))
  }

  /** A write or a clear begins. Returns what to call when it breaks off: another vehicle may be there by then. */
  beginChange(kind: PlanKind): () => void {
    const on = this.#vehicle
    delete this.#proven[kind]
    return () => {
      if (on) this.#mixed = [...this.#mixed, { kind, on }]
    }
  }

  holds(kind: PlanKind, draft: Plan): boolean {
    return this.#proven[kind] === draft
  }

  isMixed(kind: PlanKind): boolean {
    return this.#mixed.some(({ kind: other, on }) => other === kind && this.#isHere(on))
  }

  /** True when the vehicle tells of another mission than the proven one: somebody else may write one, too. */
  isContradictedBy(total: number | undefined): boolean {
    const told = total === NO_MISSION ? 0 : (total ?? 0)
    // Old firmware always says 0.
    this.#tellsTotal ||= told > 0
    const mission = this.#proven[MISSION]
    // Home doesn't count.
    return mission !== undefined && this.#tellsTotal && told !== Math.max(0, mission.length - 1)
  }

  forget(kind: PlanKind): void {
    delete this.#proven[kind]
  }

  /** In doubt yes: a warning too many does no harm. */
  #isHere({ systemId, componentId, uid }: Vehicle): boolean {
    const here = this.#vehicle
    if (!here) return true
    const isSameBoard = !uid || !here.uid || uid === here.uid
    return systemId === here.systemId && componentId === here.componentId && isSameBoard
  }
}
