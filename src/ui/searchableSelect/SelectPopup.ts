// The list of one select while it is open: a search field above the options. It closes itself when its select
// goes away, and follows when the select's options change. The select stays the single source of truth.
import { attributes, html } from "../html"
import { listTop, placeList } from "../placement"
import { isDisabled, matchingOptions, nameOf, signature } from "./options"

const EDGE_PX = 8

export class SelectPopup {
  readonly select: HTMLSelectElement
  readonly #popup: HTMLElement
  readonly #search: HTMLInputElement
  readonly #list: HTMLElement
  readonly #status: HTMLElement
  readonly #onClosed: () => void
  readonly #listening = new AbortController()
  readonly #observers: MutationObserver[] = []
  #matches: HTMLOptionElement[] = []
  #highlighted = -1
  #signature = ""

  constructor(select: HTMLSelectElement, search: string, onClosed: () => void) {
    this.select = select
    this.#onClosed = onClosed
    const name = nameOf(select)
    this.#popup = document.createElement("div")
    this.#popup.className = "select-search-popup"
    this.#popup.setAttribute("popover", "manual")
    this.#popup.setAttribute("data-guest", "")
    this.#popup.innerHTML = String(html`
      <input type="search" class="control" autocomplete="off" placeholder="搜索中文、英文或编号…" aria-label="搜索 ${name}"
        role="combobox" aria-expanded="true" aria-autocomplete="list" aria-controls="select-search-options">
      <div class="select-search-list" id="select-search-options" role="listbox" aria-label="${name}"></div>
      <div class="select-search-status" role="status"></div>`)
    this.#search = find(this.#popup, "input", HTMLInputElement)
    this.#list = find(this.#popup, ".select-search-list", HTMLElement)
    this.#status = find(this.#popup, ".select-search-status", HTMLElement)

    // Inside a modal dialog, nothing outside it could be reached.
    const host = select.closest("dialog") ?? document.body
    host.append(this.#popup)
    this.#popup.showPopover()
    select.setAttribute("aria-expanded", "true")
    this.#search.value = search
    this.#filter()
    this.#listen()
    this.#observe()
  }

  /** Ends what was typed elsewhere. Should that raise a question, the list closes at once. */
  focus(): void {
    this.#search.focus({ preventScroll: true })
  }

  close(returnFocus: boolean): void {
    if (this.#listening.signal.aborted) return
    this.#listening.abort()
    for (const observer of this.#observers) observer.disconnect()
    this.#popup.remove()
    this.select.removeAttribute("aria-expanded")
    this.#onClosed()
    if (returnFocus && this.select.isConnected) this.select.focus({ preventScroll: true })
  }

  // ---- The list

  #filter(): void {
    this.#signature = signature(this.select)
    this.#matches = matchingOptions(this.select, this.#search.value)
    this.#list.innerHTML = String(
      html`${this.#matches.map((option, index) => {
        const state = { "aria-selected": String(option.selected), disabled: isDisabled(option) }
        return html`<button type="button" tabindex="-1" role="option" id="select-search-option-${index}"${attributes(state)}>${option.text}</button>`
      })}`,
    )
    const count = this.#matches.length
    this.#status.textContent = count > 0 ? `${count} 项 · ↑↓ 选择，Enter 确认，Esc 关闭` : "没有匹配的选项"
    // Only in its place does the list have the height by which it scrolls to the highlighted option.
    this.#place()
    const chosen = this.#matches.findIndex(option => option.selected && !isDisabled(option))
    this.#highlight(chosen >= 0 ? chosen : this.#matches.findIndex(option => !isDisabled(option)))
  }

  #highlight(index: number): void {
    this.#list.querySelector(".highlighted")?.classList.remove("highlighted")
    this.#highlighted = index
    const button = this.#list.children[index]
    if (!(button instanceof HTMLElement)) {
      this.#search.removeAttribute("aria-activedescendant")
      return
    }
    button.classList.add("highlighted")
    this.#search.setAttribute("aria-activedescendant", button.id)
    const { offsetTop: top, offsetHeight: height } = button
    if (top < this.#list.scrollTop) this.#list.scrollTop = top
    const bottom = top + height - this.#list.clientHeight
    if (bottom > this.#list.scrollTop) this.#list.scrollTop = bottom
  }

  #step(direction: 1 | -1): void {
    const count = this.#matches.length
    for (let step = 1; step <= count; step += 1) {
      const index = (this.#highlighted + direction * step + count * 2) % count
      const option = this.#matches[index]
      if (option && !isDisabled(option)) {
        this.#highlight(index)
        return
      }
    }
  }

  #choose(option: HTMLOptionElement | undefined): void {
    if (!option) return
    const { select } = this
    const gone = !select.isConnected || select.matches(":disabled")
    if (gone || option.hidden || isDisabled(option) || ![...select.options].includes(option)) {
      this.close(false)
      return
    }
    const changed = select.value !== option.value
    select.value = option.value
    this.close(true)
    if (!changed) return
    select.dispatchEvent(new Event("input", { bubbles: true }))
    select.dispatchEvent(new Event("change", { bubbles: true }))
  }

  // ---- Its place

  #place(): void {
    const { select } = this
    if (isUnreachable(select) || select.matches(":disabled") || select.getClientRects().length === 0) {
      this.close(false)
      return
    }
    const box = select.getBoundingClientRect()
    const at = placeList(box, { width: innerWidth, height: innerHeight, edge: EDGE_PX })
    const { style } = this.#popup
    style.width = `${at.width}px`
    style.maxHeight = `${at.maxHeight}px`
    style.left = `${at.left}px`
    style.top = `${listTop(box, this.#popup.offsetHeight, at.opensDown, EDGE_PX)}px`
  }

  // ---- What can happen meanwhile

  #listen(): void {
    const { signal } = this.#listening
    const popup = this.#popup
    const isInside = (target: EventTarget | null) => target instanceof Node && popup.contains(target)

    this.#search.addEventListener("input", () => this.#filter())
    this.#search.addEventListener("keydown", event => this.#onKey(event))
    // A press on an option must not take the focus out of the search field.
    this.#list.addEventListener("pointerdown", event => event.preventDefault())
    this.#list.addEventListener("mousedown", event => event.preventDefault())
    this.#list.addEventListener("click", event => {
      const button = event.target instanceof Element ? event.target.closest("button") : null
      if (button) this.#choose(this.#matches[[...this.#list.children].indexOf(button)])
    })
    // Screens hear of the choice through the select, and never of the popup's own controls.
    for (const type of ["input", "change", "click"]) {
      popup.addEventListener(type, event => event.stopPropagation())
    }
    document.addEventListener(
      "pointerdown",
      event => {
        if (!isInside(event.target) && event.target !== this.select) this.close(false)
      },
      { capture: true, signal },
    )
    document.addEventListener(
      "focusin",
      event => {
        if (!isInside(event.target) && event.target !== this.select) this.close(false)
      },
      { signal },
    )
    document.addEventListener(
      "scroll",
      event => {
        if (!isInside(event.target)) this.#place()
      },
      { capture: true, signal },
    )
    addEventListener("resize", () => this.#place(), { signal })
  }

  #observe(): void {
    const options = new MutationObserver(() => {
      if (this.select.matches(":disabled")) {
        this.close(false)
        return
      }
      if (signature(this.select) === this.#signature) this.#place()
      else this.#filter()
    })
    options.observe(this.select, {
      subtree: true,
      childList: true,
      characterData: true,
      attributes: true,
      attributeFilter: ["disabled", "hidden", "label", "value"],
    })
    const page = new MutationObserver(() => {
      if (isUnreachable(this.select)) this.close(false)
    })
    page.observe(document.body, { subtree: true, childList: true })
    this.#observers.push(options, page)
  }

  #onKey(event: KeyboardEvent): void {
    if (event.isComposing) return
    switch (event.key) {
      case "Escape":
        // An enclosing dialog stays open.
        event.preventDefault()
        event.stopPropagation()
        this.close(true)
        break
      case "Tab":
        this.close(true)
        break
      case "Enter":
        event.preventDefault()
        this.#choose(this.#matches[this.#highlighted])
        break
      case "ArrowDown":
      case "ArrowUp":
        event.preventDefault()
        this.#step(event.key === "ArrowDown" ? 1 : -1)
        break
    }
  }
}

const isUnreachable = (select: Element): boolean => !select.isConnected || select.closest("[hidden]") !== null

function find<Kind extends Element>(root: Element, selector: string, kind: new () => Kind): Kind {
  const element = root.querySelector(selector)
  if (element instanceof kind) return element
  throw new Error(`The popup has no ${selector}`)
}
