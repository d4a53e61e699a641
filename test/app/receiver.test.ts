// A pilot sets up the radio: sticks, limits, protocol, flight modes and the arming switch.

import { afterAll, afterEach, beforeAll, expect, test } from "vitest"
import { copterWithRadio } from "../support/meetCopterWithRadio"
import { ScriptedVehicle, type VehicleOptions } from "../vehicle/ScriptedVehicle"
import { Transmitter } from "../vehicle/Transmitter"
import { type Application, startApplication } from "./startApplication"
import { stepsOf } from "./steps"
import { connectVehicle, openPage, userOf, writesHeard } from "./user"

const PATIENTLY = { timeout: 20_000 }

let app: Application
let unplug = async () => {}
beforeAll(async () => {
  app = await startApplication()
})
afterEach(() => unplug())
afterAll(() => app.close())

async function connect(options: VehicleOptions, screen: string) {
  const vehicle = new ScriptedVehicle(options)
  const transmitter = new Transmitter(vehicle)
  unplug = await connectVehicle(app.page, vehicle)
  await openPage(app.page, screen)
  await see("遥控输入实时更新")
  return { vehicle, transmitter }
}
const { see } = userOf(() => app.page)
const { captureStickLimits, mapSticks, moveSticks, saveStickLimits } = stepsOf(() => app.page)
const list = (name: string) => app.page.getByRole("combobox", { name, exact: true })

test("the mapping wizard's last step doesn't arm the vehicle, and a reload lifts the block", async () => {
  const { vehicle, transmitter } = await connect(copterWithRadio(), "接收机")
  await mapSticks(transmitter)
  expect([vehicle.armed, transmitter.refusesToArm]).toEqual([false, true])
  transmitter.move({ 4: 1500 })
  await app.page.locator("[data-live-part=channel-4]").getByText("1500 μs").waitFor()
  await app.page.reload()
  await expect.poll(() => transmitter.refusesToArm, PATIENTLY).toBe(false)
})

test("a calibration warns of a trim, which can be typed while the bars move; a protocol brings its fields", async () => {
  const { page } = app
  const { vehicle, transmitter } = await connect(copterWithRadio({ RC3_TRIM: 1000 }), "接收机")
  await captureStickLimits(transmitter)
  await see("CH 3 的 Trim 超出新范围，请调整后再解锁。")
  await saveStickLimits()
  await see("已写入并回读确认 8 项。CH 3 的 Trim")

  await page.getByLabel("RC3_TRIM").fill("10")
  await moveSticks(transmitter, 1400)
  await page.keyboard.type("10\n")
  await see("已写入并回读确认 1 项。")
  await page.locator("#rx-RC_PROTOCOLS").click()
  await page.getByLabel("RC_PROTOCOLS SBUS", { exact: true }).click()
  await page.keyboard.press("Escape")
  await page.locator("summary", { hasText: "SBUS" }).waitFor()
  await list("信号强度来源").selectOption("2")
  await expect.poll(() => page.locator("#rx-RSSI_CHAN_LOW:enabled").inputValue(), PATIENTLY).toBe("1000")
  expect(writesHeard(vehicle).slice(8)).toEqual(["RC3_TRIM=1010", "RC_PROTOCOLS=8", "RSSI_TYPE=2"])
})

test("a refused arming channel jumps back, and an open list outlives the moving switch", async () => {
  const { page } = app
  const { vehicle, transmitter } = await connect(copterWithRadio({ RC7_OPTION: 153 }), "飞行模式")
  await list("解锁通道").selectOption("8")
  await see("CH 8 未处于低位（当前 1500 μs）")
  expect(await list("解锁通道").inputValue()).toBe("7")

  await list("RC8_OPTION").click()
  await page.keyboard.type("153")
  for (const [pwm, position] of [
    [1490, 3],
    [1491, 4],
  ] as const) {
    transmitter.move({ 5: pwm, 8: 1000 })
    await page.locator(".modes-slot [aria-current]", { hasText: `档位 ${position}` }).waitFor()
  }
  await page.keyboard.press("Enter")
  await page.getByRole("button", { name: "桨叶已拆下" }).click()
  await see("CH 8 · 开关未处于解锁侧")
  expect(writesHeard(vehicle)).toEqual(["RC7_OPTION=0", "RC8_OPTION=153"])
  transmitter.switchOff()
  await see("等待遥控输入 / 数据过期")
})

test("a rover has the receiver screen, and is told why its flight modes are locked", async () => {
  await connect({ ...copterWithRadio(), type: 10 }, "接收机")
  expect(await app.page.getByLabel("RC1_MIN").isEnabled()).toBe(true)
  await openPage(app.page, "飞行模式")
  await see("本页参数依据适用于 ArduCopter，当前机型暂不支持配置。")
})
