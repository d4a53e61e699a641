// Modal dialogs. Each is made when it is needed and removed when it closes, and the focus goes back to where
// it was. Whatever closes a dialog, its owner hears of it exactly once.
import { focusOwner, returnFocus } from "./focus"
import { html, type Markup } from "./html"
import { icon } from "./icons"
import { letRead } from "./secondClick"
import { fieldJustLeft, takeFocus } from "./typedText"

export type ModalOptions = {
  readonly title: string
  /** The small line above the title. */
  readonly eyebrow?: string
  /** Between head and foot. */
  readonly body: Markup
  readonly foot?: Markup
  readonly id?: string
  readonly className?: string
  /** What the close button is called; without it there is none. */
  readonly closeLabel?: string
  /** Gets the focus. Otherwise it is the first control. */
  readonly focus?: string
  /** Escape was pressed, or the close button. Without it, they close the dialog. */
  readonly onEscape?: () => void
  readonly onClosed?: () => void
}

export type Modal = {
  readonly element: HTMLDialogElement
  readonly close: () => void
}

let count = 0

export function openModal(options: ModalOptions): Modal {
  const before = focusOwner() ?? fieldJustLeft()
  const dialog = document.createElement("dialog")
  const id = options.id ?? `modal-${++count}`
  dialog.id = id
  dialog.className = `modal ${options.className ?? ""}`.trim()
  dialog.setAttribute("aria-labelledby", `${id}-title`)
  dialog.setAttribute("aria-describedby", `${id}-body`)
  dialog.innerHTML = String(modalMarkup(id, options))

  let closed = false
  const close = () => {
    if (closed) return
    closed = true
    removeEventListener("keydown", onKey)
    dialog.close()
    dialog.remove()
    if (before) returnFocus(before)
    options.onClosed?.()
  }
  const giveUp = options.onEscape ?? close
  // Left to itself, the browser asks "cancel" once, and closes the dialog at the next Escape whatever was answered.
  const onKey = (event: KeyboardEvent) => {
    const isOnTop = [...document.querySelectorAll("dialog[open]")].at(-1) === dialog
    if (event.key !== "Escape" || event.defaultPrevented || !isOnTop) return
    event.preventDefault()
    // While Chinese is typed, Escape takes back only the unfinished word.
    if (!event.repeat && !event.isComposing) giveUp()
  }
  addEventListener("keydown", onKey)
  dialog.addEventListener("close", event => {
    if (event.target === dialog) close()
  })
  dialog.querySelector("[data-close]")?.addEventListener("click", giveUp)

  document.body.append(dialog)
  letRead(dialog)
  takeFocus(() => dialog.showModal())
  const focus = dialog.querySelector(options.focus ?? "input,select,textarea,footer button")
  if (focus instanceof HTMLElement) focus.focus({ preventScroll: true })
  return { element: dialog, close }
}

function modalMarkup(id: string, options: ModalOptions): Markup {
  const { eyebrow, closeLabel, foot } = options
  return html`
    <header class="modal-head">
      <div>
        ${eyebrow && html`<p class="eyebrow">${eyebrow}</p>`}
        <h2 id="${id}-title">${options.title}</h2>
      </div>
      ${closeLabel && html`<button type="button" class="button bare icon-only" data-close aria-label="${closeLabel}">${icon("close")}</button>`}
    </header>
    <div class="modal-body" id="${id}-body">${options.body}</div>
    ${foot && html`<footer class="modal-foot">${foot}</footer>`}`
}
