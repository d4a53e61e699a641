// Tiles for users who have no map key of their own. They come from the product's service, which has one.
import type { MapTileResult } from "../../contracts/desktop"
import type { RequestHandlers } from "../bridge/answerRequest"
import { isAtOwnAddress, isMainWindow } from "../bridge/senderChecks"
import { discardDownload, readDownload } from "../web/download"

/**
 * Anchored at both ends, so a query or an extra segment cannot follow the numbers. The three
 * groups are the zoom and the two place indexes that validateTilePath checks.
 */
const TILE_PATH =
  /^\/Configurator\/maps\/tianditu\/(?:img|cia|vec|cva|ter|cta)\/(\d{1,2})\/(\d{1,6})\/(\d{1,6})$/
const MAX_ZOOM = 18
const IMAGE_TYPES: readonly MapTileResult["type"][] = ["image/png", "image/jpeg", "image/webp"]
const MAX_TILE_BYTES = 2 * 1024 * 1024
const MAX_IN_FLIGHT = 24
const TIMEOUT_MS = 12_000
const UNAVAILABLE = "地图服务暂不可用，请稍后重试。"

export function mapTileProxy(serviceOrigin: string, http = fetch): RequestHandlers {
  let inFlight = 0
  return {
    "maps.tile": async (sender, path) => {
      if (!isMainWindow(sender) || !isAtOwnAddress(sender)) throw new Error("地图请求来源无效。")
      if (inFlight >= MAX_IN_FLIGHT) throw new Error("地图请求过于频繁。")
      // No await stands between the check above and this line, so two calls cannot both take the
      // last place.
      inFlight += 1
      try {
        // The await matters: without it the place would be given back while the tile is still
        // loading.
        return await fetchMapTile(serviceOrigin, path, http)
      } finally {
        inFlight -= 1
      }
    },
  }
}

/**
 * A path that is no string or does not match leaves the zoom at 0, which is refused. At zoom z an
 * index runs from 0 to 2 ** z - 1, so at zoom 1 "vec/1/1/0" passes and "vec/1/2/0" does not.
 */
export function validateTilePath(path: unknown): void {
  const found = typeof path === "string" ? TILE_PATH.exec(path) : null
  const [zoom = 0, ...place] = found?.slice(1).map(Number) ?? []
  if (zoom < 1 || zoom > MAX_ZOOM || place.some(index => index >= 2 ** zoom))
    throw new Error("地图请求无效。")
}

export async function fetchMapTile(
  serviceOrigin: string,
  path: string,
  http = fetch,
): Promise<MapTileResult> {
  validateTilePath(path)
  const address = serviceOrigin && serviceOrigin + path.replace("/maps/", "/maps/public/")
  // An empty origin skips the download. A timeout, a redirect and a refused answer end in the same
  // message as that.
  const tile = address && (await downloadTile(address, http).catch(() => undefined))
  if (!tile) throw new Error(UNAVAILABLE)
  return tile
}

async function downloadTile(address: string, http: typeof fetch): Promise<MapTileResult | undefined> {
  const signal = AbortSignal.timeout(TIMEOUT_MS)
  const headers = { Accept: IMAGE_TYPES.join(",") }
  const response = await http(address, { headers, credentials: "omit", redirect: "error", signal })
  const mediaType = response.headers.get("content-type")?.split(";")[0]?.trim()
  const type = IMAGE_TYPES.find(known => known === mediaType)
  // A missing length counts as 0 and passes here, so readDownload gets the limit as well.
  if (!response.ok || !type || Number(response.headers.get("content-length")) > MAX_TILE_BYTES) {
    await discardDownload(response)
    return undefined
  }
  const bytes = await readDownload(response, { maxBytes: MAX_TILE_BYTES, tooLarge: UNAVAILABLE, signal })
  return bytes.length > 0 ? { type, bytes } : undefined
}
