// How long it takes to open the application and to end it again, and to go from one page to another.
import { bench } from "vitest"
import { startApplication } from "../test/app/startApplication"
import { connectVehicle, switchExpertMode } from "../test/app/user"
import { recordedCopter } from "../test/support/recordedCopter"
import { ScriptedVehicle } from "../test/vehicle/ScriptedVehicle"
import { benchTime, ONCE, record } from "./figures"

/** What `openAndEnd` took with five screens (commit 0fb4395). On another machine, measure that commit again. */
const FIVE_SCREENS_MS = 1700

benchTime("Application: opens, shows its first page and ends", openAndEnd, { under: FIVE_SCREENS_MS * 1.25 })
bench("every page is opened", changePages, ONCE)

async function openAndEnd(): Promise<void> {
  const app = await startApplication()
  await app.page.waitForSelector("#welcome-action")
  await app.close()
}

async function changePages(): Promise<void> {
  const app = await startApplication()
  const switchOff = await connectVehicle(app.page, new ScriptedVehicle({ parameters: recordedCopter }))
  await switchExpertMode(app.page, true)
  for (const visit of ["first", "later"]) {
    const times = (await app.page.evaluate(timePageChanges)).sort((one, other) => other.ms - one.ms)
    console.log(times.map(({ page, ms }) => `${page} ${ms.toFixed(0)}`).join(", "))
    const [slowest] = times
    if (slowest)
      record(`Application: slowest page change, ${visit} visit (${slowest.page})`, slowest.ms, "ms", {
        under: 100,
      })
  }
  await app.close()
  await switchOff()
}

/** Runs in the page. A change lasts from the click until the frame that shows the new page is drawn. */
async function timePageChanges(): Promise<{ page: string; ms: number }[]> {
  const times = []
  for (const entry of document.querySelectorAll<HTMLElement>("#navigation [data-page]")) {
    await new Promise(resolve => setTimeout(resolve, 400))
    await new Promise(requestAnimationFrame)
    await new Promise(resolve => setTimeout(resolve))
    const startMs = performance.now()
    entry.click()
    await new Promise(requestAnimationFrame)
    await new Promise(resolve => setTimeout(resolve))
    times.push({ page: entry.dataset.page ?? "", ms: performance.now() - startMs })
  }
  return times
}
