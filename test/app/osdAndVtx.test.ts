// A pilot arranges the display, and tunes the video transmitter.
import { afterAll, beforeAll, expect, test } from "vitest"
import { buildDemoVtxTableFile } from "../../src/simulator/files/videoFiles"
import { ScriptedVehicle } from "../vehicle/ScriptedVehicle"
import { stockOsd, stockVtx } from "../vehicle/videoEquipment"
import { type Application, startApplication } from "./startApplication"
import { connectSimulated, connectVehicle, openPage, writesHeard } from "./user"

let app: Application
beforeAll(async () => {
  app = await startApplication()
})
afterAll(() => app.close())

const click = (name: string | RegExp) => app.page.getByRole("button", { name }).click()
const see = (text: string) => app.page.getByText(text).waitFor({ timeout: 45_000 })
const glyph = (id: string) => app.page.locator(`.osd-glyph[data-row=${id}]`)

/** Answers what was asked. */
async function confirmWrite(count: number): Promise<string | null> {
  await click(`确认并写入 · ${count}`)
  const question = await app.page.locator("dialog .message").textContent()
  await click("写入飞控")
  return question
}

const written = () => app.page.getByRole("button", { name: "确认并写入", exact: true }).waitFor()

test("an element is dragged and written, and the grid follows the video system", async () => {
  const { page } = app
  await connectSimulated(page)
  await openPage(page, "OSD 布局")
  await page.locator(".osd-caption", { hasText: /30 × 16.*6 项启用/ }).waitFor()
  const { x = 0, y = 0, width = 0 } = (await glyph("BAT_VOLT").boundingBox()) ?? {}
  await page.mouse.move(x + 5, y + 5)
  await page.mouse.down()
  await page.mouse.move(x + 5 + width / 2, y + 5, { steps: 3 })
  expect((await glyph("BAT_VOLT").boundingBox())?.x).toBeCloseTo(x + width / 2, 0)
  await page.mouse.up()
  expect(await confirmWrite(1)).toBe("OSD1_BAT_VOLT_X：1 → 4")
  await written()
  expect(await glyph("BAT_VOLT").getAttribute("title")).toMatch(/^电池电压 · 4, /)

  await page.locator("#param-OSD_TYPE").selectOption("5")
  await page.locator("#param-OSD1_TXT_RES").selectOption("2")
  await page.locator(".osd-caption", { hasText: "60 × 22" }).waitFor()
})

test("a transmitter is switched on, takes a band of its own table, and one frequency changes in that", async () => {
  const { page } = app
  const path = "@VTX/vtxtable.dat"
  await page.evaluate(() => corvaneLive?.disconnect())
  const vehicle = new ScriptedVehicle({
    ...stockVtx({ VTX_ENABLE: 0 }),
    files: { [path]: buildDemoVtxTableFile() },
  })
  const file = () => Buffer.from(vehicle.files.get(path) ?? []).toString("hex")
  const switchOff = await connectVehicle(page, vehicle)
  await openPage(page, "VTX 图传")
  await page.getByRole("switch", { name: "图传控制" }).click()
  await see("飞控兼容表")
  expect(file()).toMatch(/^.{166}c4c9e62a$/)
  await page.locator("#param-VTX_BAND").selectOption("R Raceband")
  await confirmWrite(1)
  await see("已写入并回读确认 1 项。")
  expect(writesHeard(vehicle).at(-1)).toBe("VTX_BAND=1")
  await click("编辑副本")
  await page.getByLabel("Raceband 频道 1 MHz").fill("5660")
  await page.keyboard.press("Enter")
  expect(await confirmWrite(1)).toBe(
    "写入完整频段表，并回读确认。\n图传频率将变为 5660 MHz（原为 5658 MHz）。",
  )
  await see("已写入并回读确认 1 项。")
  expect(file()).toMatch(/^.{166}22df915a$/)
  await page.evaluate(() => corvaneLive?.disconnect())
  await switchOff()
})

test("a stock display is switched on, and gets a second screen", async () => {
  const { page } = app
  const vehicle = new ScriptedVehicle(stockOsd({ OSD_TYPE: 0 }))
  const switchOff = await connectVehicle(page, vehicle)
  await openPage(page, "OSD 布局")
  await page.locator("#param-OSD_TYPE").selectOption("5")
  await confirmWrite(1)
  await see("请重新读取参数，以显示其余设置。")
  await click("重新读取")
  await see("页面 1 · 显示元素 60")
  await see("23 项启用")

  await page.getByRole("tab", { name: "页面 2" }).click()
  await page.getByRole("switch", { name: "启用页面 2" }).click()
  await see("页面 2 · 显示元素 60")
  await glyph("RSSI").press("ArrowDown")
  await click("确认并写入 · 2")
  await page.evaluate(() => corvaneLive?.osdConfiguration.stageParameter("OSD2_RSSI_Y", 3))
  await click("写入飞控")
  await see("配置或连接已变化，请重新确认。")
  await confirmWrite(2)
  await written()
  expect(writesHeard(vehicle)).toEqual(["OSD_TYPE=5", "OSD2_RSSI_Y=3", "OSD2_ENABLE=1"])
  await switchOff()
})
