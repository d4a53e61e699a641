// Tianditu: straight from its servers with the user's own key, and otherwise through the product's service.
import * as L from "leaflet"
import { TIANDITU_DOMAIN } from "../../../../basics/outsideAddresses"
import type { MapsBridge } from "../../../../contracts/desktop"
import { readTiandituKey } from "../tiandituKey"
import { type SourceContext, showTiles, TILE_REFERRER, ZOOM_BOUNDS } from "./SourceContext"

const LABEL_LAYERS = { img: "cia", vec: "cva", ter: "cta" } as const
const OPTIONS = { ...ZOOM_BOUNDS.tianditu, ...TILE_REFERRER, attribution: "© 天地图 · 自然资源部" }
const MAX_FETCHES = 12

/**
 * With labels on, two layers are shown, the base first so that its labels lie above it: "img",
 * then "cia".
 */
export function showTianditu(context: SourceContext): void {
  const { layer, labels } = context.settings
  for (const name of labels ? [layer, LABEL_LAYERS[layer]] : [layer])
    showTiles(context, tilesOf(name), "天地图", "天地图不可用，请检查网络、密钥和域名授权；仍可编辑航点。")
}

/**
 * A stored key wins even in the desktop host. Without one, the host's bridge fetches the tiles if
 * it is there, and otherwise the browser loads the same path itself.
 */
function tilesOf(layer: string): L.GridLayer {
  const key = readTiandituKey()
  if (key) {
    const query = `SERVICE=WMTS&REQUEST=GetTile&VERSION=1.0.0&LAYER=${layer}&STYLE=default&TILEMATRIXSET=w&FORMAT=tiles`
    const tile = `TILEMATRIX={z}&TILEROW={y}&TILECOL={x}&tk=${encodeURIComponent(key)}`
    const address = `https://t{s}.${TIANDITU_DOMAIN}/${layer}_w/wmts?${query}&${tile}`
    return L.tileLayer(address, { ...OPTIONS, subdomains: "01234567" })
  }
  const path = `/Configurator/maps/tianditu/${layer}/{z}/{x}/{y}`
  const maps = globalThis.nimbrelDesktop?.maps
  return maps ? new HostTiles(path, maps) : L.tileLayer(path, OPTIONS)
}

/** Shared by all layers, also by those that have just gone: the host refuses too many tiles at once. */
const fetches = { running: 0, waiting: [] as (() => Promise<void>)[] }

/**
 * Fills the free places up to the limit in the order of asking. Each fetch that ends, well or
 * badly, gives back its place and calls this again, so the queue drains by itself.
 */
function startFetches(): void {
  while (fetches.running < MAX_FETCHES) {
    const next = fetches.waiting.shift()
    if (!next) return
    fetches.running++
    void next().finally(() => {
      fetches.running--
      startFetches()
    })
  }
}

/** Tiles whose pictures come from the desktop host. */
class HostTiles extends L.GridLayer {
  readonly #path: string
  readonly #maps: MapsBridge
  readonly #unloaded = new WeakSet<HTMLElement>()

  constructor(path: string, maps: MapsBridge) {
    super(OPTIONS)
    this.#path = path
    this.#maps = maps
    // The mark tells a fetch still under way that its tile has gone. Revoking the address lets the
    // browser free the picture.
    this.on("tileunload", ({ tile }) => {
      this.#unloaded.add(tile)
      if (tile.src) URL.revokeObjectURL(tile.src)
    })
  }

  /**
   * Returns the empty image at once and calls done when the picture has loaded or failed, unless
   * the tile was unloaded meanwhile.
   */
  protected override createTile({ x, y, z }: L.Coords, done: L.DoneCallback): HTMLElement {
    const image = new Image()
    image.alt = ""
    const fail = () => this.#unloaded.has(image) || done(new Error("地图服务暂不可用。"), image)
    image.onload = () => this.#unloaded.has(image) || done(undefined, image)
    image.onerror = fail
    fetches.waiting.push(() =>
      this.#fill(image, L.Util.template(this.#path, { x, y, z })).catch(() => void fail()),
    )
    startFetches()
    return image
  }

  async #fill(image: HTMLImageElement, path: string): Promise<void> {
    // A tile that went while it waited gives up its place without asking the host.
    if (this.#unloaded.has(image)) return
    const { type, bytes } = await this.#maps.tile(path)
    // Checked again after the wait: an address made for an unloaded tile would never be revoked,
    // as its tileunload has already passed.
    if (!this.#unloaded.has(image))
      image.src = URL.createObjectURL(new Blob([Uint8Array.from(bytes)], { type }))
  }
}
