// Long explanations of parameters. A screen writes each one as a fold beside the parameter's label:
//
//   <label>…</label><details class="pos-description"><summary>参数说明</summary>…</details>
//
// Here every such fold, wherever it stands in the page, becomes a small button "ⓘ" that shows the text in
// one shared popover while it is pointed at, focused or clicked.
import type {} from "./globals"
import { placeBeside } from "./placement"

export type ParameterHelp = {
  /** Turns the help folds in the element or fragment into buttons. */
  readonly prepare: (root: ParentNode) => void
  /** Lets a reused button show the text of the freshly drawn one. */
  readonly copy: (target: Node, source: Node) => void
}

const BEGINNINGS = [
  "参数说明",
  "原文与参数定义",
  "实际检查内容",
  "参数原文",
  "完整参数",
  "枚举",
  "位定义",
  "位掩码说明",
]
const WHOLE_SUMMARIES = ["Values", "Bitmask"]
const LABELS = "label,h4,strong,code"
/** Folds that are menus: a click elsewhere or Escape closes them. */
const OPEN_MENUS = "details.bitmask-menu[open],details.rx-bits[open],details.flight-messages[open]"
const HIDE_DELAY_MS = 180
const EDGE_PX = 8

export function installParameterHelp(): void {
  const popover = document.createElement("div")
  popover.id = "parameter-help-popup"
  popover.className = "parameter-help-popup"
  popover.setAttribute("role", "tooltip")
  popover.setAttribute("popover", "manual")
  // An open dialog that is drawn anew must not throw the popover out.
  popover.setAttribute("data-guest", "")
  document.body.append(popover)

  const texts = new WeakMap<Node, HTMLElement>()
  const help: ParameterHelp = {
    prepare: root => {
      for (const fold of helpFolds(root)) replaceByButton(fold, texts)
    },
    copy: (target, source) => {
      const text = texts.get(source)
      if (text) texts.set(target, text)
    },
  }
  globalThis.corvaneParameterHelp = help
  const display = new HelpDisplay(popover, texts)
  watchAdditions(help, display, popover)
  help.prepare(document.body)
  listen(display, popover)
}

// ---- From fold to button

function helpFolds(root: ParentNode): HTMLDetailsElement[] {
  const inside = [...root.querySelectorAll("details")]
  return (root instanceof HTMLDetailsElement ? [root, ...inside] : inside).filter(isHelpFold)
}

function isHelpFold(fold: HTMLDetailsElement): boolean {
  const summary = summaryOf(fold)
  if (!summary || fold.querySelector("input,select,textarea,button")) return false
  if (fold.classList.contains("pos-description")) return true
  const text = textOf(summary)
  return BEGINNINGS.some(beginning => text.startsWith(beginning)) || WHOLE_SUMMARIES.includes(text)
}

function replaceByButton(fold: HTMLDetailsElement, texts: WeakMap<Node, HTMLElement>): void {
  const summary = summaryOf(fold)
  const label = [...(fold.parentElement?.children ?? [])].find(child => child.matches(LABELS))
  const labelText = textOf(label)
  const title = document.createElement("strong")
  title.textContent = `${labelText} · ${textOf(summary)}`
  const text = document.createElement("div")
  text.append(title, ...[...fold.childNodes].filter(child => child !== summary))

  const button = document.createElement("button")
  button.type = "button"
  button.className = "parameter-help-icon"
  button.textContent = "ⓘ"
  button.setAttribute("aria-label", `${labelText} ${textOf(summary)}`.trim())
  texts.set(button, text)
  fold.replaceWith(button)

  if (!label || label.querySelector("input,select,textarea")) return
  const heading = document.createElement("div")
  heading.className = "parameter-help-heading"
  label.replaceWith(heading)
  heading.append(label, button)
}

const summaryOf = (fold: HTMLDetailsElement): Element | undefined =>
  [...fold.children].find(child => child.localName === "summary")

const textOf = (element: Element | undefined): string => element?.textContent?.trim() ?? ""

// ---- The popover

class HelpDisplay {
  readonly #popover: HTMLElement
  readonly #texts: WeakMap<Node, HTMLElement>
  /** The button whose text is shown. */
  #anchor: HTMLElement | undefined
  #hideTimer: ReturnType<typeof setTimeout> | undefined

  constructor(popover: HTMLElement, texts: WeakMap<Node, HTMLElement>) {
    this.#popover = popover
    this.#texts = texts
  }

  show(button: HTMLElement): void {
    this.stay()
    const text = this.#texts.get(button)
    if (!text) return
    this.#anchor?.removeAttribute("aria-describedby")
    this.#anchor = button
    this.#popover.replaceChildren(...text.cloneNode(true).childNodes)
    button.setAttribute("aria-describedby", this.#popover.id)
    // Beside a modal dialog, everything outside it is out of reach.
    const host = button.closest("dialog") ?? document.body
    if (this.#popover.parentElement !== host) host.append(this.#popover)
    this.#popover.togglePopover(true)
    const at = placeBeside(button.getBoundingClientRect(), this.#popover.getBoundingClientRect(), {
      width: innerWidth,
      height: innerHeight,
      edge: EDGE_PX,
    })
    this.#popover.style.left = `${at.left}px`
    this.#popover.style.top = `${at.top}px`
  }

  hide(): void {
    this.stay()
    if (!this.#anchor) return
    this.#anchor.removeAttribute("aria-describedby")
    this.#anchor = undefined
    this.#popover.togglePopover(false)
  }

  stay(): void {
    clearTimeout(this.#hideTimer)
  }

  hideSoon(): void {
    this.stay()
    this.#hideTimer = setTimeout(() => {
      if (!this.#popover.matches(":hover") && !this.isInUse()) this.hide()
    }, HIDE_DELAY_MS)
  }

  hideIfOrphaned(): void {
    if (!this.#anchor || this.#anchor.isConnected) return
    this.hide()
    if (!this.#popover.isConnected) document.body.append(this.#popover)
  }

  isAnchor(element: Node): boolean {
    return this.#anchor?.contains(element) ?? false
  }

  /** The button is pointed at, or was reached with the keyboard. */
  isInUse(): boolean {
    return this.#anchor?.matches(":hover,:focus-visible") ?? false
  }
}

// ---- The page

function watchAdditions(help: ParameterHelp, display: HelpDisplay, popover: HTMLElement): void {
  const additions = new MutationObserver(records => {
    for (const { addedNodes } of records) {
      for (const node of addedNodes) {
        if (node instanceof Element && !popover.contains(node)) help.prepare(node)
      }
    }
    display.hideIfOrphaned()
  })
  additions.observe(document.body, { childList: true, subtree: true })
}

function listen(display: HelpDisplay, popover: HTMLElement): void {
  const buttonAt = (event: Event): HTMLElement | undefined => {
    const target = event.target instanceof Element ? event.target.closest(".parameter-help-icon") : undefined
    return target instanceof HTMLElement ? target : undefined
  }
  const isInside = (target: EventTarget | null): boolean => target instanceof Node && popover.contains(target)

  document.addEventListener("pointerover", event => {
    const button = buttonAt(event)
    if (button) display.show(button)
    else if (isInside(event.target)) display.stay()
  })
  document.addEventListener("pointerout", event => {
    const to = event.relatedTarget
    if (isInside(to) || (to instanceof Node && display.isAnchor(to))) return
    if (buttonAt(event) || isInside(event.target)) display.hideSoon()
  })
  document.addEventListener("focusin", event => {
    const button = buttonAt(event)
    if (button) display.show(button)
    else if (!isInside(event.target)) display.hide()
  })
  document.addEventListener("keyup", event => event.key === "Tab" && closeMenusBeside(event.target))
  document.addEventListener("toggle", revealMenu, true)
  document.addEventListener("click", event => {
    closeMenusBeside(event.target)
    const button = buttonAt(event)
    if (button) {
      event.preventDefault()
      display.show(button)
    } else if (!isInside(event.target)) display.hide()
  })
  document.addEventListener("keydown", event => {
    if (event.key !== "Escape") return
    display.hide()
    for (const menu of openMenus()) {
      menu.open = false
      menu.querySelector("summary")?.focus()
    }
  })
  addEventListener("resize", () => display.hide())
  document.addEventListener(
    "scroll",
    event => {
      if (!isInside(event.target) && !display.isInUse()) display.hide()
    },
    true,
  )
}

function closeMenusBeside(target: EventTarget | null): void {
  for (const menu of openMenus()) {
    if (!(target instanceof Node && menu.contains(target))) menu.open = false
  }
}

/** A menu that opens near the lower edge would be cut off. */
function revealMenu({ target }: Event): void {
  if (target instanceof Element && target.matches(OPEN_MENUS))
    target.querySelector("summary + *")?.scrollIntoView({ block: "nearest" })
}

const openMenus = (): NodeListOf<HTMLDetailsElement> => document.querySelectorAll(OPEN_MENUS)
