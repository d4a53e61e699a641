import { beforeAll, beforeEach, expect, onTestFinished, test, vi } from "vitest"
import { userEvent } from "vitest/browser"
import { dialogs } from "./dialogs"
import { installSecondClickGuard } from "./secondClick"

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
/** Playwright would wait until it can be read. */
const clickAtOnce = () =>
  userEvent.click(document.querySelector("[data-answer=yes]") as Element, { force: true })

test.each<[string, () => Promise<void>, () => unknown]>([
  ["the second click of a double click", () => userEvent.dblClick(control), () => {}],
  ["a click that was on its way", () => userEvent.click(control), clickAtOnce],
  ["an impatient key", enter, enter],
  ["a key that is held", () => userEvent.keyboard("{Enter>4}"), () => userEvent.keyboard("{/Enter}")],
])(
  "a question that has only just opened takes no answer from %s, and then the next",
  async (_name, open, press) => {
    control.onclick = () => void dialogs.confirm("?", { confirmLabel: "停止" })
    control.focus()
    // On a busy machine the second press would come when the time to read is over.
    vi.useFakeTimers({ toFake: ["setTimeout"] })
    onTestFinished(() => void vi.useRealTimers())
    await open()
    await press()
    expect(isAsking()).toBe(true)
    vi.runAllTimers()
    await userEvent.click(document.querySelector("[data-answer=yes]") as Element)
    expect(isAsking()).toBe(false)
  },
)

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
