// What may go to the vehicle, or into the library, as a script.
import { hasLuaEnding, isScriptText, MAX_SCRIPT_BYTES } from "../../basics/luaSource"
import { childRemotePath } from "../../parameters/mavftp/remotePathRules"

/** A flight controller's card, then the simulator. */
export const SCRIPT_DIRECTORIES = ["/APM/scripts", "/scripts"] as const
export type ScriptDirectory = (typeof SCRIPT_DIRECTORIES)[number]

export const encodeScript = (text: string): Uint8Array => new TextEncoder().encode(text)

/** Returns the script's bytes, or throws what is wrong with it. */
export function validateScriptUpload(name: string, text: string): Uint8Array {
  childRemotePath(SCRIPT_DIRECTORIES[0], name)
  if (!hasLuaEnding(name)) throw new Error("请选择 .lua 脚本。")
  const bytes = encodeScript(text)
  if (!isScriptText(text) || bytes.length > MAX_SCRIPT_BYTES)
    throw new Error("脚本应为非空 UTF-8 文本，且不超过 512 KiB。")
  return bytes
}
