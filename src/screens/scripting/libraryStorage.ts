// Where the script library is kept: on the desktop in a file of the host, in a browser in the page's database.
import type { LuaLibraryBridge } from "../../contracts/desktop"
import { libraryClock } from "../../runtime/libraryClock"
import { inObjectStore } from "../../ui/pageDatabase"
import type { ScriptingHost, ScriptLibraryEntry } from "./ScriptLibrary"

const PLACE = {
  database: "corvane-lua-library",
  store: "library",
  blockedText: "脚本仓库被另一窗口占用，请关闭旧窗口后重试。",
}
const KEY = "entries"

/** Nothing in a browser. */
function desktopLibrary(): LuaLibraryBridge | undefined {
  const desktop = globalThis.nimbrelDesktop
  // An older desktop program may show a newer page.
  if (desktop && !desktop.luaLibrary) throw new Error("请重启桌面端以启用本地脚本库。")
  return desktop?.luaLibrary
}

async function loadScriptLibrary(): Promise<unknown> {
  const library = desktopLibrary()
  if (!library) return inObjectStore(PLACE, "readonly", store => store.get(KEY))
  const text = await library.load()
  return typeof text === "string" ? JSON.parse(text) : undefined
}

async function saveScriptLibrary(entries: readonly ScriptLibraryEntry[]): Promise<void> {
  const library = desktopLibrary()
  if (library) await library.save(JSON.stringify(entries))
  else await inObjectStore(PLACE, "readwrite", store => store.put(entries, KEY))
}

export const scriptingHost: ScriptingHost = {
  load: loadScriptLibrary,
  save: saveScriptLibrary,
  nextId: () => libraryClock.nextId("script"),
  now: libraryClock.nowUnixMs,
}
