import { expect, test } from "vitest"
import { createScreen, html, type Screen, whenChanged } from "./kit"

test("a fact that had grown old when a click was drawn, and is fresh again, is drawn again", async () => {
  document.body.innerHTML = "<main></main>"
  let isFresh = true
  let tell = () => {}
  const source = {
    getSnapshot: () => ({ isFresh }),
    subscribe: (listener: () => void) => {
      tell = listener
      return () => {}
    },
  }
  const screen: Screen = createScreen({
    follow: [whenChanged(source, snapshot => [snapshot.isFresh])],
    draw: () => html`<p>${source.getSnapshot().isFresh ? "fresh" : "old"}</p>`,
  })
  screen.mount(document.querySelector("main") as HTMLElement)
  const shown = () => document.querySelector("p")?.textContent
  tell()
  isFresh = false
  await screen.act(() => {})
  await expect.poll(shown).toBe("old")
  isFresh = true
  tell()
  await expect.poll(shown).toBe("fresh")
})
