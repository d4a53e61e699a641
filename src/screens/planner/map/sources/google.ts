// Google's map tiles, with the user's own key and from this machine alone. Tiles need a session, and may be shown
// only together with the attribution for the part of the world that is in view.
import * as L from "leaflet"
import { clamp } from "../../../../basics/numbers"
import { GOOGLE_TILE_ORIGIN } from "../../../../basics/outsideAddresses"
import { isRecord } from "../../../../basics/records"
import type { Cancellable } from "../../../../contracts/Scheduler"
import { escapeHtml } from "../../../../ui/kit"
import { type MapSettings, readMapKey } from "../../../../ui/mapPreferences"
import { loadedText, type SourceContext, whenRemoved, ZOOM_BOUNDS } from "./SourceContext"

const MAP_TYPES = { vec: "roadmap", img: "satellite", ter: "terrain" } as const
const REFRESH_AFTER_MS = 200
/**
 * A session with this much time left or less is replaced: with 61 seconds to go it is still used,
 * with 60 it is not.
 */
const RENEW_BEFORE_MS = 60_000
const TILE_SIZE = 256
const MAX_LATITUDE = 85.05112878

type Session = { readonly session: string; readonly expiresAtMs: number }

export function showGoogle(context: SourceContext): void {
  const key = readMapKey("google")
  if (key) new GoogleTiles(context, key).start()
  else context.report("请在软件设置填写自己的 Google API Key；Google 请求仅从本机发送。")
}

class GoogleTiles {
  readonly #context: SourceContext
  readonly #key: string
  /**
   * The address stays empty until #usableSession sets it, and the layer joins the map only after
   * that.
   */
  readonly #tiles = L.tileLayer("", { ...ZOOM_BOUNDS.google, attribution: "Google Maps" })
  #session: Session | undefined
  /**
   * Kept exactly as it was added, because the control removes an attribution by its text.
   */
  #attribution = ""
  #refreshing: AbortController | undefined
  #wait: Cancellable | undefined

  constructor(context: SourceContext, key: string) {
    this.#context = context
    this.#key = key
  }

  start(): void {
    const { map, report } = this.#context
    this.#tiles.on("tileerror", () => report("Google 地图瓦片暂不可用，请检查配额和网络。"))
    map.on("moveend", this.#refreshSoon)
    // Aborting the running refresh before hiding matters: it then ends without a word and can't
    // put the tiles back.
    whenRemoved(this.#context, () => {
      map.off("moveend", this.#refreshSoon)
      this.#wait?.cancel()
      this.#refreshing?.abort()
      this.#hide()
    })
    void this.#refresh()
  }

  /**
   * Each move restarts the wait, so a row of quick moves leads to one refresh, 200 ms after the
   * last. It is a field holding an arrow function because on and off must be given the same
   * function.
   */
  readonly #refreshSoon = (): void => {
    this.#wait?.cancel()
    this.#wait = this.#context.clock.schedule(() => void this.#refresh(), REFRESH_AFTER_MS)
  }

  async #refresh(): Promise<void> {
    const { map, report } = this.#context
    this.#refreshing?.abort()
    this.#refreshing = new AbortController()
    const { signal } = this.#refreshing
    try {
      const { session } = await this.#usableSession(signal)
      const address = this.#address("/tile/v1/viewport", { session, ...viewportOf(map) })
      const { copyright } = await ask(
        address,
        { signal },
        "自填 Google 地图暂不可用，请检查 Key、配额与本机网络。",
      )
      if (typeof copyright !== "string") throw new Error("Google 署名信息无效。")
      // The attribution goes up before the tiles, so they don't appear without it. Adding a layer
      // that is already on the map does nothing, so later refreshes change only the text.
      this.#attribute(copyright)
      this.#tiles.addTo(map)
      report(loadedText("Google 自填 API"))
    } catch (failure) {
      // A newer refresh or the removal has taken over, so this failure must neither hide tiles nor
      // report.
      if (signal.aborted) return
      this.#hide()
      report(`${(failure as Error).message}仍可编辑航点。`)
    }
  }

  async #usableSession(signal: AbortSignal): Promise<Session> {
    const { clock, settings } = this.#context
    if (this.#session && this.#session.expiresAtMs - clock.nowUnixMs() > RENEW_BEFORE_MS) return this.#session
    const headers = { "content-type": "application/json" }
    const request = { method: "POST", headers, body: JSON.stringify(sessionWish(settings)), signal }
    const refusal = "自填 Google API 不可用，请检查 Key、API 启用状态和配额。"
    this.#session = readSession(await ask(this.#address("/v1/createSession"), request, refusal))
    // The placeholders stand in the path because URLSearchParams would encode their braces, and
    // the map library could no longer fill them in.
    this.#tiles.setUrl(this.#address("/v1/2dtiles/{z}/{x}/{y}", { session: this.#session.session }))
    return this.#session
  }

  #address(path: string, query: Readonly<Record<string, string>> = {}): string {
    return `${GOOGLE_TILE_ORIGIN}${path}?${new URLSearchParams({ key: this.#key, ...query })}`
  }

  #hide(): void {
    this.#tiles.remove()
    this.#attribute("")
  }

  /** The map library takes its attribution as HTML, and this one is outside text. */
  #attribute(text: string): void {
    const { attributionControl } = this.#context.map
    attributionControl.removeAttribution(this.#attribution)
    this.#attribution = escapeHtml(text)
    attributionControl.addAttribution(this.#attribution)
  }
}

/** Fails with the refusal alone: the browser's own words may hold the address, and with it the key. */
async function ask(address: string, request: RequestInit, refusal: string) {
  // A network failure, a refusing status and an unreadable body all become undefined, and so end
  // in the same refusal below.
  const answer: unknown = await fetch(address, request)
    .then(response => (response.ok ? response.json() : undefined))
    .catch(() => undefined)
  if (!isRecord(answer) || request.signal?.aborted) throw new Error(refusal)
  return answer
}

/**
 * Terrain comes with roads whatever the labels setting, satellite only when labels are on, and the
 * road map without the extra layer. When withRoads is false, the spread adds nothing.
 */
function sessionWish({ layer, labels }: MapSettings) {
  const withRoads = layer === "ter" || (layer === "img" && labels)
  return {
    mapType: MAP_TYPES[layer],
    language: "zh-CN",
    region: "CN",
    ...(withRoads && { layerTypes: ["layerRoadmap"] }),
  }
}

function readSession({ session, expiry, tileWidth, tileHeight }: Readonly<Record<string, unknown>>): Session {
  // The service writes its seconds as a text.
  const expiresAtMs = Number.parseFloat(String(expiry)) * 1000
  // The tile layer keeps the library's default size of 256 pixels, so tiles of another size would
  // not fit its grid.
  const hasOurTiles = tileWidth === TILE_SIZE && tileHeight === TILE_SIZE
  if (typeof session !== "string" || !session || !hasOurTiles || !Number.isFinite(expiresAtMs))
    throw new Error("Google 地图会话无效。")
  return { session, expiresAtMs }
}

function viewportOf(map: L.Map): Record<string, string> {
  const view = map.getBounds()
  // The view can reach beyond the clamped range when zoomed far out: 88 is sent as 85.05112878.
  const latitude = (value: number) => String(clamp(value, -MAX_LATITUDE, MAX_LATITUDE))
  // The map can be dragged past the date line, so an edge at 190 is sent as -170. The last
  // argument lets 180 stay 180.
  const longitude = (value: number) => String(L.Util.wrapNum(value, [-180, 180], true))
  return {
    zoom: String(map.getZoom()),
    north: latitude(view.getNorth()),
    south: latitude(view.getSouth()),
    east: longitude(view.getEast()),
    west: longitude(view.getWest()),
  }
}
