// The user's own scripts, in one file. The host checks the library, and keeps its text exactly as it came.
import { isScriptName, MAX_SCRIPT_BYTES } from "../../basics/luaSource"
import { isRecord } from "../../basics/records"
import { readReplacedFile, replaceFile } from "./replaceFile"

const MAX_LIBRARY_BYTES = 32 * 1024 * 1024
const MAX_ENTRIES = 2000

export class LuaLibraryStore {
  readonly #file: string

  constructor(file: string) {
    this.#file = file
  }

  load(): Promise<string | undefined> {
    return readReplacedFile(this.#file)
  }

  async save(text: unknown): Promise<void> {
    if (typeof text !== "string" || Buffer.byteLength(text) > MAX_LIBRARY_BYTES) {
      throw new Error("脚本库不能超过 32 MiB。")
    }
    const entries = parseLibrary(text)
    if (!Array.isArray(entries) || entries.length > MAX_ENTRIES || !entries.every(isEntry)) {
      throw new Error("脚本库包含无效条目。")
    }
    await replaceFile(this.#file, text)
  }
}

function parseLibrary(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    throw new Error("脚本库格式无效。")
  }
}

function isEntry(entry: unknown): boolean {
  if (!isRecord(entry)) return false
  const { id, name, text, title, description } = entry
  return (
    [id, title, description].every(field => typeof field === "string") &&
    typeof name === "string" &&
    isScriptName(name) &&
    typeof text === "string" &&
    Buffer.byteLength(text) <= MAX_SCRIPT_BYTES
  )
}
