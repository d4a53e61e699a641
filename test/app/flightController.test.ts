// A pilot switches arming checks and changes a threshold, on firmware 4.6 and 4.7.

import { afterAll, beforeAll, expect, test } from "vitest"
import { recordedCopter } from "../support/recordedCopter"
import { saveParameter } from "../vehicle/calibrations"
import { ScriptedVehicle } from "../vehicle/ScriptedVehicle"
import { type Application, startApplication } from "./startApplication"
import { connectSimulated, connectVehicle, openPage, userOf, writesHeard } from "./user"

const vehicle = new ScriptedVehicle({ parameters: recordedCopter })
let app: Application
let switchOff = async () => vehicle.close()

beforeAll(async () => {
  app = await startApplication()
})

afterAll(async () => {
  await app.close()
  await switchOff()
})

const press = (name: string) => app.page.getByRole("button", { name, exact: true }).first().click()
const { see } = userOf(() => app.page)
const compass = () => app.page.getByRole("checkbox", { name: "解锁检查 罗盘" })

test("on 4.6, one check leaves 'all', and the others stay on", async () => {
  await connectSimulated(app.page)
  await openPage(app.page, "飞控配置")
  await compass().click()
  await see("ARMING_CHECK = 1048058")
})

test("on 4.7, checks are skipped", async () => {
  await press("断开连接")
  switchOff = await connectVehicle(app.page, vehicle)
  await openPage(app.page, "飞控配置")
  await compass().click()
  await see("ARMING_SKIPCHK = 4")
  await press("全部关闭")
  await see("ARMING_SKIPCHK = -1")
  expect(await compass().isDisabled()).toBe(true)
  await press("全部开启")
  await see("ARMING_SKIPCHK = 0")
  expect(writesHeard(vehicle)).toEqual(["ARMING_SKIPCHK=4", "ARMING_SKIPCHK=-1", "ARMING_SKIPCHK=0"])
})

test("a write without echo springs back", async () => {
  const mend = vehicle.whenHearing("PARAM_SET", { lose: true })
  await compass().click()
  await app.page.locator(".feedback-line [data-tone=trouble]").waitFor()
  expect(await compass().isChecked()).toBe(true)
  mend()
})

test("a half-typed number survives what the vehicle says meanwhile", async () => {
  await app.page.getByLabel("核心切换误差阈值", { exact: true }).fill("0.234")
  saveParameter(vehicle, "EK3_PRIMARY", 1)
  await see("核心 1 → IMU 2 · 首选")
  await app.page.keyboard.type("5\n")
  await see("EK3_ERR_THRESH 已写入并回读确认。")
  expect(writesHeard(vehicle).at(-1)).toBe("EK3_ERR_THRESH=0.235")
})

test("thresholds outlast a lost message, overwrite no change on the vehicle, and close when it arms", async () => {
  await app.page.locator("[data-thresholds='2']").click()
  const enter = async (text: string) => {
    await app.page.getByLabel("ARMING_MAGTHRESH 阈值").fill(text)
    await app.page.keyboard.press("Enter")
  }
  const readInDialog = (text: string) => app.page.getByRole("dialog").getByText(text).waitFor()
  vehicle.whenHearing("PARAM_SET", { lose: true, times: 1 })
  await enter("120")
  await readInDialog("飞控未确认 ARMING_MAGTHRESH 的新值，请核对当前值后重试。")
  // The page behind it is open again.
  await compass().and(app.page.locator(":enabled")).waitFor()
  await enter("120")
  await readInDialog("ARMING_MAGTHRESH 已写入并回读确认。")
  saveParameter(vehicle, "ARMING_MAGTHRESH", 90)
  saveParameter(vehicle, "ARMING_SKIPCHK", 8)
  await see("ARMING_SKIPCHK = 8")
  await enter("130")
  await see("参数或通道映射已变化，请关闭后重新打开。")
  expect(writesHeard(vehicle).at(-1)).toBe("ARMING_MAGTHRESH=120")
  vehicle.armed = true
  await app.page.getByRole("dialog").waitFor({ state: "detached" })
  await see("飞控已解锁，请先上锁。")
  expect(await compass().isDisabled()).toBe(true)
})
