// What the inspector publishes about the link's traffic, and plain functions over it.

export const RATE_WINDOW_MS = 3000
export const PLOT_WINDOW_MS = 20_000
export const PLOT_MAX_SAMPLES = 600
export const MAX_PLOTS = 6
const STALE_AFTER_MS = 3000

/** Any message, for code that only looks at its fields. */
export type InspectedMessage = { readonly type: string; readonly [field: string]: unknown }

export type Source = { readonly systemId: number; readonly componentId: number }

export type InspectorMessageStats = Source & {
  /** Of a received message its sender and type, of a sent one the type alone. */
  readonly key: string
  readonly type: string
  readonly count: number
  readonly rateHz: number
  readonly bytesPerSec: number
  readonly totalBytes: number
  readonly lastSeenMs: number
  readonly lastMessage: InspectedMessage
  /** Oldest first. */
  readonly rateHistory: readonly number[]
}

export type SourceHealth = Source & {
  readonly id: string
  /** Frames, also those of messages that we don't know. */
  readonly received: number
  readonly dropped: number
  readonly lossPct: number
  readonly lastSeqSeen?: number
}

export type InspectorPlotSpec = Source & {
  readonly key: string
  readonly type: string
  readonly field: string
}
export type PlotSample = { readonly t: number; readonly value: number }
export type InspectorPlot = InspectorPlotSpec & { readonly samples: readonly PlotSample[] }

export type SortOrder = "name" | "rate" | "bandwidth" | "recent"

export type SourceGroup = Source & {
  readonly id: string
  readonly label: string
  readonly stats: readonly InspectorMessageStats[]
  readonly rateHz: number
  readonly bytesPerSec: number
}

export type InspectorSummary = {
  readonly typeCount: number
  readonly sourceCount: number
  readonly totalRateHz: number
  readonly totalBytesPerSec: number
  readonly totalCount: number
}

export const sourceId = ({ systemId, componentId }: Source): string => `${systemId}:${componentId}`
export const statsKey = (source: Source, type: string): string => `${sourceId(source)}:${type}`

const SORTED_BY = { rate: "rateHz", bandwidth: "bytesPerSec", recent: "lastSeenMs" } as const

export function sortInspectorStats(
  stats: readonly InspectorMessageStats[],
  order: SortOrder,
): readonly InspectorMessageStats[] {
  const falling = (row: InspectorMessageStats) => (order === "name" ? 0 : row[SORTED_BY[order]])
  return stats.toSorted((a, b) => falling(b) - falling(a) || a.type.localeCompare(b.type))
}

export function groupStatsBySource(stats: readonly InspectorMessageStats[]): readonly SourceGroup[] {
  const sources = new Map(stats.map(row => [sourceId(row), row]))
  return [...sources]
    .map(([id, { systemId, componentId }]) => {
      const own = stats.filter(row => sourceId(row) === id)
      const label = `${id} · ${componentRoleLabel(componentId)}`
      return {
        id,
        systemId,
        componentId,
        label,
        stats: own,
        rateHz: sum(own, "rateHz"),
        bytesPerSec: sum(own, "bytesPerSec"),
      }
    })
    .sort((a, b) => a.systemId - b.systemId || a.componentId - b.componentId)
}

export function summarizeInspectorStats(stats: readonly InspectorMessageStats[]): InspectorSummary {
  return {
    typeCount: stats.length,
    sourceCount: new Set(stats.map(sourceId)).size,
    totalRateHz: sum(stats, "rateHz"),
    totalBytesPerSec: sum(stats, "bytesPerSec"),
    totalCount: sum(stats, "count"),
  }
}

const sum = (stats: readonly InspectorMessageStats[], field: "rateHz" | "bytesPerSec" | "count"): number =>
  stats.reduce((total, row) => total + row[field], 0)

/** The first that fits counts. */
const COMPONENT_ROLES: readonly (readonly [first: number, last: number, role: string])[] = [
  [0, 0, "broadcast"],
  [1, 1, "autopilot"],
  [68, 68, "telem radio"],
  [25, 99, "user"],
  [100, 119, "camera"],
  [140, 153, "servo"],
  [154, 154, "gimbal"],
  [156, 156, "ADS-B"],
  [158, 158, "peripheral"],
  [159, 159, "FLARM"],
  [160, 160, "OSD"],
  [171, 175, "gimbal"],
  [190, 190, "GCS"],
  [191, 194, "companion"],
  [195, 195, "path planner"],
  [196, 196, "avoidance"],
  [197, 197, "odometry"],
  [200, 202, "IMU"],
  [220, 221, "GPS"],
  [240, 242, "bridge"],
  [250, 253, "system control"],
]

export const componentRoleLabel = (id: number): string =>
  COMPONENT_ROLES.find(([first, last]) => id >= first && id <= last)?.[2] ?? `comp ${id}`

export const isStreamStale = (lastSeenMs: number, nowMs: number): boolean =>
  nowMs - lastSeenMs >= STALE_AFTER_MS

/** A stream that never was fast can't be told from one that has slowed down. */
export function isStreamSlow(history: readonly number[], rateHz: number): boolean {
  const peak = Math.max(...history)
  return history.length >= 2 && peak >= 2 && rateHz < peak / 2
}

export function streamHealth(
  lastSeenMs: number,
  nowMs: number,
  history: readonly number[],
  rateHz: number,
): "ok" | "slow" | "stale" {
  if (isStreamStale(lastSeenMs, nowMs)) return "stale"
  return isStreamSlow(history, rateHz) ? "slow" : "ok"
}

/** Changes the buffer in place: this runs for every message of a plotted field. */
export function appendPlotSample(
  buffer: PlotSample[],
  sample: PlotSample,
  windowMs = PLOT_WINDOW_MS,
  cap = PLOT_MAX_SAMPLES,
): void {
  buffer.push(sample)
  dropSamplesBefore(buffer, sample.t - windowMs)
  if (buffer.length > cap) buffer.splice(0, buffer.length - cap)
}

export function dropSamplesBefore(buffer: PlotSample[], timeMs: number): void {
  while ((buffer[0]?.t ?? timeMs) < timeMs) buffer.shift()
}
