// An expert looks at the devices on the CAN bus, changes one, and gives one new firmware.

import { afterAll, beforeAll, expect, test } from "vitest"
import { nodeImage, serveCanBus } from "../vehicle/canBus"
import { ScriptedVehicle } from "../vehicle/ScriptedVehicle"
import { type Application, startApplication } from "./startApplication"
import { connectSimulated, connectVehicle, openPage, switchExpertMode, userOf } from "./user"

const PATIENTLY = { timeout: 30_000 }

let app: Application
beforeAll(async () => {
  app = await startApplication()
})
afterAll(() => app.close())

const { press } = userOf(() => app.page)
/** Fails when the text stands more than once. */
const see = (text: string) => app.page.getByText(text).waitFor()
const choose = (nodeId: number) => app.page.locator(`[data-node="${nodeId}"] button`).click()

async function openBus(): Promise<void> {
  await switchExpertMode(app.page, true)
  await openPage(app.page, "DroneCAN / UAVCAN")
  await press("MAVLink-CAN1")
}

async function sendFirmware(image: Uint8Array): Promise<void> {
  const file = { name: "node.bin", mimeType: "application/octet-stream", buffer: Buffer.from(image) }
  await app.page.getByLabel("更新节点固件").setInputFiles(file)
  await press("开始传输")
}

test("the simulated nodes are read, one is changed beyond its range, and one is updated", async () => {
  const { page } = app
  await connectSimulated(page)
  await openBus()
  await see("3 项 · 读取完成")
  const escRows = page.getByRole("region", { name: "ESC 遥测" }).locator("tbody tr")
  await escRows.nth(3).waitFor()
  expect((await escRows.first().locator("td").allTextContents()).slice(2, 5)).toEqual([
    "16.2031",
    "7.5",
    "31.85",
  ])

  await page.getByLabel("预修改 BATT_CAPACITY").fill("70000")
  const askTwice = async () => {
    await press("写入并保存 1 项")
    await see("BATT_CAPACITY: 5200 → 70000")
    await press("写入并保存")
    await see("参数数值限制：0 ～ 64000")
  }
  await askTwice()
  await press("取消")
  await see("BATT_CAPACITY：已取消参数写入。")
  await press("重新读取")
  await askTwice()
  await press("确认写入 BATT_CAPACITY = 70000")
  await see("节点已确认保存参数。")

  await choose(71)
  await see("18 项 · 读取完成")
  await choose(124)
  await see("4 项 · 读取完成")
  await see("1.12")
  await sendFirmware(nodeImage(612))
  await see("612 / 612 字节")
  await see("1.13")
})

test("typing goes on undisturbed while a walk adds rows, and an update outlasts the page, but not its link", async () => {
  const { page } = app
  const vehicle = new ScriptedVehicle({ parameters: { CAN_P1_DRIVER: 1 } })
  const { gps, isForwarding } = serveCanBus(vehicle)
  const switchOff = await connectVehicle(page, vehicle)
  let heldAt = "read 60"
  gps.losesAnswer = request => request === heldAt
  await openBus()
  await choose(125)
  const field = page.getByLabel("预修改 GPS1_RATE_MS")
  await field.fill("10")
  await field.press("Home")
  const scrolled = () => page.getByRole("region", { name: "节点参数" }).evaluate(table => table.scrollTop)
  const before = await scrolled()
  heldAt = ""
  await page.keyboard.type("2")
  await see("377 项 · 读取完成")
  await page.keyboard.type("3")
  expect([await field.inputValue(), await scrolled(), before > 0]).toEqual(["2310", before, true])

  const image = nodeImage(20_000)
  let isAway = false
  gps.bootloader.losesPiece = offset => offset > 10_000 && !isAway
  await sendFirmware(image)
  await see("正在传输")
  await openPage(page, "飞控信息")
  isAway = true
  await expect.poll(() => gps.bootloader.flashed, PATIENTLY).toEqual(image)
  await expect.poll(isForwarding, PATIENTLY).toBe(false)

  await openBus()
  await choose(125)
  isAway = false
  await sendFirmware(image)
  await see("正在传输")
  await switchOff()
  await see("固件传输已中断，节点可能停留在引导程序中，请重新更新。")
})
