// Whoever has entered a value goes on to the next control at once, while that value is still on its way to the vehicle.
// On each page that writes values both must be done, and the page must end with what the vehicle holds.
import { setTimeout as pause } from "node:timers/promises"
import type { Locator } from "playwright-core"
import { afterAll, beforeAll, expect, test } from "vitest"
import { recordedCopter } from "../support/recordedCopter"
import { ScriptedVehicle } from "../vehicle/ScriptedVehicle"
import { stockVtx } from "../vehicle/videoEquipment"
import { type Application, startApplication } from "./startApplication"
import { connectVehicle, openPage, switchExpertMode } from "./user"

/** A parameter, with the selector of its control where that isn't named after it. */
type Control = string | readonly [parameter: string, selector: string]

// On each page the first control is used with each of the others: a field, a list, a switch, a button.
const PAGES: Readonly<Record<string, readonly [Control, ...Control[]]>> = {
  飞控配置: [
    "EK3_ERR_THRESH",
    "COMPASS_PRIO1_ID",
    "GPS_PRIMARY",
    ["ARMING_SKIPCHK", "[data-check='3']"],
    ["ARMING_SKIPCHK", "#checks-disable"],
    ["ARMING_SKIPCHK", "#checks-restore"],
  ],
  串口配置: ["SERIAL1_BAUD", "SERIAL2_BAUD"],
  接收机: ["RC1_MIN", "RC2_MIN", "RSSI_TYPE", "RC1_REVERSED"],
  飞行模式: [
    ["FLTMODE1", "#modes-FLTMODE1"],
    ["FLTMODE2", "#modes-FLTMODE2"],
  ],
  电机混控: ["MOT_SPIN_MIN", ["MOT_SPIN_MIN", "#protocol-apply"]],
  舵机: ["SERVO9_MIN", "SERVO9_TRIM", "SERVO10_FUNCTION", "SERVO9_REVERSED"],
  电池配置: ["MOT_BAT_VOLT_MAX", "MOT_BAT_VOLT_MIN", "BATT_MONITOR"],
  "BASIC 调试": ["ACRO_RP_RATE", ["ACRO_RP_RATE", "#tuning-write"]],
  日志记录: [
    "LOG_FILE_MB_FREE",
    "LOG_FILE_BUFSIZE",
    "LOG_REPLAY",
    ["LOG_FILE_DSRMROT", "#param-LOG_FILE_DSRMROT"],
    ["INS_LOG_BAT_OPT", "[data-log-id=INS_LOG_BAT_OPT][data-log-bit='0']"],
  ],
  "VTX 图传": [
    ["VTX_OPTIONS", "#vtx-options [data-bit='0']"],
    ["VTX_OPTIONS", "#vtx-options [data-bit='2']"],
  ],
  失控保护: [
    "BATT_LOW_TIMER",
    "FS_THR_VALUE",
    "BATT_FS_LOW_ACT",
    "FS_VIBE_ENABLE",
    ["BATT_FS_LOW_ACT", "[data-disable=BATT]"],
  ],
  RTK: ["GPS_HDOP_GOOD", "GPS1_POS_X", "GPS_PRIMARY"],
  网络: ["NET_P1_TYPE", "NET_P2_TYPE"],
  链路安全: [
    ["MAV1_OPTIONS", "[data-param=MAV1_OPTIONS][data-bit='0']"],
    ["MAV1_OPTIONS", "[data-param=MAV1_OPTIONS][data-bit='1']"],
  ],
}
/** They ask about each value as soon as it is entered. */
const ASKING = ["RTK", "网络", "链路安全"]

const vehicle = new ScriptedVehicle({
  parameters: { ...recordedCopter, ...stockVtx().parameters, NET_P1_TYPE: 1, SERVO9_FUNCTION: 6 },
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

test.each([0, 150])(
  "what is used next is done, too, with answers after %i ms",
  async delayMs => {
    const answerAtOnce = vehicle.whenSaying("PARAM_VALUE", { delayMs })
    for (const [name, [first, ...others]] of Object.entries(PAGES)) {
      await openPage(app.page, name)
      if (name === "电机混控") await press(app.page.locator("#propellers-removed"))
      for (const other of others) await useBoth(name, first, other)
    }
    answerAtOnce()
  },
  600_000,
)

async function useBoth(name: string, first: Control, next: Control): Promise<void> {
  // A button of the pair before may still be writing, which locks the page.
  await app.page
    .locator(placeOf(first))
    .first()
    .and(app.page.locator(":enabled"))
    .waitFor({ state: "attached" })
  const topOfCards = await findTopOfCards()
  const outcomes = [await use(first, ASKING.includes(name))]
  await sayYes()
  outcomes.push(await use(next, true))
  const end = async () => {
    await sayYes()
    const troubles = await app.page.locator(".feedback-line [data-tone=trouble]").allTextContents()
    return [...(await Promise.all(outcomes.map(outcome => outcome()))), ...troubles]
  }
  const message = `${name}: ${first}, then ${next}`
  await expect.poll(end, { timeout: 20_000, message }).toEqual(["written and shown", "written and shown"])
  expect(await findTopOfCards(), `${message}: what the page says moves nothing`).toBe(topOfCards)
}

const findTopOfCards = (): Promise<number> =>
  app.page
    .locator("main .card")
    .first()
    .evaluate(card => (card as HTMLElement).offsetTop)

const placeOf = (control: Control): string =>
  typeof control === "string"
    ? ["param", "field", "config"].map(key => `main [data-${key}=${control}]`).join()
    : control[1]

/** Answers what tells how it has ended. Typed text is entered with Enter, or by the press on the next control. */
async function use(control: Control, pressesEnter: boolean): Promise<() => Promise<string>> {
  const id = typeof control === "string" ? control : control[0]
  const { page } = app
  const element = page.locator(placeOf(control)).first()
  const menu = page.locator("details.bitmask-menu:not([open])", { has: element })
  if (await menu.count()) await press(menu)
  const [held, shown] = [vehicle.parameters.get(id)?.value, await stateOf(element)]
  await press(element)
  let wanted = shown
  if (typeof shown === "boolean") wanted = !shown
  else if ((await element.getAttribute("type")) === "text") {
    wanted = Number((shown + (shown < 1 ? 0.01 : 1)).toFixed(2))
    await page.keyboard.press("Control+A")
    await page.keyboard.type(`${wanted}${pressesEnter ? "\n" : ""}`)
  } else if (await element.evaluate(element => element instanceof HTMLSelectElement)) {
    const option = page.locator(".select-search-list [role=option]:enabled[aria-selected=false]").last()
    // What was typed before may have raised a question, which comes first.
    if ((await option.count()) === 0) {
      await sayYes()
      await press(element)
    }
    await press(option)
    wanted = await stateOf(element)
  }
  return async () => {
    const isWritten = vehicle.parameters.get(id)?.value !== held
    return `${isWritten ? "" : "not "}written and ${(await stateOf(element)) === wanted ? "" : "not "}shown`
  }
}

/** A button has none. */
const stateOf = (control: Locator): Promise<number | boolean> =>
  control.evaluate(element => {
    if (element instanceof HTMLInputElement && element.type === "checkbox") return element.checked
    return Number((element as HTMLInputElement).value)
  })

async function sayYes(): Promise<void> {
  const yes = app.page.locator("dialog .modal-foot .primary")
  // Waits until the question can have been read.
  if ((await yes.count()) > 0) await yes.click({ delay: 70 })
}

/** As a hand does it. Playwright's own click waits until the control is ready, which no user does. */
async function press(control: Locator): Promise<void> {
  await control.scrollIntoViewIfNeeded()
  const { x, y, width, height } = (await control.boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 }
  const { mouse } = app.page
  await mouse.move(x + width / 2, y + height / 2)
  await mouse.down()
  await pause(70)
  await mouse.up()
}
