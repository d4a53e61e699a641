// Lets the user choose what the overview shows. The choice counts only once it is applied.
import type { OverviewField, OverviewLabels } from "../../contracts/pages"
import { button, checkBox, html, type Markup, type Modal, openModal, textField } from "../../ui/kit"
import { corvanePatchHTML } from "../../ui/patch"
import { fieldLabel } from "./dataCard"
import { MAX_SELECTED_FIELDS } from "./quickFields"

export type FieldPickerOptions = {
  readonly fields: () => readonly OverviewField[]
  readonly labels: OverviewLabels["fields"]
  readonly selectedIds: readonly string[]
  /** Throws when the choice is refused: then the dialog stays as it is. */
  readonly apply: (ids: readonly string[]) => void
}

type Entry = { readonly id: string; readonly label: string; readonly source: string }

/** Returns what closes it. */
export function openFieldPicker(options: FieldPickerOptions): () => void {
  /** In the order in which they were ticked. */
  let pending = [...options.selectedIds]
  let search = ""
  /** New fields keep coming in. They must not push the list about while somebody reads it. */
  let catalogue = listFields(options)

  const modal: Modal = openModal({
    title: "选择展示数据",
    eyebrow: "YOUR FLIGHT DATA",
    closeLabel: "关闭数据选择",
    className: "field-picker",
    focus: "#field-search",
    body: html`
      <p class="caption">从状态数据中选择 1–${MAX_SELECTED_FIELDS} 项作为快速显示；未上报的数值显示 —。</p>
      ${textField({ id: "field-search", type: "search", value: "", placeholder: "搜索中文名称或状态字段", "aria-label": "搜索数据字段" })}
      <div class="field-list"></div>`,
    foot: html`
      <span class="caption" id="field-count" role="status"></span>
      ${button("应用选择", { id: "apply-fields", look: "primary" })}`,
  })
  const { element, close } = modal
  const list = element.querySelector(".field-list")
  const count = element.querySelector("#field-count")
  const applyButton = element.querySelector<HTMLButtonElement>("#apply-fields")

  const draw = () => {
    if (list) corvanePatchHTML(list, fieldList(matching(catalogue, search), pending))
    if (count) count.textContent = countText(catalogue.length, pending.length)
    if (applyButton) applyButton.disabled = pending.length === 0
  }
  element.addEventListener("input", ({ target }) => {
    if (!(target instanceof HTMLInputElement)) return
    if (target.type === "search") {
      search = target.value
      catalogue = listFields(options)
    } else {
      const id = target.dataset.field ?? ""
      pending = target.checked ? [...pending, id] : pending.filter(other => other !== id)
    }
    draw()
  })
  applyButton?.addEventListener("click", () => {
    try {
      options.apply(pending)
    } catch {
      // What was ticked may be gone since: the link came back, or another vehicle is there.
      catalogue = listFields(options)
      pending = pending.filter(id => catalogue.some(entry => entry.id === id))
      draw()
      return
    }
    close()
  })
  draw()
  return close
}

const listFields = ({ fields, labels }: FieldPickerOptions): readonly Entry[] =>
  fields().map(field => ({ id: field.id, label: fieldLabel(labels, field), source: field.source }))

function matching(catalogue: readonly Entry[], search: string): readonly Entry[] {
  const wanted = search.trim().toLowerCase()
  return catalogue.filter(({ label, source }) => `${label} ${source}`.toLowerCase().includes(wanted))
}

function fieldList(entries: readonly Entry[], pending: readonly string[]): Markup {
  if (entries.length === 0) return html`<p class="field-none">没有匹配字段，请尝试其他关键词。</p>`
  const isFull = pending.length >= MAX_SELECTED_FIELDS
  return html`${entries.map(({ id, label, source }) => {
    const checked = pending.includes(id)
    return checkBox(html`<b>${label}</b><small>${source}</small>`, {
      "data-field": id,
      checked,
      disabled: isFull && !checked,
    })
  })}`
}

function countText(catalogueSize: number, count: number): string {
  const hint = count === 0 ? " · 至少选择一项" : count >= MAX_SELECTED_FIELDS ? " · 已达上限" : ""
  return `目录 ${catalogueSize} 项 · 已选 ${count} / ${MAX_SELECTED_FIELDS} 项${hint}`
}
