// The window is the application's, not a browser's. What a browser does on its own keys, buttons and menus would end
// the link in flight, throw the plan away, or hold back the heartbeats behind a dialog. This script runs in every
// document and every frame of a window, and keeps all of that from happening.
import { isBrowserKey } from "./browserKeys"

// On the way down, so that nothing in the page can hold the event back. The page still hears of the key.
addEventListener("keydown", event => isBrowserKey(event) && event.preventDefault(), true)
// The buttons at a mouse's side.
for (const name of ["mousedown", "mouseup", "auxclick"] as const) {
  addEventListener(name, event => event.button > 2 && event.preventDefault(), true)
}
// It offers to reload and to print, the latter in text fields too.
addEventListener("contextmenu", event => event.preventDefault(), true)
// On the way up: what takes files has taken them by then. A browser would open them in the page's place.
for (const name of ["dragover", "drop"] as const) {
  addEventListener(name, event => {
    if (event.defaultPrevented || takesDrop(event)) return
    event.preventDefault()
    if (event.dataTransfer) event.dataTransfer.dropEffect = "none"
  })
}

const TEXT_FIELD =
  "textarea, input:not([type=checkbox], [type=radio], [type=button], [type=file], [type=range])"

function isEditable(target: EventTarget | null): boolean {
  if (!(target instanceof HTMLElement)) return false
  return target.isContentEditable || (target.matches(TEXT_FIELD) && target.matches(":read-write"))
}

function takesDrop({ target, dataTransfer }: DragEvent): boolean {
  const isFile = dataTransfer?.types.includes("Files")
  return isFile ? target instanceof HTMLInputElement && target.type === "file" : isEditable(target)
}
