// A GPS node with 377 parameters in the real window. The page should stay below a tenth of one core at the 115 frames
// a second of an idle bus, and an update over a loopback link should reach 50 KB/s: all that 1 Mbit/s carries.
import { setTimeout as pause } from "node:timers/promises"
import type { Page } from "playwright-core"
import { bench } from "vitest"
import { buildMessageTransferFrames } from "../src/protocol/droneCan/transfers"
import { startApplication } from "../test/app/startApplication"
import { connectVehicle, openPage, switchExpertMode } from "../test/app/user"
import { nodeImage, type StrictNode, serveCanBus } from "../test/vehicle/canBus"
import { ScriptedVehicle } from "../test/vehicle/ScriptedVehicle"
import { ONCE, record } from "./figures"
import { recordPageLoad } from "./pageLoad"

const IMAGE_BYTES = 300_000
/** A position report of five frames, 23 times a second. */
const FIX = { messageTypeId: 1063, signature: 0n, sourceNodeId: 125, transferId: 0 }

bench("a DroneCAN node: shown, and updated", measure, ONCE)

async function measure(): Promise<void> {
  const app = await startApplication()
  const { page } = app
  const vehicle = new ScriptedVehicle({ parameters: { CAN_P1_DRIVER: 1 } })
  const { gps, say } = serveCanBus(vehicle)
  vehicle.every(() => say(buildMessageTransferFrames(FIX, new Uint8Array(33))), 1000 / 23)
  const switchOff = await connectVehicle(page, vehicle)
  await switchExpertMode(page, true)
  await openPage(page, "DroneCAN / UAVCAN")
  await page.getByRole("button", { name: "MAVLink-CAN1" }).click()
  await page.locator('[data-node="125"]').click()
  await page.getByText("377 项 · 读取完成").waitFor()
  await recordPageLoad("DroneCAN, 115 frames a second", page)
  record("DroneCAN: firmware update", IMAGE_BYTES / (await timeUpdate(page, gps)), "KB/s", { atLeast: 50 })
  await app.close()
  await switchOff()
}

/** In milliseconds, from the user's yes until the node has all of it. */
async function timeUpdate(page: Page, { bootloader }: StrictNode): Promise<number> {
  const buffer = Buffer.from(nodeImage(IMAGE_BYTES))
  await page
    .locator("#can-firmware")
    .setInputFiles({ name: "gps.bin", mimeType: "application/octet-stream", buffer })
  await page.locator("dialog [data-answer=yes]").click()
  const startMs = performance.now()
  while (!bootloader.flashed) await pause(10)
  return performance.now() - startMs
}
