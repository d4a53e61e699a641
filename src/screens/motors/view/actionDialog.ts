// A question whose "yes" takes time. The dialog stays until the action has ended, and keeps its failure in sight.
import { errorText } from "../../../basics/errorText"
import { button, type Content, corvanePatchHTML, html, openModal } from "../../../ui/kit"

export type ActionDialog = {
  readonly title: string
  /** Drawn anew whenever the source changes. */
  readonly body: () => Content
  readonly confirmLabel: string
  /** Hears each change of a control that has a `name`. */
  readonly onInput?: (name: string, value: string) => void
  readonly action?: () => unknown
}

/** True when the action has succeeded. The signal takes the dialog back. */
export function openActionDialog(
  dialog: ActionDialog,
  source: { readonly subscribe: (listener: () => void) => () => void },
  signal: AbortSignal,
): Promise<boolean> {
  if (signal.aborted) return Promise.resolve(false)
  return new Promise(resolve => {
    let phase: "asking" | "acting" | "done" = "asking"
    let error = ""
    const body = () => html`${dialog.body()}<p class="form-error" role="alert">${error}</p>`
    const foot = () => html`
      ${button("取消", { id: "motor-dialog-cancel", disabled: phase !== "asking" })}
      ${button(dialog.confirmLabel, { id: "motor-dialog-confirm", look: "primary", disabled: phase !== "asking" })}`
    const draw = () => {
      for (const part of element.querySelectorAll(".modal-body")) corvanePatchHTML(part, body())
      for (const part of element.querySelectorAll(".modal-foot")) corvanePatchHTML(part, foot())
    }
    const confirm = async () => {
      phase = "acting"
      error = ""
      draw()
      try {
        await dialog.action?.()
        phase = "done"
        close()
      } catch (failure) {
        phase = "asking"
        error = errorText(failure, "操作失败。")
        draw()
      }
    }

    const stopFollowing = source.subscribe(draw)
    const { element, close } = openModal({
      title: dialog.title,
      className: "motor-dialog",
      body: body(),
      foot: foot(),
      onEscape: () => phase === "asking" && close(),
      onClosed: () => {
        stopFollowing()
        signal.removeEventListener("abort", close)
        resolve(phase === "done")
      },
    })
    signal.addEventListener("abort", close)
    element.addEventListener("input", ({ target }) => {
      const isField = target instanceof HTMLInputElement || target instanceof HTMLSelectElement
      if (isField && target.name) dialog.onInput?.(target.name, target.value)
    })
    element.addEventListener("click", ({ target }) => {
      if (phase !== "asking" || !(target instanceof Element)) return
      if (target.closest("#motor-dialog-cancel")) close()
      if (target.closest("#motor-dialog-confirm")) void confirm()
    })
  })
}
