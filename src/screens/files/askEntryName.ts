// Asks for the name of a file or folder. One question at a time: a second one gets no answer at once.
import { html, openModal, textField } from "../../ui/kit"

let isOpen = false

export type NameQuestion = {
  readonly title: string
  readonly name?: string
  /** Takes the question back. */
  readonly signal?: AbortSignal
}

/** Nothing when the user gives up. */
export function askEntryName({ title, name = "", signal }: NameQuestion): Promise<string | undefined> {
  if (isOpen || signal?.aborted) return Promise.resolve(undefined)
  isOpen = true
  return new Promise(resolve => {
    let answer: string | undefined
    const modal = openModal({
      title,
      className: "file-name-dialog",
      body: html`
        <form id="file-name-form">
          <label for="file-name">名称</label>
          ${textField({ id: "file-name", value: name, required: true })}
          <small>名称不能包含 / 或 \\，不能为 . 或 ..。</small>
        </form>`,
      foot: html`
        <button type="button" class="button" data-close>取消</button>
        <button type="submit" form="file-name-form" class="button primary">确认</button>`,
      onClosed: () => {
        isOpen = false
        signal?.removeEventListener("abort", modal.close)
        resolve(answer)
      },
    })
    signal?.addEventListener("abort", modal.close)
    const field = modal.element.querySelector("input")
    field?.select()
    modal.element.querySelector("form")?.addEventListener("submit", event => {
      event.preventDefault()
      answer = field?.value
      modal.close()
    })
  })
}
