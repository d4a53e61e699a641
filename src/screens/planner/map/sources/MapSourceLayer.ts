// Puts the chosen source below everything else on the map. A source that fails says so, and blocks nothing.
import * as L from "leaflet"
import { OPENSTREETMAP_SITE_ORIGIN, OPENSTREETMAP_TILE_HOST } from "../../../../basics/outsideAddresses"
import { externalLink, html } from "../../../../ui/kit"
import { MAP_SOURCES, type MapSourceId } from "../../../../ui/mapPreferences"
import { showAmap } from "./amap"
import { showGoogle } from "./google"
import { type SourceContext, showTiles, TILE_REFERRER, ZOOM_BOUNDS } from "./SourceContext"
import { showTianditu } from "./tianditu"

const SHOW: Readonly<Record<MapSourceId, (context: SourceContext) => void>> = {
  osm: showOpenStreetMap,
  tianditu: showTianditu,
  amap: showAmap,
  google: showGoogle,
}

/** Returns what removes the source. After that it reports nothing more. */
export function MapSourceLayer(context: Omit<SourceContext, "removed">): () => void {
  const { source } = context.settings
  const removal = new AbortController()
  const report = (status: string) => {
    if (!removal.signal.aborted) context.report(status)
  }
  report(`正在加载${MAP_SOURCES[source].name}`)
  SHOW[source]({ ...context, report, removed: removal.signal })
  return () => removal.abort()
}

function showOpenStreetMap(context: SourceContext): void {
  const link = (label: string, path: string) => externalLink(label, OPENSTREETMAP_SITE_ORIGIN + path)
  // The service lives on donations, and asks that nothing is fetched that nobody looks at.
  const tiles = L.tileLayer(`https://${OPENSTREETMAP_TILE_HOST}/{z}/{x}/{y}.png`, {
    ...ZOOM_BOUNDS.osm,
    ...TILE_REFERRER,
    keepBuffer: 0,
    updateWhenIdle: true,
    attribution: String(
      html`© ${link("OpenStreetMap", "/copyright")} contributors · ${link("报告地图问题", "/fixthemap")}`,
    ),
  })
  showTiles(context, tiles, "OpenStreetMap", "OpenStreetMap 暂不可用，请检查网络或切换地图源；仍可编辑航点。")
}
