// A user switches protections off, and calibrates a battery monitor against a meter.
import { afterAll, beforeAll, expect, test } from "vitest"
import { ScriptedVehicle } from "../vehicle/ScriptedVehicle"
import { atRest } from "../vehicle/telemetry"
import { type Application, startApplication } from "./startApplication"
import { stepsOf } from "./steps"
import { connectVehicle, openPage, writesHeard } from "./user"

const vehicle = new ScriptedVehicle({
  parameters: {
    BRD_OPTIONS: 5,
    BATT_MONITOR: 4,
    BATT_VOLT_MULT: 10,
    BATT_LOW_VOLT: 10.5,
    BATT_FS_LOW_ACT: 2,
  },
})
let app: Application
let switchOff: () => Promise<void>

beforeAll(async () => {
  vehicle.telemetry.BATTERY_STATUS = { ...atRest.BATTERY_STATUS, voltages: [12_000, ...Array(9).fill(65535)] }
  app = await startApplication()
  switchOff = await connectVehicle(app.page, vehicle)
})

afterAll(async () => {
  await app.close()
  await switchOff()
})

const { calibrateVoltage } = stepsOf(() => app.page)
const feedback = (text: string) => app.page.locator(".feedback-line").getByText(text).waitFor()

test("a no to the range question keeps a protection on, and the watchdog asks for a restart", async () => {
  const { page } = app
  await openPage(page, "失控保护")
  await page.getByRole("button", { name: "一键禁用" }).click()
  await page.getByRole("dialog").getByText("取消", { exact: true }).click()
  await feedback("已取消")
  await page.getByRole("switch", { name: "BRD_OPTIONS" }).click()
  await feedback("BRD_OPTIONS 已写入并回读确认。")
  await page.locator(".dock").getByText("部分设置需要重启飞控后生效。").waitFor()
  expect(writesHeard(vehicle)).toEqual(["BRD_OPTIONS=4"])
})

test("a measured voltage becomes the multiplier, also when it is the same again, and outlives a silence", async () => {
  const { page } = app
  const lastWrite = () => writesHeard(vehicle).at(-1)
  await openPage(page, "电池配置")
  await calibrateVoltage("12.6")
  expect(lastWrite()).toBe("BATT_VOLT_MULT=10.5")
  const enterAgain = async () => {
    if (lastWrite() === "BATT_VOLT_MULT=10.5") await page.keyboard.press("Enter")
    return lastWrite()
  }
  await expect.poll(enterAgain).toBe("BATT_VOLT_MULT=11.025")

  const measured = page.getByLabel("实测电压（V）")
  await measured.fill("12.")
  vehicle.silent = true
  await page.getByText("飞控暂无数据，请等待通信恢复。").first().waitFor()
  vehicle.silent = false
  await page.getByText("飞控暂无数据，请等待通信恢复。").first().waitFor({ state: "hidden" })
  await page.keyboard.type("6")
  expect(await measured.inputValue()).toBe("12.6")
})
