import { expect, test } from "vitest"
import { userEvent } from "vitest/browser"
import {
  createScreen,
  html,
  type ParameterEdit,
  parameterControl,
  readParameterControl,
  type Screen,
} from "../kit"

test("a refused number springs back, and a bit leaves the unlisted ones alone", async () => {
  const edits: ParameterEdit[] = []
  const meta = { bitmask: true, options: [{ value: 1, label: "一" }] }
  const screen: Screen = createScreen({
    follow: [],
    draw: () => html`
      ${parameterControl({ id: "GAIN", value: Math.fround(0.135) })}
      ${parameterControl({ id: "MASK", value: 1024, meta, kind: "bit-list" })}<p>${screen.failure()}</p>`,
    actions: {
      "change [data-param]": control => {
        edits.push(readParameterControl(control))
        throw new Error("不行")
      },
    },
  })
  const container = document.body.appendChild(document.createElement("div"))
  screen.mount(container)
  const [field, box] = container.querySelectorAll("input")
  if (!field || !box) throw new Error("The controls are missing")
  await userEvent.fill(field, "4o")
  await userEvent.keyboard("{Enter}")
  await expect.poll(() => [field.value, container.querySelector("p")?.textContent]).toEqual(["0.135", "不行"])
  box.click()
  await expect.poll(() => box.checked).toBe(false)
  expect(edits.map(({ value }) => value)).toEqual([Number.NaN, 1026])
  screen.unmount()
})
