// A builder takes one factory-fresh copter from its frame to its notch, in one window. Each screen has stories of its
// own; this one shows that each leaves the vehicle and the window as the next one needs them. The scripted vehicle
// does not fly: it takes the commands, and is handed the log of a flight.
import { readdir, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { expect, onTestFinished, test } from "vitest"
import { NOTCH_PARAMETERS, shakenFlight } from "../support/analysisLogs"
import { recordedCopter } from "../support/recordedCopter"
import { FACTORY_FRESH, SENSOR_IDS, teachPostures } from "../vehicle/calibrations"
import { motorCommandsHeard } from "../vehicle/motors"
import { ScriptedVehicle } from "../vehicle/ScriptedVehicle"
import { Transmitter } from "../vehicle/Transmitter"
import { atRest } from "../vehicle/telemetry"
import { type Application, startApplication } from "./startApplication"
import { stepsOf } from "./steps"
import { connectVehicle, openPage, userOf, waitForParameters } from "./user"

const PATIENTLY = { timeout: 20_000 }
const MISSION_START = 300

const vehicle = new ScriptedVehicle({
  version: [4, 6, 3, 255],
  parameters: {
    ...{ ...recordedCopter, ...SENSOR_IDS, ...FACTORY_FRESH, ...NOTCH_PARAMETERS },
    ...{ FRAME_CLASS: 0, FRAME_TYPE: 1, BATT_MONITOR: 4, BATT_VOLT_MULT: 10 },
    ...{ SERVO1_FUNCTION: 0, SERVO2_FUNCTION: 0, SERVO3_FUNCTION: 0, SERVO4_FUNCTION: 0 },
  },
})
// No tiles are there to tell that the map shows another place.
vehicle.telemetry.GLOBAL_POSITION_INT = { lat: -353_632_610, lon: 1_491_652_300, alt: 584_000 }
let app: Application
const { press, see, showTab } = userOf(() => app.page)
const steps = stepsOf(() => app.page)
const open = (label: string) => openPage(app.page, label)
const holds = (name: string) => vehicle.parameters.get(name)?.value

/** Of a control that writes as soon as it is changed. */
async function choose(selector: string, name: string, value: number): Promise<void> {
  await app.page.selectOption(selector, String(value))
  await expect.poll(() => holds(name), PATIENTLY).toBe(value)
}

async function chooseFrame(): Promise<void> {
  await open("电机混控")
  await app.page.getByLabel("桨叶已移除").check()
  await press("应用混控")
  await press("写入并回读")
  await see("已写入并回读 5 项。")
  await press("重启飞控")
  await press("重启")
  // Nobody presses "连接飞控": the question has promised the reconnect.
  await app.page.getByText("配置需重启后生效。").waitFor({ state: "hidden" })
  await waitForParameters(app.page)
}

async function calibrateSensors(): Promise<void> {
  teachPostures(vehicle)
  await open("传感器校准")
  await app.page.locator("#open-accelerometer").click()
  await press("开始六面校准")
  await see("第 1 / 6 步")
  await steps.confirmPostures(...[2, 3, 4, 5, 6].map(n => `第 ${n} / 6 步`), "校准已完成，需要重启飞控。")
  await steps.rebootAfterCalibration()
  await waitForParameters(app.page)
  await steps.calibrateCompasses(vehicle)
}

async function setUpRadio(): Promise<void> {
  const transmitter = new Transmitter(vehicle)
  await open("接收机")
  await see("遥控输入实时更新")
  await steps.mapSticks(transmitter)
  transmitter.move({ 4: 1500 })
  await press("取消")
  await steps.captureStickLimits(transmitter)
  transmitter.move({ 1: 1500, 2: 1500, 3: 1010, 4: 1500, 8: 1000 })
  await steps.saveStickLimits()
  await open("飞行模式")
  await choose("#modes-FLTMODE1", "FLTMODE1", 5)
  await app.page.selectOption("#modes-arm-channel", "8")
  await press("桨叶已拆下")
  await see("CH 8 · 开关未处于解锁侧")
  expect(transmitter.refusesToArm).toBe(false)
}

async function prepareFlight(): Promise<void> {
  vehicle.telemetry.BATTERY_STATUS = { ...atRest.BATTERY_STATUS, voltages: [12_000, ...Array(9).fill(65535)] }
  await open("电池配置")
  // The multiplier is worked out from the reading that is shown: that must be the new one.
  await app.page.getByRole("main").getByText("12.00").first().waitFor()
  await steps.calibrateVoltage("12.6")
  await open("失控保护")
  await choose("#fs-FS_GCS_ENABLE", "FS_GCS_ENABLE", 1)
  await open("BASIC 调试")
  await steps.proposeFirstTune("10")
  // Its proposal lies outside the documented range, and would be asked about once more.
  await app.page.getByLabel("采用 ATC_RAT_YAW_FLTD").uncheck()
  await press("将所选结果加入待确认")
  await press("确认并写入")
  await press("写入并回读")
  await see("项已写入并回读确认。")
  await press("清空")
  await open("日志解析")
  await steps.writeSpectrumSettings()
}

async function testMotors(): Promise<void> {
  await open("电机混控")
  await app.page.getByLabel("桨叶已移除").check()
  await press("同时测试")
  await press("开始测试")
  await see("测试已结束。")
  expect(motorCommandsHeard(vehicle).slice(0, 4)).toEqual(["1:6", "3:6", "4:6", "2:6"])
}

async function fly(): Promise<void> {
  await open("飞行概览")
  await steps.clickMap("添加航点", [400, 400], [450, 400])
  await steps.pressAndConfirm("写入并校验")
  await see("写入并回读校验通过")
  await steps.clickMap("多边形围栏", [300, 300], [550, 300], [420, 550])
  await press("完成")
  await see("围栏已加入规划")
  await steps.pressAndConfirm("写入并校验")
  await expect.poll(() => [0, 1].map(kind => vehicle.missions.get(kind)?.length), PATIENTLY).toEqual([3, 3])
  expect(Number(vehicle.missions.get(0)?.[1]?.x) / 1e7).toBeCloseTo(-35.36, 1)

  vehicle.onCommand(MISSION_START, 0)
  await steps.pressAndConfirm("解锁")
  await see("已解锁")
  await app.page.selectOption("#flight-action", { label: "开始任务" })
  const started = vehicle.nextHeard("COMMAND_LONG", ({ command }) => command === MISSION_START)
  await steps.pressAndConfirm("执行")
  await started
  await steps.pressAndConfirm("降落")
  await expect.poll(() => vehicle.mode, PATIENTLY).toBe(9)
  vehicle.logs = [{ id: 1, bytes: shakenFlight().build(), open: true }]
  vehicle.armed = false
  await see("未解锁")
}

async function setNotchFromLog(): Promise<void> {
  await open("日志记录")
  await steps.downloadLog()
  const [name = ""] = (await readdir(app.userDataFolder)).filter(file => file.endsWith(".bin"))
  await open("日志解析")
  await app.page.locator("#lr-file").setInputFiles(join(app.userDataFolder, name))
  await showTab("自动分析")
  await app.page.locator("[data-result]").first().waitFor()
  await showTab("滤波 FFT")
  await steps.proposeFilters()
  await steps.confirmFilterWrite()
  await see("项已写入并回读确认。")
}

test("a new copter is set up, flown and given its notch", { timeout: 300_000 }, async () => {
  app = await startApplication()
  const switchOff = await connectVehicle(app.page, vehicle)
  onTestFinished(async () => {
    await app.close()
    await switchOff()
  })
  await writeFile(join(app.userDataFolder, "log-download-directory.json"), JSON.stringify(app.userDataFolder))
  await app.page.setViewportSize({ width: 1480, height: 960 })
  await app.page.route(/^https:/, route => route.abort())

  await chooseFrame()
  await calibrateSensors()
  await setUpRadio()
  await prepareFlight()
  await testMotors()
  await fly()
  await setNotchFromLog()

  const expected = {
    FRAME_CLASS: 1,
    SERVO4_FUNCTION: 36,
    RC1_MAX: 1990,
    RC8_OPTION: 153,
    BATT_VOLT_MULT: 10.5,
    INS_ACCEL_FILTER: 10,
    INS_LOG_BAT_CNT: 2048,
    INS_HNTCH_FREQ: 130,
  }
  expect(Object.fromEntries(Object.keys(expected).map(name => [name, holds(name)]))).toEqual(expected)
})
