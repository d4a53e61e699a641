// Gives every select of the page that takes one choice a popup list with a search field. Screens register
// nothing: they draw ordinary selects and hear their usual "input" and "change" events.

import { eligibleSelect } from "./options"
import { SelectPopup } from "./SelectPopup"

const OPENING_KEYS = new Set(["Enter", " ", "ArrowDown", "ArrowUp", "F4"])
/** With these the browser changes a list that nobody has opened, and the screen writes that to the vehicle. */
const SILENT_KEYS = new Set(["ArrowLeft", "ArrowRight", "PageUp", "PageDown", "Home", "End"])

export function installSearchableSelects(): void {
  let popup: SelectPopup | undefined
  /** Toggled by the press, so that the click which follows doesn't toggle it again. */
  let pressed: HTMLSelectElement | undefined

  const open = (select: HTMLSelectElement, search: string) => {
    popup?.close(false)
    const opened = new SelectPopup(select, search, () => {
      if (popup === opened) popup = undefined
    })
    popup = opened
    opened.focus()
  }
  const toggle = (select: HTMLSelectElement) => {
    if (popup?.select === select) popup.close(true)
    else open(select, "")
  }
  const caught = { capture: true }

  document.addEventListener(
    "pointerdown",
    event => {
      pressed = undefined
      const select = eligibleSelect(event.target)
      if (!select || event.button !== 0) return
      event.preventDefault()
      pressed = select
      toggle(select)
    },
    caught,
  )
  // The browser opens its own list on this event, whatever became of the one before.
  document.addEventListener(
    "mousedown",
    event => {
      if (event.button === 0 && eligibleSelect(event.target)) event.preventDefault()
    },
    caught,
  )
  document.addEventListener(
    "click",
    event => {
      const select = eligibleSelect(event.target)
      if (select) {
        event.preventDefault()
        if (select !== pressed) toggle(select)
      }
      pressed = undefined
    },
    caught,
  )
  document.addEventListener(
    "keydown",
    event => {
      pressed = undefined
      const select = eligibleSelect(event.target)
      if (!select || event.ctrlKey || event.metaKey || event.isComposing) return
      const typed = event.key.length === 1 && !event.altKey
      if (SILENT_KEYS.has(event.key)) event.preventDefault()
      if (!typed && !OPENING_KEYS.has(event.key)) return
      event.preventDefault()
      open(select, OPENING_KEYS.has(event.key) ? "" : event.key)
    },
    caught,
  )
}
