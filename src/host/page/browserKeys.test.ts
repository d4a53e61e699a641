/*
 * Checks isBrowserKey in both directions: keys that a browser acts on must be recognised, and keys
 * for editing, typing and the window must be left alone. Each row is a list of key names separated
 * by spaces, which press turns into the fields of a keyboard event.
 */
import { expect, test } from "vitest"
import { isBrowserKey } from "./browserKeys"

/** "Ctrl+Shift+R" as a keyboard tells it. */
function press(keys: string) {
  const names = keys.split("+")
  // "Ctrl++" splits into "Ctrl" and two empty strings, so an empty last part stands for the plus
  // key.
  const key = names.pop() || "+"
  const has = (name: string) => names.includes(name)
  return { key, ctrlKey: has("Ctrl"), metaKey: has("Cmd"), altKey: has("Alt"), shiftKey: has("Shift") }
}

test.each([
  ["reloads", "F5 Ctrl+F5 Ctrl+r Ctrl+R Ctrl+Shift+R Cmd+r BrowserRefresh"],
  ["closes the page", "Ctrl+w Ctrl+F4 Ctrl+Shift+W"],
  ["holds the page behind a dialog", "Ctrl+p Ctrl+Shift+P Ctrl+s Ctrl+o"],
  [
    "opens something else",
    "Ctrl+n Ctrl+t Ctrl+u Ctrl+j Ctrl+h F1 F12 Ctrl+Shift+I Shift+Escape Ctrl+Shift+Delete",
  ],
  ["searches, or changes how the page is read", "Ctrl+f F3 Ctrl+g F7"],
  ["goes back", "Alt+ArrowLeft Alt+ArrowRight BrowserBack"],
])("a key that %s in a browser does nothing", (_what, keys) => {
  // Comparing the leftover keys with an empty list makes a failure name the keys that went wrong.
  expect(keys.split(" ").filter(key => !isBrowserKey(press(key)))).toEqual([])
})

test.each([
  [
    "edit text",
    "Ctrl+c Ctrl+v Ctrl+x Ctrl+a Ctrl+z Ctrl+Shift+Z Ctrl+y Cmd+v Ctrl+Shift+V Ctrl+ArrowLeft Ctrl+Delete",
  ],
  ["type", "a R 5 / Enter Tab Escape Delete Shift+Delete Shift+Tab Process"],
  // AltGr is Ctrl and Alt at once on Windows.
  ["type what stands third on a key", "Ctrl+Alt+q Ctrl+Alt+@"],
  ["are the window's own", "Alt+F4 F11 Ctrl++ Ctrl+- Ctrl+0 Cmd+q Cmd+m Alt+Tab"],
])("keys that %s stay", (_what, keys) => {
  expect(keys.split(" ").filter(key => isBrowserKey(press(key)))).toEqual([])
})
