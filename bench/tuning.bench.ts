// Both rate fits should take less than 50 ms together, and a keystroke among the gains less than one display frame.
import { afterAll, beforeAll, bench } from "vitest"
import { fitAcroRateExpo, type RateCurveInput } from "../src/screens/tuning/rateCurve"
import { type Application, startApplication } from "../test/app/startApplication"
import { connectVehicle, openPage } from "../test/app/user"
import defaults from "../test/recordings/parameterDefaults.json"
import { ScriptedVehicle } from "../test/vehicle/ScriptedVehicle"
import { ONCE, printPageLoad, sendSteadily } from "./pageLoad"

const CURVE: RateCurveInput = { model: "Actual", rate: 200, superRate: 600, expo: 0.3, limit: 1998 }
const BOUNDS = { minimumRate: 1, maximumRate: 1080, minimumExpo: -0.5, maximumExpo: 0.95 }

const vehicle = new ScriptedVehicle({ version: [4, 6, 3, 255], parameters: defaults.Copter })
let app: Application
let switchOff: () => Promise<void>

beforeAll(async () => {
  app = await startApplication()
  switchOff = await connectVehicle(app.page, vehicle)
  await openPage(app.page, "BASIC 调试")
  await app.page.getByRole("tab", { name: "PID / 滤波" }).click()
  await app.page.locator("#param-ATC_RAT_RLL_P").click()
}, 60_000)
afterAll(async () => {
  await app.close()
  await switchOff()
})

bench("fit roll with pitch, and then yaw", () => {
  fitAcroRateExpo([CURVE, CURVE], BOUNDS)
  fitAcroRateExpo([CURVE], BOUNDS)
})

bench(
  "a digit is typed into a gain, and the page is laid out",
  async () => {
    await app.page.keyboard.press("1")
    await app.page.evaluate(() => document.body.offsetHeight)
  },
  { iterations: 20, warmupIterations: 3, time: 0, warmupTime: 0 },
)

bench(
  "the gains are shown while the vehicle speaks",
  async () => {
    const stop = sendSteadily(vehicle)
    await printPageLoad("Tuning", app.page)
    stop()
  },
  ONCE,
)
