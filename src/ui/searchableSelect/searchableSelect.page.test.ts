import { beforeAll, beforeEach, expect, test } from "vitest"
import { userEvent } from "vitest/browser"
import "../styles/index.css"
import { html } from "../html"
import { openModal } from "../modal"
import { installSearchableSelects } from "."

beforeAll(installSearchableSelects)

const heard: string[] = []
let select: HTMLSelectElement

beforeEach(() => {
  heard.length = 0
  document.body.innerHTML = `
    <label for="port">端口</label>
    <select id="port">
      <option value="0">CH 1</option><option value="1" disabled>CH 12</option>
      <option value="2" hidden>CH 13</option><option value="3">接收机</option><option value="4">CH 14</option>
    </select>`
  select = document.querySelector("select") as HTMLSelectElement
  for (const type of ["input", "change"]) {
    document.body.addEventListener(type, event => event.target === select && heard.push(type))
  }
  select.focus()
})

const popup = () => document.querySelector(".select-search-popup")
const listed = () => [...document.querySelectorAll(".select-search-list button")].map(b => b.textContent)
const status = () => document.querySelector(".select-search-status")?.textContent

test("finds by every word, skips what can't be chosen, and tells the screen once", async () => {
  await userEvent.keyboard("c")
  expect(listed()).toEqual(["CH 1", "CH 12", "CH 14"])
  await userEvent.keyboard("h 1{ArrowDown}{Enter}")
  expect(select.value).toBe("4")
  expect(heard).toEqual(["input", "change"])
  expect(document.activeElement).toBe(select)
  await userEvent.keyboard("{Enter}{Enter}")
  expect(heard).toHaveLength(2)
})

test.each(["PageUp", "PageDown", "Home", "End", "ArrowLeft", "ArrowRight"])(
  "%s changes no list that is closed",
  async key => {
    select.value = "3"
    await userEvent.keyboard(`{${key}}{Control>}{${key}}{/Control}{Shift>}{${key}}{/Shift}`)
    expect([select.value, heard, popup()]).toEqual(["3", [], null])
  },
)

test("says when nothing matches, and Escape leaves everything as it was", async () => {
  await userEvent.click(select)
  await userEvent.keyboard("xyz")
  expect(status()).toBe("没有匹配的选项")
  await userEvent.keyboard("{Enter}{Escape}")
  expect([popup(), select.value, heard.length]).toEqual([null, "0", 0])
})

test("works inside a modal dialog, and Escape closes the list alone", async () => {
  const dialog = document.createElement("dialog")
  dialog.append(select)
  document.body.append(dialog)
  dialog.showModal()
  await userEvent.click(select)
  await userEvent.keyboard("接收{Enter}")
  expect(select.value).toBe("3")
  await userEvent.keyboard("{F4}{Escape}")
  expect([popup(), dialog.open]).toEqual([null, true])
})

test("opens a long list where its chosen option stands", async () => {
  select.replaceChildren(...Array.from({ length: 200 }, (_, index) => new Option(`CH ${index}`)))
  select.selectedIndex = 150
  await userEvent.keyboard("{Enter}")
  const option = document.querySelector(".highlighted")
  const { left, top } = option?.getBoundingClientRect() ?? { left: 0, top: 0 }
  expect(option?.textContent).toBe("CH 150")
  expect(document.elementFromPoint(left + 9, top + 9)).toBe(option)
})

test("follows its select: new options are listed, and a disabled select has no list", async () => {
  await userEvent.keyboard(" ")
  await userEvent.keyboard("ch")
  select.add(new Option("CH 15", "5"))
  await expect.poll(listed).toContain("CH 15")
  select.disabled = true
  await expect.poll(popup).toBeNull()
})

test("closes when what was typed before raises a question, and opens afterwards", async () => {
  const field = document.body.appendChild(document.createElement("input"))
  field.onchange = () => openModal({ title: "?", body: html`` })
  await userEvent.fill(field, "12")
  await userEvent.click(select)
  expect([popup(), document.querySelector("dialog") !== null]).toEqual([null, true])
  await userEvent.keyboard("{Escape}")
  await userEvent.click(select)
  expect(popup()).not.toBeNull()
})
