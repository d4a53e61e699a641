// The states that the preview bar offers, and what the overview says in each.
import type { OverviewSnapshot } from "../../contracts/pages"
import { emptyOverview } from "../../ui/gallery/sampleOverview"
import type { LinkState } from "../link/linkState"
import type { DesignData } from "./designData"

/**
 * Scenario is derived from these values, which is why they need "as const". A new entry counts as
 * connected and shows the vehicle that was shown last, unless linkStateOf or overviewOf names it.
 */
export const SCENARIOS = [
  { value: "offline", label: "未连接" },
  { value: "connected", label: "已连接 · 多旋翼" },
  { value: "plane", label: "已连接 · 固定翼" },
  { value: "armed", label: "已解锁" },
  { value: "rtk", label: "RTK Fixed" },
  { value: "ready", label: "检查通过" },
  { value: "unknown", label: "未收录 / 未知" },
  { value: "connecting", label: "连接中" },
  { value: "failed", label: "连接失败 · 3 秒复位" },
  { value: "lost", label: "意外断链" },
  { value: "stale", label: "传感器数据过期" },
  { value: "empty", label: "已连接 · 等待数据" },
] as const

export type Scenario = (typeof SCENARIOS)[number]["value"]

export function linkStateOf(scenario: Scenario): LinkState {
  const isDown =
    scenario === "offline" || scenario === "connecting" || scenario === "failed" || scenario === "lost"
  return isDown ? scenario : "connected"
}

/** `vehicle` is the kind that was shown last. */
export function overviewOf(
  scenario: Scenario,
  vehicle: "copter" | "plane",
  data: DesignData | undefined,
): OverviewSnapshot {
  // The link is looked at first, so a sample is never shown while it is down. The test for data
  // must then come before "stale", which already reads a session.
  if (linkStateOf(scenario) !== "connected") return emptyOverview
  if (!data || scenario === "empty") return { ...emptyOverview, connected: true }
  if (scenario === "stale") return expired(data.sessions[vehicle])
  const hasOwnSample =
    scenario === "armed" || scenario === "rtk" || scenario === "ready" || scenario === "unknown"
  // "connected" and "plane" have no branch here: the caller's vehicle decides, so "plane" gives
  // the plane only when vehicle says so.
  return data.sessions[hasOwnSample ? scenario : vehicle]
}

/**
 * Keeps what doesn't age, such as identity and parameters, and takes the readings from the empty
 * overview. The fields are rebuilt by name rather than spread, so that no old text survives.
 */
function expired({ identity, parameters, sensors, fields, selectedIds }: OverviewSnapshot): OverviewSnapshot {
  return {
    ...emptyOverview,
    connected: true,
    silent: true,
    identity,
    parameters,
    sensors: sensors.map(({ id }) => ({ id, state: "stale" })),
    prearm: { state: "stale", issues: [] },
    fields: fields.map(({ id, label, source, unit }) => ({
      id,
      label,
      source,
      unit,
      text: "—",
      state: "stale",
    })),
    selectedIds,
  }
}
