import type * as L from "leaflet"
import type { Scheduler } from "../../../../contracts/Scheduler"
import type { MapSettings, MapSourceId } from "../../../../ui/mapPreferences"

/** What a map source is put on the map with. */
export type SourceContext = {
  readonly map: L.Map
  readonly settings: MapSettings
  readonly clock: Scheduler
  /** For the map's state line. Never with a key or an address in it. */
  readonly report: (status: string) => void
  /** Aborts when the source is to go. */
  readonly removed: AbortSignal
}

export const ZOOM_BOUNDS: Readonly<Record<MapSourceId, { minZoom: number; maxZoom: number }>> = {
  osm: { minZoom: 1, maxZoom: 19 },
  tianditu: { minZoom: 1, maxZoom: 18 },
  amap: { minZoom: 2, maxZoom: 18 },
  google: { minZoom: 1, maxZoom: 22 },
}

/** Tile servers want to know who asks, and needn't know more. */
export const TILE_REFERRER = { referrerPolicy: "strict-origin-when-cross-origin" } as const

export const whenRemoved = ({ removed }: SourceContext, end: () => unknown): void =>
  removed.addEventListener("abort", end)

export const loadedText = (name: string): string => `${name} · GPS 经纬度`

/** Puts tiles on the map until the source goes, and tells how they come. */
export function showTiles(context: SourceContext, tiles: L.GridLayer, name: string, failure: string): void {
  tiles.on({ tileload: () => context.report(loadedText(name)), tileerror: () => context.report(failure) })
  tiles.addTo(context.map)
  whenRemoved(context, () => tiles.remove())
}
