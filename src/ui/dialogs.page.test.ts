import { beforeEach, expect, test } from "vitest"
import { userEvent } from "vitest/browser"
import type { RangeConfirmationRequest } from "../contracts/reference"
import { describeParameterWrite } from "./confirmParameterWrite"
import { dialogs } from "./dialogs"
import { html } from "./html"
import { openModal } from "./modal"
import { corvanePatchHTML } from "./patch"

const open = () => document.querySelector("dialog")
const press = (text: string) => {
  const button = [...document.querySelectorAll("dialog button")].find(
    ({ textContent }) => textContent === text,
  )
  if (!(button instanceof HTMLElement)) throw new Error(`No button says ${text}`)
  button.click()
}

beforeEach(() => {
  document.body.innerHTML = "<button id=before>…</button>"
  document.getElementById("before")?.focus()
})

test.each([
  ["the confirm button", () => press("写入"), true],
  ["取消", () => press("取消"), false],
  ["Escape", () => userEvent.keyboard("{Escape}"), false],
  ["the platform", () => open()?.close(), false],
  ["cancel()", () => dialogs.cancel(), false],
])("ends with %s, once, and gives the focus back", async (_name, end, expected) => {
  const answer = dialogs.confirm("<b>1</b>\n2", { title: "确认", confirmLabel: "写入" })
  expect(open()?.querySelector(".message")?.textContent).toBe("<b>1</b>\n2")
  expect(document.activeElement?.textContent).toBe("取消")
  await end()
  expect(await answer).toBe(expected)
  expect(open()).toBeNull()
  expect(document.activeElement?.id).toBe("before")
})

test.each(["before", "after"])(
  "a field that is locked %s its question opens gets the focus back",
  async when => {
    const root = document.body.appendChild(document.createElement("div"))
    const draw = (state: string) => corvanePatchHTML(root, `<select id="field" ${state}></select>`)
    draw("")
    root.querySelector("select")?.focus()
    if (when === "before") {
      draw("disabled")
      await expect.poll(() => document.activeElement).toBe(document.body)
    }
    const answer = dialogs.confirm("1")
    draw("disabled title=busy")
    await userEvent.keyboard("{Escape}")
    await answer
    draw("")
    expect(document.activeElement?.id).toBe("field")
  },
)

test("Escape leaves a dialog open that refuses it, however often it is pressed", async () => {
  let presses = 0
  const modal = openModal({ title: "1", body: html`<input>`, onEscape: () => (presses += 1) })
  for (const _ of [1, 2, 3]) await userEvent.keyboard("{Escape}")
  const whileComposing = new KeyboardEvent("keydown", { key: "Escape", isComposing: true, cancelable: true })
  expect(dispatchEvent(whileComposing)).toBe(false)
  expect([presses, open()]).toEqual([3, modal.element])
  modal.close()
})

test("a second question is answered with no, and the first stays", async () => {
  const first = dialogs.confirm("1")
  expect(await dialogs.confirm("2")).toBe(false)
  press("确认")
  expect(await first).toBe(true)
})

test("a screen that goes away takes its own question along, and no other", async () => {
  const [mine, other] = [new AbortController(), new AbortController()]
  const answer = dialogs.confirm("1", { signal: mine.signal })
  other.abort()
  expect(open()).not.toBeNull()
  mine.abort()
  expect(await answer).toBe(false)
  void dialogs.confirm("2", { signal: mine.signal })
  expect(open()).toBeNull()
})

const request: RangeConfirmationRequest = {
  id: "ATC_P",
  value: 0.5,
  currentValue: 0.135,
  outOfRange: true,
  range: "0.01 ～ 0.3",
  title: "",
  originalTitle: "",
  description: "",
  originalDescription: "",
  unit: "",
  source: "工作簿第 12 行",
}

test.each([
  ["names only the range without a ratio", {}, "参数 ATC_P 的拟写入值 0.5 超出说明范围，是否确认写入？"],
  [
    "shows seven digits of a ratio",
    { changeRatio: 2.123456789 },
    "参数 ATC_P 的预写入值达到当前值的 2.123457 倍（≥ 1.5 倍）。同时超出说明范围。是否确认写入？",
  ],
  [
    "counts half as a fall, and notes the sign",
    { changeRatio: 0.5, currentValue: -4, outOfRange: false },
    "参数 ATC_P 的预写入值达到当前值的 0.5 倍（≤ 0.5 倍），按同号数值的绝对值比较。是否确认写入？",
  ],
])("the question about a write %s", (_name, change, expected) => {
  const text = describeParameterWrite({ ...request, ...change })
  expect(text.split("\n\n")[0]).toBe(expected)
  expect(text).toContain("参数名：ATC_P\n\n参数原文：未提供")
})
