// A builder sets up a quad on the bench: its frame, its motors, its outputs.

import { readFileSync } from "node:fs"
import { afterAll, afterEach, beforeAll, expect, test } from "vitest"
import { readTlog } from "../support/readTlog"
import { motorCommandsHeard, quadParameters } from "../vehicle/motors"
import { loseEcho } from "../vehicle/parameters"
import { ScriptedVehicle } from "../vehicle/ScriptedVehicle"
import { FrameReader } from "../vehicle/wire"
import { type Application, startApplication } from "./startApplication"
import { connectSimulated, connectVehicle, openPage, switchExpertMode, userOf, writesHeard } from "./user"

const PATIENTLY = { timeout: 15_000 }

const startAsUser = () => startApplication({ hostScript: "tools/start.mjs" })
let app: Application
let switchOff: (() => Promise<void>) | undefined
beforeAll(async () => {
  app = await startAsUser()
})
afterEach(async () => {
  await switchOff?.()
  switchOff = undefined
})
afterAll(() => app.close())

const { press } = userOf(() => app.page)
const propellers = () => app.page.getByLabel("桨叶已移除")

async function openMotors(vehicle: ScriptedVehicle): Promise<void> {
  await switchOff?.()
  switchOff = await connectVehicle(app.page, vehicle)
  await openPage(app.page, "电机混控")
  await propellers().check()
}

async function plan(): Promise<string[]> {
  const changes = app.page.locator("dialog .changes li")
  await changes.first().waitFor()
  return (await changes.allTextContents()).map(text => text.trim())
}

test("DShot600 brings its companions, takes them along again, and is written", async () => {
  const { page } = app
  await connectSimulated(page)
  await openPage(page, "电机混控")
  await propellers().check()
  const choose = (label: string) => page.locator("#param-MOT_PWM_TYPE").selectOption({ label })
  await choose("DShot600")
  await choose("Normal")
  await press("应用协议设置")
  await page.getByText("配置未变化。").waitFor()
  await choose("DShot600")
  await press("应用协议设置")
  expect(await plan()).toEqual(["MOT_PWM_TYPE 0 → 6", "SERVO_BLH_BDMASK 0 → 15", "SERVO_DSHOT_ESC 0 → 3"])
  await press("写入并回读")
  await page.locator("#motor-protocol").getByText("已写入并回读 3 项。").waitFor()
  await page.getByText("配置需重启后生效。").waitFor()
})

test("a new vehicle opens on the picker, goes on after a lost echo, and comes back as a quadcopter", async () => {
  const unassigned = { SERVO1_FUNCTION: 0, SERVO2_FUNCTION: 0, SERVO3_FUNCTION: 0, SERVO4_FUNCTION: 0 }
  const parameters = { ...quadParameters(), ...unassigned, FRAME_CLASS: 0 }
  // Without a frame, firmware 4.3 calls itself generic.
  const vehicle = new ScriptedVehicle({ type: 0, version: [4, 3, 7, 255], parameters })
  vehicle.onReboot(() => (vehicle.type = 2))
  await openMotors(vehicle)
  await press("应用混控")
  expect(await plan()).toEqual([
    "FRAME_CLASS 0 → 1",
    ...[1, 2, 3, 4].map(n => `SERVO${n}_FUNCTION 0 → ${32 + n}`),
  ])
  loseEcho(vehicle, 3)
  await press("写入并回读")
  await app.page
    .locator("dialog")
    .getByText(/已确认 2 \/ 5 项；后续写入停止。.*SERVO2_FUNCTION/)
    .waitFor()
  expect(writesHeard(vehicle)).toHaveLength(3)
  await press("写入并回读")
  await press("重启飞控")
  await press("重启")
  // The page stays.
  await app.page.getByText("配置需重启后生效。").waitFor({ state: "hidden" })
  await app.page.locator(".motor-layout").getByText("四旋翼 · X").waitFor(PATIENTLY)
})

test("the wizard finds two swapped motors, and then nothing spins before a restart", async () => {
  await openMotors(new ScriptedVehicle({ parameters: quadParameters() }))
  await press("顺序/转向设置助手")
  await press("开始")
  for (const position of [3, 2, 1, 4]) await press(`电机 ${position}`)
  await press("检查并应用")
  expect(await plan()).toEqual(["SERVO1_FUNCTION 33 → 35", "SERVO3_FUNCTION 35 → 33"])
  await press("写入并回读")
  await app.page.getByText("已写入并回读 2 项。").waitFor()
  await app.page.locator(".motor-test").getByText("请先重启飞控并重新连接。").waitFor()
  expect(await app.page.getByRole("button", { name: "开始测试" }).isDisabled()).toBe(true)
})

test("outputs stand with their timers, show all 32 pulses, and keep what is typed", async () => {
  const { page } = app
  const vehicle = new ScriptedVehicle({
    parameters: { ...quadParameters(32), BRD_IO_ENABLE: 1 },
    files: { "@SYS/timers.txt": "TIMERV1\nTIM4  CLK= 200Mhz MODE=DS600 FREQ= 4761904 TGT= 4800000\n" },
  })
  vehicle.banner = [...vehicle.banner, "Pixhawk6C 00340030 3132510F 36383835"]
  vehicle.telemetry = {}
  const recorded = readTlog(readFileSync("test/recordings/outputs-32.tlog")).flatMap(frame =>
    new FrameReader().push(frame),
  )
  const sayOutputs = () => {
    for (const { name, fields } of recorded) if (name === "SERVO_OUTPUT_RAW") vehicle.say(name, fields)
  }
  vehicle.every(sayOutputs, 200)
  switchOff = await connectVehicle(page, vehicle)
  await openPage(page, "舵机")
  await page.getByText("当前模式：DS600").waitFor()
  const groups = await page.locator(".servo-group").allTextContents()
  expect(groups.map(text => text.replaceAll(/同组输出：|SERVO|\/ |· 当前模式：/g, ""))).toEqual([
    "IOMCU TIM2 1 2 未上报",
    "IOMCU TIM4 3 4 未上报",
    "IOMCU TIM3 5 6 7 8 未上报",
    "FMU TIM1 9 10 11 12 未上报",
    "FMU TIM4 13 14 DS600",
    "FMU TIM5 15 16 未上报",
    expect.stringContaining("分组未知"),
  ])
  await page.getByLabel("SERVO1_MIN", { exact: true }).fill("1050")
  await page.locator("[data-channel='9']").getByText("1900 μs").waitFor()
  await page.locator("[data-channel='17']").getByText("1100 μs").waitFor()
  await page.keyboard.press("Enter")
  await press("桨叶已拆下")
  await page.getByText("SERVO1_MIN 已写入并回读确认。").waitFor()
  await page.locator("#param-SERVO9_FUNCTION").selectOption({ label: "夹爪[Gripper]" })
  await page.getByText("功能分配已修改，请重启飞控使其生效。").waitFor()
  expect(writesHeard(vehicle)).toEqual(["SERVO1_MIN=1050", "SERVO9_FUNCTION=28"])
})

/** As its button does. Without a listener, playwright would answer the browser's question before the host can. */
async function closeWindow(): Promise<void> {
  app.page.on("dialog", () => undefined)
  await app.page.close({ runBeforeUnload: true })
  await app.ended
  app = await startAsUser()
}

/** Of `npm start`. Newer versions of Windows tell only that command of it, and end its children with it. */
async function closeTerminal(): Promise<void> {
  await app.close("SIGHUP")
  expect(await app.ended).toBe(0)
  app = await startAsUser()
}

test.each<[string, () => Promise<unknown>]>([
  ["the stop", () => press("停止")],
  ["Space, with no move of the focus,", () => app.page.keyboard.press("Space")],
  ["taking back the word about the propellers", () => propellers().uncheck()],
  ["leaving the screen", () => openPage(app.page, "舵机")],
  ["disconnecting", () => press("断开连接")],
  ["closing the window", closeWindow],
  ["closing the terminal", closeTerminal],
  ["a window that is gone", () => app.page.close()],
])("%s stops all four motors", async (_name, end) => {
  const vehicle = new ScriptedVehicle({ parameters: quadParameters() })
  await openMotors(vehicle)
  await switchExpertMode(app.page, true)
  await app.page.getByLabel("电机测试油门", { exact: true }).fill("10")
  await app.page.getByLabel("电机测试时间").fill("30")
  await press("同时测试")
  // Somebody scrolls the page, and means no full throttle.
  await app.page.getByLabel("全部电机测试油门").press("End")
  const stop = app.page.getByRole("button", { name: "停止" })
  const placeAtRest = await stop.boundingBox()
  await press("开始测试")
  await app.page.locator(".motor-live [data-row='4']").getByText("1100").waitFor()
  expect(await stop.boundingBox()).toEqual(placeAtRest)
  await end()
  // A stop is sent until it is answered: another one may come late, or be left from the vehicle before.
  await expect
    .poll(() => motorCommandsHeard(vehicle).join(" "), PATIENTLY)
    .toMatch(/^(\d:0 )*1:10 3:10 4:10 2:10 1:0 3:0 4:0 2:0( \d:0)*$/)
})
