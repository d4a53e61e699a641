// What the page and the host both hold for a Lua script.
import { joinBytes } from "./bytes"
import { downloadChunks } from "./downloadChunks"

export const MAX_SCRIPT_BYTES = 512 * 1024

export const hasLuaEnding = (name: string): boolean => /\.lua$/i.test(name)

export const isScriptName = (name: string): boolean =>
  hasLuaEnding(name) && [...name].every(sign => sign >= " " && sign !== "/" && sign !== "\\")

export const isScriptText = (text: string): boolean => text.trim() !== "" && !text.includes("\0")

/** Fails for bytes that are not UTF-8. */
export const decodeScript = (bytes: Uint8Array): string =>
  new TextDecoder("utf-8", { fatal: true }).decode(bytes)

export async function readScriptResponse(response: Response, signal: AbortSignal): Promise<string> {
  if (!response.body) throw new Error("响应为空。")
  const limits = { maxBytes: MAX_SCRIPT_BYTES, tooLarge: "脚本不能超过 512 KiB。", signal }
  const chunks: Uint8Array[] = []
  for await (const chunk of downloadChunks(response, limits)) chunks.push(chunk)
  return decodeScript(joinBytes(chunks))
}

/** Code hosts answer the address of a file with a web page about it. */
export function checkedFetchedScript(text: string): string {
  if (!isScriptText(text) || /^\s*<(!doctype|html)/i.test(text))
    throw new Error("该地址未返回有效的 Lua 文本。")
  return text
}
