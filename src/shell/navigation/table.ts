// Every page that the user can go to, in the order of the navigation. A page whose screen failed to load is
// not offered.
import type { IconName } from "../../ui/icons"

export type PageId = (typeof NAVIGATION)[number]["id"] | "firmware"

type Entry = {
  readonly id: string
  readonly label: string
  readonly icon: IconName
  /** vehicle: only with a vehicle. always: also without one. */
  readonly offered: "vehicle" | "always"
  readonly expert?: true
}

export const NAVIGATION = [
  { id: "overview", label: "飞控信息", icon: "gauge", offered: "vehicle" },
  { id: "planner", label: "飞行概览", icon: "map", offered: "always" },
  { id: "video", label: "视频流", icon: "video", offered: "always" },
  { id: "flight-controller", label: "飞控配置", icon: "chip", offered: "vehicle" },
  { id: "calibration", label: "传感器校准", icon: "compass", offered: "vehicle" },
  { id: "ports", label: "串口配置", icon: "plug", offered: "vehicle" },
  { id: "receiver", label: "接收机", icon: "radio", offered: "vehicle" },
  { id: "modes", label: "飞行模式", icon: "sliders", offered: "vehicle" },
  { id: "outputs", label: "电机混控", icon: "motor", offered: "vehicle" },
  { id: "servos", label: "舵机", icon: "accel", offered: "vehicle" },
  { id: "power", label: "电池配置", icon: "battery", offered: "vehicle" },
  { id: "tuning", label: "BASIC 调试", icon: "activity", offered: "vehicle" },
  { id: "parameters", label: "参数表", icon: "list", offered: "vehicle", expert: true },
  { id: "logs", label: "日志记录", icon: "folder", offered: "vehicle" },
  { id: "log-review", label: "日志解析", icon: "chart", offered: "always" },
  { id: "vtx", label: "VTX 图传", icon: "satellite", offered: "vehicle" },
  { id: "osd", label: "OSD 布局", icon: "overview", offered: "vehicle" },
  { id: "failsafe", label: "失控保护", icon: "shield", offered: "vehicle" },
  { id: "files", label: "MAVFTP 文件", icon: "folder", offered: "vehicle", expert: true },
  { id: "rtk", label: "RTK", icon: "satellite", offered: "vehicle" },
  { id: "rid", label: "RID", icon: "fingerprint", offered: "vehicle" },
  { id: "network", label: "网络", icon: "network", offered: "vehicle", expert: true },
  { id: "security", label: "链路安全", icon: "lock", offered: "vehicle", expert: true },
  { id: "scripting", label: "Lua 脚本", icon: "terminal", offered: "vehicle" },
  { id: "inspector", label: "MAVLink 检查器", icon: "search", offered: "vehicle", expert: true },
  { id: "can", label: "DroneCAN / UAVCAN", icon: "chip", offered: "vehicle", expert: true },
  { id: "docs", label: "文档", icon: "book", offered: "always" },
  { id: "settings", label: "软件设置", icon: "sliders", offered: "always" },
  { id: "feedback", label: "反馈", icon: "feedback", offered: "always" },
] as const satisfies readonly Entry[]

export type NavigationEntry = Entry & { readonly id: PageId }

const ENTRIES: readonly NavigationEntry[] = NAVIGATION

/** What decides which pages are offered, and which one must be left. */
export type Situation = {
  readonly linkUp: boolean
  readonly expert: boolean
  /** For example "ArduCopter". */
  readonly vehicle: string | undefined
  /** The vehicle has network settings. */
  readonly network: boolean
  /** A calibration runs that must not be left. */
  readonly calibrating: boolean
  /** The last link has left something on this page, until the next one begins. */
  readonly keeps: (page: PageId) => boolean
  readonly isLoaded: (page: PageId) => boolean
}

export function offeredEntries(situation: Situation): readonly NavigationEntry[] {
  return ENTRIES.filter(entry => situation.isLoaded(entry.id) && isOffered(entry, situation))
}

function isOffered(entry: NavigationEntry, situation: Situation): boolean {
  if (entry.offered === "always") return true
  if (!situation.linkUp && !situation.calibrating) return situation.keeps(entry.id)
  if (entry.expert && !situation.expert) return false
  if (entry.id === "network") return situation.network
  // Only multicopters mix motors.
  if (entry.id === "outputs") return situation.vehicle === "ArduCopter"
  return true
}

/** Where the page goes when a gate closes behind the user: expert mode off, another vehicle, no network. */
export function pageStillOffered(page: PageId, situation: Situation): PageId {
  const entry = ENTRIES.find(({ id }) => id === page)
  if (!entry || !situation.linkUp || isOffered(entry, situation)) return page
  return situation.isLoaded("overview") ? "overview" : "docs"
}

/** These go on in peace when a vehicle connects. */
const KEPT_ON_CONNECT: ReadonlySet<PageId> = new Set(["log-review", "planner", "video", "firmware"])

/** The page after a change of the link. */
export function pageAfterLinkChange(page: PageId, situation: Situation): PageId {
  if (situation.calibrating) return "calibration"
  if (page === "firmware") return page
  if (situation.linkUp)
    return KEPT_ON_CONNECT.has(page) || !situation.isLoaded("overview") ? page : "overview"
  return ENTRIES.some(entry => entry.id === page && isOffered(entry, situation)) ? page : "docs"
}
