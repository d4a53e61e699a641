// The file manager against the scripted vehicle's storage card.
import { expect, test } from "vitest"
import { linkVehicle } from "../../../test/support/meetVehicle"
import type { ScriptedVehicle } from "../../../test/vehicle/ScriptedVehicle"
import type { DownloadEnd } from "../../ui/download"
import { FileManagerModel } from "./FileManagerModel"

const FILES = {
  "@SYS/tasks.txt": "tasks",
  "/APM/scripts/a.lua": "print(1)",
  "/APM/scripts/lib/b.lua": "print(2)",
  "/APM/scripts/lib/c.lua": "print(3)",
}

async function openFiles(end: DownloadEnd = "saved") {
  const meeting = await linkVehicle({ version: [4, 7, 2, 255], files: FILES })
  const { clock, runtime } = meeting
  const saved: string[] = []
  const files = new FileManagerModel({
    createAbort: () => new AbortController(),
    async saveFile(name, bytes) {
      saved.push(`${name} ${bytes.length}`)
      return end
    },
  })
  files.attach(runtime)
  files.setExpertMode(true)
  files.setActive(true)
  /** Lets an action run to its end, and gives its refusal or what the screen shows then. */
  const run = async (action: () => Promise<void>): Promise<string> => {
    let refusal = ""
    const running = Promise.resolve()
      .then(action)
      .catch((error: Error) => {
        refusal = error.message
      })
    await clock.passAsync(5000)
    await running
    const { error, notice } = files.getSnapshot()
    return refusal || error || notice
  }
  await run(async () => {})
  return { ...meeting, files, saved, run }
}

const namesOn = (vehicle: ScriptedVehicle) => [...vehicle.files.keys()].filter(path => path.startsWith("/"))

test("the first folder opens by itself, and a file in it can be saved", async () => {
  const { files, saved, run } = await openFiles()
  expect(files.getSnapshot()).toMatchObject({ path: "@SYS", loaded: true })
  expect(files.getSnapshot().entries.map(({ name }) => name)).toEqual(["tasks.txt"])
  expect(await run(() => files.download("@SYS/tasks.txt"))).toBe("已下载 tasks.txt")
  expect(saved).toEqual(["tasks.txt 5"])
})

test.each<[DownloadEnd, string]>([
  ["not saved", ""],
  ["handed over", "已交给浏览器下载：tasks.txt"],
])("a file that was %s is not said to be there", async (end, notice) => {
  const { files, run } = await openFiles(end)
  expect(await run(() => files.download("@SYS/tasks.txt"))).toBe(notice)
})

test("a cancelled download saves nothing, and says only that", async () => {
  const { files, saved, clock, vehicle } = await openFiles()
  vehicle.files.set("@SYS/tasks.txt", new Uint8Array(500_000))
  const download = files.download("@SYS/tasks.txt")
  await clock.passAsync(200)
  files.cancelTransfer()
  expect(files.getSnapshot()).toMatchObject({ notice: "正在取消下载…" })
  await clock.passAsync(1000)
  await download
  expect(files.getSnapshot()).toMatchObject({ busy: "", error: "下载已取消。", notice: "" })
  expect(saved).toEqual([])
})

test("files are uploaded, renamed and deleted with all that is in a folder", async () => {
  const { files, run, vehicle } = await openFiles()
  vehicle.directories.add("/APM/scripts/lib")
  await run(() => files.navigate("/APM/scripts"))
  const bytes = async () => new Uint8Array(700)
  expect(await run(() => files.upload("a.lua", bytes))).toBe("目标名称已存在，请刷新目录并确认覆盖文件。")
  expect(await run(() => files.upload("a.lua", bytes, true))).toBe("已上传 a.lua")
  expect(vehicle.files.get("/APM/scripts/a.lua")).toHaveLength(700)
  expect(await run(() => files.rename("/APM/scripts/a.lua", "z.lua"))).toBe("已重命名为 z.lua")
  expect(await run(() => files.remove("/APM/scripts/lib"))).toBe("已删除 lib")
  expect(namesOn(vehicle)).toEqual(["/APM/scripts/z.lua"])
})

test("a missing folder is made with the letters that the card has", async () => {
  const { files, run, vehicle } = await openFiles()
  expect(await run(() => files.navigate("/apm/New/deep"))).toBe("文件或目录不存在")
  expect(files.getSnapshot().missingDirectory).toBe("/apm/New/deep")
  expect(await run(() => files.createMissingDirectory("/apm/New/deep"))).toBe("目录已就绪：/APM/New/deep")
  expect([...vehicle.directories]).toEqual(["/APM/New", "/APM/New/deep"])
})

test("an armed vehicle's files can be read, but not changed", async () => {
  const { files, run, vehicle, clock } = await openFiles()
  vehicle.armed = true
  await clock.passAsync(1500)
  await run(() => files.navigate("/APM/scripts"))
  expect(files.getSnapshot().entries).toHaveLength(2)
  const refusal = "请先将飞控上锁，再修改文件或格式化存储器。"
  expect(await run(() => files.remove("/APM/scripts/a.lua"))).toBe(refusal)
  expect(await run(() => files.format())).toBe(refusal)
  expect(namesOn(vehicle)).toHaveLength(3)
})

test("an upload tells how far it is, and a cancelled one leaves nothing behind", async () => {
  const { files, run, vehicle, clock } = await openFiles()
  await run(() => files.navigate("/APM/scripts"))
  const before = namesOn(vehicle)
  const upload = files.upload("a.lua", async () => new Uint8Array(100_000), true)
  await clock.passAsync(1000)
  const { progress } = files.getSnapshot()
  expect(progress?.totalBytes).toBe(100_000)
  expect(progress?.bytesReceived).toBeGreaterThan(0)
  files.cancelTransfer()
  expect(files.getSnapshot().notice).toBe("正在取消上传…")
  await clock.passAsync(2000)
  await upload
  expect(files.getSnapshot()).toMatchObject({ busy: "", notice: "", error: "上传已取消。原文件未改动。" })
  expect(namesOn(vehicle)).toEqual(before)
})

test("a lost link ends an upload, and says that nobody knows what became of it", async () => {
  const { files, vehicle, clock, run } = await openFiles()
  await run(() => files.navigate("/APM/scripts"))
  const upload = files.upload("new.lua", async () => new Uint8Array(100_000))
  await clock.passAsync(200)
  expect(files.getSnapshot().busy).toBe("上传 new.lua")
  vehicle.hangUp()
  await clock.passAsync(5000)
  await upload
  expect(files.getSnapshot()).toMatchObject({ busy: "", error: "连接已断开，当前操作结果无法确认。" })
})

test("a deletion begun on one vehicle stops before the next, whose folder is listed anew", async () => {
  const { files, vehicle, clock, run } = await openFiles()
  vehicle.directories.add("/APM/scripts/lib")
  await run(() => files.navigate("/APM/scripts"))
  const asked = files.getSnapshot().session
  vehicle.refuseFile = operation => {
    if (operation === "remove") vehicle.exchange({ uid: 50 }, 8000)
    return 0
  }
  const removal = files.remove("/APM/scripts/lib")
  await clock.passAsync(20_000)
  await removal
  expect(namesOn(vehicle)).toEqual(["/APM/scripts/a.lua", "/APM/scripts/lib/c.lua"])
  expect(files.getSnapshot()).toMatchObject({
    busy: "",
    path: "@SYS",
    error: "连接已断开，当前操作结果无法确认。",
  })
  expect(files.getSnapshot().session).not.toBe(asked)
})

test("a mere silence leaves the list alone, and only another vehicle's files are listed anew", async () => {
  const { files, vehicle, clock, run } = await openFiles()
  await run(() => files.navigate("/APM/scripts"))
  const { entries } = files.getSnapshot()
  vehicle.silent = true
  vehicle.later(() => (vehicle.silent = false), 8000)
  await clock.passAsync(12_000)
  expect(files.getSnapshot()).toMatchObject({ path: "/APM/scripts", entries, connected: true, error: "" })
  vehicle.exchange({ uid: 50 }, 8000)
  await clock.passAsync(20_000)
  expect(files.getSnapshot()).toMatchObject({ path: "@SYS", loaded: true, error: "" })
})

test.each([
  ["/APM/../x", "请使用目录按钮导航，路径不能包含 . 或 ..。"],
  ["APM/LOGS", "请选择飞控内部目录或 SD 卡 / 闪存目录。"],
  ["@OTHER/x", "请选择飞控内部目录或 SD 卡 / 闪存目录。"],
  ["/a\tb", "目录路径无效。"],
  [`/${"字".repeat(80)}`, "文件路径超过 MAVFTP 的 238 字节限制。"],
])("the path %j is refused", async (path, refusal) => {
  const { files, run } = await openFiles()
  expect(await run(() => files.navigate(path))).toBe(refusal)
})
