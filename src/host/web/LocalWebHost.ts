// Serves the built interface to the application's windows, on the loopback address alone.
import { access, readFile } from "node:fs/promises"
import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http"
import { join, resolve, sep } from "node:path"
import { MAP_PAGES_PATH, serveMapPage } from "../maps/MapPageProxy"
import { contentSecurityPolicy } from "./contentSecurityPolicy"
import { contentTypeFor } from "./contentTypes"
import { serveFeedbackDeviceInfo } from "./feedbackDevice"
import { isLoopbackHost } from "./listen"
import { listenOnRememberedPort } from "./rememberedPort"

export type LocalWebHost = { readonly url: string; readonly close: () => Promise<void> }
export type WebSite = { readonly contentRoot: string; readonly serviceOrigin: string }

/** A window shows this page until its bridge is ready. It is dark, like the interface that follows. */
export const OPENING_PATH = "/window-opening"
const OPENING_PAGE = `<!doctype html><html lang="zh-CN"><title>Corvane Configurator</title>
<style>html { background: #0b1014 }</style></html>`

/** The build names the files in this folder after their content: "main-BxT3_k9Q.js". */
const HASHED_NAME = /[\\/]assets[\\/][^\\/]*-(?=[\w-]*[A-Z0-9])[\w-]{8}\.\w+$/
const ONE_YEAR = "public, max-age=31536000, immutable"

/** Fails when the folder holds no built interface. */
export async function startLocalWebHost(site: WebSite, portFile: string): Promise<LocalWebHost> {
  const { contentRoot } = site
  await access(join(contentRoot, "index.html")).catch(() => {
    throw new Error(`The interface is not built in ${contentRoot}: run "npm run build", then start again.`)
  })
  const serve = (request: IncomingMessage, response: ServerResponse) => {
    routeWebHostRequest(site, request, response).catch(failure => {
      // Its words may name a folder of this computer.
      console.error("The interface can't be served:", failure)
      response.writeHead(500, { "content-type": "text/plain; charset=utf-8" })
      response.end("Unknown web host error.")
    })
  }
  const [server, twin] = [createServer(serve), createServer(serve)]
  const port = await listenOnRememberedPort(server, twin, portFile)
  return {
    url: `http://127.0.0.1:${port}`,
    close: async () => void (await Promise.all([server, twin].map(end))),
  }
}

function end(server: Server): Promise<void> {
  return new Promise((done, fail) => {
    if (!server.listening) return done()
    server.close(failure => (failure ? fail(failure) : done()))
    server.closeAllConnections()
  })
}

export async function routeWebHostRequest(
  { contentRoot, serviceOrigin }: WebSite,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  if (!isLoopbackHost(request.headers.host)) return void response.writeHead(403).end()
  const target = request.url ?? "/"
  if (target === "/feedback-device") return serveFeedbackDeviceInfo(request, response)
  if (target.startsWith(MAP_PAGES_PATH)) return serveMapPage(serviceOrigin, request, response)
  const path = target.replace(/[?#].*$/s, "")
  if (path === OPENING_PATH) return answer(response, "index.html", OPENING_PAGE)
  const file = resolve(contentRoot, `.${path === "" || path === "/" ? "/index.html" : path}`)
  const index = join(contentRoot, "index.html")
  const isInside = file.startsWith(resolve(contentRoot) + sep)
  const found = isInside ? await readExisting(file) : undefined
  if (found) answer(response, file, found)
  else answer(response, index, await readFile(index))
}

/** Nothing for a name that is no file: the interface itself answers such addresses. */
async function readExisting(file: string): Promise<Buffer | undefined> {
  try {
    return await readFile(file)
  } catch (failure) {
    if (
      ["ENOENT", "EISDIR", "ENOTDIR", "ENAMETOOLONG"].includes((failure as NodeJS.ErrnoException).code ?? "")
    )
      return undefined
    throw failure
  }
}

function answer(response: ServerResponse, file: string, body: Buffer | string): void {
  response.writeHead(200, {
    "content-type": contentTypeFor(file),
    // The address stays the same from start to start, so a file that keeps its name must be asked for again.
    "cache-control": HASHED_NAME.test(file) ? ONE_YEAR : "no-cache",
    "content-security-policy": contentSecurityPolicy(`http://localhost:${response.req.socket.localPort}`),
    "x-frame-options": "DENY",
    "x-content-type-options": "nosniff",
  })
  response.end(body)
}
