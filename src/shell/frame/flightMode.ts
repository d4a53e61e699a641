// The flight mode in the top bar. The flight planner knows its name in the user's language; without it, the
// vehicle's own word serves.
import type { OverviewSnapshot, SnapshotSource } from "../../contracts/pages"
import type { FlightModeChip } from "./statusStrip"

export type PlannerMode = {
  /** No heartbeat for some seconds. */
  readonly stale: boolean
  readonly mode?: number
  readonly modeShort: string
  readonly modes: readonly { readonly id: number; readonly label: string }[]
}

export function flightModeChip(
  planner: SnapshotSource<PlannerMode> | undefined,
  { identity, silent }: OverviewSnapshot,
): FlightModeChip {
  const heard = identity.flightMode ?? "—"
  const { stale, mode, modeShort, modes }: PlannerMode = planner?.getSnapshot() ?? {
    stale: silent,
    modeShort: silent ? "—" : heard,
    modes: [],
  }
  const label = modes.find(({ id }) => id === mode)?.label ?? modeShort
  return { text: modeShort, stale, details: stale ? "飞行模式 · 等待有效心跳" : `飞行模式 · ${label}` }
}
