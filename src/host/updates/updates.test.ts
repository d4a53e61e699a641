/*
 * Checks the update path from version order and manifest rules up to whole updates driven through
 * UpdateController. The small tests call one function each, some against a local HTTP server. The
 * whole updates run in a scratch folder with a fake window, host and PowerShell, and a callback
 * plays the user by answering prompts as they arrive. What counts there is the order of recorded
 * events and what remains in the updates folder. The fake PowerShell is a shell line, so those
 * stories need a system that can run one.
 */
import { createHash } from "node:crypto"
import { existsSync } from "node:fs"
import { readdir, readFile, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { afterEach, expect, onTestFinished, test, vi } from "vitest"
import { bridgeSender } from "../../../test/support/bridgeSender"
import { localServer, redirectingServer } from "../../../test/support/localServer"
import { scratchFolder } from "../../../test/support/scratchFolder"
import { standInProgram } from "../../../test/support/standIns"
import { compareSemver } from "./compareSemver"
import { downloadUpdatePackage } from "./downloadUpdatePackage"
import { PortableUpdateHelper } from "./PortableUpdateHelper"
import { UpdateController, updateService } from "./UpdateController"
import { UpdatePrompts } from "./UpdatePrompts"
import {
  fetchUpdateManifest,
  pickUpdateArtifact,
  type UpdateArtifact,
  validateUpdateManifest,
} from "./updateManifest"
import { isUpdateSnoozed } from "./updateSnooze"

// update() points SystemRoot at its scratch folder, which must not leak into the next test.
afterEach(() => vi.unstubAllEnvs())

test("orders versions", () => {
  // Numbers sort below words, "rc" below "rc.9", 9 below 10 although "10" is the smaller text, and
  // a release above its own prereleases. Sorting starts from the reversed list, so a comparison
  // that does nothing fails.
  const rising = ["1.2.3-1", "1.2.3-alpha", "1.2.3-rc", "1.2.3-rc.9", "1.2.3-rc.10", "1.2.3", "1.10.0"]
  expect(rising.toReversed().sort(compareSemver)).toEqual(rising)
  // A leading zero is ignored in a prerelease number, but refused in the main version below.
  expect(compareSemver("1.0.0-01", "1.0.0-1")).toBe(0)
  for (const wrong of ["01.2.3", "1.2", "1.2.3+build"]) {
    expect(() => compareSemver(wrong, "1.0.0")).toThrow("版本号无效。")
  }
})

/**
 * Plain ASCII, so its length of 13 is also its size in bytes, which the manifest declares.
 */
const PACKAGE = "a new program"
const LINUX = {
  platform: "linux",
  arch: "x64",
  kind: "AppImage",
  file: "releases/1.1.0/corvane.AppImage",
  size: PACKAGE.length,
  sha256: createHash("sha256").update(PACKAGE).digest("hex"),
}
/**
 * Keeps the size and digest of LINUX, so the same served bytes are a valid package on both
 * systems.
 */
const WINDOWS = {
  ...LINUX,
  platform: "win32",
  arch: "universal",
  kind: "portable",
  file: "releases/1/new.exe",
}
/**
 * Version 1.1.0 is newer than the 1.0.0 of the host in update(). Takes loose objects so that tests
 * can pass malformed packages.
 */
const manifest = (...artifacts: object[]) => ({ schema: 1, version: "1.1.0", notes: "", artifacts })

// Each value breaks a single rule, so the message shows which check refused it. "dmg" is a known
// kind and passes the check of the package alone; only the comparison with its platform fails.
test.each([
  [{ ...manifest(), schema: 2 }, "更新清单无效。"],
  [manifest({ ...LINUX, file: "releases/../a.AppImage" }), "更新包信息无效。"],
  [manifest({ ...LINUX, file: "releases/1/%2e%2e/a.AppImage" }), "更新包信息无效。"],
  [manifest({ ...LINUX, sha256: LINUX.sha256.toUpperCase() }), "更新包信息无效。"],
  [manifest({ ...WINDOWS, kind: "dmg" }), "更新包平台不匹配。"],
  [manifest(LINUX, LINUX), "更新包重复。"],
])("refuses manifest %#", (value, message) => {
  expect(() => validateUpdateManifest(value)).toThrow(message)
})

test("takes no manifest from another address, and none of any length", async () => {
  const text = JSON.stringify(manifest(LINUX))
  await expect(fetchUpdateManifest(await redirectingServer(text))).rejects.toThrow("fetch failed")
  // Padded with spaces to one byte over the limit of 65,536. Trailing spaces are valid JSON, so
  // nothing but the length can cause the refusal.
  const long = await localServer((_request, response) => response.end(text.padEnd(65_537)))
  await expect(fetchUpdateManifest(long)).rejects.toThrow("更新清单过大。")
})

test("takes no package from another address, and none that declares another size", async () => {
  const folder = scratchFolder()
  const download = (origin: string) =>
    downloadUpdatePackage(origin, {
      artifact: LINUX as UpdateArtifact,
      target: join(folder, "package"),
      onProgress() {},
      cancel: new AbortController().signal,
    })
  await expect(download(await redirectingServer(PACKAGE))).rejects.toThrow("fetch failed")
  // Sends 12 of the 13 declared bytes. The empty folder afterwards shows that neither failed
  // download leaves a partial file.
  const short = await localServer((_request, response) => response.end(PACKAGE.slice(1)))
  await expect(download(short)).rejects.toThrow("更新包大小不符。")
  expect(await readdir(folder)).toEqual([])
})

// In turn a relative path, a file that is no .exe, and the very file that the update would be
// copied from.
test.each(["old.exe", "/programs/old.dll", "/updates/new.exe"])("replaces no %s", async target => {
  const update = { source: "/updates/new.exe", target, sha256: LINUX.sha256, folder: scratchFolder() }
  await expect(PortableUpdateHelper(update)).rejects.toThrow("无法定位原便携版 EXE，请从正式便携版启动。")
})

test("prefers the package made for the processor", () => {
  const both = validateUpdateManifest(manifest(WINDOWS, { ...WINDOWS, arch: "x64" }))
  // arm64 has no package of its own here and falls back to the universal one.
  expect(["x64", "arm64"].map(arch => pickUpdateArtifact(both, "win32", arch)?.arch)).toEqual([
    "x64",
    "universal",
  ])
})

test("a snooze holds for a week at most", () => {
  // With the clock at 0, a reminder due now no longer holds, day 7 is just inside the limit, and
  // day 8 is too far ahead to be believed.
  expect([0, 1, 7, 8].map(days => isUpdateSnoozed(days * 86_400_000, 0))).toEqual([false, true, true, false])
})

test("a prompt takes only an answer that it offered", async () => {
  let id = ""
  const prompts = new UpdatePrompts(message => {
    id = message.id
  })
  // The message must go out during this call, since the next lines already use its id.
  const asked = prompts.ask({ title: "", detail: "", buttons: ["yes", "no"] })
  prompts.take({ id: "earlier", response: 0, checkboxChecked: true })
  // Two buttons have the numbers 0 and 1, so 2 was never offered. Had this answer or the earlier
  // one counted, the box would be ticked in the result; instead, closing answers with the last
  // button and no tick.
  prompts.take({ id, response: 2, checkboxChecked: true })
  prompts.close()
  expect(await asked).toEqual({ id, response: 1, checkboxChecked: false })
})

/**
 * A field left out means the ordinary case: Linux, the right package, a page that agrees, and a
 * user who waits.
 */
type Story = {
  readonly platform?: string
  /** What the service sends as the package. */
  readonly sent?: string
  /** The page's answers to whether the application may restart. Later ones are yes. */
  readonly reasons?: string[]
  /** The user presses the first button of every prompt, but does this during the download. */
  readonly meanwhile?: "cancel" | "reload"
  /**
   * Shell commands that the fake PowerShell runs in place of the real script.
   */
  readonly installer?: string
}

/** Tells what the user saw after the offer and what the host did, and which files are left. */
async function update({ platform = "linux", sent = PACKAGE, reasons = [], meanwhile, installer }: Story) {
  const folder = scratchFolder()
  const portableExecutable = join(folder, "old.exe")
  await writeFile(portableExecutable, "")
  vi.stubEnv("SystemRoot", folder)
  const powerShell = join(folder, "System32/WindowsPowerShell/v1.0/powershell.exe")
  // Changes to the folder of the seventh argument first, so that files such as "ready" and
  // "result.txt" are written there.
  await standInProgram(powerShell, `cd "$(dirname "$7")"; ${installer}`)
  const events: string[] = []
  let reload = () => {}
  const window = {
    // Each question uses up one answer, and an empty text means yes. The position of "busy" in the
    // list therefore decides at which question the update stops.
    evaluate: async () => reasons.shift() ?? "",
    setProgress() {},
    onClosed() {},
    onNewPage(listener: () => void) {
      reload = listener
    },
  }
  const host = {
    version: "1.0.0",
    userDataFolder: folder,
    serviceOrigin: "https://service.example",
    packaged: { platform, arch: "x64", resourcesFolder: "", portableExecutable },
    // Any address but the manifest's gets the package. The manifest offers both systems, and the
    // platform of the host decides between them.
    http: async (address: unknown) =>
      String(address).endsWith("latest.json") ? Response.json(manifest(LINUX, WINDOWS)) : new Response(sent),
    // Records the content rather than the path, which proves that the file was complete when it
    // was opened.
    openFile: async (path: string) => void events.push(`opened ${await readFile(path)}`),
    showFile() {},
    quit: () => void events.push("quit"),
  }
  const controller = new UpdateController(window, host, message => {
    const press = () => controller.prompts.take({ id: message.id, response: 0, checkboxChecked: false })
    if (message.kind === "progress" && meanwhile) ({ cancel: press, reload })[meanwhile]()
    // A prompt with a percentage is neither recorded nor answered here; only the line above can
    // interrupt a download.
    if (message.kind !== "prompt" || message.percent !== undefined) return
    // A single button marks a plain notice, whose detail tells the outcome. Questions are recorded
    // by title.
    events.push(message.buttons.length === 1 ? message.detail : message.title)
    press()
  })
  onTestFinished(() => controller.close())
  await controller.check(true)
  const updates = join(folder, "updates")
  // The first event is the offer, the same in every story. A missing updates folder counts as
  // nothing left.
  return { events: events.slice(1), left: existsSync(updates) ? (await readdir(updates)).length : 0 }
}

const FAILED = "检查或安装更新失败："
const READY = { platform: "win32", installer: "echo ready > ready" }

// The last number is how many entries stay in the updates folder. The changed byte keeps the
// length at 13, so only the digest can reveal it, while the extra byte makes 14 and exceeds the
// declared size.
test.each<[string, Story, string[], number]>([
  [
    "a good package",
    {},
    [`opened ${PACKAGE}`, "更新包已下载并校验，已打开安装界面。请按系统提示完成安装。"],
    1,
  ],
  ["work going on", { reasons: ["busy"] }, ["busy"], 0],
  ["a changed byte", { sent: "a new progrem" }, [`${FAILED}更新包校验失败，原版本未改动。`], 0],
  ["a byte too many", { sent: `${PACKAGE}!` }, [`${FAILED}更新包超过声明大小。`], 0],
  ["a cancel", { meanwhile: "cancel" }, [], 0],
  ["a reload", { meanwhile: "reload" }, [], 0],
  ["an installer that is ready", READY, ["更新已就绪", "quit"], 1],
  [
    "work begun during the download",
    { ...READY, reasons: ["", "busy"], installer: "exit 1" },
    ["更新已就绪", "busy"],
    1,
  ],
  [
    "work begun while the installer starts",
    { ...READY, reasons: ["", "", "busy"] },
    ["更新已就绪", "busy"],
    1,
  ],
  [
    "an installer that refuses",
    { ...READY, installer: "printf no > result.txt" },
    ["更新已就绪", `${FAILED}no`],
    1,
  ],
  [
    "a launcher that fails",
    { ...READY, installer: "printf no; exit 1" },
    ["更新已就绪", `${FAILED}更新助手退出：no`],
    1,
  ],
])("an update with %s", { timeout: 40_000 }, async (_name, story, events, left) => {
  expect(await update(story)).toEqual({ events, left })
})

/** The user puts every offer off, and ticks its box. */
function hesitantUser(version: string) {
  const window = { ...bridgeSender().window, evaluate: async () => "", setProgress() {}, onNewPage() {} }
  const host = {
    version,
    userDataFolder: scratchFolder(),
    serviceOrigin: "https://service.example",
    packaged: { platform: "linux", arch: "x64", resourcesFolder: "", portableExecutable: undefined },
    http: async () => Response.json(manifest(LINUX)),
    openFile: async () => {},
    showFile() {},
    quit() {},
  }
  const seen: string[] = []
  const controller = new UpdateController(window, host, message => {
    if (message.kind !== "prompt") return
    // Only an offer has a snooze box, so titles stand for offers and details for other notices.
    seen.push(message.snooze ? message.title : message.detail)
    controller.prompts.take({ id: message.id, response: message.buttons.length - 1, checkboxChecked: true })
  })
  onTestFinished(() => controller.close())
  return { window, controller, seen }
}

// One version equals the manifest's and one is newer. The single notice at the end shows that the
// refused call displayed nothing.
test.each(["1.1.0", "1.2.0"])("1.1.0 is no update for %s, and only its own window may ask", async version => {
  const { window, controller, seen } = hesitantUser(version)
  const { "updates.check": check } = updateService(() => controller)
  await expect(check?.(bridgeSender())).rejects.toThrow("更新操作仅允许主窗口。")
  await check?.({ ...bridgeSender(), window })
  expect(seen).toEqual([`当前已是最新版本（${version}）。`])
})

test("a snooze silences only the checks that nobody asked for", async () => {
  const { controller, seen } = hesitantUser("1.0.0")
  const offersAfter = (manual: boolean) => controller.check(manual).then(() => seen.length)
  // The counts add up: the first check offers and is snoozed, the second stays silent, and the
  // third offers again because the user asked. The awaits run one after another, as the snooze
  // requires.
  expect([await offersAfter(false), await offersAfter(false), await offersAfter(true)]).toEqual([1, 1, 2])
})
