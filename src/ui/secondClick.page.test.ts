import { beforeAll, beforeEach, expect, test } from "vitest"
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

test("the second click of a double click is no answer, and a click after reading is", async () => {
  let answer: Promise<boolean> | undefined
  control.onclick = () => {
    answer = dialogs.confirm("?")
  }
  await userEvent.dblClick(control)
  expect(isAsking()).toBe(true)
  await userEvent.click(document.querySelector("[data-answer=yes]") as Element, {
    position: { x: 300, y: 300 },
  })
  expect(await answer).toBe(true)
})

test("a key that is still held is no answer", async () => {
  control.onclick = () => {
    void dialogs.confirm("?")
    document.querySelector<HTMLElement>("[data-answer=yes]")?.focus()
  }
  control.focus()
  await userEvent.keyboard("{Enter>5}")
  expect(isAsking()).toBe(true)
  await userEvent.keyboard("{/Enter}{Escape}")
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
