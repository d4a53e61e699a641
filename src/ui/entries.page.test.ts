import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { page, userEvent } from "vitest/browser"
import { sleep } from "../basics/deadlines"
import { button, createScreen, feedbackLine, html, type Screen, switchBox, textField } from "./kit"

let screen: Screen
let main: HTMLElement
let begun: string[]
/** What else the page shows. */
let facts: {
  blocked: boolean
  label: string
  canStop: boolean
  asks: boolean
  trouble: string
  isOtherTab: boolean
}
let loseVehicle: () => void
/** Ends the write that is under way. */
let finishWrite: (failure?: Error) => void

beforeEach(() => {
  document.body.innerHTML = "<main></main>"
  main = document.querySelector("main") as HTMLElement
  begun = []
  facts = { blocked: false, label: "一键禁用", canStop: false, asks: false, trouble: "", isOtherTab: false }
  let [busy, isOn] = [false, false]
  const write = async (what: string) => {
    if (busy) throw new Error("正在写入。")
    if (what === "rate x") throw new Error("请输入整数。")
    begun.push(what)
    busy = true
    await new Promise<void>((resolve, reject) => {
      finishWrite = failure => (failure ? reject(failure) : resolve())
    }).finally(() => {
      busy = false
    })
  }
  const onVehicleLost = (listener: () => void) => {
    loseVehicle = listener
    return () => {}
  }
  screen = createScreen({
    follow: [{ subscribe: () => () => {}, onVehicleLost }],
    draw: () => {
      const disabled = busy || facts.blocked
      return html`
        ${textField({ id: "rate", value: 10, disabled })}
        ${!facts.isOtherTab && switchBox("", { id: "on", checked: isOn, disabled })}
        ${button(facts.label, { id: "off", disabled })} ${facts.canStop && button("停止", { "data-takes-focus": true })}
        ${feedbackLine({ error: screen.failure() || facts.trouble })}`
    },
    actions: {
      "change #rate": ({ value }) => write(`rate ${value}`),
      "change #on": async ({ checked = false }) => {
        if (facts.asks && !(await screen.ask("?"))) return
        await write(`on ${checked}`)
        isOn = checked
      },
      "click #off": () => write("off"),
    },
  })
  screen.mount(main)
})
afterEach(() => vi.restoreAllMocks())

const find = (selector: string) => main.querySelector(selector) as HTMLInputElement
const trouble = () => main.querySelector("[data-tone=trouble]")?.textContent?.trim() ?? ""
const enterRate = async (text: string) => {
  await userEvent.fill(find("#rate"), text)
  await userEvent.keyboard("{Enter}")
}

test("what is done with other controls waits for the value that is written, in order, and is shown meanwhile", async () => {
  await enterRate("12")
  find("#on").click()
  find("#off").click()
  for (const count of [1, 2, 3]) {
    await expect.poll(() => begun.length).toBe(count)
    expect(find("#on").checked).toBe(true)
    finishWrite()
  }
  expect(begun).toEqual(["rate 12", "on true", "off"])
})

test.each<[string, () => void]>([
  ["the vehicle is armed", () => Object.assign(facts, { blocked: true })],
  ["the vehicle falls silent for a moment", () => loseVehicle()],
  ["the button says something else", () => Object.assign(facts, { label: "启用" })],
  ["it takes three seconds", () => vi.spyOn(performance, "now").mockReturnValue(performance.now() + 3000)],
  ["the page is left", () => screen.unmount()],
])("a button that was pressed while a value was written does nothing once %s", async (_name, happen) => {
  await enterRate("12")
  find("#off").click()
  happen()
  finishWrite()
  await sleep(100)
  await expect.poll(() => [begun.join(), trouble() !== ""]).toEqual(["rate 12", main.firstChild !== null])
})

test("a value is written as it was entered, although the user has begun to type another", async () => {
  await userEvent.fill(find("#rate"), "12")
  find("#on").click()
  await userEvent.keyboard("{Enter}{Backspace}")
  for (const count of [1, 2]) {
    await expect.poll(() => begun.length).toBe(count)
    finishWrite()
  }
  await expect.poll(() => find("#on").matches("[aria-disabled]")).toBe(false)
  expect([begun, find("#rate").value]).toEqual([["on true", "rate 12"], "1"])
})

test("a switch that is put back while another value is written is left alone", async () => {
  await enterRate("12")
  find("#on").click()
  find("#on").click()
  finishWrite()
  await expect.poll(() => find("#on").matches("[aria-disabled]")).toBe(false)
  expect([begun, trouble()]).toEqual([["rate 12"], ""])
})

test("a value whose control has gone with its tab is written once the page takes values again", async () => {
  await enterRate("12")
  find("#on").click()
  for (const isOtherTab of [true, false]) {
    Object.assign(facts, { isOtherTab })
    screen.redraw()
    await expect.poll(() => find("#on") === null).toBe(isOtherTab)
  }
  facts.blocked = true
  finishWrite(new Error("飞控未答复。"))
  await sleep(300)
  expect(begun).toEqual(["rate 12"])
  facts.blocked = false
  await expect.poll(() => begun).toEqual(["rate 12", "on true"])
  finishWrite()
})

test("a value that waits is meant for one vehicle, and springs back when that is lost", async () => {
  await enterRate("12")
  find("#on").click()
  loseVehicle()
  finishWrite()
  await expect.poll(() => [begun, find("#on").checked]).toEqual([["rate 12"], false])
  expect(trouble()).toContain("未执行")
})

test("a vehicle that is lost takes its page along, and not the word about a value that waited", async () => {
  await enterRate("12")
  find("#on").click()
  loseVehicle()
  // As pages do for each new session.
  screen.clearFailure()
  screen.unmount()
  expect(document.querySelector(".file-notice")?.textContent).toContain("未执行")
  finishWrite()
})

test("a value that is entered while the page is locked for a moment is written afterwards", async () => {
  await userEvent.fill(find("#rate"), "12")
  facts.blocked = true
  screen.redraw()
  await expect.poll(() => find("#on").matches(":disabled")).toBe(true)
  await userEvent.keyboard("{Enter}")
  await sleep(150)
  expect(begun).toEqual([])
  facts.blocked = false
  await expect.poll(() => begun).toEqual(["rate 12"])
  finishWrite()
})

test("each value stands for itself, and what is said of one that was refused stays", async () => {
  await enterRate("12")
  find("#on").click()
  find("#off").click()
  finishWrite(new Error("飞控拒绝。"))
  for (const count of [2, 3]) {
    await expect.poll(() => begun.length).toBe(count)
    finishWrite()
  }
  await expect.poll(() => find("#on").matches("[aria-disabled]")).toBe(false)
  expect([begun, find("#rate").value, trouble()]).toEqual([["rate 12", "on true", "off"], "10", "飞控拒绝。"])
})

test("a page that is left writes what waits, asks what must be asked, and tells elsewhere what has failed", async () => {
  facts.asks = true
  await enterRate("12")
  find("#on").click()
  screen.unmount()
  finishWrite(new Error("飞控拒绝。"))
  await userEvent.click(page.getByRole("button", { name: "确认" }))
  await expect.poll(() => begun).toEqual(["rate 12", "on true"])
  finishWrite()
  await expect.poll(() => screen.left().aborted).toBe(true)
  expect(document.querySelector(".file-notice")?.textContent).toContain("飞控拒绝。")
})

test("a page that is left tells nothing of an older trouble, once its value is written", async () => {
  facts.trouble = "端口未打开。"
  screen.redraw()
  await expect.poll(trouble).toBe(facts.trouble)
  await enterRate("12")
  screen.unmount()
  finishWrite()
  await expect.poll(() => screen.left().aborted).toBe(true)
  expect(document.querySelector(".file-notice")).toBeNull()
})

test("where something dangerous can be stopped, nothing waits", async () => {
  facts.canStop = true
  await enterRate("12")
  await expect.poll(() => find("#off").matches(":disabled")).toBe(true)
  finishWrite()
})

test("a refused number is told, although the next control was used in the same go", async () => {
  await userEvent.fill(find("#rate"), "x")
  await userEvent.click(find("#on"))
  finishWrite()
  await expect.poll(() => [begun.join(), trouble()]).toEqual(["on true", "请输入整数。"])
})
