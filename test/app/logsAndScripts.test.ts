// A user fetches a flight's log, prepares the next one, puts a script on the vehicle and watches the link.
import { mkdtemp, readdir, readFile, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterAll, beforeAll, expect, test } from "vitest"
import { LogBuilder } from "../support/LogBuilder"
import { ScriptedVehicle } from "../vehicle/ScriptedVehicle"
import { type Application, startApplication } from "./startApplication"
import { stepsOf } from "./steps"
import { connectVehicle, openPage, switchExpertMode, writesHeard } from "./user"

const flight = new LogBuilder().define(9, "GPS", "BHI", "Status,GWk,GMS")
for (let fix = 0; fix < 2000; fix++) flight.add("GPS", 3, 2200, fix * 200)
const vehicle = new ScriptedVehicle({
  parameters: {
    LOG_BITMASK: 176126,
    LOG_FILE_RATEMAX: 0,
    INS_LOG_BAT_MASK: 0,
    INS_LOG_BAT_OPT: 0,
    INS_LOG_BAT_CNT: 1024,
  },
  logs: [{ id: 1, bytes: flight.build(), open: true }],
})
let app: Application
let folder: string
let switchOff: () => Promise<void>
const { downloadLog, writeSpectrumSettings } = stepsOf(() => app.page)
const press = (name: string) => app.page.getByRole("button", { name, exact: true }).first().click()

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "corvane-logs-"))
  app = await startApplication({ environment: { TZ: "Asia/Shanghai" } })
  await writeFile(join(app.userDataFolder, "log-download-directory.json"), JSON.stringify(folder))
  switchOff = await connectVehicle(app.page, vehicle)
})

afterAll(async () => {
  await app.close()
  await switchOff()
  await rm(folder, { recursive: true })
})

test("the log of the flight just made is saved whole, under its local start time", async () => {
  await openPage(app.page, "日志记录")
  await downloadLog()
  expect(await readdir(folder)).toEqual(["2022-03-06-07-59-42.bin"])
  expect((await readFile(join(folder, "2022-03-06-07-59-42.bin"))).equals(flight.build())).toBe(true)
})

test("the switch records the link, and saves the recording beside the logs", async () => {
  const recording = app.page.getByRole("switch", { name: "地面站 tlog 记录" })
  await recording.click()
  await app.page.getByText(/正在记录 · [1-9]/).waitFor()
  await recording.click()
  await app.page.getByText("已保存").waitFor()
  expect((await readdir(folder)).filter(name => name.endsWith(".tlog"))).toHaveLength(1)
})

test("what is recorded stays as it was when a tick is put back, although its message was lost", async () => {
  const { page } = app
  await openPage(page, "日志记录")
  await page.getByText("选择记录内容").click()
  const option = page.getByRole("checkbox", { name: "LOG_BITMASK bit 0" })
  vehicle.whenHearing("PARAM_SET", { lose: true, times: 1 })
  const before = writesHeard(vehicle).length
  for (const isTicked of [true, false]) {
    await option.dispatchEvent("click")
    expect(await option.isChecked()).toBe(isTicked)
  }
  await page.getByText("飞控未确认 LOG_BITMASK 的新值").waitFor()
  await option.and(page.locator(":enabled")).waitFor()
  expect(writesHeard(vehicle).slice(before)).toEqual(["LOG_BITMASK=176127"])
  expect(vehicle.parameters.get("LOG_BITMASK")?.value).toBe(176126)
})

test("the log review writes the settings that a spectrum needs", async () => {
  await openPage(app.page, "日志解析")
  const before = writesHeard(vehicle).length
  await writeSpectrumSettings()
  expect(writesHeard(vehicle).slice(before)).toEqual([
    "LOG_BITMASK=2242261",
    "LOG_FILE_RATEMAX=0",
    "INS_LOG_BAT_MASK=1",
    "INS_LOG_BAT_OPT=5",
    "INS_LOG_BAT_CNT=2048",
  ])
})

test("a changed sample replaces the script on the vehicle only when the user says so, and is kept", async () => {
  const { page } = app
  const onCard = () => new TextDecoder().decode(vehicle.files.get("/APM/scripts/leds_on_a_switch.lua"))
  await openPage(page, "Lua 脚本")
  await press("上传")
  await page.locator("[data-delete]:enabled").waitFor()
  await press("说明与编辑")
  await page.getByLabel("Lua 源码").fill("print(2)")
  await press("上传到飞控")
  await press("取消")
  await press("另存个人副本")
  await page.getByText("已保存到本地仓库并置顶。").waitFor()
  expect(onCard()).toContain("NTF_LED_BRIGHT")
  await press("上传到飞控")
  await press("覆盖并上传")
  await page.getByText("已上传到飞控。").waitFor()
  await page.getByLabel("Lua 源码").fill("print(3)")
  await page.keyboard.press("Escape")
  await press("继续编辑")
  await page.getByLabel("Lua 源码").fill("print(2)")
  await press("关闭编辑器")
  expect(onCard()).toBe("print(2)")
  const library = JSON.parse(await readFile(join(app.userDataFolder, "lua-library.json"), "utf8"))
  expect(library).toMatchObject([
    { id: "sample-led" },
    { id: "sample-camera" },
    { personal: true, text: "print(2)" },
  ])
})

test("the inspector finds and plots a field, and asks before it switches off what other screens need", async () => {
  const { page } = app
  await switchExpertMode(page, true)
  await openPage(page, "MAVLink 检查器")
  await page.getByRole("searchbox", { name: "搜索1:1 接收消息" }).fill("yawRad")
  await press("绘制")
  await page.locator(".inspector-plot polyline").waitFor({ state: "attached" })
  await press("禁用")
  // Other streams may just be asked for again.
  const asked = vehicle.nextHeard(
    "COMMAND_LONG",
    ({ command, params }) => command === 511 && String(params).startsWith("30,"),
  )
  await press("确认禁用")
  expect((await asked).params).toEqual([30, -1, 0, 0, 0, 0, 0])
})

test("the end of the link takes neither an edited script nor what the inspector has heard", async () => {
  const { page } = app
  await openPage(page, "Lua 脚本")
  await press("说明与编辑")
  await page.getByLabel("Lua 源码").fill("print(4)")
  await page.evaluate(() => corvaneLive?.disconnect())
  await page.getByText("连接已变化。").waitFor()
  await press("保存本地修改")
  await page.getByText("已保存到本地仓库并置顶。").waitFor()
  await press("关闭编辑器")
  expect(await readFile(join(app.userDataFolder, "lua-library.json"), "utf8")).toContain("print(4)")
  await openPage(page, "MAVLink 检查器")
  await page.locator("[data-message]").first().waitFor()
})
