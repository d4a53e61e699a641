// Keys that work the same on every screen. The arrows, Home and End move between the tabs of a tab list, and up and
// down a long list of buttons: an element with data-steps, in which the Tab key stops at the chosen button alone.
// Ctrl+A marks the text of a field, and not the whole window, as if it were a web page.

const ACROSS: Readonly<Record<string, number>> = { ArrowLeft: -1, ArrowRight: 1 }
const DOWN: Readonly<Record<string, number>> = { ArrowUp: -1, ArrowDown: 1 }

/** For whatever the mouse can drag. */
export const ARROW_STEPS: Readonly<Record<string, readonly [right: number, down: number]>> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
}

export function installKeyboard(): void {
  document.addEventListener("keydown", event => {
    const isTyping = event.target instanceof Element && event.target.matches("input, textarea")
    if ((event.ctrlKey || event.metaKey) && event.key.toLowerCase() === "a" && !isTyping)
      event.preventDefault()
  })
  document.addEventListener("keydown", event => {
    const from =
      event.target instanceof Element ? event.target.closest("[role=tab],[data-steps] button") : null
    const list = from?.closest("[role=tablist],[data-steps]")
    if (!from || !list || event.altKey || event.ctrlKey || event.metaKey) return
    const isTab = from.matches("[role=tab]")
    const entries = [...list.querySelectorAll<HTMLElement>(isTab ? "[role=tab]:not(:disabled)" : "button")]
    const next = nextEntry(entries, entries.indexOf(from as HTMLElement), event.key, isTab ? ACROSS : DOWN)
    if (!next) return
    event.preventDefault()
    next.focus()
    if (isTab) next.click()
  })
}

function nextEntry(
  entries: readonly HTMLElement[],
  index: number,
  key: string,
  steps: Readonly<Record<string, number>>,
): HTMLElement | undefined {
  if (key === "Home") return entries.at(0)
  if (key === "End") return entries.at(-1)
  const step = steps[key]
  return step === undefined ? undefined : entries.at((index + step) % entries.length)
}
