// Lists and files in a plain browser. Whoever serves the page is asked first, since the firmware server need not let
// the pages of others read from it.
import { FIRMWARE_SERVER_ORIGIN } from "../../basics/outsideAddresses"
import type { FirmwareListing, FirmwareManifestEntry } from "../../contracts/desktop"
import { MAX_FIRMWARE_FILE_BYTES, MAX_MANIFEST_BYTES, MAX_MANIFEST_DOWNLOAD_BYTES } from "../images/limits"
import { decompress, readBoundedBody } from "../streams"
import {
  type FirmwareManifest,
  keptForAnHour,
  MANIFEST_PATH,
  parseFirmwareManifest,
  SERVER_TIMEOUT_MS,
} from "./manifest"

export class BrowserFirmwareServer {
  readonly #manifest = keptForAnHour(fetchManifest)

  async list(boardId: number): Promise<readonly FirmwareManifestEntry[]> {
    try {
      const response = await request(`/api/firmware/list?boardId=${boardId}`)
      if (holds(response, "application/json")) {
        const { entries } = (await response.json()) as Partial<FirmwareListing>
        // Some servers tell of a failure as if it were an answer.
        if (Array.isArray(entries)) return entries
      }
      return (await this.#manifest()).entries.filter(entry => entry.boardId === boardId)
    } catch (cause) {
      throw new Error(`在线列表不可用；可在桌面端检索，或从官方目录下载后导入。${cause}`, { cause })
    }
  }

  async download(address: string): Promise<Uint8Array> {
    const advise = (cause: unknown): never => {
      throw new Error(`固件下载失败；来源网站可能不允许网页跨域访问，可使用桌面端或导入本地固件。${cause}`, {
        cause,
      })
    }
    const read = (response: Response) => readBoundedBody(response, MAX_FIRMWARE_FILE_BYTES)
    const relay = `/api/firmware/download?url=${encodeURIComponent(address)}`
    const relayed = await request(relay, { cache: "no-store" }).catch(advise)
    if (holds(relayed, "octet-stream")) return read(relayed)
    return request(address, { cache: "no-store", credentials: "omit" }).then(read).catch(advise)
  }
}

async function fetchManifest(): Promise<FirmwareManifest> {
  const response = await request(`${FIRMWARE_SERVER_ORIGIN}${MANIFEST_PATH}`, { credentials: "omit" })
  const packed = await readBoundedBody(response, MAX_MANIFEST_DOWNLOAD_BYTES)
  const unpacked = await readBoundedBody(new Response(decompress(packed, "gzip")), MAX_MANIFEST_BYTES)
  return parseFirmwareManifest(new TextDecoder().decode(unpacked))
}

const request = (address: string, options: RequestInit = {}) =>
  fetch(address, { ...options, signal: AbortSignal.timeout(SERVER_TIMEOUT_MS) })

/** A server that knows nothing of firmware answers with its page. */
const holds = (response: Response, type: string) =>
  response.ok && response.headers.get("content-type")?.includes(type)
