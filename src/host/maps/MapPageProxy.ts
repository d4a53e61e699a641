// Passes requests for a map provider's pages and scripts on to the product's service. These pages are outside code:
// at the interface's origin they could reach its bridge and its stored keys. So they are served under the name
// "localhost" alone, which for a browser is another origin than "127.0.0.1", though it is the same server.
import type { IncomingMessage, ServerResponse } from "node:http"
import { errorText } from "../../basics/errorText"
import { readDownload } from "../web/download"

export const MAP_PAGES_PATH = "/Configurator/maps/"

export type MapPage = {
  readonly status: number
  readonly type: string
  readonly csp: string | undefined
  readonly body: Buffer
}

const KNOWN_TARGET =
  /^\/Configurator\/maps\/(public\/)?(amap\/(frame|sdk|resource\/|_AMapService\/)|google\/|capabilities($|\?))/
const LEADS_ELSEWHERE = /[\\\r\n]|\.\.|%(2e|2f|5c)/i
const MAX_TARGET_LENGTH = 10_000
const MAX_PAGE_BYTES = 8 * 1024 * 1024
const TIMEOUT_MS = 20_000

export async function serveMapPage(
  serviceOrigin: string,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  if (request.method !== "GET" && request.method !== "HEAD") return void response.writeHead(405).end()
  try {
    await passOn(serviceOrigin, request, response)
  } catch (failure) {
    // Unlike those of the web host's own files, these failures name nothing of this computer.
    response.writeHead(500, { "content-type": "text/plain; charset=utf-8" })
    response.end(errorText(failure, "地图服务暂不可用。"))
  }
}

async function passOn(
  serviceOrigin: string,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const host = request.headers.host ?? ""
  if (!/^localhost:\d+$/.test(host)) throw new Error("地图宿主无效。")
  const { status, type, csp, body } = await fetchMapPage(serviceOrigin, request.url ?? "")
  const interfaceOrigin = `http://127.0.0.1:${request.socket.localPort}`
  response.writeHead(status, {
    "content-type": type,
    "cache-control": "no-store",
    "x-content-type-options": "nosniff",
    ...(csp && { "content-security-policy": allowFraming(csp, interfaceOrigin) }),
  })
  if (request.method === "HEAD") response.end()
  else response.end(rewriteMapPageHosts(body, type, new URL(serviceOrigin).host, host))
}

export async function fetchMapPage(serviceOrigin: string, target: string): Promise<MapPage> {
  if (target.length > MAX_TARGET_LENGTH || !KNOWN_TARGET.test(target) || LEADS_ELSEWHERE.test(target)) {
    throw new Error("地图请求无效。")
  }
  if (!serviceOrigin) throw new Error("地图服务暂不可用。")
  const path = target.replace(/\/maps\/(public\/)?/, "/maps/public/")
  const signal = AbortSignal.timeout(TIMEOUT_MS)
  const answer = await fetch(serviceOrigin + path, { credentials: "omit", redirect: "error", signal })
  if (!answer.body) throw new Error("地图服务暂不可用。")
  return {
    status: answer.status,
    type: answer.headers.get("content-type") ?? "application/octet-stream",
    csp: answer.headers.get("content-security-policy") ?? undefined,
    body: await readDownload(answer, { maxBytes: MAX_PAGE_BYTES, tooLarge: "地图响应过大。", signal }),
  }
}

/** Makes a page ask the local host, which speaks no HTTPS, for everything that it would ask the service for. */
export function rewriteMapPageHosts(
  body: Buffer,
  type: string,
  serviceHost: string,
  localHost: string,
): Buffer {
  if (!/javascript|text\/html|text\/css/.test(type)) return body
  const text = body
    .toString()
    .replaceAll(serviceHost, localHost)
    .replaceAll(`https://${localHost}`, `http://${localHost}`)
    .replaceAll('"https"', '"http"')
    .replaceAll("'https'", "'http'")
  return Buffer.from(text)
}

/** The service takes the page that frames its own for one of the same origin. Here it is not. */
function allowFraming(policy: string, origin: string): string {
  return policy.replace(
    /(?<=(?:^|[;,])\s*frame-ancestors)(?=[\s;,]|$)[^;,]*/gi,
    sources => `${sources.replace(/\s+'none'/i, "").trimEnd()} ${origin}`,
  )
}
