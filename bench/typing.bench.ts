// What typing costs in the parameter table of the real application, with the 1,363 parameters of a copter. The letter
// shows in the first display frame, and what follows from it in the second: with the two messages to the browser,
// 30 to 50 ms are well. Anything that lays out the whole table for one letter shows here at once.
import { afterAll, beforeAll } from "vitest"
import { type Application, startApplication } from "../test/app/startApplication"
import { recordedCopter } from "../test/support/recordedCopter"
import { ScriptedVehicle } from "../test/vehicle/ScriptedVehicle"
import { type Listening, listenTcp } from "../test/vehicle/sockets"
import { benchTime } from "./figures"

const vehicle = new ScriptedVehicle({ version: [4, 6, 3, 255], parameters: recordedCopter })
let link: Listening
let app: Application

beforeAll(async () => {
  link = await listenTcp(vehicle)
  app = await startApplication()
  const { page } = app
  const address = { host: "127.0.0.1", port: String(link.port) }
  await page.evaluate(to => globalThis.corvaneLive?.connect("tcp", to), address)
  await page.getByRole("switch", { name: "专家模式" }).click()
  await page.getByRole("button", { name: "参数表", exact: true }).click()
  await page.getByRole("textbox", { name: "ACRO_BAL_PITCH 预修改" }).click()
}, 60_000)
afterAll(async () => {
  await app.close()
  await link.close()
  vehicle.close()
})

benchTime(
  "Parameters: a typed letter and all that follows from it",
  async () => {
    await app.page.keyboard.press("1")
    await app.page.evaluate(async () => {
      for (let frame = 0; frame < 2; frame++) await new Promise(requestAnimationFrame)
      // A frame is drawn after its callbacks, and before this.
      await new Promise(resolve => setTimeout(resolve))
    })
  },
  { under: 50 },
  20,
)
