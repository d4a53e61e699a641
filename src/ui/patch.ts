// Draws markup into a live element by changing only what differs. Focus, the text being typed, open folds,
// scroll positions and handlers survive, because the elements themselves do. Elements are told apart by id,
// or by one of the data attributes below: give one to everything that repeats.
//
// Two attributes mark what the markup doesn't own:
//   data-island   a map, a canvas, a 3D view: the element is left as it is once it stands there
//   data-guest    an element that somebody else has put here, such as an open popup: it is passed over
import { keepFocus } from "./focus"
import type {} from "./globals"
import type { Markup } from "./html"
import { fieldsInUse, isTextField, type TextField, takeFocus } from "./typedText"

/** Where an element has several, the first of them is its key. */
const KEY_ATTRIBUTES = [
  "data-log-field",
  "data-log-row",
  "data-row",
  "data-group",
  "data-channel",
  "data-timer-group",
  "data-menu",
  "data-bits",
  "data-param",
  "data-config",
  "data-log-bit",
  "data-log-choice",
  "data-mask",
  "data-bit",
  "data-field",
  "data-port",
  "data-instance",
  "data-battery-monitor",
  "data-battery-field",
  "data-port-field",
  "data-osd-category",
  "data-osd-param",
  "data-osd-screen",
  "data-fold",
]

const KEY_RANKS = new Map(KEY_ATTRIBUTES.map((name, rank) => [name, rank]))

/** Equal markup is not all that there is to these: they have values, or texts that stand elsewhere. */
const HOLDS_MORE = "input,select,textarea,.parameter-help-icon"

/** What was drawn last into an element, and whether anything has touched it since. */
type Drawing = { text: string; readonly changes: MutationObserver; touched: boolean }

const drawings = new WeakMap<Element, Drawing>()

/** Controls whose value is on its way to the vehicle. They show what the user wants, and not what the markup says. */
let entered: readonly Element[] = []
/** The markup disables nothing. */
let areAllOpen = false
/** During a drawing: where the user types, or will type on. */
let inUse: readonly Element[] = []
/** During a drawing: something must be stopped, and needs the focus more than any field does. */
let isDangerous = false
let isLeftOpen = false

/** Takes text from an input method, which must not be disturbed until the text is complete. */
let composing: EventTarget | null = null

/** What a drawing has left open although the markup disables it, because the user goes on with it. */
export const LEFT_OPEN = "[aria-disabled=true]"

export const areControlsKeptOpen = (): boolean => areAllOpen

/**
 * A drawing that leaves these controls as the user has set them. With `isOpen` it disables nothing: what he does with a
 * control that is `LEFT_OPEN` must wait. See entries.ts.
 */
export function drawWithEntries(controls: readonly Element[], isOpen: boolean, draw: () => void): void {
  entered = controls
  areAllOpen = isOpen
  try {
    draw()
  } finally {
    entered = []
    areAllOpen = false
  }
}

export function corvanePatchHTML(target: Element, markup: Markup | string): void {
  inUse = fieldsInUse()
  keepMarked(() => patch(target, String(markup)))
  // Or it would hold a page that was left.
  inUse = []
}

/** Whoever has marked a number types another in its place, also when it is drawn as "10.60" meanwhile. */
function keepMarked(draw: () => void): void {
  const field = document.activeElement
  const wasMarked = isTextField(field) && isMarked(field)
  draw()
  if (wasMarked && field === document.activeElement && !isMarked(field)) field.select()
}

const isMarked = ({ selectionStart, selectionEnd, value }: TextField): boolean =>
  value !== "" && selectionStart === 0 && selectionEnd === value.length

function patch(target: Element, text: string): void {
  const drawing = drawings.get(target) ?? observe(target)
  if (drawing.changes.takeRecords().length > 0) drawing.touched = true
  if (drawing.text === text && !drawing.touched) {
    // Nothing to draw, but a control that the user has changed must show what the markup says.
    for (const field of target.querySelectorAll("input,select,textarea")) {
      if (!isInIsland(field, target) && !isEntered(field)) followMarkup(field)
    }
    return
  }
  const template = document.createElement("template")
  template.innerHTML = text
  globalThis.corvaneParameterHelp?.prepare(template.content)
  isDangerous = template.content.querySelector("[data-takes-focus]") !== null
  isLeftOpen = false
  // The browser says "change" for a field that goes while somebody types in it.
  takeFocus(() => morphPreservingFocus(target, template.content))
  drawing.changes.takeRecords()
  drawing.text = text
  drawing.touched = isLeftOpen
}

/** Only the islands within the target count: it may stand on one itself. */
function isInIsland(field: Element, target: Element): boolean {
  const island = field.parentElement?.closest("[data-island]")
  return !!island && island !== target && target.contains(island)
}

/** For drawing that stays inside the islands of a target: what stands around them need not be compared again. */
export function drawInIslands(target: Element, draw: () => void): void {
  const drawing = drawings.get(target)
  if (drawing?.changes.takeRecords().length) drawing.touched = true
  draw()
  drawing?.changes.takeRecords()
}

function observe(target: Element): Drawing {
  document.addEventListener("compositionstart", noteComposition, true)
  document.addEventListener("compositionend", noteComposition, true)
  const drawing: Drawing = {
    text: "",
    touched: true,
    changes: new MutationObserver(() => {
      drawing.touched = true
    }),
  }
  drawing.changes.observe(target, { subtree: true, childList: true, attributes: true, characterData: true })
  drawings.set(target, drawing)
  return drawing
}

const noteComposition = (event: CompositionEvent): void => {
  composing = event.type === "compositionstart" ? event.target : null
}

export function morphPreservingFocus(root: Element, fragment: DocumentFragment): void {
  keepFocus(root, () => morphChildren(root, fragment))
}

export function morphNodeKey(node: Node): string {
  if (!(node instanceof Element)) return ""
  if (node.id) return `id:${node.id}`
  // Asked twice for each element that is drawn: no list is built, not even the browser's of the classes.
  let rank = KEY_ATTRIBUTES.length
  for (const name of node.getAttributeNames()) rank = Math.min(rank, KEY_RANKS.get(name) ?? rank)
  const name = KEY_ATTRIBUTES[rank]
  if (name !== undefined) {
    const bit = node.getAttribute("data-bit")
    return `${name}:${node.getAttribute(name)}${bit === null ? "" : `:${bit}`}`
  }
  if (node instanceof HTMLOptionElement) return `option:${node.value}`
  const firstClass = node.getAttribute("class")?.match(/\S+/)?.[0]
  return firstClass === undefined ? "" : `class:${firstClass}`
}

export function morphChildren(live: Node, next: Node): void {
  let cursor = skipGuests(live.firstChild)
  for (const wanted of [...next.childNodes]) {
    const match = findMatch(cursor, wanted)
    if (!match) {
      live.insertBefore(wanted, cursor)
      continue
    }
    if (match === cursor) cursor = skipGuests(match.nextSibling)
    else move(live, match, cursor)
    morphNode(match, wanted)
  }
  while (cursor) {
    const rest = skipGuests(cursor.nextSibling)
    cursor.remove()
    cursor = rest
  }
}

/** Newer browsers move an element without taking it out, so that it keeps the focus all the way. */
function move(parent: Node & { moveBefore?: Node["insertBefore"] }, node: Node, before: Node | null): void {
  if (parent.moveBefore && parent.isConnected) parent.moveBefore(node, before)
  else parent.insertBefore(node, before)
}

function skipGuests(from: ChildNode | null): ChildNode | null {
  let node = from
  while (node instanceof Element && node.hasAttribute("data-guest")) node = node.nextSibling
  return node
}

function findMatch(from: ChildNode | null, wanted: Node): ChildNode | undefined {
  let key: string | undefined
  for (let node = from; node; node = skipGuests(node.nextSibling)) {
    if (node.nodeType !== wanted.nodeType || node.nodeName !== wanted.nodeName) continue
    key ??= morphNodeKey(wanted)
    if (morphNodeKey(node) === key) return node
  }
  return undefined
}

function morphNode(live: ChildNode, next: Node): void {
  if (!(live instanceof Element && next instanceof Element)) {
    if (live.nodeValue !== next.nodeValue) live.nodeValue = next.nodeValue
    return
  }
  if (live.hasAttribute("data-island") && next.hasAttribute("data-island")) return
  // Most of a page stays as it is from one drawing to the next, and the browser sees that much faster.
  if (live.isEqualNode(next) && !next.matches(HOLDS_MORE) && !next.querySelector(HOLDS_MORE)) return
  const isAhead = isEntered(live) && !bringsNews(live, next)
  if (next.hasAttribute("disabled") && !live.hasAttribute("disabled") && staysOpen(live)) {
    isLeftOpen = true
    next.removeAttribute("disabled")
    next.setAttribute("aria-disabled", "true")
  }
  copyAttributes(live, next)
  globalThis.corvaneParameterHelp?.copy(live, next)
  morphChildren(live, next)
  if (!isAhead && live !== composing) followMarkup(live)
}

/** A number is typed whole or not at all, and no list closes under the hand. But where something is dangerous, nothing is started late. */
const staysOpen = (control: Element): boolean =>
  !isDangerous && (areAllOpen || inUse.includes(control) || control.matches("select[aria-expanded=true]"))

function copyAttributes(live: Element, next: Element): void {
  // The user opens folds and lists, and the program opens dialogs: that doesn't stand in the markup.
  const canOpen = live instanceof HTMLDetailsElement || live instanceof HTMLDialogElement
  const kept = canOpen ? "open" : live instanceof HTMLSelectElement ? "aria-expanded" : undefined
  for (const name of live.getAttributeNames()) {
    if (!next.hasAttribute(name) && name !== kept) live.removeAttribute(name)
  }
  for (const name of next.getAttributeNames()) {
    const value = next.getAttribute(name) ?? ""
    if (live.getAttribute(name) !== value && name !== kept) live.setAttribute(name, value)
  }
}

function isTicked(input: HTMLInputElement): boolean {
  return input.type === "checkbox" || input.type === "radio"
}

/** A switch that already shows what the markup says. */
export const isAsDrawn = (control: Element): boolean =>
  control instanceof HTMLInputElement && isTicked(control) && control.checked === control.defaultChecked

/** It shows what the user wants, and not what the markup says. */
function isEntered(control: Element): boolean {
  if (entered.length > 0 && sharedChoice(control).some(one => entered.includes(one))) return true
  return isTextField(control) && inUse.includes(control) && control.value !== control.defaultValue
}

/** Ticking one of several radio buttons changes the others, too. */
function sharedChoice(control: Element): readonly Element[] {
  if (!(control instanceof HTMLInputElement && control.type === "radio")) return [control]
  const root = control.getRootNode() as ParentNode & Node
  return [...root.querySelectorAll(`input[name="${CSS.escape(control.name)}"]`)]
}

/** False while the markup holds the text from before the user typed, or that of an entry before his last. */
const bringsNews = (live: Element, next: Element): boolean =>
  isTextField(live) && isTextField(next) && next.value !== live.defaultValue && !entered.includes(live)

/** For what the user has entered, once that has been dealt with. */
export function springBack(control: Element): void {
  keepMarked(() => {
    for (const one of sharedChoice(control)) followMarkup(one)
  })
}

/** Gives a control the value that its markup says. */
function followMarkup(field: Element): void {
  if (field instanceof HTMLInputElement && isTicked(field)) {
    if (field.checked !== field.defaultChecked) field.checked = field.defaultChecked
  } else if (field instanceof HTMLSelectElement) {
    followSelected(field)
  } else if (isTextField(field) && field.value !== field.defaultValue) {
    field.value = field.defaultValue
  }
}

function followSelected(select: HTMLSelectElement): void {
  const options = [...select.options]
  if (select.multiple) {
    for (const option of options) {
      if (option.selected !== option.defaultSelected) option.selected = option.defaultSelected
    }
    return
  }
  const marked = options.findLast(option => option.defaultSelected)
  // Without a marked option, a list that folds out shows its first one, and a list box shows none.
  const chosen = marked ?? (select.size > 1 ? undefined : options.find(isEnabled))
  const index = chosen ? chosen.index : -1
  if (select.selectedIndex !== index) select.selectedIndex = index
}

function isEnabled(option: HTMLOptionElement): boolean {
  const group = option.parentElement
  return !option.disabled && !(group instanceof HTMLOptGroupElement && group.disabled)
}

/** Makes the handler the element's only one for this event. Without an element, nothing happens. */
export function assignEventHandler<Name extends keyof GlobalEventHandlersEventMap>(
  element: Element | null | undefined,
  event: Name,
  handler: ((event: GlobalEventHandlersEventMap[Name]) => void) | null,
): void {
  if (element) Reflect.set(element, `on${event}`, handler)
}
