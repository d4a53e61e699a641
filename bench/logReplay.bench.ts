// What the page costs while it replays a flight at ten times its pace. It should stay below a quarter of one core.
// Where there is no graphics processor, the browser draws the 3D model in a process of its own, on top of this.
import { bench } from "vitest"
import { startApplication } from "../test/app/startApplication"
import { openPage } from "../test/app/user"
import { LogBuilder } from "../test/support/LogBuilder"
import { ONCE } from "./figures"
import { recordPageLoad } from "./pageLoad"

bench("the replay of a flight at 10×", measure, ONCE)

async function measure(): Promise<void> {
  const app = await startApplication()
  const { page } = app
  await openPage(page, "日志解析")
  const file = { name: "circles.bin", mimeType: "application/octet-stream", buffer: circlingFlight(600) }
  await page.locator("#lr-file").setInputFiles(file)
  await page.locator(".lr-model canvas").waitFor()
  await page.locator("#lr-speed").selectOption("10")
  await page.locator("#lr-play").click()
  await recordPageLoad("replay of a log at 10×", page, 25)
  await app.close()
}

function circlingFlight(seconds: number): Buffer {
  const log = new LogBuilder()
    .define(1, "ATT", "Qfff", "TimeUS,Roll,Pitch,Yaw")
    .define(2, "GPS", "QBLLf", "TimeUS,Status,Lat,Lng,Alt")
  for (let fifth = 0; fifth <= 5 * seconds; fifth++) {
    const [sin, cos] = [Math.sin(fifth / 100), Math.cos(fifth / 100)]
    log.add("ATT", fifth * 2e5, 20 * sin, 10 * cos, fifth % 360)
    log.add("GPS", fifth * 2e5, 3, 399e6 + Math.round(9000 * sin), 1163e6 + Math.round(9000 * cos), 50)
  }
  return Buffer.from(log.build())
}
