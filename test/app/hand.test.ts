// A quick and clumsy hand over a slow link: it enters a number, goes on at once, puts a number back, clicks twice and
// changes the page. It presses where a control was when the user looked, as hands do. So nothing may move by itself,
// whatever it meant must be what the vehicle holds and the page shows in the end, and nothing else may be written.
//   STORIES=200 npx vitest run --project app test/app/hand.test.ts      plays many: after each change of `src/ui/`
//   STORY=17 npx vitest run --project app test/app/hand.test.ts         plays one again
import { setTimeout as pause } from "node:timers/promises"
import { afterAll, beforeAll, expect, onTestFailed, test } from "vitest"
import { shortestValueText } from "../../src/parameters/values"
import { type Story, seedsToPlay, storyOf } from "../stories/playStories"
import { recordedCopter } from "../support/recordedCopter"
import { ScriptedVehicle } from "../vehicle/ScriptedVehicle"
import { type Application, startApplication } from "./startApplication"
import { connectVehicle, openPage, switchExpertMode, writesHeard } from "./user"

/** They write at once, and what is entered on them hides or shows no other control. */
const PAGES = ["接收机", "舵机", "电池配置"] as const
/** They raise a question, which ends what is typed, lock others until a restart, or go in large steps. */
const UNSUITED = /^RC[34]_|_PIN$|_CAPACITY$|_MAH$/
const NUMBERS_AND_SWITCHES = ["param", "field"]
  .map(key => `main input:is([type=text], [type=checkbox])[data-${key}]:not([data-bit])`)
  .join()

/** No motors among them: each of their values raises a question. */
const SERVOS = { SERVO1_FUNCTION: 6, SERVO2_FUNCTION: 7, SERVO3_FUNCTION: 8, SERVO4_FUNCTION: 10 }
const vehicle = new ScriptedVehicle({ parameters: { ...recordedCopter, ...SERVOS, BATT_MONITOR: 4 } })
/** Of each message only the first rule decides. */
let answersToLose = 0
vehicle.whenSaying("PARAM_VALUE", { where: () => answersToLose-- > 0, lose: true })
let delayMs = 0
vehicle.whenSaying("*", {
  get delayMs() {
    return delayMs
  },
})

let app: Application
let switchOff: () => Promise<void>
beforeAll(async () => {
  app = await startApplication()
  switchOff = await connectVehicle(app.page, vehicle)
  await switchExpertMode(app.page, true)
})
afterAll(async () => {
  await app.close()
  await switchOff()
})

test.each(seedsToPlay(10))("what a clumsy hand means is what the vehicle holds: story %i", async seed => {
  const steps: string[] = []
  onTestFailed(() => console.log(`STORY=${seed}: ${steps.join(", ")}`))
  const story = storyOf(seed, steps)
  const page = story.pick(PAGES)
  await openPage(app.page, page)
  const sent = writesHeard(vehicle).length
  delayMs = story.pick([50, 300, 700])
  answersToLose = story.pick([0, 1, 2])
  story.tell(`${page}, ${delayMs} ms, ${answersToLose} answers lost`)

  const meant = new Map<string, number>()
  const places = new Map<string, number>()
  const entries = 4 + Math.floor(story.random() * 3)
  for (let count = 0; count < entries; count++) {
    const seen = await controls()
    for (const { id, place } of seen) {
      const before = places.get(id) ?? place
      expect(place, `${id} stays where it is`).toBe(before)
      places.set(id, before)
    }
    await enterSomething(story, seen, meant)
  }
  if (story.chance(0.5)) {
    story.tell("leaves")
    await openPage(app.page, "文档")
  }
  // A number ends when its field is left.
  else await app.page.evaluate(() => (document.activeElement as HTMLElement).blur())

  const held = async () => {
    await sayYes()
    return [...meant.keys()].map(
      id => `${id}=${shortestValueText(vehicle.parameters.get(id)?.value ?? Number.NaN)}`,
    )
  }
  await expect.poll(held).toEqual([...meant].map(([id, value]) => `${id}=${value}`))
  delayMs = 0
  const unasked = writesHeard(vehicle)
    .slice(sent)
    .filter(write => !meant.has(write.split("=")[0] ?? ""))
  expect(unasked, "writes that nobody asked for").toEqual([])
  await openPage(app.page, page)
  await expect.poll(wronglyShown).toEqual([])
})

type Control = {
  readonly id: string
  readonly value: number
  readonly isSwitch: boolean
  /** On the page, wherever that is scrolled. */
  readonly place: number
  readonly x: number
  readonly y: number
}

async function enterSomething(story: Story, seen: Control[], meant: Map<string, number>): Promise<void> {
  const { keyboard } = app.page
  await sayYes()
  const [first, ...others] = seen.filter(({ id, y }) => y > 0 && !UNSUITED.test(id))
  if (!first) throw new Error("Nothing can be entered here.")
  const { id, value, isSwitch, x, y } = story.pick([first, ...others])
  // He has looked, and now his hand is on its way.
  await pause(story.pick([50, 150, 400]))
  if (isSwitch) {
    const isTwice = story.chance(0.3)
    story.tell(`${id} ${isTwice ? "twice" : "once"}`)
    await click(x, y)
    if (isTwice) await click(x, y)
    meant.set(id, isTwice ? value : 1 - value)
    return
  }
  const numbers = [Number((value + 1).toFixed(3)), ...(story.chance(0.2) ? [value] : [])]
  for (const number of numbers) {
    // Some pages leave a field with Enter.
    await click(x, y)
    const end = story.pick(["Enter", "Tab", ""])
    story.tell(`${id}=${number} ${end}`)
    await keyboard.press("Control+A")
    await keyboard.type(String(number), { delay: 20 })
    if (end === "Enter" || number !== numbers.at(-1)) await keyboard.press("Enter")
    else if (end) await keyboard.press(end)
    meant.set(id, number)
  }
}

/** Playwright waits until the question can have been read. */
async function sayYes(): Promise<void> {
  const yes = app.page.locator("dialog .modal-foot .primary")
  if (await yes.isVisible()) await yes.click()
}

async function click(x: number, y: number): Promise<void> {
  await app.page.mouse.move(x, y)
  await app.page.mouse.down()
  await pause(60)
  await app.page.mouse.up()
}

/** Those that show one value of the vehicle. What can't be hit now has no place. */
const controls = (): Promise<Control[]> =>
  app.page.$$eval(NUMBERS_AND_SWITCHES, inputs =>
    (inputs as HTMLInputElement[]).map(input => {
      const { left, top, width, height } = input.getBoundingClientRect()
      const [x, y] = [left + width / 3, top + height / 2]
      const isSwitch = input.type === "checkbox"
      return {
        id: input.dataset.param ?? input.dataset.field ?? "",
        value: isSwitch ? Number(input.checked) : Number.parseFloat(input.value),
        isSwitch,
        place: Math.round(top + (document.querySelector("main")?.scrollTop ?? 0)),
        x,
        y: document.elementFromPoint(x, y) === input && !input.disabled ? y : 0,
      }
    }),
  )

const wronglyShown = async (): Promise<string[]> =>
  (await controls()).flatMap(({ id, value }) => {
    const held = vehicle.parameters.get(id)?.value
    return held === undefined || Math.abs(held - value) < 0.001 ? [] : [`${id} shows ${value}, not ${held}`]
  })
