// What a careful eye finds wrong with a page, and what a page leaves behind. `findFaults` and `countRunning`
// run inside the window, so each is complete in itself.
import type { Page } from "playwright-core"
import { expect } from "vitest"

/** One line for each fault of the page that is shown. */
export const pageFaults = (page: Page): Promise<string[]> => page.evaluate(findFaults)

function findFaults(): string[] {
  const main = document.querySelector("main") as HTMLElement
  const faults = new Set<string>()
  const report = (fault: string, element: Element) =>
    faults.add(
      `${fault}: ${element.localName}.${element.className} ${element.textContent?.trim().slice(0, 30)}`,
    )
  // Ten digits after the point are the noise of a 32-bit number: a position has seven.
  const RAW_VALUE = /\bundefined\b|\bNaN\b|\[object |\d\.\d{10}|-0\.0+(?!\d)/
  const CONTROL = "button, a[href], input, select, textarea, summary"

  if (main.textContent.trim().length < 20) faults.add("blank")
  for (const element of document.body.querySelectorAll("*")) {
    if (!(element instanceof HTMLElement) || !element.checkVisibility()) continue
    if (element.clientWidth <= 1 || element.closest(".leaflet-container")) continue
    const style = getComputedStyle(element)
    const text = [...element.childNodes].map(node => (node instanceof Text ? node.data : "")).join("")
    const value = element instanceof HTMLInputElement ? element.value : ""
    if (RAW_VALUE.test(`${text} ${value} ${element.title}`)) report("raw value", element)

    const isTooWide =
      element.scrollWidth > element.clientWidth + 1 && !element.matches("input, select, textarea")
    if (isTooWide && ["auto", "scroll"].includes(style.overflowX)) report("scrolls sideways", element)
    else if (isTooWide && style.overflowX !== "visible" && style.textOverflow !== "ellipsis")
      report("cut off", element)
    else if (isTooWide && style.overflowX === "visible" && text.trim()) report("spills over", element)

    const isClickable = style.cursor === "pointer" && !element.closest(`${CONTROL}, label, [tabindex]`)
    if (isClickable && !element.querySelector(CONTROL) && !element.closest("tr")?.querySelector(CONTROL))
      report("not reached by keyboard", element)
  }

  const boxes = [...main.querySelectorAll(CONTROL)]
    .filter(control => control.checkVisibility({ opacityProperty: true, contentVisibilityAuto: true }))
    .map(control => ({ control, box: control.getBoundingClientRect() }))
  for (const { control, box } of boxes) {
    const covering = document.elementFromPoint(box.right - 3, box.top + box.height / 2)?.closest(CONTROL)
    // What scrolls away passes under other parts, so only neighbours count.
    const isNeighbour =
      covering && covering !== control && control.parentElement?.parentElement?.contains(covering)
    if (
      isNeighbour &&
      !covering.contains(control) &&
      !control.contains(covering) &&
      control.getClientRects().length === 1
    )
      report("overlapped", control)
  }
  return [...faults]
}

/** Presses Tab a few times from the top of the page. Each stop must be a new one, and show that it has the focus. */
export async function tabFaults(page: Page): Promise<string[]> {
  const faults: string[] = []
  const stops = await page.evaluateHandle(() => new Set<Element>())
  await page.locator("main").focus()
  for (let presses = 0; presses < 6; presses++) {
    await page.keyboard.press("Tab")
    const fault = await stops.evaluate(judgeStop)
    if (fault === undefined) break
    if (fault) faults.push(fault)
  }
  await stops.dispose()
  return faults
}

/** Nothing beyond the page's last control. */
function judgeStop(earlier: Set<Element>): string | undefined {
  const stop = document.querySelector("main :focus")
  if (!stop) return undefined
  const name = `${stop.localName}#${stop.id}.${stop.className}`
  if (earlier.has(stop)) return `Tab is caught: ${name}`
  earlier.add(stop)
  // A tab shows it by its background, and a file field by the button around it.
  const { outlineStyle, boxShadow } = getComputedStyle(stop)
  const isShown = outlineStyle !== "none" || boxShadow !== "none" || stop.matches(".tab, [type=file]")
  return isShown ? "" : `focus not shown: ${name}`
}

export type Running = Readonly<Record<"timers" | "observers" | "workers" | "contexts3d", number>>

/** From now on, counts what pages start and must end again. */
export async function watchResources(page: Page) {
  const running = await page.evaluateHandle(countRunning)
  const browser = await page.context().newCDPSession(page)
  return async () => {
    await browser.send("HeapProfiler.collectGarbage")
    const { nodes, jsEventListeners } = await browser.send("Memory.getDOMCounters")
    return { nodes, listeners: jsEventListeners, ...(await running.evaluate(count => count())) }
  }
}

type Counts = Readonly<Record<string, number>>

/** Waits until no count is above the allowed one, and fails with those that stay above. */
export async function expectAtMost(count: () => Promise<Counts>, allowed: Counts): Promise<void> {
  const leftBehind = async () =>
    Object.entries(await count()).filter(([name, now]) => now > (allowed[name] ?? 0))
  await expect.poll(leftBehind, { timeout: 20_000 }).toEqual([])
}

function countRunning(): () => Running {
  const timers = new Set<unknown>()
  const frames = new Set<unknown>()
  const observers = new Set<unknown>()
  const workers = new Set<unknown>()
  const contexts: WeakRef<WebGL2RenderingContext>[] = []
  const after = (
    owner: object,
    name: string,
    hear: (self: unknown, result: unknown, first: unknown) => void,
  ) => {
    const original = Reflect.get(owner, name)
    Reflect.set(owner, name, function (this: unknown, ...values: unknown[]) {
      const result = Reflect.apply(original, this, values)
      hear(this, result, values[0])
      return result
    })
  }
  const countUntilCalled = (name: string, waiting: Set<unknown>) => {
    const original = Reflect.get(window, name)
    Reflect.set(window, name, (callback: (time: unknown) => void, ms?: number) => {
      const id = original((time: unknown) => {
        waiting.delete(id)
        callback(time)
      }, ms)
      waiting.add(id)
      return id
    })
  }
  countUntilCalled("setTimeout", timers)
  countUntilCalled("requestAnimationFrame", frames)
  after(window, "setInterval", (_, id) => timers.add(id))
  for (const name of ["clearInterval", "clearTimeout"]) after(window, name, (_, __, id) => timers.delete(id))
  after(window, "cancelAnimationFrame", (_, __, id) => frames.delete(id))
  after(ResizeObserver.prototype, "observe", observer => observers.add(observer))
  after(ResizeObserver.prototype, "disconnect", observer => observers.delete(observer))
  after(Worker.prototype, "postMessage", worker => workers.add(worker))
  after(Worker.prototype, "terminate", worker => workers.delete(worker))
  after(HTMLCanvasElement.prototype, "getContext", (_, context) => {
    if (context instanceof WebGL2RenderingContext) contexts.push(new WeakRef(context))
  })
  return () => ({
    timers: timers.size + frames.size,
    observers: observers.size,
    workers: workers.size,
    contexts3d: contexts.filter(context => context.deref()?.isContextLost() === false).length,
  })
}
