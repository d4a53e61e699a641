/*
 * Checks which map requests are let through and what becomes of the answers. Tiles run against a
 * stubbed fetch that returns small made-up pictures, so paths, answer types, sizes and the limit
 * on parallel requests are tested without a network. Map pages are tested with an empty origin, by
 * calling the rewriting directly, and against local servers where real redirects and long bodies
 * count.
 */
import { expect, test } from "vitest"
import { bridgeSender } from "../../../test/support/bridgeSender"
import { localServer, redirectingServer } from "../../../test/support/localServer"
import { fetchMapPage, rewriteMapPageHosts } from "./MapPageProxy"
import { fetchMapTile, mapTileProxy } from "./MapTileProxy"

const ORIGIN = "https://service.example"
const TILES = "/Configurator/maps/tianditu/"
const TILE = `${TILES}vec/1/1/0`
/**
 * The default type carries a parameter, so each tile that succeeds also shows that whatever
 * follows the semicolon is cut off before the type is compared.
 */
const picture = (type = "image/png; q=1", size = 3, status = 200) =>
  new Response(new Uint8Array(size), { status, headers: { "content-type": type } })

test.each(["vec/0/0/0", "vec/19/0/0", "vec/1/2/0", "vec/1/0/2", "abc/1/0/0", "vec/1/0/0?key"])(
  "refuses the tile %s",
  async path => {
    await expect(fetchMapTile(ORIGIN, TILES + path, async () => picture())).rejects.toThrow("地图请求无效。")
  },
)

// The size in the fourth row is one byte above the limit of 2 * 1024 * 1024 = 2,097,152. This
// Response has no content-length header, so the limit is met while reading the body.
test.each([
  ["a web page", ORIGIN, picture("text/html")],
  ["a refusal", ORIGIN, picture("image/png", 3, 403)],
  ["nothing", ORIGIN, picture("image/png", 0)],
  ["too much", ORIGIN, picture("image/png", 2_097_153)],
  ["no service", "", picture()],
])("takes %s for no tile", async (_name, origin, answer) => {
  await expect(fetchMapTile(origin, TILE, async () => answer)).rejects.toThrow(
    "地图服务暂不可用，请稍后重试。",
  )
})

test("fetches 24 tiles at once, for the main window at its own address", async () => {
  const { "maps.tile": tile } = mapTileProxy(ORIGIN, async () => picture())
  const ask = (sender = bridgeSender("nimbrelDesktop", "#main")) =>
    tile?.(sender, TILE).then(
      ({ type }) => type,
      failure => failure.message,
    )
  // Each call runs up to its first await before the next one starts, so 24 places are taken when
  // the 25th asks. The single call after this one succeeds because the finished ones gave their
  // places back.
  const answers = await Promise.all(Array.from({ length: 25 }, () => ask()))
  expect(answers).toEqual([...Array(24).fill("image/png"), "地图请求过于频繁。"])
  expect(await ask()).toBe("image/png")
  expect(await ask(bridgeSender("nimbrelVideo"))).toBe("地图请求来源无效。")
  expect(await ask(bridgeSender("nimbrelDesktop", "/index.html"))).toBe("地图请求来源无效。")
})

// The target is checked before the origin, so just the first row, whose target is valid, gets as
// far as the missing service. The two google rows do match the known targets and fail on the dots,
// plain or encoded.
test.each([
  ["public/capabilities?x", "地图服务暂不可用。"],
  ["capabilitiesX", "地图请求无效。"],
  ["google/../../updates", "地图请求无效。"],
  ["google/%2E%2E/x", "地图请求无效。"],
  ["private/keys", "地图请求无效。"],
])("without a service, the map page %s fails with %s", async (path, message) => {
  await expect(fetchMapPage("", `/Configurator/maps/${path}`)).rejects.toThrow(message)
})

test.each([
  ["text/javascript", `get("http://localhost:9/a", "http", 'http', "https://other")`],
  ["image/png", `get("https://service/a", "https", 'https', "https://other")`],
])("a page of the type %s becomes %s", (type, expected) => {
  const body = Buffer.from(`get("https://service/a", "https", 'https', "https://other")`)
  expect(String(rewriteMapPageHosts(body, type, "service", "localhost:9"))).toBe(expected)
})

// A tile hides the cause behind its own message, while a page passes on the error of fetch itself.
test("follows the service to no other address, and takes no page of any length", async () => {
  const page = "/Configurator/maps/amap/frame"
  const redirecting = await redirectingServer("tile", "image/png")
  await expect(fetchMapTile(redirecting, TILE)).rejects.toThrow("地图服务暂不可用，请稍后重试。")
  await expect(fetchMapPage(redirecting, page)).rejects.toThrow("fetch failed")
  const long = await localServer((_request, response) => response.end(Buffer.alloc(8 * 1024 * 1024 + 1)))
  await expect(fetchMapPage(long, page)).rejects.toThrow("地图响应过大。")
})
