// A click or a key counts only for what stood there when the user pressed. The second click of a double click, a key
// that is still held, and a press that was on its way may land on something that has only just appeared: a question,
// the next row, "开始" where "停止" was. Nobody has read that, so nothing happens there.

/** Whoever presses sooner after a question has opened was on his way to what lay there before. */
const UNREAD_MS = 400
/** Whoever holds a button for longer drags it, or wants to see what it does. */
const CLICK_MS = 300

const CONTROLS = "button,a,summary,label,input,select,textarea,[role=button]"
const UNREAD = "dialog[aria-disabled=true]"

/** Where the present series of clicks began. Held weakly: a page that was left must go, whatever was pressed on it. */
let first: { readonly control: WeakRef<Element> | undefined; readonly text: string } | undefined
/** While a control is pressed. */
let pressedAtMs: number | undefined

/** For whatever opens in front of the page and can be answered. */
export function letRead(question: Element): void {
  question.setAttribute("aria-disabled", "true")
  setTimeout(() => question.removeAttribute("aria-disabled"), UNREAD_MS)
}

export function installSecondClickGuard(): void {
  addEventListener("mousedown", notePress, true)
  addEventListener("mouseup", () => (pressedAtMs = undefined), true)
  addEventListener("click", event => isUnreadClick(event) && swallow(event), true)
  // A button takes Enter from "keypress", which goes to whatever has the focus by then: perhaps to a question that the
  // field has just raised.
  for (const type of ["keydown", "keypress"] as const)
    addEventListener(type, event => isUnreadKey(event) && swallow(event), true)
}

/** A click is lost when its button moves away before the mouse is let go. So the page stands still meanwhile. */
export const isClicking = (): boolean =>
  pressedAtMs !== undefined && performance.now() - pressedAtMs < CLICK_MS

function notePress(event: MouseEvent): void {
  // It neither selects a word nor takes the focus from the question's "no".
  if (isUnreadClick(event)) event.preventDefault()
  const control = controlOf(event)
  pressedAtMs = control && performance.now()
  if (event.detail <= 1)
    first = { control: control && new WeakRef(control), text: control?.textContent ?? "" }
}

function controlOf({ target }: Event): Element | undefined {
  const found = target instanceof Element ? target.closest(CONTROLS) : null
  return (found instanceof HTMLLabelElement ? found.control : null) ?? found ?? undefined
}

function isUnreadClick(event: MouseEvent): boolean {
  // Keys, labels and programs click too: those have no count.
  if (event.detail === 0) return false
  const control = controlOf(event)
  if (isUnread(event)) return true
  const text = control?.textContent ?? ""
  // Whoever stops something is heard, however fast he was.
  if (control?.hasAttribute("data-takes-focus") || text.includes("停止")) return false
  return (
    event.detail > 1 && first !== undefined && (first.control?.deref() !== control || first.text !== text)
  )
}

function isUnreadKey(event: KeyboardEvent): boolean {
  const { key, target } = event
  if (!(target instanceof Element) || !(key === "Enter" || key === " ")) return false
  const takesKey = key === "Enter" ? "textarea" : "textarea,input:not([type=checkbox],[type=radio])"
  if (target.matches(takesKey) || !target.matches(CONTROLS)) return false
  return event.repeat || isUnread(event)
}

const isUnread = ({ target }: Event): boolean => target instanceof Element && target.closest(UNREAD) !== null

function swallow(event: Event): void {
  event.preventDefault()
  event.stopImmediatePropagation()
}
