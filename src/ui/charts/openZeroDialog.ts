// Asks which raw value an axis shows as 0.
import { html } from "../html"
import { type Modal, openModal } from "../modal"
import { findsNumberFault } from "../numberFields"
import { numberField } from "../parts/controls"
import type { ChartSeries } from "./seriesScale"

/**
 * Lets the user type a new zero for one axis and hands it to `apply`, whose answer decides whether
 * the dialog closes or stays with a message at the field. The latest dialog is remembered here, so
 * that opening another closes it first.
 */
let open: Modal | undefined

/** `apply` answers whether the axis could take the value at its present scale. */
export function openZeroDialog(
  { label, unit }: ChartSeries,
  zero: number,
  apply: (value: number) => boolean,
): void {
  // The variable is not reset on closing, so this may call close() on a dialog that is already
  // closed.
  open?.close()
  const modal = openModal({
    title: "设置纵轴零点",
    className: "zero-dialog",
    body: html`
      <form id="zero-form">
        <p>${label} / ${unit || "无单位"}</p>
        <label>零点对应的原始值
          ${numberField({ name: "zero", value: zero, required: true })}
        </label>
        <p class="row-note">该值显示为 0，并移到图中央；保留缩放比例，悬停仍显示原始值。</p>
      </form>`,
    foot: html`
      <button type="button" class="button" data-cancel>取消</button>
      <button type="submit" class="button primary" form="zero-form">应用</button>`,
  })
  open = modal
  const field = modal.element.querySelector("input")
  field?.select()
  // A custom message keeps the field invalid, and the browser would then hold back every further
  // submit until it is emptied.
  field?.addEventListener("input", () => field.setCustomValidity(""))
  modal.element.querySelector("[data-cancel]")?.addEventListener("click", modal.close)
  modal.element.querySelector("form")?.addEventListener("submit", event => {
    event.preventDefault()
    if (!field || findsNumberFault(modal.element)) return
    if (apply(Number(field.value))) return modal.close()
    field.setCustomValidity("此数值过大，无法保留当前缩放比例。")
    field.reportValidity()
  })
}
