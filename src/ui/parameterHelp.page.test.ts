import { beforeAll, beforeEach, expect, test } from "vitest"
import { userEvent } from "vitest/browser"
import { installParameterHelp } from "./parameterHelp"
import { corvanePatchHTML } from "./patch"

let root: HTMLElement

beforeAll(installParameterHelp)

beforeEach(() => {
  root?.remove()
  root = document.createElement("section")
  document.body.append(root)
})

const popup = () => document.getElementById("parameter-help-popup")
const isShown = () => popup()?.matches(":popover-open")
const fold = (summary: string, text: string, more = "") =>
  `<div><label>电压系数</label><details ${more}><summary>${summary}</summary>${text}</details></div>`

test.each([
  ["参数说明 · 工作簿", "", true],
  ["Values", "", true],
  ["Values of flight", "", false],
  ["随便", "class=pos-description", true],
])("a fold titled %s becomes a button: %s %s", (summary, more, becomes) => {
  corvanePatchHTML(root, fold(summary, "…", more))
  expect(root.querySelector(".parameter-help-icon") !== null).toBe(becomes)
})

test("a fold with controls inside stays a fold", () => {
  corvanePatchHTML(root, fold("参数说明", "<input>"))
  expect(root.querySelector("details")).not.toBeNull()
})

test("the button stands beside its label and shows what was drawn last", async () => {
  corvanePatchHTML(root, fold("参数说明", "old"))
  corvanePatchHTML(root, fold("参数说明", "new"))
  const button = root.querySelector<HTMLElement>(".parameter-help-heading > label + .parameter-help-icon")
  button?.focus()
  expect(isShown()).toBe(true)
  expect(popup()?.textContent).toBe("电压系数 · 参数说明new")
  expect(button?.getAttribute("aria-describedby")).toBe("parameter-help-popup")
  await userEvent.keyboard("{Escape}")
  expect(isShown()).toBe(false)
})

test("the text goes when its button goes", async () => {
  corvanePatchHTML(root, fold("参数说明", "…"))
  root.querySelector<HTMLElement>(".parameter-help-icon")?.click()
  expect(isShown()).toBe(true)
  root.replaceChildren()
  await expect.poll(isShown).toBe(false)
})
