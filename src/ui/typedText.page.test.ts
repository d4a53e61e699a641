import { beforeAll, beforeEach, expect, test, vi } from "vitest"
import { userEvent } from "vitest/browser"
import {
  corvanePatchHTML,
  createScreen,
  html,
  openModal,
  readParameterControl,
  type Screen,
  textField,
} from "./kit"
import { installTypingGuard } from "./typedText"

beforeAll(installTypingGuard)

let written: string[]
/** What the vehicle holds. */
let values: Record<string, string>
let field: HTMLInputElement
let screen: Screen
/** Ends the write that is under way. */
let finishWrite: (failure?: Error) => void

beforeEach(() => {
  document.body.innerHTML = "<main></main>"
  written = []
  values = { A: "12", B: "12" }
  let busy = false
  screen = createScreen({
    follow: [],
    draw: () => html`
      ${["A", "B"].map(id => textField({ id, "data-param": id, value: values[id] ?? "", disabled: busy }))}
      <div class="feedback-line">${screen.failure() && html`<p data-tone="trouble">${screen.failure()}</p>`}</div>`,
    actions: {
      "change [data-param]": async control => {
        const { id, text } = readParameterControl(control)
        written.push(`${id} ${text}`)
        busy = true
        await new Promise<void>((resolve, reject) => {
          finishWrite = failure => (failure ? reject(failure) : resolve())
        }).finally(() => {
          busy = false
        })
        values[id] = text
      },
    },
  })
  screen.mount(document.querySelector("main") as HTMLElement)
  field = document.querySelector("#A") as HTMLInputElement
})

/** To another window: the browser then says "change" and "blur", as it does for another field. */
function loseWindowFocus(): void {
  const hasFocus = vi.spyOn(document, "hasFocus").mockReturnValue(false)
  field.blur()
  hasFocus.mockRestore()
}

test.each([
  ["another window", loseWindowFocus, () => field.focus()],
  ["a question", () => openModal({ title: "?", body: html`` }), () => userEvent.keyboard("{Escape}")],
])("%s that takes the focus commits nothing, and Enter does so afterwards", async (_name, take, giveBack) => {
  await userEvent.fill(field, "12.")
  take()
  screen.redraw()
  await giveBack()
  expect([written, field.value, document.activeElement]).toEqual([[], "12.", field])
  await userEvent.keyboard("{Enter}{Tab}")
  expect(written).toEqual(["A 12."])
})

test("a question that a field raises when it is left gives the focus back to it", async () => {
  field.addEventListener("change", () => openModal({ title: "?", body: html`` }))
  await userEvent.fill(field, "13")
  await userEvent.keyboard("{Tab}{Escape}")
  expect(document.activeElement).toBe(field)
})

test("a number that is entered during a write is written whole, also when that write fails", async () => {
  const isLocked = () => field.matches("[aria-disabled=true]")
  await userEvent.fill(field, "1")
  await userEvent.keyboard("{Tab}")
  await expect.poll(isLocked).toBe(true)
  await userEvent.keyboard("14.7{Enter}")
  expect(written).toEqual(["A 1"])
  finishWrite()
  await expect.poll(() => written).toEqual(["A 1", "B 14.7"])
  await userEvent.keyboard("5{Enter}")
  finishWrite(new Error("不行"))
  await expect.poll(() => written).toEqual(["A 1", "B 14.7", "B 14.75"])
  finishWrite()
  await expect.poll(isLocked).toBe(false)
  const other = document.querySelector<HTMLInputElement>("#B")
  expect([other?.value, screen.failure()]).toEqual(["14.75", "不行"])
})

test.each([
  ["entered and left", "961", "{Tab}", "{Shift}"],
  ["still typed", "961", "{Shift}", "{Enter}"],
  ["put back to what it was", "12", "{Enter}", "{Shift}"],
  ["still being put back to what it was", "12", "{Shift}", "{Enter}"],
])(
  "a second number in the same field is %s while the first is written, and takes its place",
  async (_name, second, before, after) => {
    await userEvent.fill(field, "960")
    await userEvent.keyboard(`{Enter}{Control>}a{/Control}${second}${before}`)
    finishWrite()
    await expect.poll(() => field.defaultValue).toBe("960")
    await userEvent.keyboard(after)
    await expect.poll(() => written).toEqual(["A 960", `A ${second}`])
    expect(field.value).toBe(second)
  },
)

test("a field that a drawing takes away in the middle of a number commits nothing", async () => {
  await userEvent.fill(field, "1")
  corvanePatchHTML(document.querySelector(".page") as Element, "")
  expect([field.isConnected, written]).toEqual([false, []])
})

test("a measurement counts as often as it is entered, and no oftener", async () => {
  const heard: string[] = []
  document.body.innerHTML = "<input id=measured data-counts-again><input id=other>"
  const [measured, other] = [...document.querySelectorAll("input")] as [HTMLInputElement, HTMLInputElement]
  measured.onchange = () => heard.push(measured.value)
  const enter = async (control: HTMLInputElement, text: string) => {
    await userEvent.fill(control, text)
    await userEvent.keyboard("{Enter}")
  }
  await enter(measured, "12.6")
  await userEvent.keyboard("{Enter>3/}")
  expect(heard).toHaveLength(2)
  await enter(other, "5200")
  await enter(measured, "12.6")
  expect(heard).toHaveLength(3)
  await userEvent.keyboard("{Tab}")
  // As when the vehicle has restarted.
  measured.value = ""
  await enter(measured, "12.6")
  await userEvent.keyboard("{Tab}")
  expect(heard).toHaveLength(4)
})
