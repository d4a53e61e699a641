// The flight mode in the top bar. The flight planner knows those of copters and planes in the user's language; for
// other vehicles, their own word serves.
import type { OverviewSnapshot } from "../../contracts/pages"
import type { FlightPlannerSnapshot } from "../../screens/planner/FlightPlannerController"
import type { FlightModeChip } from "./statusStrip"

export function flightModeChip(
  { stale, vehicle, mode, modeShort, modes }: FlightPlannerSnapshot,
  { identity }: OverviewSnapshot,
): FlightModeChip {
  if (stale) return { text: "—", stale, details: "飞行模式 · 等待有效心跳" }
  const isKnown = vehicle === "ArduCopter" || vehicle === "ArduPlane"
  const text = isKnown ? modeShort : (identity.flightMode ?? "—")
  const label = isKnown ? modes.find(({ id }) => id === mode)?.label : undefined
  return { text, stale, details: `飞行模式 · ${label ?? text}` }
}
