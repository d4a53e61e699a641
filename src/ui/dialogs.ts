// Every question that must be answered before the program acts. Only one is open at a time: a second one is
// answered "no" at once, and callers take that as a refusal.
import type { ConfirmOptions, Dialogs } from "../contracts/pages"
import { html } from "./html"
import { type Modal, openModal } from "./modal"

let open: Modal | undefined

export const dialogs: Dialogs = {
  confirm(message, options = {}) {
    if (open || options.signal?.aborted) return Promise.resolve(false)
    return new Promise(resolve => {
      open = ask(message, options, answer => {
        open = undefined
        resolve(answer)
      })
      options.signal?.addEventListener("abort", open.close)
    })
  },
  cancel() {
    open?.close()
  },
}

function ask(message: string, options: ConfirmOptions, answered: (answer: boolean) => void): Modal {
  let answer = false
  const modal = openModal({
    eyebrow: "CORVANE CONFIGURATOR",
    title: options.title ?? "确认操作",
    className: "configurator-confirm",
    closeLabel: "取消并关闭",
    body: html`<p class="message">${message}</p>`,
    foot: html`
      <button type="button" class="button" data-answer="no">${options.cancelLabel ?? "取消"}</button>
      <button type="button" class="button primary" data-answer="yes">${options.confirmLabel ?? "确认"}</button>`,
    focus: "[data-answer=no]",
    onClosed: () => answered(answer),
  })
  modal.element.addEventListener("click", event => {
    const button = event.target instanceof Element ? event.target.closest("[data-answer]") : null
    if (!button) return
    answer = button.getAttribute("data-answer") === "yes"
    modal.close()
  })
  return modal
}
