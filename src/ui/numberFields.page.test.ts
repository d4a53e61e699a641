import { expect, test } from "vitest"
import { userEvent } from "vitest/browser"
import { createScreen, html, numberField } from "./kit"

test.each([
  ["5,1", false],
  ["5。1", false],
  ["", false],
  ["5.5", false],
  ["41", false],
  ["12", true],
])("a form whose whole number reads %j is sent: %s", async (typed, expected) => {
  const sent: unknown[] = []
  const screen = createScreen({
    follow: [],
    draw: () => html`<form>${numberField({ value: "", step: 1, min: 1, max: 40 })}<button>…</button></form>`,
    on: {
      "submit form": (_form, event) => {
        event.preventDefault()
        sent.push(event)
      },
    },
  })
  screen.mount(document.body)
  const field = document.querySelector("input") as HTMLInputElement
  for (const text of ["5,1", typed]) {
    await userEvent.fill(field, text)
    await userEvent.keyboard("{Enter}")
  }
  expect([field.value, sent.length]).toEqual([typed, expected ? 1 : 0])
  screen.unmount()
})
