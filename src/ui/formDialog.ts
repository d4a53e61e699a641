// Dialogs in which the user fills something in. What they refuse stays in the dialog, with the reason.
import { errorText } from "../basics/errorText"
import { type Content, html, type Markup } from "./html"
import { openModal } from "./modal"
import { textField } from "./parts/controls"

export type FormDialog<Answer> = {
  readonly title: string
  /** Give each control a `name`. */
  readonly body: Markup
  readonly confirmLabel?: string
  readonly className?: string
  /** Takes the dialog back, without an answer. */
  readonly signal?: AbortSignal
  /** Makes the answer of what was filled in. What it throws is shown, and the dialog stays. */
  readonly read: (form: FormData) => Answer
}

let isOpen = false

/** Nothing when the user gives up. One at a time: a second one gets no answer at once. */
export function openFormDialog<Answer>(dialog: FormDialog<Answer>): Promise<Answer | undefined> {
  const { title, signal } = dialog
  if (isOpen || signal?.aborted) return Promise.resolve(undefined)
  isOpen = true
  return new Promise(resolve => {
    let answer: Answer | undefined
    const modal = openModal({
      title,
      className: `form-dialog ${dialog.className ?? ""}`,
      closeLabel: "取消并关闭",
      body: html`<form id="dialog-form">${dialog.body}<p class="form-error" role="alert"></p></form>`,
      foot: html`
        <button type="button" class="button" data-cancel>取消</button>
        <button type="submit" form="dialog-form" class="button primary">${dialog.confirmLabel ?? "确认"}</button>`,
      onClosed: () => {
        isOpen = false
        signal?.removeEventListener("abort", modal.close)
        resolve(answer)
      },
    })
    const { element } = modal
    signal?.addEventListener("abort", modal.close)
    element.querySelector("[data-cancel]")?.addEventListener("click", modal.close)
    element.querySelector<HTMLInputElement>("input[type=text]:focus")?.select()
    const form = element.querySelector("form")
    form?.addEventListener("submit", event => {
      event.preventDefault()
      try {
        answer = dialog.read(new FormData(form))
        modal.close()
      } catch (failure) {
        form.querySelector(".form-error")?.replaceChildren(errorText(failure, "操作失败。"))
      }
    })
  })
}

export type TextQuestion = Pick<FormDialog<string>, "title" | "confirmLabel" | "signal"> & {
  readonly label: string
  readonly value?: string
  readonly hint?: Content
}

export function askText({ label, value = "", hint, ...dialog }: TextQuestion): Promise<string | undefined> {
  return openFormDialog({
    ...dialog,
    body: html`
      <label for="dialog-text">${label}</label>
      ${textField({ id: "dialog-text", name: "text", value, required: true })}
      ${hint && html`<small>${hint}</small>`}`,
    read: form => String(form.get("text")),
  })
}
