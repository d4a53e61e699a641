// Where a window's page may go: nowhere but its own origin, and once it has loaded, nowhere at all. A reload would end
// the link in flight, and the window's own menus offer one. Links to web sites open in the system's browser.
import { CONTACT_ADDRESS, OPENSTREETMAP_TILE_HOST } from "../../basics/outsideAddresses"
import type { WindowOptions } from "./DesktopShell"
import type { DevToolsSession } from "./DevToolsPipe"

function isSameOrigin(target: string, address: string): boolean {
  return URL.canParse(target) && new URL(target).origin === new URL(address).origin
}

function mayGoTo(target: string, { address, confined }: WindowOptions): boolean {
  return confined ? target === address : isSameOrigin(target, address)
}

export function isWebLink(target: string): boolean {
  return URL.canParse(target) && ["http:", "https:"].includes(new URL(target).protocol)
}

export async function guardRequests(
  session: DevToolsSession,
  mainFrame: string,
  options: WindowOptions,
  version: string,
  mayLoad: () => boolean,
): Promise<void> {
  session.on("Fetch.requestPaused", ({ requestId, request, resourceType, frameId }) => {
    const isPage = resourceType === "Document" && frameId === mainFrame
    const answered =
      isPage && !(mayLoad() && mayGoTo(request.url, options))
        ? // This reason leaves the page as it stands; any other one would show an error page.
          session.send("Fetch.failRequest", { requestId, errorReason: "Aborted" })
        : session.send("Fetch.continueRequest", {
            requestId,
            ...(isOpenStreetMapTile(request.url) && { headers: withUserAgent(request.headers, version) }),
          })
    // The page may have gone on meanwhile, and the request with it.
    answered.catch(() => undefined)
  })
  await session.send("Fetch.enable", {
    patterns: [
      { urlPattern: "*", resourceType: "Document" },
      { urlPattern: `https://${OPENSTREETMAP_TILE_HOST}/*` },
      { urlPattern: `https://*.${OPENSTREETMAP_TILE_HOST}/*` },
    ],
  })
}

function isOpenStreetMapTile(target: string): boolean {
  const { hostname } = new URL(target)
  return hostname === OPENSTREETMAP_TILE_HOST || hostname.endsWith(`.${OPENSTREETMAP_TILE_HOST}`)
}

function withUserAgent(headers: Readonly<Record<string, string>>, version: string) {
  const others = Object.entries(headers).filter(([name]) => name.toLowerCase() !== "user-agent")
  return [...others, ["User-Agent", `CorvaneConfigurator/${version} (+${CONTACT_ADDRESS})`] as const].map(
    ([name, value]) => ({ name, value }),
  )
}
