// What a user does in every story: connect, go to a page, choose from a list.
import type { Page } from "playwright-core"
import { shortestValueText } from "../../src/parameters/values"
import type {} from "../../src/shell/facade"
import type { ScriptedVehicle } from "../vehicle/ScriptedVehicle"
import { listenTcp } from "../vehicle/sockets"

/** Over TCP. Resolves, when all parameters are read, with what switches the vehicle off again. */
export async function connectVehicle(page: Page, vehicle: ScriptedVehicle): Promise<() => Promise<void>> {
  const link = await listenTcp(vehicle)
  await connectOverTcp(page, link.port)
  await waitForParameters(page)
  return async () => {
    await link.close()
    vehicle.close()
  }
}

export async function connectOverTcp(page: Page, port: number): Promise<void> {
  await page.waitForSelector("#transport")
  await page.evaluate(port => corvaneLive?.connect("tcp", { host: "127.0.0.1", port: String(port) }), port)
}

/** By the connection bar, for example to "模拟连接 · 多旋翼". */
export async function connectSimulated(page: Page, label = "模拟连接 · 多旋翼"): Promise<void> {
  await page.locator("#transport").selectOption({ label })
  await page.getByRole("button", { name: "连接飞控" }).first().click()
  await waitForParameters(page)
}

export async function waitForParameters(page: Page): Promise<void> {
  const isRead = () => {
    const { parameters, identity } = corvaneLive?.overview.getSnapshot() ?? {}
    return parameters?.status === "complete" && identity?.firmware !== undefined
  }
  await page.waitForFunction(isRead, undefined, { timeout: 60_000 })
}

export async function openPage(page: Page, label: string): Promise<void> {
  await page.getByRole("navigation").getByRole("button", { name: label, exact: true }).first().click()
}

export async function switchExpertMode(page: Page, on: boolean): Promise<void> {
  await page.getByRole("switch", { name: "专家模式" }).setChecked(on)
}

/** "NAME=value" of every write that the vehicle has heard, oldest first. */
export const writesHeard = (vehicle: ScriptedVehicle): string[] =>
  vehicle
    .heard("PARAM_SET")
    .map(({ param_id, param_value }) => `${param_id}=${shortestValueText(Number(param_value))}`)

/** Hands and eyes on a window. It is asked for at each step, since a story may start its own. */
export function userOf(window: () => Page) {
  const button = (name: string) => window().getByRole("button", { name, exact: true })
  return {
    button,
    press: (name: string) => button(name).click(),
    see: (text: string) => window().getByText(text).first().waitFor(),
    showTab: (name: string) => window().getByRole("tab", { name }).click(),
  }
}
