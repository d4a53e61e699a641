// Fetches a script from the web for the page, which may not. Redirects are followed here, one by one, so that each
// address is checked and none leads away from HTTPS.

import { checkedFetchedScript, hasLuaEnding, readScriptResponse } from "../../basics/luaSource"
import { discardDownload, explainDownloadFailure } from "../web/download"

const MAX_ADDRESS_LENGTH = 8192
const MAX_REDIRECTS = 5
const TIMEOUT_MS = 20_000
const REDIRECTS = [301, 302, 303, 307, 308]

export async function fetchLuaSource(text: unknown, http = fetch): Promise<string> {
  if (typeof text !== "string" || text.length > MAX_ADDRESS_LENGTH) throw new Error("脚本 URL 无效。")
  const signal = AbortSignal.timeout(TIMEOUT_MS)
  try {
    return await followRedirects(new URL(text), signal, http)
  } catch (failure) {
    throw explainDownloadFailure(failure, signal, {
      late: "检索超时，请检查网络后重试。",
      broken: "检索失败，请检查网络和脚本地址。",
    })
  }
}

async function followRedirects(first: URL, signal: AbortSignal, http: typeof fetch): Promise<string> {
  let address = first
  for (let redirects = 0; redirects <= MAX_REDIRECTS; redirects++) {
    if (address.protocol !== "https:" || address.username || address.password) {
      throw new Error("仅支持不含账号密码的 HTTPS URL。")
    }
    if (redirects === 0 && !hasLuaEnding(address.pathname)) throw new Error("URL 必须指向 .lua 文件。")
    const response = await http(address, { redirect: "manual", credentials: "omit", signal })
    if (response.ok) return checkedFetchedScript(await readScriptResponse(response, signal))
    await discardDownload(response)
    if (!REDIRECTS.includes(response.status)) throw new Error(`检索失败：HTTP ${response.status}`)
    const location = response.headers.get("location")
    if (!location) throw new Error("重定向地址缺失。")
    address = new URL(location, address)
  }
  throw new Error("脚本地址重定向次数过多。")
}
