// What must hold before anything on the vehicle is changed.
import type { RuntimeSnapshot, VehicleIdentity } from "../../contracts/vehicle"
import { hasActiveGuidedAction } from "../guidedActions"

/** The snapshot shows a vehicle that is there now, not one whose link is gone or that has fallen silent. */
export const isLinkUp = (snapshot: RuntimeSnapshot | undefined): snapshot is RuntimeSnapshot =>
  snapshot?.connection.kind === "connected" && snapshot.staleLink === undefined && !snapshot.vehicleSilent

/** A motor test or a guided action is asked for or under way. */
export const isVehicleBusy = ({ motorTest, guidedActions }: RuntimeSnapshot): boolean =>
  motorTest.status === "requested" || motorTest.status === "running" || hasActiveGuidedAction(guidedActions)

export function assertDisarmed(vehicle: VehicleIdentity | undefined, message: string): void {
  if (vehicle?.armed) throw new Error(message)
}
