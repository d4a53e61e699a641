// Who may say what, and who hears it. Several systems can talk on one link: other vehicles, cameras, ground
// stations. What tells how the vehicle stands, or decides about its files, firmware or parameters, counts only from the
// autopilot itself: a gimbal has an attitude too. Texts and the readings of other devices count from every component of
// its system, and nothing counts from another system.
import type { MavlinkEnvelope, MavlinkHeader, MavlinkMessageType, MessageOf } from "../contracts/messages"
import type { VehicleIdentity } from "../contracts/vehicle"

export type Sender = "anyone" | "system" | "vehicle"

export type Route<Type extends MavlinkMessageType> = {
  readonly from: Sender
  readonly to: (message: MessageOf<Type>, sender: MavlinkHeader) => void
}

/** A message without a route is for listeners alone. */
export type MessageRoutes = { readonly [Type in MavlinkMessageType]?: Route<Type> }

export function deliver(
  routes: MessageRoutes,
  { header, message }: MavlinkEnvelope,
  vehicle: VehicleIdentity | undefined,
): void {
  const route = routes[message.type] as Route<MavlinkMessageType> | undefined
  if (route && isHeard(route.from, header, vehicle)) route.to(message, header)
}

function isHeard(from: Sender, { systemId, componentId }: MavlinkHeader, vehicle?: VehicleIdentity): boolean {
  if (from === "anyone") return true
  if (vehicle?.systemId !== systemId) return false
  return from === "system" || vehicle.componentId === componentId
}
