import { afterEach, beforeAll, describe, expect, test, vi } from "vitest"
import { meetVehicle } from "../../../test/support/meetVehicle"
import { loadWorkbookFromDisk } from "../../../test/support/workbook"
import { readFileMessage } from "../../../test/vehicle/files"
import { ScriptingController } from "./ScriptingController"
import { type ScriptingHost, ScriptLibrary } from "./ScriptLibrary"
import { SAMPLE_SCRIPTS } from "./sampleScripts"
import { scriptFiles } from "./scriptFiles"
import { uploadScript } from "./vehicleScripts"

beforeAll(loadWorkbookFromDisk)
afterEach(() => vi.unstubAllGlobals())

function disk(stored?: unknown) {
  let ids = 0
  const host = {
    stored,
    load: async () => host.stored,
    save: async (entries: unknown) => {
      host.stored = entries
    },
    nextId: () => `id-${++ids}`,
    now: () => 5,
  }
  return host satisfies ScriptingHost
}

describe("on the vehicle", () => {
  async function meet(files: Record<string, string> = {}) {
    const meeting = await meetVehicle({ files, parameters: { SCR_ENABLE: ["INT8", 0] } })
    const scripts = new ScriptingController(disk(), async () => {})
    scripts.attach(meeting.runtime)
    scripts.setActive(true)
    const done = async <Value>(work: Promise<Value>) =>
      (await Promise.all([work, meeting.clock.passAsync(1000, 1)]))[0]
    const card = () =>
      Object.fromEntries(
        [...meeting.vehicle.files].map(([path, bytes]) => [path, new TextDecoder().decode(bytes)]),
      )
    return { ...meeting, scripts, done, card }
  }

  test("an upload makes the directories, replaces only when told to, and leaves one spelling", async () => {
    const { scripts, vehicle, done, card } = await meet()
    await done(scripts.upload("test.lua", "old"))
    expect([...vehicle.directories]).toEqual(["/APM", "/APM/scripts"])
    expect(await done(scripts.prepareUpload("Test.lua", "new"))).toBe(true)
    await expect(done(scripts.upload("Test.lua", "new"))).rejects.toThrow("飞控已存在同名文件，请确认覆盖。")
    await done(scripts.upload("Test.lua", "new", true))
    expect(card()).toEqual({ "/APM/scripts/Test.lua": "new" })
    expect(scripts.getSnapshot().installed).toMatchObject([{ name: "Test.lua", sizeBytes: 3 }])
  })

  test("a card that keeps the old spelling for the new script doesn't lose it", async () => {
    const card = {
      listRemoteDirectory: async () => [
        { name: "test.lua", path: "/scripts/test.lua", kind: "file" as const },
      ],
      createRemoteDirectory: vi.fn(),
      uploadRemoteFile: vi.fn(),
      deleteRemotePath: vi.fn(),
    }
    await uploadScript(
      card,
      { dir: "/scripts", name: "Test.lua", bytes: new Uint8Array(1), overwrite: true },
      () => {},
    )
    expect(card.deleteRemotePath).not.toHaveBeenCalled()
  })

  test("a link that is cut during an upload leaves the old script", async () => {
    const { scripts, vehicle, done, card } = await meet({ "/APM/scripts/a.lua": "old" })
    void vehicle
      .nextHeard("FILE_TRANSFER_PROTOCOL", asked => readFileMessage(asked).offset === 400)
      .then(() => vehicle.hangUp())
    await expect(done(scripts.upload("a.lua", "-".repeat(2000), true))).rejects.toThrow()
    expect(card()["/APM/scripts/a.lua"]).toBe("old")
    expect(scripts.getSnapshot().busy).toBe("")
  })

  test("deletes only a script in the directory, and only when the user has agreed", async () => {
    const files = { "/APM/scripts/a.lua": "", "/APM/scripts/a.txt": "", "/APM/b.lua": "" }
    const { scripts, done, card } = await meet(files)
    await expect(scripts.remove("a.lua")).rejects.toThrow("删除需要确认。")
    await expect(scripts.remove("a.txt", true)).rejects.toThrow("只能删除 Lua 文件。")
    await expect(scripts.remove("../b.lua", true)).rejects.toThrow("请输入有效文件名")
    await done(scripts.remove("a.lua", true))
    expect(Object.keys(card())).toEqual(["/APM/scripts/a.txt", "/APM/b.lua"])
  })

  test("an upload that outlives its link writes nothing", async () => {
    const { scripts, runtime, done, card } = await meet()
    const upload = scripts.upload("a.lua", "new")
    scripts.attach(runtime)
    await expect(done(upload)).rejects.toThrow("连接或脚本目录已变化，请重新操作。")
    expect(card()).toEqual({})
  })

  test("the engine is restarted only once it is switched on, and nothing is touched while armed", async () => {
    const { scripts, vehicle, clock, done, card } = await meet({ "/APM/scripts/a.lua": "old" })
    const commands = () => vehicle.heard("COMMAND_LONG").filter(({ command }) => command === 42701)
    await expect(done(scripts.command("restart"))).rejects.toThrow("请先启用 Lua 并重启飞控。")
    await done(scripts.setEnabled(true))
    expect(scripts.getSnapshot().rebootRequired).toBe(true)
    await done(scripts.command("restart"))
    await done(scripts.command("stop"))
    vehicle.armed = true
    await clock.passAsync(1100)
    for (const work of [
      () => scripts.command("stop"),
      () => scripts.remove("a.lua", true),
      () => scripts.upload("b.lua", "x"),
    ])
      await expect(work()).rejects.toThrow("飞控已解锁，请先上锁。")
    expect(commands().map(({ params }) => (params as number[])[0])).toEqual([3, 2])
    expect(Object.keys(card())).toEqual(["/APM/scripts/a.lua"])
  })
})

describe("the library", () => {
  const open = (host: ScriptingHost) => new ScriptLibrary(host, SAMPLE_SCRIPTS, () => {})
  const draft = { name: "z.lua", title: "Z", description: "", text: "print(1)", personal: false }

  test("keeps a copy before the samples, replaces it by its id, and never changes a sample", async () => {
    const host = disk()
    const first = await open(host).saveCopy(draft)
    const library = open(host)
    await library.saveCopy({ ...first, text: "print(2)" })
    expect(library.getSnapshot().entries).toMatchObject([
      { id: "id-1", text: "print(2)" },
      { id: "sample-led" },
      { id: "sample-camera" },
    ])
    await expect(library.saveCopy({ ...draft, id: "sample-led" })).rejects.toThrow(
      "公共脚本请另存为个人副本。",
    )
    await expect(library.removeLocal("sample-led")).rejects.toThrow("验证样例保留在仓库中。")
    host.save = () => Promise.reject(new Error("The disk is full"))
    await expect(library.removeLocal("id-1")).rejects.toThrow("The disk is full")
    expect(library.getSnapshot().entries).toHaveLength(3)
  })

  test.each([[null], [{}], [[{ ...draft, id: "a", title: undefined }]]])(
    "never writes over %j",
    async stored => {
      const host = disk(stored)
      await expect(open(host).saveCopy(draft)).rejects.toThrow(
        "本地仓库读取或初始化失败：Error: 本地脚本库格式错误",
      )
      expect(host.stored).toBe(stored)
    },
  )
})

describe("fetching", () => {
  test("takes the file itself where a code host's page is given", async () => {
    vi.stubGlobal("fetch", async (address: string) => new Response(`-- ${address}`))
    expect(
      await scriptFiles.retrieve(" https://github.com/o/r/blob/main/dir/x%201.lua?plain=1#L3 "),
    ).toMatchObject({
      name: "x 1.lua",
      text: "-- https://raw.githubusercontent.com/o/r/main/dir/x%201.lua",
      origin: "https://github.com/o/r/blob/main/dir/x%201.lua?plain=1",
    })
  })

  test.each([
    ["http://example.org/x.lua", "", "请使用不含账号密码的 HTTPS"],
    ["https://me@example.org/x.lua", "", "请使用不含账号密码的 HTTPS"],
    ["https://github.com/o/r/tree/main/x.lua", "", "请复制 GitHub 中具体"],
    ["https://example.org/..%2Fx.lua", "", "URL 必须指向一个 .lua 文件。"],
    ["https://example.org/page.lua", "\n<!DOCTYPE html>", "该地址未返回有效的 Lua 文本。"],
    ["https://example.org/long.lua", "-".repeat(524_289), "脚本不能超过 512 KiB。"],
  ])("refuses %s", async (address, body, text) => {
    vi.stubGlobal("fetch", async () => new Response(body))
    await expect(scriptFiles.retrieve(address)).rejects.toThrow(text)
  })
})
