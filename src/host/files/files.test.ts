import { mkdir, readdir, readFile, rename, rm, stat, symlink, writeFile } from "node:fs/promises"
import type { RequestListener } from "node:http"
import { join } from "node:path"
import { afterEach, expect, test, vi } from "vitest"
import { bridgeSender } from "../../../test/support/bridgeSender"
import { localServer } from "../../../test/support/localServer"
import { scratchFolder } from "../../../test/support/scratchFolder"
import { standInProgram } from "../../../test/support/standIns"
import { allFinished } from "../beforeExit"
import { showFileDialog } from "../system/showFileDialog"
import { readDownload } from "../web/download"
import { fetchLuaSource } from "./fetchLuaSource"
import { fileServices } from "./fileServices"
import { LogDirectoryStore } from "./LogDirectoryStore"
import { LuaLibraryStore } from "./LuaLibraryStore"
import { replaceFile } from "./replaceFile"
import { SnapshotFileService } from "./SnapshotFileService"

vi.mock("node:fs/promises", async load => {
  const files = await load<typeof import("node:fs/promises")>()
  return { ...files, rename: vi.fn(files.rename) }
})

afterEach(() => vi.unstubAllEnvs())

test("a write that fails leaves the old file, and doesn't hold up the next", async () => {
  const file = join(scratchFolder(), "new/settings.json")
  await replaceFile(file, "old")
  await mkdir(`${file}.tmp`)
  await expect(replaceFile(file, "lost")).rejects.toThrow()
  expect(await readFile(file, "utf8")).toBe("old")
  await rm(`${file}.tmp`, { recursive: true })
  await writeFile(`${file}.tmp`, "left over", { mode: 0o644 })
  await replaceFile(file, "new")
  expect([await readFile(file, "utf8"), (await stat(file)).mode & 0o777]).toEqual(["new", 0o600])
})

test("a download that stops halfway ends with its time-out", async () => {
  const stalled = new Response(new ReadableStream({ start: body => body.enqueue(Uint8Array.of(1)) }))
  const limits = { maxBytes: 10, tooLarge: "", signal: AbortSignal.timeout(10) }
  await expect(readDownload(stalled, limits)).rejects.toThrow("timeout")
})

test.each([
  ["logs.getDirectory", "仅主窗口可以保存日志。"],
  ["luaLibrary.load", "仅主窗口可以访问脚本库。"],
  ["openSnapshotFile", "仅主窗口可以访问快照文件。"],
] as const)("%s is not for the video window", async (name, refusal) => {
  await expect(fileServices(scratchFolder())[name]?.(bridgeSender("nimbrelVideo"))).rejects.toThrow(refusal)
})

test.each([
  ["a choice", 'echo "$2"', "--title=$(a title)"],
  ["a cancel", "exit 1", undefined],
  [
    "no display",
    'echo "Gtk-WARNING **: cannot open display: " >&2; exit 1',
    "无法打开系统文件对话框，请确认应用在桌面会话中运行。",
  ],
  ["no program", undefined, "未找到系统文件对话框，请安装 zenity 或 kdialog。"],
])("the system's dialog after %s", async (_name, script, expected) => {
  const folder = scratchFolder()
  if (script) await standInProgram(join(folder, "zenity"), script)
  vi.stubEnv("PATH", folder)
  const chosen = showFileDialog({ kind: "folder", title: "$(a title)", start: folder })
  expect(await chosen.catch(failure => failure.message)).toBe(expected)
})

test.each(["C", "xx_XX.UTF-8"])(
  "where the system speaks %s, its dialog can have a Chinese title",
  async language => {
    const folder = scratchFolder()
    await standInProgram(join(folder, "zenity"), "locale charmap")
    vi.stubEnv("PATH", `${folder}:${process.env.PATH}`)
    vi.stubEnv("LC_ALL", language)
    expect(await showFileDialog({ kind: "folder", title: "", start: folder })).toBe("UTF-8")
  },
)

test("a dialog that is asked for again takes the old one's place, and its answer counts for both", async () => {
  const [programs, chosen] = [scratchFolder(), scratchFolder()]
  // The first one is left open.
  const script = `PATH=/bin:/usr/bin; mkdir "${programs}/open" && exec sleep 60; echo "${chosen}"`
  await standInProgram(join(programs, "zenity"), script)
  vi.stubEnv("PATH", programs)
  const logs = new LogDirectoryStore(join(programs, "folder.json"), () =>
    showFileDialog({ kind: "folder", title: "", start: programs }),
  )
  const first = logs.select()
  await vi.waitFor(() => stat(join(programs, "open")))
  expect(await Promise.all([logs.select(), first])).toEqual([chosen, chosen])
})

const LOG = "2026-01-02-03-04-05.bin"

test("logs of one name never replace each other, and their folder is remembered while it exists", async () => {
  const [settings, folder] = [join(scratchFolder(), "folder.json"), scratchFolder()]
  await new LogDirectoryStore(settings, async () => folder).select()
  const logs = new LogDirectoryStore(settings, async () => undefined)
  expect(await logs.select()).toBeUndefined()
  const saved = await Promise.all([0, 1, 2].map(byte => logs.save(LOG, Uint8Array.of(byte))))
  expect(saved.map(({ name }) => name.slice(19)).sort()).toEqual([" (1).bin", " (2).bin", ".bin"])
  expect(await Promise.all(saved.map(async ({ path }) => [...(await readFile(path))]))).toEqual([
    [0],
    [1],
    [2],
  ])

  // Whoever ends the process waits, and a log that is still being written doesn't pass for a whole one.
  const [later, size] = ["2026-01-02-03-04-06.bin", 2 ** 25]
  let isSaved = false
  void logs.save(later, new Uint8Array(size)).then(() => {
    isSaved = true
  })
  const sizes: number[] = []
  const watch = async () => {
    while (!isSaved)
      sizes.push(
        await stat(join(folder, later)).then(
          found => found.size,
          () => 0,
        ),
      )
  }
  const [isWhole] = await Promise.all([allFinished().then(() => isSaved), watch()])
  expect([isWhole, sizes.filter(seen => seen > 0 && seen < size)]).toEqual([true, []])

  for (const name of [`../${LOG}`, `${LOG}/../../start.sh`]) {
    await expect(logs.save(name, Uint8Array.of(1))).rejects.toThrow("日志文件名无效。")
  }
  await expect(logs.save(LOG, new Uint8Array())).rejects.toThrow("日志数据无效。")
  await rm(folder, { recursive: true })
  await expect(logs.save(LOG, Uint8Array.of(1))).rejects.toThrow("请重新选择日志下载目录。")
})

test("settings and logs are saved although a virus scanner looks at the new file", async () => {
  const folder = scratchFolder()
  const logs = new LogDirectoryStore(join(folder, "folder.json"), async () => folder)
  // What Windows then answers to the first try.
  const refuseOnce = (code: string) =>
    vi.mocked(rename).mockRejectedValueOnce(Object.assign(Error(), { code }))
  refuseOnce("EPERM")
  await logs.select()
  refuseOnce("EBUSY")
  await logs.save(LOG, Uint8Array.of(1))
  expect((await readdir(folder)).sort()).toEqual([LOG, "folder.json"])
})

const script = (more: object = {}) => ({
  id: "1",
  name: "a.LUA",
  text: "",
  title: "",
  description: "",
  ...more,
})

test("a load sees the last of many saves, byte for byte", async () => {
  const library = new LuaLibraryStore(join(scratchFolder(), "library.json"))
  expect(await library.load()).toBeUndefined()
  const texts = Array.from({ length: 50 }, (_, n) =>
    JSON.stringify([script({ text: "你".repeat(999 - n) })], null, 3),
  )
  for (const text of texts) void library.save(text)
  expect(await library.load()).toBe(texts.at(-1))
})

test.each([
  ["no JSON", "[", "脚本库格式无效。"],
  ["too many entries", JSON.stringify(Array(2001).fill(script())), "脚本库包含无效条目。"],
  ["a path as a name", JSON.stringify([script({ name: "../a.lua" })]), "脚本库包含无效条目。"],
  [
    "a script too long in bytes",
    JSON.stringify([script({ text: "你".repeat(174_763) })]),
    "脚本库包含无效条目。",
  ],
])("a library with %s is refused", async (_name, text, refusal) => {
  await expect(new LuaLibraryStore(join(scratchFolder(), "library.json")).save(text)).rejects.toThrow(refusal)
})

/** "/3" is three redirects away from a script. */
const web: RequestListener = ({ url = "" }, response) => {
  const name = url.slice(1).replace(/\.lua$/i, "")
  const redirect = (location: string) => void response.writeHead(302, { location }).end()
  if (Number(name) > 0) return redirect(`/${Number(name) - 1}`)
  if (name === "plain") return redirect("http://host/0")
  const body = {
    0: "return 1",
    page: "\n <!DOCTYPE html>",
    long: "-".repeat(524_289),
    gbk: Uint8Array.of(0xc4, 0xe3),
  }[name]
  response.writeHead(body ? 200 : 404).end(body)
}

test.each([
  ["https://host/5.LUA", "return 1"],
  ["https://host/6.lua", "脚本地址重定向次数过多。"],
  ["https://host/plain.lua", "仅支持不含账号密码的 HTTPS URL。"],
  ["https://me:secret@host/0.lua", "仅支持不含账号密码的 HTTPS URL。"],
  ["https://host/0?.lua", "URL 必须指向 .lua 文件。"],
  ["https://host/missing.lua", "检索失败：HTTP 404"],
  ["https://host/page.lua", "该地址未返回有效的 Lua 文本。"],
  ["https://host/long.lua", "脚本不能超过 512 KiB。"],
  ["https://host/gbk.lua", "not valid"],
])("fetching %s gives %s", async (address, expected) => {
  const origin = await localServer(web)
  const http: typeof fetch = (asked, options) => fetch(origin + new URL(String(asked)).pathname, options)
  expect(await fetchLuaSource(address, http).catch(failure => failure.message)).toContain(expected)
})

test.each([
  ["documents/new.JSON", true],
  ["documents/new.sh", false],
  ["documents/../outside/new.json", false],
  ["documents.json", false],
  ["documents/file-link.json", false],
  ["documents/folder-link/new.json", false],
  ["documents/dangling.json", false],
])("a snapshot for %s is written without a dialog: %s", async (path, isWritten) => {
  const root = scratchFolder()
  const [documents, outside] = [join(root, "documents"), join(root, "outside")]
  await Promise.all([mkdir(documents), mkdir(outside)])
  await writeFile(join(outside, "old.json"), "old")
  await symlink(join(outside, "old.json"), join(documents, "file-link.json"))
  await symlink(join(outside, "missing.json"), join(documents, "dangling.json"))
  await symlink(outside, join(documents, "folder-link"))
  const snapshots = new SnapshotFileService({ documents, userData: join(root, "data") }, async () =>
    join(root, "asked"),
  )
  const saved = await snapshots.saveJsonWithDialog(
    { existingPath: `${root}/${path}`, contents: "{}" },
    "a.json",
  )
  expect(saved?.path).toBe(join(root, isWritten ? path : "asked"))
  expect([await readFile(saved?.path ?? "", "utf8"), await readdir(outside)]).toEqual(["{}", ["old.json"]])
})
