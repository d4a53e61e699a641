// What the receiver and flight mode screens cost while sixteen channels move.
import { bench } from "vitest"
import { wholeNumbers } from "../src/basics/numbers"
import { startApplication } from "../test/app/startApplication"
import { connectVehicle, openPage } from "../test/app/user"
import { recordedCopter } from "../test/support/recordedCopter"
import { ScriptedVehicle } from "../test/vehicle/ScriptedVehicle"
import { Transmitter } from "../test/vehicle/Transmitter"
import { ONCE } from "./figures"
import { recordPageLoad } from "./pageLoad"

const FRAME_MS = 50

bench("the receiver and the flight modes, with 16 moving channels", measure, ONCE)

async function measure(): Promise<void> {
  const vehicle = new ScriptedVehicle({ parameters: recordedCopter })
  const transmitter = new Transmitter(vehicle, 16)
  const swing = (channel: number) => [channel, Math.round(1500 + 400 * Math.sin(Date.now() / 700 + channel))]
  vehicle.every(() => transmitter.move(Object.fromEntries(wholeNumbers(1, 16).map(swing))), FRAME_MS)
  const app = await startApplication()
  const { page } = app
  // Without graphics hardware the 3D view would be all that is measured.
  await page.evaluate(() => {
    HTMLCanvasElement.prototype.getContext = () => null
  })
  const unplug = await connectVehicle(page, vehicle)
  await openPage(page, "接收机")
  await recordPageLoad("receiver, without its 3D view", page)
  await openPage(page, "飞行模式")
  await recordPageLoad("flight modes", page)
  await app.close()
  await unplug()
}
