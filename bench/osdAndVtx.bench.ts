// Neither screen shows live values, so a vehicle that speaks should cost them next to nothing.
import { afterAll, beforeAll, bench } from "vitest"
import { type Application, startApplication } from "../test/app/startApplication"
import { connectVehicle, openPage } from "../test/app/user"
import defaults from "../test/recordings/parameterDefaults.json"
import { ScriptedVehicle } from "../test/vehicle/ScriptedVehicle"
import { stockOsd, stockVtx } from "../test/vehicle/videoEquipment"
import { ONCE } from "./figures"
import { recordPageLoad, sendSteadily } from "./pageLoad"

/**
 * Opens each of the two screens in turn and records its page load under steady traffic. Both
 * benchmarks share one vehicle and one window, which are set up once before them and closed after
 * them. The stock equipment is spread last, so its values win over the defaults.
 */
const vehicle = new ScriptedVehicle({
  parameters: { ...defaults.Copter, ...stockOsd().parameters, ...stockVtx().parameters },
})
let app: Application
let switchOff: () => Promise<void>

beforeAll(async () => {
  app = await startApplication()
  switchOff = await connectVehicle(app.page, vehicle)
}, 60_000)
afterAll(async () => {
  await app.close()
  await switchOff()
})

for (const [name, label] of Object.entries({ OSD: "OSD 布局", VTX: "VTX 图传" })) {
  bench(
    `${name} is shown while the vehicle speaks`,
    async () => {
      await openPage(app.page, label)
      const stop = sendSteadily(vehicle)
      await recordPageLoad(name, app.page)
      // Each call of `sendSteadily` starts a timer of its own; left running, it would double the
      // traffic for the next screen.
      stop()
    },
    ONCE,
  )
}
