// AMap draws itself, in a framed page that lies below our layers and is told where to look. That page is outside
// code. It stands at "localhost", which is another origin than ours, so it can reach neither bridge nor storage.
import * as L from "leaflet"
import { readMapKey } from "../../../../ui/mapPreferences"
import { Gcj02Offset } from "../gcj02Offset"
import { loadedText, type SourceContext, whenRemoved } from "./SourceContext"

const FRAME_PATH = "/Configurator/maps/amap/frame"
const LOAD_WITHIN_MS = 25_000
const UNAVAILABLE = "高德地图不可用，请检查服务器配置与网络；仍可编辑航点。"

export function showAmap(context: SourceContext): void {
  const { map, settings, report, removed } = context
  const origin = `http://localhost:${location.port}`
  // Opened in a browser under that very name, the interface has no other origin to give.
  if (origin === location.origin) {
    report(UNAVAILABLE)
    return
  }
  const key = readMapKey("amap")
  const keys = key && { key, security: readMapKey("amapSecurity") }
  const frame = createFrame(`${origin}${FRAME_PATH}${key && "?mode=user"}`)

  const follow = () => {
    const { x: width, y: height } = map.getSize()
    Object.assign(frame.style, { width: `${width}px`, height: `${height}px` })
    L.DomUtil.setPosition(frame, map.containerPointToLayerPoint([0, 0]))
    const { lat, lng } = map.getCenter().wrap()
    const view = { ...Gcj02Offset.forward({ lat, lon: lng }), zoom: map.getZoom() }
    const { layer, labels } = settings
    frame.contentWindow?.postMessage({ type: "corvane-amap-view", ...keys, ...view, layer, labels }, origin)
  }
  const timer = context.clock.schedule(
    () => report("高德地图加载超时，请检查网络与服务器配置。"),
    LOAD_WITHIN_MS,
  )
  const hear = ({ source, origin: sender, data }: MessageEvent) => {
    if (source !== frame.contentWindow || sender !== origin) return
    if (data?.type === "corvane-amap-ready") follow()
    if (data?.type === "corvane-amap-error") report(UNAVAILABLE)
    if (data?.type !== "corvane-amap-loaded") return
    timer.cancel()
    report(loadedText("高德地图"))
  }

  addEventListener("message", hear, { signal: removed })
  frame.addEventListener("load", follow)
  map.on("move zoom resize", follow)
  map.getPane("tilePane")?.append(frame)
  follow()
  whenRemoved(context, () => {
    timer.cancel()
    map.off("move zoom resize", follow)
    frame.remove()
  })
}

function createFrame(address: string): HTMLIFrameElement {
  const frame = document.createElement("iframe")
  frame.sandbox.add("allow-scripts", "allow-same-origin")
  return Object.assign(frame, { className: "amap-frame", title: "高德地图底图", tabIndex: -1, src: address })
}
