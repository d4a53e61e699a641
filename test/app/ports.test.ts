// An expert sets up ports and network, and locks the link with a key.
import { afterAll, beforeAll, expect, test } from "vitest"
import { ScriptedVehicle } from "../vehicle/ScriptedVehicle"
import { takeSigningKeys } from "../vehicle/serialPorts"
import { listenTcp } from "../vehicle/sockets"
import type { HeardFrame } from "../vehicle/wire"
import { type Application, startApplication } from "./startApplication"
import { connectOverTcp, connectSimulated, connectVehicle, openPage, switchExpertMode } from "./user"

const SET_MESSAGE_INTERVAL = 511

let app: Application
beforeAll(async () => {
  app = await startApplication()
})
afterAll(() => app.close())

test("a port gets DisplayPort with its OSD type, and an address one new byte", async () => {
  const { page } = app
  await connectSimulated(page)
  await openPage(page, "串口配置")
  await page.getByText("TX 802 · RX 155").waitFor()
  const names = await page.locator(".port-table strong").allTextContents()
  expect(names.join(" ")).toBe("USART1 USART2 USART3 UART4 UART5 UART7 UART8 OTG1 OTG2")
  expect(await page.getByLabel("SERIAL0 功能").isDisabled()).toBe(true)
  await page.getByLabel("SERIAL5 功能").selectOption("42")
  await page.getByText("已写入并回读确认 2 项。请在安全状态下重启飞控使配置生效。").waitFor()

  await switchExpertMode(page, true)
  await openPage(page, "网络")
  await page.getByLabel("NET_IPADDR2").fill("11")
  await page.locator("[data-address=NET_IPADDR]").click()
  expect(await page.locator("dialog .message").textContent()).toMatch(/^NET_IPADDR2：144 → 11\n网络修改/)
  await page.getByRole("button", { name: "确认写入" }).click()
  await page.getByText("已写入并回读确认；重启飞控后生效。").waitFor()
})

async function useKey(phrase: string): Promise<void> {
  const { page } = app
  await openPage(page, "链路安全")
  await page.getByLabel("口令／密钥").fill(phrase)
  expect(await page.content()).not.toContain(phrase)
  await page.getByRole("button", { name: "启用／更新本地签名" }).click()
  expect(await page.getByLabel("口令／密钥").inputValue()).toBe("")
}

test("the key leaves only over a trusted link, and opens the locked radio afterwards", async () => {
  const { page } = app
  const vehicle = new ScriptedVehicle({ parameters: { SERIAL1_PROTOCOL: 2 } })
  takeSigningKeys(vehicle, "radio")
  const switchOff = await connectVehicle(page, vehicle)
  await switchExpertMode(page, true)
  await useKey("bench key")
  await page.getByRole("button", { name: "发送密钥到飞控" }).click()
  await page.getByRole("button", { name: "确认执行" }).click()
  await page.getByText("请确认当前连接可信后再发送。").waitFor()
  expect(vehicle.heard("SETUP_SIGNING")).toEqual([])
  await page.getByLabel("我确认当前是直连 USB").check()
  await page.getByRole("button", { name: "确认执行" }).click()
  await page.getByText(/飞控签名验证通过 [1-9]/).waitFor()
  expect(Buffer.from(vehicle.signingKey ?? []).toString("hex")).toMatch(/^ef2898e1.*35fe7101$/)

  const radio = await listenTcp(vehicle)
  const askedInVain = vehicle.nextHeard("COMMAND_LONG", ({ command }) => command === SET_MESSAGE_INTERVAL)
  await connectOverTcp(page, radio.port)
  await askedInVain
  const heardBefore = vehicle.heard("COMMAND_LONG").length
  await useKey("bench key")
  const isSignedRequest = ({ signed, fields }: HeardFrame) =>
    signed && fields.command === SET_MESSAGE_INTERVAL
  await expect
    .poll(() => vehicle.heardFrames("COMMAND_LONG").slice(heardBefore).some(isSignedRequest), {
      timeout: 20_000,
    })
    .toBe(true)
  await radio.close()
  await switchOff()
})
