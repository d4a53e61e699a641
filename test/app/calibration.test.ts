// A builder takes a factory-fresh copter through the six calibrations, in their order.

import { afterAll, beforeAll, expect, test } from "vitest"
import { recordedCopter } from "../support/recordedCopter"
import {
  FACTORY_FRESH,
  feel,
  SENSOR_IDS,
  SENSOR_SWITCHES,
  teachPostures,
  teachTemperature,
} from "../vehicle/calibrations"
import { ScriptedVehicle } from "../vehicle/ScriptedVehicle"
import { type Application, startApplication } from "./startApplication"
import { stepsOf } from "./steps"
import { connectVehicle, openPage, userOf, writesHeard } from "./user"

const vehicle = new ScriptedVehicle({
  parameters: { ...recordedCopter, ...SENSOR_IDS, ...FACTORY_FRESH },
  switches: SENSOR_SWITCHES,
})
const postures = teachPostures(vehicle)
const temperature = teachTemperature(vehicle)
let app: Application
let switchOff: () => Promise<void>

beforeAll(async () => {
  app = await startApplication()
  switchOff = await connectVehicle(app.page, vehicle)
  await openPage(app.page, "传感器校准")
})

afterAll(async () => {
  await app.close()
  await switchOff()
})

const { button, press, see } = userOf(() => app.page)
const { calibrateCompasses, confirmPostures, rebootAfterCalibration } = stepsOf(() => app.page)
const openTool = (tool: string) => app.page.locator(`#open-${tool}`).click()
const commands = (id: number) => vehicle.heard("COMMAND_LONG").filter(({ command }) => command === id)

/** Holds a pose for longer than the wizard looks back. On a busy machine it may be asked to hold it again. */
async function recordPose(acceleration: readonly number[]): Promise<void> {
  const recorded = () => app.page.evaluate(() => corvaneLive?.calibration.getSnapshot().orientation.step)
  const before = await recorded()
  feel(vehicle, ...acceleration)
  while ((await recorded()) === before) {
    await new Promise<void>(resolve => vehicle.later(resolve, 1700))
    await press("采样并下一步")
  }
}

test("the mounting is found from three poses, and written only after the user's yes", async () => {
  await openTool("orientation")
  await press("开始识别")
  for (const reading of [
    [-0.1, 0.29, -9.8],
    [-0.1, -9.5, 0],
    [9.7, 0.29, 0],
  ])
    await recordPose(reading)
  await see("AHRS_ORIENTATION = 6 · YAW270")
  await press("确认写入识别结果")
  await see("确认将识别出的 AHRS_ORIENTATION 写入飞控？")
  expect(writesHeard(vehicle)).toEqual([])
  await press("确认")
  await see("三面验证通过。已写入并确认。")
  expect(writesHeard(vehicle)).toEqual(["AHRS_ORIENTATION=6"])
})

test("six postures open the four locks, and the reboot comes back to the same page", async () => {
  const locks = app.page.getByRole("img", { name: "前置条件未满足" })
  expect(await locks.count()).toBe(4)
  postures.answerAfterMs = 4000
  vehicle.telemetry.ATTITUDE = { rollspeed: 0.5 }
  await openTool("accelerometer")
  await press("开始六面校准")
  await see("检测到移动或振动，放稳后将自动开始校准。")
  expect(commands(241)).toEqual([])
  vehicle.telemetry.ATTITUDE = {}
  await see("第 1 / 6 步 · 水平")
  expect(commands(241).map(({ params }) => params)).toEqual([[0, 0, 0, 0, 1, 0, 0]])
  postures.answerAfterMs = 0
  await confirmPostures("第 2 / 6 步 · 左侧朝下", "第 3 / 6 步 · 右侧朝下")
  await press("终止校准")
  await press("开始六面校准")
  await see("第 3 / 6 步 · 右侧朝下")
  await confirmPostures("第 4 / 6 步", "第 5 / 6 步", "第 6 / 6 步", "校准已完成，需要重启飞控。")
  await expect.poll(() => locks.count()).toBe(0)
  // Its last heartbeats before the restart are not its return.
  vehicle.onCommand(246, () => {
    for (const ms of [50, 100, 150, 200]) vehicle.later(() => vehicle.beat(), ms)
    vehicle.later(() => vehicle.reboot(), 220)
    return 0
  })
  await rebootAfterCalibration()
  expect(vehicle.upMs).toBeLessThan(60_000)
  expect(commands(246)).toHaveLength(1)
})

test("a real compass calibration fills both bars", async () => {
  await calibrateCompasses(vehicle)
  await see("罗盘 1 · 已完成")
  await see("罗盘 2 · 已完成")
})

test("a position that the vehicle doesn't list can be typed in peace, and written", async () => {
  await openTool("bias")
  await app.page.getByText("测距仪 1").click()
  const field = app.page.getByLabel("RNGFND1_POS_X")
  await field.fill("")
  await field.pressSequentially("0.1", { delay: 300 })
  await press("确认写入修改")
  await see("确认写入 1 项安装位置偏移修改？")
  await press("确认")
  await see("安装偏移已写入并回读确认")
  expect([writesHeard(vehicle).at(-1), await field.inputValue()]).toEqual(["RNGFND1_POS_X=0.1", "0.1"])
})

test("a question is taken back when the vehicle arms", async () => {
  await openTool("level")
  await press("校准水平")
  vehicle.armed = true
  await button("确认").waitFor({ state: "detached" })
  await see("飞控已解锁，请先锁定。")
  expect(await button("校准水平").isDisabled()).toBe(true)
  vehicle.armed = false
  await button("校准水平").click({ trial: true })
})

test("a temperature run holds the user on the page from its preparation to its end", async () => {
  await openTool("temperature")
  await app.page.waitForFunction(
    () => corvaneLive?.calibration.getSnapshot().thermalParameters[0]?.tmax === 0,
  )
  expect(await app.page.getByLabel("目标温度").inputValue()).toBe("65")
  await app.page.getByLabel("目标温度").fill("40")
  await press("准备温度校准")
  await press("确认")
  await see("等待冷却后重新上电")
  expect(writesHeard(vehicle).slice(-2)).toEqual(["INS_TCAL1_ENABLE=2", "INS_TCAL1_TMAX=40"])
  await press("已冷却，重启开始学习")
  await press("确认")
  await see("正在学习，请保持静止")
  await openPage(app.page, "飞控信息")
  await see("已保存范围：0 ～ 30.9 °C")
  await see("目标：40 °C")
  temperature.complete()
  await app.page.getByRole("heading", { name: "温度校准完成" }).waitFor()
})

test("a run whose vehicle never returns can be given up", async () => {
  await press("返回校准项目")
  await openTool("temperature")
  await press("准备温度校准")
  await press("确认")
  await see("等待冷却后重新上电")
  await press("断开连接")
  await press("终止温度校准")
  await press("放弃本次校准")
  await see("INS_TCAL1_ENABLE：若仍为 2")
  await press("仍然放弃")
  await openPage(app.page, "软件设置")
  await see("固件升级与刷写")
})
