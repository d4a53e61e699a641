// The host's way to the firmware server. What comes from there ends up flying, so nothing else is asked, however a
// request is redirected, and the certificate is always checked.
import type { FirmwareListing } from "../../contracts/desktop"
import {
  keptForAnHour,
  listDronecanReleaseTypes,
  listReleaseTypes,
  MANIFEST_PATH,
  SERVER_TIMEOUT_MS,
  selectBoardEntries,
  selectDronecanEntries,
} from "../../firmware/builds/manifest"
import { MAX_FIRMWARE_FILE_BYTES, MAX_MANIFEST_DOWNLOAD_BYTES } from "../../firmware/images/limits"
import { discardDownload, explainDownloadFailure, readDownload } from "../web/download"
import { entriesOf, type ManifestByBoard } from "./manifestByBoard"

/**
 * Any other status goes back to `#get`, where one that isn't a success, 304 for instance, becomes
 * an error.
 */
const REDIRECTS = [301, 302, 303, 307, 308]
const MOST_REDIRECTS = 5

export class FirmwareServer {
  readonly #origin: string
  readonly #manifest: () => Promise<ManifestByBoard>

  constructor(origin: string, readManifest: (packed: Uint8Array) => Promise<ManifestByBoard>) {
    this.#origin = origin
    // Both listings draw on this one kept manifest, while firmware files are fetched anew for each
    // request.
    this.#manifest = keptForAnHour(async () =>
      readManifest(
        await this.#get(`${origin}${MANIFEST_PATH}`, "manifest fetch", MAX_MANIFEST_DOWNLOAD_BYTES),
      ),
    )
  }

  async listBoardFirmware(boardId: number, vehicletype?: string): Promise<FirmwareListing> {
    const board = entriesOf(await this.#manifest(), boardId)
    return {
      releaseTypes: listReleaseTypes(board, boardId, vehicletype),
      entries: selectBoardEntries(board, boardId, vehicletype),
    }
  }

  async listDronecanFirmware(boardId: number): Promise<FirmwareListing> {
    const board = entriesOf(await this.#manifest(), boardId)
    return {
      releaseTypes: listDronecanReleaseTypes(board, boardId),
      entries: selectDronecanEntries(board, { boardId }),
    }
  }

  /**
   * Checked here before any request is made, although each hop is checked again later, so that the
   * refusal can name the host. The message is built from protocol and host name, which leaves out
   * a user name or password in the address.
   */
  async downloadFirmware(address: string): Promise<Uint8Array> {
    const url = new URL(address)
    if (!this.#isOwn(url)) {
      throw new Error(
        `Refusing firmware download from ${url.protocol}//${url.hostname} — only ${this.#origin} is allowed.`,
      )
    }
    return this.#get(address, "download", MAX_FIRMWARE_FILE_BYTES)
  }

  async #get(address: string, what: string, maxBytes: number): Promise<Uint8Array> {
    // One time limit for the whole way: all redirects and the reading of the body share this
    // signal.
    const signal = AbortSignal.timeout(SERVER_TIMEOUT_MS)
    try {
      const response = await this.#fetchFromFirmwareServer(new URL(address), signal)
      const announced = Number(response.headers.get("content-length"))
      // Written as "not larger" on purpose: a missing header gives 0 and an unreadable one NaN,
      // and both go on to `readDownload`, which gets the same limit for the bytes that really
      // arrive. A size equal to the limit passes.
      if (response.ok && !(announced > maxBytes)) {
        return await readDownload(response, { maxBytes, tooLarge: "Firmware download is too large.", signal })
      }
      await discardDownload(response)
      // The status comes before the size, so a 404 with a huge body is reported as a 404.
      if (!response.ok) throw new Error(`Firmware ${what} failed (HTTP ${response.status}).`)
      throw new Error(`Firmware download is too large (${announced} bytes; cap ${maxBytes}).`)
    } catch (cause) {
      throw explainDownloadFailure(cause, signal, {
        late: "固件服务器响应超时，请检查网络后重试。",
        broken: "无法从固件服务器完成下载，请检查网络后重试。",
      })
    }
  }

  async #fetchFromFirmwareServer(first: URL, signal: AbortSignal): Promise<Response> {
    let url = first
    // Counts from 0 to 5, which makes six requests at most: the first and five redirects. If the
    // sixth answer redirects as well, the loop ends and the download fails.
    for (let redirects = 0; redirects <= MOST_REDIRECTS; redirects++) {
      if (!this.#isOwn(url)) throw new Error("Only the official HTTPS firmware server is allowed.")
      // With "manual" the redirect comes back as a response. Were `fetch` to follow it by itself,
      // the next address would be contacted before `#isOwn` had seen it.
      const response = await fetch(url, { redirect: "manual", credentials: "omit", signal })
      if (!REDIRECTS.includes(response.status)) return response
      await discardDownload(response)
      const location = response.headers.get("location")
      if (!location) throw new Error("Firmware redirect has no location.")
      // A location may be relative: "/2" in the answer to "/3" stays on the same server. An
      // absolute one replaces the address and is checked at the top of the loop.
      url = new URL(location, url)
    }
    throw new Error("Too many firmware redirects.")
  }

  /**
   * `origin` includes the port, so the same host on port 8443 is refused. It doesn't include a
   * user name or password, which is why those are compared separately.
   */
  #isOwn({ protocol, origin, username, password }: URL): boolean {
    return protocol === "https:" && origin === this.#origin && username === "" && password === ""
  }
}
