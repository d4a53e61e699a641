// Every question that must be answered before the program acts. Only one is open at a time: a second one is
// answered "no" at once, and callers take that as a refusal.
import { sleep } from "../basics/deadlines"
import type { ConfirmOptions, Dialogs } from "../contracts/pages"
import { html } from "./html"
import { type Modal, openModal } from "./modal"

let open: Modal | undefined
/** Hears of a question that nobody is asked. */
let refuse: (() => void) | undefined

export const dialogs: Dialogs = {
  confirm(message, options = {}) {
    refuse?.()
    if (refuse || open || options.signal?.aborted) return Promise.resolve(false)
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

/**
 * For what a page that was left has still to do: whatever it asks as it begins is answered "no". Answers whether it went
 * without a question.
 */
export async function beginUnasked(begin: () => Promise<void>): Promise<boolean> {
  let isAsking = false
  refuse = () => {
    isAsking = true
  }
  const done = begin()
  // Who writes asks before he waits for anything else.
  await sleep(0)
  refuse = undefined
  await done
  return !isAsking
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
