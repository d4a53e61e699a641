// A click or a key counts only for what stood there when the user pressed. The second click of a double click, a
// key that is still held, and another press out of impatience may land on something that has only just appeared: a
// question, the next row, "开始" where "停止" was. Nobody has read that, so nothing happens there.

/** As long as systems take two clicks for one double click. */
const UNREAD_MS = 500
/** A hand that clicks twice trembles. */
const STILL_PX = 6
/** Whoever holds a button for longer drags it, or wants to see what it does. */
const CLICK_MS = 300

type Press = {
  /** Held weakly: a page that was left must go, whatever was pressed on it last. */
  readonly control: WeakRef<Element> | undefined
  readonly text: string
  readonly x: number
  readonly y: number
}

const CONTROLS = "button,a,summary,label,input,select,textarea,[role=button]"

/** Where the present series of clicks began. */
let first: Press | undefined
let lastPress: Press | undefined
/** While a control is pressed. */
let pressedAtMs: number | undefined
let lastKey = ""
/** Something was typed where nothing takes it, such as a number for a field that is just being written. */
let isTypedToNobody = false
let lastKeyTarget: WeakRef<Element> | undefined
/** When something last began that had waited. */
let lateStartMs = Number.NEGATIVE_INFINITY
/** The question that opened last, and what was pressed before. */
let opened:
  | {
      readonly question: WeakRef<Element>
      readonly atMs: number
      readonly press: Press | undefined
      readonly key: string
      /** The hand was on its way to something on the page. */
      readonly isUnexpected: boolean
    }
  | undefined

/** For whatever opens in front of the page and can be answered. */
export function noteQuestionOpened(question: Element): void {
  const atMs = performance.now()
  const isUnexpected = atMs - lateStartMs < UNREAD_MS
  opened = { question: new WeakRef(question), atMs, press: lastPress, key: lastKey, isUnexpected }
}

/** What asks something now does so by itself, and not because of the last press. */
export function noteLateStart(): void {
  lateStartMs = performance.now()
}

export function installSecondClickGuard(): void {
  addEventListener("mousedown", notePress, true)
  addEventListener("mouseup", () => (pressedAtMs = undefined), true)
  addEventListener("click", event => isUnreadClick(event) && swallow(event), true)
  addEventListener(
    "keydown",
    event => {
      if (isUnreadKey(event)) swallow(event)
      else if (!event.repeat) lastKey = event.key
      isTypedToNobody = event.key.length === 1 && event.key !== " "
      lastKeyTarget = weakly(event.target)
    },
    true,
  )
  addEventListener("focus", () => (isTypedToNobody = false), true)
  // A button takes Enter from "keypress", which goes to whatever has the focus by then: perhaps to a question that the
  // field has just raised.
  addEventListener("keypress", event => wasMeantElsewhere(event) && swallow(event), true)
}

/** A click is lost when its button moves away before the mouse is let go. So the page stands still meanwhile. */
export const isClicking = (): boolean =>
  pressedAtMs !== undefined && performance.now() - pressedAtMs < CLICK_MS

function notePress(event: MouseEvent): void {
  // It neither selects a word nor takes the focus from the question's "no".
  if (isUnreadClick(event)) event.preventDefault()
  lastPress = pressOf(event)
  pressedAtMs = lastPress.control && performance.now()
  lastKey = ""
  if (event.detail <= 1) first = lastPress
}

function pressOf({ target, clientX: x, clientY: y }: MouseEvent): Press {
  const found = target instanceof Element ? target.closest(CONTROLS) : null
  const control = found instanceof HTMLLabelElement ? (found.control ?? found) : found
  return { control: weakly(control), text: control?.textContent ?? "", x, y }
}

const weakly = (target: EventTarget | null): WeakRef<Element> | undefined =>
  target instanceof Element ? new WeakRef(target) : undefined

function isUnreadClick(event: MouseEvent): boolean {
  // Keys, labels and programs click too: those have no count.
  if (event.detail === 0) return false
  const now = pressOf(event)
  const control = now.control?.deref() ?? null
  const isNew = isInNewQuestion(event)
  // Whoever stops something is heard, however fast he was.
  if (control?.hasAttribute("data-takes-focus") || (!isNew && now.text.includes("停止"))) return false
  if (event.detail > 1 && first && (!isSame(first.control, control) || now.text !== first.text)) return true
  if (!isNew || opened?.isUnexpected) return isNew
  const before = opened?.press
  return before !== undefined && Math.hypot(now.x - before.x, now.y - before.y) <= STILL_PX
}

function isUnreadKey(event: KeyboardEvent): boolean {
  const { key, target } = event
  if (!(target instanceof Element) || !(key === "Enter" || key === " ")) return false
  const takesKey = key === "Enter" ? "textarea" : "textarea,input:not([type=checkbox],[type=radio])"
  if (target.matches(takesKey) || !target.matches(CONTROLS)) return false
  const endsNumber = isTypedToNobody && key === "Enter" && target.matches("button,a,summary")
  const isUnread = (opened?.isUnexpected || key === opened?.key) && isInNewQuestion(event)
  return event.repeat || endsNumber || isUnread
}

const wasMeantElsewhere = ({ target }: KeyboardEvent): boolean =>
  target instanceof Element && !isSame(lastKeyTarget, target) && target.closest("dialog") !== null

const isSame = (before: WeakRef<Element> | undefined, now: Element | null): boolean =>
  (before?.deref() ?? null) === now

const isInNewQuestion = ({ target }: Event): boolean =>
  opened !== undefined &&
  performance.now() - opened.atMs < UNREAD_MS &&
  target instanceof Element &&
  opened.question.deref()?.contains(target) === true

function swallow(event: Event): void {
  event.preventDefault()
  event.stopImmediatePropagation()
}
