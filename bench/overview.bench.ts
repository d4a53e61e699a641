// What the whole page costs while a vehicle sends 40 messages a second.
import { bench } from "vitest"
import { startApplication } from "../test/app/startApplication"
import { connectVehicle, openPage, switchExpertMode } from "../test/app/user"
import { ScriptedVehicle } from "../test/vehicle/ScriptedVehicle"
import { takeSigningKeys } from "../test/vehicle/serialPorts"
import { ONCE } from "./figures"
import { recordPageLoad, sendSteadily } from "./pageLoad"

// Records the page load of the overview, then that of the signing screen, over one connection with
// the same traffic running through both. Signing is set up through the page's own objects rather
// than by clicks, before the second measurement begins.
bench("the overview and the signing screen, with 40 messages a second", measure, ONCE)

async function measure(): Promise<void> {
  const parameters = Object.fromEntries(
    Array.from({ length: 1300 }, (_, index) => [`BENCH_${index}`, index] as const),
  )
  const vehicle = new ScriptedVehicle({ parameters })
  takeSigningKeys(vehicle, "usb")
  const app = await startApplication()
  const { page } = app
  const unplug = await connectVehicle(page, vehicle)
  const stopSending = sendSteadily(vehicle)
  // Measured over 10 seconds instead of the usual 5, with the usual limit of 10 %.
  await recordPageLoad("overview", page, 10, 10)

  await switchExpertMode(page, true)
  await openPage(page, "链路安全")
  await page.evaluate(() => {
    corvaneLive?.linkSecurity.configure("passphrase", "bench key", 0, false)
    // Returned so that `evaluate` waits for it if it is a promise, and the load is measured
    // afterwards.
    return corvaneLive?.linkSecurity.provision(false, true)
  })
  await recordPageLoad("link signing", page)

  stopSending()
  await app.close()
  await unplug()
}
