import { beforeAll, beforeEach, expect, test, vi } from "vitest"
import { userEvent } from "vitest/browser"
import { dialogs } from "./dialogs"
import { installSecondClickGuard, noteLateStart } from "./secondClick"

beforeAll(installSecondClickGuard)

let presses: string[]
let control: HTMLButtonElement

beforeEach(() => {
  // Whatever opens, its "yes" lies under the pointer.
  document.body.innerHTML = `<style>[data-answer=yes] { position: fixed; inset: 0; z-index: 9 }</style><button>停</button>`
  control = document.querySelector("button") as HTMLButtonElement
  presses = []
})

const isAsking = () => document.querySelector("dialog") !== null

const enter = () => userEvent.keyboard("{Enter}")
const openLate = () => {
  noteLateStart()
  return userEvent.click(control)
}
const clickAt = (x: number, y: number) =>
  userEvent.click(document.querySelector("[data-answer=yes]") as Element, { position: { x, y } })
const clickAgain = () => {
  const { x, y, width, height } = control.getBoundingClientRect()
  return clickAt(x + width / 2, y + height / 2)
}

// [what opens a question, how many ms later, what is pressed then, whether it still asks]
test.each<[string, () => Promise<void>, number, () => unknown, boolean]>([
  ["a double click", () => userEvent.dblClick(control), 0, () => {}, true],
  ["a click, then an impatient one", () => userEvent.click(control), 0, clickAgain, true],
  ["a click, then one elsewhere", () => userEvent.click(control), 0, () => clickAt(300, 300), false],
  ["a click, then one after reading", () => userEvent.click(control), 600, clickAgain, false],
  ["what waited, then a click elsewhere", openLate, 0, () => clickAt(300, 300), true],
  ["what waited, then a key", openLate, 0, () => userEvent.keyboard(" "), true],
  ["what waited, then a click after reading", openLate, 600, () => clickAt(300, 300), false],
  ["a key, then an impatient one", enter, 0, enter, true],
  ["a key, then one after reading", enter, 600, enter, false],
  [
    "an Enter that ends a number which no field takes",
    () => userEvent.keyboard("12{Enter}"),
    0,
    () => {},
    false,
  ],
  ["a key that is held for long", () => userEvent.keyboard("{Enter>4}"), 600, () => {}, true],
])("%s, and whether the question still asks", async (_name, open, laterMs, press, expected) => {
  let nowMs = 1000
  const clock = vi.spyOn(performance, "now").mockImplementation(() => nowMs)
  control.onclick = () => {
    void dialogs.confirm("?", { confirmLabel: "停止" })
    nowMs += laterMs
  }
  control.focus()
  await open()
  await press()
  expect(isAsking()).toBe(expected)
  await userEvent.keyboard("{/Enter}")
  dialogs.cancel()
  clock.mockRestore()
})

test("the Enter that ends a number doesn't answer the question that it raises", async () => {
  document.body.innerHTML = "<input>"
  const field = document.querySelector("input") as HTMLInputElement
  field.onkeydown = event => {
    if (event.key === "Enter") void dialogs.confirm("?")
  }
  await userEvent.type(field, "{Enter}")
  expect(isAsking()).toBe(true)
  await userEvent.keyboard("{Escape}")
})

test.each([
  ["a button that still says the same", "下一页", "下一页", 2],
  ["a button that begins again what the first has ended", "停止录制", "开始录制", 1],
  ["a button that stops what the first has begun", "开始录制", "停止录制", 2],
])("a double click on %s", async (_name, before, after, expected) => {
  control.textContent = before
  control.onclick = () => {
    presses.push(control.textContent)
    control.textContent = after
  }
  await userEvent.dblClick(control)
  expect(presses).toHaveLength(expected)
})
