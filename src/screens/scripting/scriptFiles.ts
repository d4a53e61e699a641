// Scripts that come from a file or from the web, and go to a file. What is fetched is only ever shown: it reaches
// the library or the vehicle when the user sends it there.
import {
  checkedFetchedScript,
  decodeScript,
  isScriptName,
  MAX_SCRIPT_BYTES,
  readScriptResponse,
} from "../../basics/luaSource"
import { CODE_PAGE_HOST, CODE_RAW_HOST } from "../../basics/outsideAddresses"
import { downloadTextFile } from "../../ui/download"
import type { ScriptDraft } from "./ScriptLibrary"

const FETCH_TIMEOUT_MS = 20_000

export const scriptFiles = {
  retrieve: retrieveScriptFromUrl,
  read: async (file: Blob): Promise<string> => {
    if (file.size > MAX_SCRIPT_BYTES) throw new Error("Lua 文件不能超过 512 KiB。")
    return decodeScript(new Uint8Array(await file.arrayBuffer()))
  },
  save: (name: string, text: string): void => void downloadTextFile(name, text, "text/plain;charset=utf-8"),
}

export type ScriptFiles = typeof scriptFiles

async function retrieveScriptFromUrl(addressText: string): Promise<ScriptDraft> {
  const page = parseAddress(addressText.trim())
  const address = page.hostname === CODE_PAGE_HOST ? rawAddressOf(page) : page
  const name = fileNameOf(address)
  const text = checkedFetchedScript(await fetchText(address.href))
  return {
    name,
    title: name,
    description: "",
    text,
    origin: page.href,
    personal: false,
    remote: true,
    guide: "按来源作者说明配置脚本。",
  }
}

function parseAddress(text: string): URL {
  if (!URL.canParse(text)) throw new Error("请输入有效的 HTTPS 脚本 URL。")
  const address = new URL(text)
  if (address.protocol !== "https:" || address.username || address.password)
    throw new Error("请使用不含账号密码的 HTTPS 脚本 URL。")
  address.hash = ""
  return address
}

/** A file's page is /owner/repository/blob/ref/path. */
function rawAddressOf(page: URL): URL {
  const [, owner, repository, kind, ...rest] = page.pathname.split("/")
  if (kind !== "blob" || rest.length < 2) throw new Error("请复制 GitHub 中具体 .lua 文件的链接。")
  return new URL(`https://${CODE_RAW_HOST}/${[owner, repository, ...rest].join("/")}`)
}

function fileNameOf({ pathname }: URL): string {
  let name: string
  try {
    name = decodeURIComponent(pathname.slice(pathname.lastIndexOf("/") + 1))
  } catch {
    throw new Error("脚本文件名编码无效。")
  }
  if (!isScriptName(name) || name.length === ".lua".length) throw new Error("URL 必须指向一个 .lua 文件。")
  return name
}

async function fetchText(address: string): Promise<string> {
  const desktop = globalThis.nimbrelDesktop
  if (!desktop) return fetchInBrowser(address)
  if (!desktop.luaLibrary?.fetchSource) throw new Error("请重启桌面端以启用 URL 检索。")
  return desktop.luaLibrary.fetchSource(address)
}

async function fetchInBrowser(address: string): Promise<string> {
  try {
    const signal = AbortSignal.timeout(FETCH_TIMEOUT_MS)
    const response = await fetch(address, { credentials: "omit", referrerPolicy: "no-referrer", signal })
    if (!response.ok) throw new Error(`HTTP ${response.status}`)
    if (response.redirected && !response.url.startsWith("https:")) throw new Error("不支持非 HTTPS 重定向。")
    return await readScriptResponse(response, signal)
  } catch (cause) {
    throw new Error(`检索失败：${cause}。网页端需要来源网站允许跨域读取，可改用桌面端。`, { cause })
  }
}
