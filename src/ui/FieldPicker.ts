// Lets the user choose which readings a screen shows. The choice counts only once it is applied.
import { errorText } from "../basics/errorText"
import { button, checkBox, html, type Markup, type Modal, openModal, textField } from "./kit"
import { corvanePatchHTML } from "./patch"

export type FieldEntry = { readonly id: string; readonly label: string; readonly source: string }

export type FieldPickerOptions = {
  readonly words: Readonly<Record<"title" | "search" | "apply" | "close", string>>
  readonly entries: () => readonly FieldEntry[]
  readonly selectedIds: readonly string[]
  /** How many may be chosen. */
  readonly limit: number
  /** Any number of fields can be ticked, and what `apply` refuses is shown in its own words. */
  readonly judgesOnApply?: boolean
  /** Throws when the choice is refused: then the dialog stays. */
  readonly apply: (ids: readonly string[]) => void
}

/** Returns what closes it. */
export function openFieldPicker(options: FieldPickerOptions): () => void {
  const { words, limit, judgesOnApply = false } = options
  let search = ""
  /** New fields keep coming in. They must not push the list about while somebody reads it. */
  let catalogue = options.entries()
  const isListed = (id: string) => catalogue.some(entry => entry.id === id)
  /** In the order in which they were ticked. */
  let pending = options.selectedIds.filter(isListed)

  const modal: Modal = openModal({
    title: words.title,
    eyebrow: "YOUR FLIGHT DATA",
    closeLabel: words.close,
    className: "field-picker",
    focus: "#field-search",
    body: html`
      <p class="caption">从状态数据中选择 1–${limit} 项作为快速显示；未上报的数值显示 —。</p>
      ${textField({ id: "field-search", type: "search", value: "", placeholder: "搜索中文名称或状态字段", "aria-label": words.search })}
      <div class="field-list"></div>
      <p class="form-error" role="alert"></p>`,
    foot: html`
      <span class="caption" id="field-count" role="status"></span>
      ${button(words.apply, { id: "apply-fields", look: "primary" })}`,
  })
  const { element, close } = modal
  const list = element.querySelector(".field-list")
  const count = element.querySelector("#field-count")
  const applyButton = element.querySelector<HTMLButtonElement>("#apply-fields")

  const draw = () => {
    const isFull = !judgesOnApply && pending.length >= limit
    if (list) corvanePatchHTML(list, fieldList(matching(catalogue, search), pending, isFull))
    if (count) count.textContent = countText(catalogue.length, pending.length, limit)
    if (applyButton) applyButton.disabled = !judgesOnApply && pending.length === 0
  }
  element.addEventListener("input", ({ target }) => {
    if (!(target instanceof HTMLInputElement)) return
    if (target.type === "search") {
      search = target.value
      catalogue = options.entries()
    } else {
      const id = target.dataset.field ?? ""
      pending = target.checked ? [...pending, id] : pending.filter(other => other !== id)
    }
    draw()
  })
  applyButton?.addEventListener("click", () => {
    try {
      options.apply(pending)
    } catch (refusal) {
      if (judgesOnApply)
        element.querySelector(".form-error")?.replaceChildren(errorText(refusal, "操作失败。"))
      // What was ticked may be gone since: the link came back, or another vehicle is there.
      catalogue = options.entries()
      pending = pending.filter(isListed)
      draw()
      return
    }
    close()
  })
  draw()
  return close
}

function matching(catalogue: readonly FieldEntry[], search: string): readonly FieldEntry[] {
  const wanted = search.trim().toLowerCase()
  return catalogue.filter(({ label, source }) => `${label} ${source}`.toLowerCase().includes(wanted))
}

function fieldList(entries: readonly FieldEntry[], pending: readonly string[], isFull: boolean): Markup {
  if (entries.length === 0) return html`<p class="field-none">没有匹配字段，请尝试其他关键词。</p>`
  return html`${entries.map(({ id, label, source }) => {
    const checked = pending.includes(id)
    return checkBox(html`<b>${label}</b><small>${source}</small>`, {
      "data-field": id,
      checked,
      disabled: isFull && !checked,
    })
  })}`
}

function countText(catalogueSize: number, count: number, limit: number): string {
  const hint = count === 0 ? " · 至少选择一项" : count >= limit ? " · 已达上限" : ""
  return `目录 ${catalogueSize} 项 · 已选 ${count} / ${limit} 项${hint}`
}
