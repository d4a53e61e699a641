// The keys on which a browser does something of its own: reload, close, print, save, search. Editing text works as
// everywhere, and so do zooming and the full screen.

type Keys = Pick<KeyboardEvent, "key" | "ctrlKey" | "metaKey" | "altKey" | "shiftKey">

/** With Ctrl or Cmd. */
const EDITING = /^[acvxzy]$/i
const EDITING_WITH_SHIFT = /^[vz]$/i
const ZOOM = /^[-+=_0]$/
/** On macOS: quit, hide, minimise. */
const MAC_WINDOW = /^[qhm]$/i

/** Whether a browser would do something of its own on this key. */
export function isBrowserKey({ key, ctrlKey, metaKey, altKey, shiftKey }: Keys): boolean {
  // Volume keys and the like are the system's.
  if (/^(Browser|Launch)/.test(key)) return true
  // Alt+F4 closes the window, which asks when it must. F11 is the full screen.
  if (/^F\d+$/.test(key)) return key !== "F11" && !(altKey && key === "F4")
  // The list of the browser's processes, which offers to end ours.
  if (key === "Escape") return shiftKey
  if (ctrlKey && altKey) return false
  if (altKey) return key === "ArrowLeft" || key === "ArrowRight" || key === "Home"
  if (!ctrlKey && !metaKey) return false
  if (shiftKey && (key === "Delete" || key === "Backspace")) return true
  if (key.length > 1 || key === " ") return false
  if (metaKey && MAC_WINDOW.test(key)) return false
  return !ZOOM.test(key) && !(shiftKey ? EDITING_WITH_SHIFT : EDITING).test(key)
}
