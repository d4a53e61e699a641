// A user takes filter settings from a flight to a vehicle behind a real socket, and looks at its control loop.

import { afterAll, beforeAll, expect, test } from "vitest"
import defaults from "../recordings/parameterDefaults.json"
import { NOTCH_PARAMETERS, shakenFlight, steeredFlight } from "../support/analysisLogs"
import type { LogBuilder } from "../support/LogBuilder"
import { ScriptedVehicle } from "../vehicle/ScriptedVehicle"
import { type Listening, listenTcp } from "../vehicle/sockets"
import { chooseLog } from "./chooseLog"
import { type Application, startApplication } from "./startApplication"
import { stepsOf } from "./steps"
import { connectOverTcp, openPage, waitForParameters, writesHeard } from "./user"

/**
 * The notch settings are spread last and so win over the defaults of the same name.
 */
const vehicle = new ScriptedVehicle({
  version: [4, 6, 3, 255],
  parameters: { ...defaults.Copter, ...NOTCH_PARAMETERS },
})
let link: Listening
let app: Application

beforeAll(async () => {
  link = await listenTcp(vehicle)
  app = await startApplication()
  await connectOverTcp(app.page, link.port)
  await waitForParameters(app.page)
  await openPage(app.page, "日志解析")
})

afterAll(async () => {
  await app?.close()
  await link.close()
  vehicle.close()
})

const { confirmFilterWrite, proposeFilters, reviewFilterWrite } = stepsOf(() => app.page)

/**
 * Each test opens its own log, so neither depends on the file that the other one left.
 */
async function open(log: LogBuilder, tab: string): Promise<void> {
  await chooseLog(app, "flight.bin", log.build())
  await app.page.getByRole("tab", { name: tab }).click()
}

test("edited filter values reach the vehicle that they were reviewed for, and no other", async () => {
  const { page } = app
  await open(shakenFlight(), "滤波 FFT")
  await proposeFilters()
  await page.getByRole("textbox", { name: "INS_HNTCH_BW 建议值" }).fill("45")

  await reviewFilterWrite()
  // The connection is lost between the review and the write. The button must go, and stay without
  // effect after reconnecting, even though the same vehicle answers.
  await page.evaluate(() => corvaneLive?.disconnect())
  await page.getByRole("button", { name: "写入并回读" }).waitFor({ state: "detached" })
  await connectOverTcp(page, link.port)
  await waitForParameters(page)
  // The vehicle outlives the connection and keeps what it heard, so an empty list also rules out a
  // write sent just before the link was cut.
  expect(writesHeard(vehicle)).toEqual([])

  await confirmFilterWrite()
  await page.getByText("5 项已写入并回读确认。").waitFor()
  // The exact text checks order and number as well: five writes, with the 45 typed above in place
  // of the proposed bandwidth, and none left over from the abandoned review.
  expect(writesHeard(vehicle).join(" ")).toBe(
    "INS_HNTCH_FREQ=130 INS_HNTCH_BW=45 INS_GYRO_FILTER=65 INS_HNTCH_HMNCS=1 INS_HNTCH_OPTS=22",
  )
})

test("a PID chart is painted when its card opens, and a refused setting can be mended", async () => {
  const { page } = app
  await open(steeredFlight(), "PID 分析")
  const chart = page.locator("canvas[aria-label=估计阶跃响应]")
  // A canvas has no width attribute until a script sets one, so null here means that nothing has
  // been painted while the card is closed.
  expect(await chart.getAttribute("width")).toBeNull()
  await page.getByRole("heading", { name: "估计阶跃响应" }).click()
  await expect.poll(() => chart.getAttribute("width")).not.toBeNull()

  const setLargest = async (text: string) => {
    await page.locator("#lr-pid-maxInput").fill(text)
    await page.keyboard.press("Enter")
  }
  // An upper limit of 5 is refused with a message. Entering 500 afterwards must bring the chart
  // back without opening the log again.
  await setLargest("5")
  await page.getByText("输入幅值上下限无效。").waitFor()
  await setLargest("500")
  await chart.waitFor()
})
