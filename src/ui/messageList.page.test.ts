import "./styles/index.css"
import { expect, test, vi } from "vitest"
import type { StatusTextEntry } from "../contracts/vehicle"
import { messageList } from "./messageList"
import { corvanePatchHTML } from "./patch"

const said = (count: number): StatusTextEntry[] =>
  Array.from({ length: count }, (_, index) => ({
    severity: "info" as const,
    text: `Message ${count - index}`,
    receivedAtMs: 1000 * (count - index),
    dateMs: 1_700_000_000_000 + 1000 * (count - index),
  }))

test("what somebody reads further down stays in place when the vehicle says more", async () => {
  document.body.innerHTML = `<div style="height: 200px; overflow-y: auto"></div>`
  const scroller = document.body.children[0] as HTMLElement
  corvanePatchHTML(scroller, messageList(said(60)))
  scroller.scrollTo(0, 500)
  const topOf = (text: string) =>
    [...document.querySelectorAll(".message-line")]
      .find(line => line.textContent?.endsWith(text))
      ?.getBoundingClientRect().top
  const before = topOf("Message 40")
  await new Promise(requestAnimationFrame)
  corvanePatchHTML(scroller, messageList(said(63)))
  await vi.waitFor(() => expect(topOf("Message 40")).toBe(before))
})
