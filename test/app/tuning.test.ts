// A pilot changes a gain, takes over stick curves and gets a first tune, on a copter behind a real socket.

import { afterAll, beforeAll, expect, test } from "vitest"
import defaults from "../recordings/parameterDefaults.json"
import { ScriptedVehicle } from "../vehicle/ScriptedVehicle"
import { type Application, startApplication } from "./startApplication"
import { stepsOf } from "./steps"
import { connectVehicle, openPage, userOf, writesHeard } from "./user"

/**
 * Drives one application and one scripted vehicle, joined over TCP, through three tests that run
 * in order. Each test stages values in the page and then looks at the page, or at what the vehicle
 * heard. The first two clear what they staged, since the later counts of pending changes start
 * from zero. The last test exchanges the vehicle, so a test that needs the first one must stand
 * before it.
 */
const vehicle = new ScriptedVehicle({ version: [4, 6, 3, 255], parameters: defaults.Copter })
let app: Application
let switchOff: () => Promise<void>

beforeAll(async () => {
  app = await startApplication()
  switchOff = await connectVehicle(app.page, vehicle)
  await openPage(app.page, "BASIC 调试")
})

afterAll(async () => {
  await app.close()
  await switchOff()
})

/**
 * These get a function and not the page, because this line runs before beforeAll has set `app`.
 */
const { press, see, showTab } = userOf(() => app.page)
const { proposeFirstTune } = stepsOf(() => app.page)

async function enter(id: string, text: string): Promise<void> {
  await app.page.locator(`#param-${id}`).fill(text)
  await app.page.keyboard.press("Enter")
}

test("only what the review has shown is written, and a run that fails says how far it came", async () => {
  // One value is staged from the noise tuning and three are typed below, yet two are counted as
  // pending.
  await app.page.evaluate(() => corvaneLive?.noiseTuning.stageValues([{ id: "INS_GYRO_FILTER", value: 25 }]))
  await showTab("PID / 滤波")
  await enter("ATC_RAT_RLL_P", "0.1350")
  await enter("ATC_RAT_RLL_D", "0.00365")
  await enter("ATC_RAT_PIT_P", "0.3")
  await see("待确认修改 2")
  await press("确认并写入")
  await see("ATC_RAT_RLL_D  0.0036 → 0.00365")
  await press("返回检查")
  await press("确认并写入")
  await press("写入并回读")
  await see("参数数值变化确认")
  await press("取消")
  await see("已确认 1/2 项")
  // The run stops at a question about the second of two values. Cancelling it leaves 1/2
  // confirmed, and the vehicle has heard a single write.
  expect(writesHeard(vehicle)).toEqual(["ATC_RAT_RLL_D=0.00365"])
  await press("清空")
})

test("a fit is shown only for the curves that stand above it", async () => {
  await showTab("控制器")
  await press("计算并比较曲线")
  await see("Rate 600 · Expo 0.599")
  await app.page.getByRole("group", { name: "偏航" }).locator("[name=superRate]").fill("300")
  // Changing one curve takes the old fit off the page, so it has to be computed again before it
  // can be staged.
  await app.page.locator("#stage-rates").waitFor({ state: "detached" })
  await press("计算并比较曲线")
  await see("Rate 300 ·")
  await press("将拟合结果加入待确认")
  await see("待确认修改 4")
  await press("清空")
})

test("a proposal without its tick is not staged, and another vehicle takes the question away", async () => {
  const { page } = app
  await proposeFirstTune("5")
  await page.getByLabel("采用 INS_GYRO_FILTER").uncheck()
  await press("将所选结果加入待确认")
  await press("确认并写入")
  const question = await page.getByRole("dialog").textContent()
  // A proposed value has to be there first. It proves that the question is filled, so the missing
  // name below means something.
  expect(question).toContain("→ 168600")
  expect(question).not.toContain("INS_GYRO_FILTER")

  // The newcomer gets the default parameters again, so it must be told apart by its uid and not by
  // its values.
  vehicle.exchange({ uid: 50, parameters: defaults.Copter })
  await page.getByRole("dialog").waitFor({ state: "detached" })
  await see("待确认修改 0")
  // The noise tuning's drafts are asked for separately from the count on the page, and must be
  // gone as well.
  expect(await page.evaluate(() => corvaneLive?.noiseTuning.getSnapshot().drafts)).toEqual([])
})
