// The flight mode in the top bar. The flight planner knows those of copters and planes in the user's language; for
// other vehicles, their own word serves.
import type { OverviewSnapshot } from "../../contracts/pages"
import type { FlightPlannerSnapshot } from "../../screens/planner/FlightPlannerController"
import type { FlightModeChip } from "./statusStrip"

export function flightModeChip(
  { stale, otherVehicle, mode, modeShort, modes }: FlightPlannerSnapshot,
  { identity }: OverviewSnapshot,
): FlightModeChip {
  if (stale) return { text: "—", stale, details: "飞行模式 · 等待有效心跳" }
  const text = otherVehicle ? (identity.flightMode ?? "—") : modeShort
  const label = modes.find(({ id }) => id === mode)?.label
  return { text, stale, details: `飞行模式 · ${label ?? text}` }
}
