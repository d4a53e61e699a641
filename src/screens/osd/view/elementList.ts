// The shown screen's elements in their groups, each with its switch and its place.
import { attributes, button, card, html, type Markup, switchBox, textField } from "../../../ui/kit"
import { elementDescription, elementLabel } from "../elements"
import type { OsdElementLayout, OsdField } from "../osdFields"
import { isEditable, isOutside, type OsdChoices, type ShownScreen } from "./shownScreen"

export function elementList(shown: ShownScreen, choices: OsdChoices, canRead: boolean): Markup {
  const found = shown.elements.filter(element => matches(element, choices.search))
  const groups = [...new Set(found.map(({ group }) => group))].map(group =>
    groupFold(
      shown,
      choices,
      group,
      found.filter(element => element.group === group),
    ),
  )
  return card(
    {
      title: `页面 ${shown.number} · 显示元素 ${shown.elements.length}`,
      aside: button("补读本页参数", {
        id: "osd-read",
        icon: "reload",
        disabled: !canRead || !shown.isEnabled,
      }),
      className: "osd-elements",
      attributes: { "aria-label": "OSD 元素" },
    },
    textField({
      id: "osd-search",
      type: "search",
      value: choices.search,
      placeholder: "搜索名称、参数或说明",
      "aria-label": "搜索 OSD 元素",
    }),
    html`<div class="osd-groups">${found.length > 0 ? groups : html`<p class="empty">${whyEmpty(shown)}</p>`}</div>`,
  )
}

function matches({ id, enabled }: OsdElementLayout, search: string): boolean {
  const texts = [id, elementLabel(id), elementDescription(id), enabled.meta?.description ?? ""]
  return texts.some(text => text.toLowerCase().includes(search.toLowerCase()))
}

function whyEmpty({ isEnabled, elements }: ShownScreen): string {
  if (!isEnabled) return "本页未启用，启用后加载元素。"
  return elements.length === 0 ? "正在读取本页元素；如未显示，可补读本页参数。" : "没有匹配的元素。"
}

/** A fold stays as the user left it, so a search gets folds of its own, which begin open. */
function groupFold(
  shown: ShownScreen,
  choices: OsdChoices,
  group: string,
  elements: readonly OsdElementLayout[],
): Markup {
  const key = `${shown.number}:${group}`
  const fold = choices.search
    ? { "data-fold": key, open: true }
    : { "data-osd-category": key, open: !choices.collapsed.has(key) }
  return html`<details class="fold"${attributes(fold)}>
    <summary class="card-head"><h2>${group}</h2><span class="card-aside">${elements.length}</span></summary>
    ${elements.map(element => renderOsdElementRow(shown, element))}
  </details>`
}

function renderOsdElementRow(shown: ShownScreen, element: OsdElementLayout): Markup {
  const { id, enabled, x, y } = element
  const name = elementLabel(id)
  const disabled = !isEditable(shown, enabled)
  const coordinate = (axis: string, field: OsdField | undefined) =>
    html`<label>${axis}${textField({
      value: field?.value ?? "",
      inputmode: "numeric",
      "data-param": field?.id,
      "aria-label": `${name} ${axis}`,
      disabled: disabled || !field,
    })}</label>`
  const isChanged = enabled.dirty || x?.dirty || y?.dirty
  return html`<div class="osd-element"${attributes({ "data-row": id, "data-state": isChanged && "pending" })}>
    ${switchBox(html`${name} <code>${id}</code>`, {
      "data-param": enabled.id,
      "aria-label": `${name} 页面 ${shown.number}`,
      checked: enabled.value === 1,
      disabled,
    })}
    ${coordinate("X", x)} ${coordinate("Y", y)}
    <p class="hint" title="${enabled.meta?.description}">${elementDescription(id)}</p>
    ${isOutside(element, shown.grid) && html`<p class="osd-outside">坐标超出当前预览范围。</p>`}
  </div>`
}
