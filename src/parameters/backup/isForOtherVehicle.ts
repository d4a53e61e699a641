import type { RuntimeSnapshot } from "../../contracts/vehicle"

/**
 * Whether a parameter file was made for another kind of vehicle than the connected one. Most files don't say for
 * which, and count as fitting.
 */
export function isForOtherVehicle(
  /** A broken file may hold anything here. */
  madeFor: unknown,
  { vehicle }: Pick<RuntimeSnapshot, "vehicle">,
): boolean {
  if (typeof madeFor !== "string" || madeFor === "Unknown" || !vehicle) return false
  if (madeFor === "Helicopter") return !vehicle.isHelicopter
  // Some say "Copter" for "ArduCopter".
  return !madeFor.includes(vehicle.vehicle.replace("Ardu", ""))
}
