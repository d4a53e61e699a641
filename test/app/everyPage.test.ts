// Walks through every page and tab, for the faults that no single screen's test looks for.
import { afterAll, beforeAll, expect, test } from "vitest"
import { NAVIGATION } from "../../src/shell/navigation/table"
import { expectAtMost, pageFaults, tabFaults, watchResources } from "./pageFaults"
import { type Application, startApplication } from "./startApplication"
import { connectSimulated, switchExpertMode } from "./user"

const SMALLEST_WINDOW = { width: 1180, height: 760 }
const errors: string[] = []
let app: Application

beforeAll(async () => {
  app = await startApplication()
  const { page } = app
  page.on("pageerror", error => errors.push(String(error.stack)))
  page.on("console", message => {
    // Map tiles fail where there is no network, and the map says so itself.
    const isOutside = message.location().url.startsWith("https:")
    if (message.type() === "error" && !isOutside) errors.push(message.text())
  })
  await page.setViewportSize(SMALLEST_WINDOW)
  await switchExpertMode(page, true)
})
afterAll(() => app?.close())

/** Resolves when the click has been drawn. */
const press = (selector: string) =>
  app.page.$eval(selector, async element => {
    element.dispatchEvent(new MouseEvent("click", { bubbles: true }))
    for (let frame = 0; frame < 2; frame++) await new Promise(requestAnimationFrame)
  })

async function disconnect(): Promise<void> {
  await app.page.getByRole("button", { name: "断开连接" }).click()
  await app.page.locator(".telemetry-strip").waitFor({ state: "hidden" })
}

const offeredPages = () =>
  app.page.$$eval("nav [data-page]", entries => entries.map(entry => entry.getAttribute("data-page")))

/** Goes to every page and tab that is offered, and ends on the documentation. */
async function walk(look: (place: string) => Promise<void> = async () => {}): Promise<void> {
  for (const id of await offeredPages()) {
    await press(`[data-page="${id}"]`)
    await look(`${id}`)
    const tabs = await app.page.$$eval("main [role=tab][aria-selected=false]", tabs =>
      tabs.map(tab => tab.id),
    )
    for (const tab of tabs) {
      await press(`#${tab}`)
      await look(`${id} ${tab}`)
    }
  }
  await press("[data-page=settings]")
  await app.page.getByRole("button", { name: "固件升级与刷写" }).click()
  await look("firmware")
  await press("[data-page=docs]")
}

async function faultsOfAllPages(): Promise<string[]> {
  const faults: string[] = []
  await walk(async place => {
    for (const fault of await pageFaults(app.page)) faults.push(`${place}: ${fault}`)
  })
  return [...faults, ...errors.splice(0)]
}

test("every page is whole, with a copter and without, and a hundred page changes leave nothing behind", async () => {
  const count = await watchResources(app.page)
  // The first connection furnishes the frame. Counts are taken without a vehicle, which keeps timers of its own.
  await connectSimulated(app.page)
  await disconnect()
  const before = await count()
  expect(await faultsOfAllPages()).toEqual([])

  await connectSimulated(app.page)
  await expect.poll(offeredPages).toEqual(NAVIGATION.map(({ id }) => id))
  expect(await faultsOfAllPages()).toEqual([])
  await walk(async place => expect(await tabFaults(app.page), place).toEqual([]))
  await walk()

  await disconnect()
  // The frame may have gained a few nodes. A page that is kept has hundreds.
  const allowed = { ...before, nodes: before.nodes + 50 }
  await expectAtMost(count, allowed)
  expect(errors).toEqual([])
}, 300_000)
