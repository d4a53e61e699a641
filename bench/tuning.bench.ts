// Both rate fits should take less than 50 ms together, and a keystroke among the gains less than one display frame.
import { afterAll, beforeAll, bench } from "vitest"
import { fitAcroRateExpo, type RateCurveInput } from "../src/screens/tuning/rateCurve"
import { type Application, startApplication } from "../test/app/startApplication"
import { connectVehicle, openPage } from "../test/app/user"
import defaults from "../test/recordings/parameterDefaults.json"
import { ScriptedVehicle } from "../test/vehicle/ScriptedVehicle"
import { benchTime, ONCE, record } from "./figures"
import { measureProcessorTime, recordPageLoad, sendSteadily } from "./pageLoad"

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

benchTime(
  "Tuning: both rate fits",
  () => {
    fitAcroRateExpo([CURVE, CURVE], BOUNDS)
    fitAcroRateExpo([CURVE], BOUNDS)
  },
  { under: 50 },
)

// The page's own processor time: the messages to the browser take longer than the keystroke.
bench(
  "digits are typed into a gain",
  async () => {
    const digits = "12345678901234567890"
    const endMeasuring = await measureProcessorTime(app.page)
    await app.page.keyboard.type(digits, { delay: 40 })
    const { thread } = await endMeasuring()
    record("Tuning: a keystroke", (thread * 1000) / digits.length, "ms", { under: 16.7 })
  },
  ONCE,
)

bench(
  "the gains are shown while the vehicle speaks",
  async () => {
    const stop = sendSteadily(vehicle)
    await recordPageLoad("tuning", app.page)
    stop()
  },
  ONCE,
)
