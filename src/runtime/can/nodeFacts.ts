// What a node says of itself, in the words of our records. It says the same on the bus and through the autopilot.
import type { CanHealth, CanMode } from "../../contracts/services"

const HEALTHS: readonly CanHealth[] = ["ok", "warning", "error", "critical"]
const MODES: ReadonlyMap<number, CanMode> = new Map([
  [0, "operational"],
  [1, "initialization"],
  [2, "maintenance"],
  [3, "software_update"],
  [7, "offline"],
])

export const canHealthName = (health: number): CanHealth => HEALTHS[health] ?? "unknown"
export const canModeName = (mode: number): CanMode => MODES.get(mode) ?? "unknown"
