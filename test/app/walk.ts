// A walk through every page and tab, in the smallest window and for experts.
import type { Page } from "playwright-core"
import { type Application, startApplication } from "./startApplication"
import { switchExpertMode } from "./user"

const SMALLEST_WINDOW = { width: 1180, height: 760 }

export type Walk = {
  readonly app: Application
  /** What the page has complained of since it was last asked. */
  readonly errors: () => string[]
  readonly offeredPages: () => Promise<(string | null)[]>
  /** Goes to every page and tab that is offered, and ends on the documentation. */
  readonly walk: (look?: (place: string) => Promise<void>) => Promise<void>
  readonly disconnect: () => Promise<void>
}

export async function startWalk(): Promise<Walk> {
  const app = await startApplication()
  const { page } = app
  const errors: string[] = []
  page.on("pageerror", error => errors.push(String(error.stack)))
  page.on("console", message => {
    // Map tiles fail where there is no network, and the map says so itself.
    const isOutside = message.location().url.startsWith("https:")
    if (message.type() === "error" && !isOutside) errors.push(message.text())
  })
  await page.setViewportSize(SMALLEST_WINDOW)
  await switchExpertMode(page, true)
  const offeredPages = () =>
    page.$$eval("nav [data-page]", entries => entries.map(entry => entry.getAttribute("data-page")))
  return {
    app,
    errors: () => errors.splice(0),
    offeredPages,
    async walk(look = async () => {}) {
      for (const id of await offeredPages()) {
        await press(page, `[data-page="${id}"]`)
        await look(`${id}`)
        const tabs = await page.$$eval("main [role=tab][aria-selected=false]", tabs =>
          tabs.map(tab => tab.id),
        )
        for (const tab of tabs) {
          await press(page, `#${tab}`)
          await look(`${id} ${tab}`)
        }
      }
      await press(page, "[data-page=settings]")
      await page.getByRole("button", { name: "固件升级与刷写" }).click()
      await look("firmware")
      await press(page, "[data-page=docs]")
    },
    async disconnect() {
      await page.getByRole("button", { name: "断开连接" }).click()
      await page.locator(".telemetry-strip").waitFor({ state: "hidden" })
    },
  }
}

/** Resolves when the click has been drawn. */
const press = (page: Page, selector: string) =>
  page.$eval(selector, async element => {
    element.dispatchEvent(new MouseEvent("click", { bubbles: true }))
    for (let frame = 0; frame < 2; frame++) await new Promise(requestAnimationFrame)
  })
