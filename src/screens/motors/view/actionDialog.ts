// A question whose "yes" takes time. The dialog stays until the action has ended, and keeps its failure in sight, also
// when the question itself is void by then.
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

/** True when the action has succeeded. The signal takes the question back. */
export function openActionDialog(
  dialog: ActionDialog,
  source: { readonly subscribe: (listener: () => void) => () => void },
  signal: AbortSignal,
): Promise<boolean> {
  if (signal.aborted) return Promise.resolve(false)
  return new Promise(resolve => {
    let phase: "asking" | "acting" | "done" | "void" = "asking"
    let error = ""
    const body = () => html`${dialog.body()}<p class="form-error" role="alert">${error}</p>`
    const foot = () => html`
      ${button("取消", { id: "motor-dialog-cancel", disabled: phase === "acting" })}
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
        phase = signal.aborted ? "void" : "asking"
        error = errorText(failure, "操作失败。")
        draw()
      }
    }

    const withdraw = () => phase === "asking" && close()
    const stopFollowing = source.subscribe(draw)
    const { element, close } = openModal({
      title: dialog.title,
      className: "motor-dialog",
      body: body(),
      foot: foot(),
      onEscape: () => phase !== "acting" && close(),
      onClosed: () => {
        stopFollowing()
        signal.removeEventListener("abort", withdraw)
        resolve(phase === "done")
      },
    })
    signal.addEventListener("abort", withdraw)
    element.addEventListener("input", ({ target }) => {
      const isField = target instanceof HTMLInputElement || target instanceof HTMLSelectElement
      if (isField && target.name) dialog.onInput?.(target.name, target.value)
    })
    element.addEventListener("click", ({ target }) => {
      if (!(target instanceof Element)) return
      if (target.closest("#motor-dialog-cancel") && phase !== "acting") close()
      if (target.closest("#motor-dialog-confirm") && phase === "asking") void confirm()
    })
  })
}
