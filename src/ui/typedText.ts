// When a typed text counts: once the user presses Enter, or leaves the field himself. The browser says "change" also
// when another window or a question takes the focus away in the middle of a number. That "change" is held back
// until the user returns and ends what was begun.

export type TextField = HTMLInputElement | HTMLTextAreaElement

const NOT_TYPED = new Set(["checkbox", "radio", "file"])

export function isTextField(element: unknown): element is TextField {
  if (element instanceof HTMLTextAreaElement) return true
  return element instanceof HTMLInputElement && !NOT_TYPED.has(element.type)
}

/** Its text at the moment when the focus was taken away. Held weakly: its page may be left. */
let interrupted: { readonly field: WeakRef<TextField>; readonly text: string } | undefined
let isFocusTaken = false

/** Where the user types, or will type on. */
export const fieldsInUse = (): readonly TextField[] =>
  [document.activeElement, interrupted?.field.deref()].filter(isTextField)

/** It has said "change", and the next control hasn't got the focus yet. */
let left: WeakRef<TextField> | undefined

/** To which a question returns the focus that it has raised while the user went on. */
export const fieldJustLeft = (): TextField | undefined => left?.deref()

/** For what takes the focus without being asked to, such as a question. */
export function takeFocus(take: () => void): void {
  isFocusTaken = true
  try {
    take()
  } finally {
    isFocusTaken = false
  }
}

/**
 * Of fields marked `data-counts-again`, such as a measurement: the text that was entered last, and whether the user has
 * typed since. The browser says nothing when it is the same.
 */
const lastEntries = new WeakMap<EventTarget, { readonly text: string; isRetyped: boolean }>()

export function installTypingGuard(): void {
  addEventListener("change", holdBack, true)
  addEventListener("input", noteTyping, true)
  addEventListener("blur", noteLeaving, true)
  addEventListener(
    "keydown",
    event => event.key === "Enter" && !event.isComposing && !event.repeat && finish(event.target, true),
    true,
  )
}

function noteTyping({ target }: Event): void {
  const last = target && lastEntries.get(target)
  if (last) last.isRetyped = true
}

function noteLeaving({ target }: Event): void {
  left = undefined
  if (hasUserLeft()) finish(target, false)
}

const hasUserLeft = (): boolean => !isFocusTaken && document.hasFocus()

function holdBack(event: Event): void {
  const field = event.target
  if (!isTextField(field)) return
  interrupted = undefined
  if (hasUserLeft()) {
    left = new WeakRef(field)
    if ("countsAgain" in field.dataset) countEntry(field, event)
    return
  }
  event.stopImmediatePropagation()
  interrupted = { field: new WeakRef(field), text: field.value }
}

function countEntry(field: TextField, event: Event): void {
  const last = lastEntries.get(field)
  // After Enter the browser says it, too, when the program has emptied the field meanwhile.
  if (event.isTrusted && last?.text === field.value && !last.isRetyped) event.stopImmediatePropagation()
  lastEntries.set(field, { text: field.value, isRetyped: false })
}

/** For the browser, the text has been said. So it stays silent, unless something else was typed since. */
function finish(field: EventTarget | null, hasPressedEnter: boolean): void {
  if (!isTextField(field)) return
  const last = lastEntries.get(field)
  const countsAgain = hasPressedEnter || last?.isRetyped === true
  const said = interrupted?.field.deref() === field ? interrupted : countsAgain && last
  if (!said) return
  interrupted = undefined
  if (field.value === said.text) field.dispatchEvent(new Event("change", { bubbles: true }))
}
