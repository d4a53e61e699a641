// The parameters of the chosen node. Ages and counts around them change several times a second, and a keystroke
// changes one row of hundreds. So the rows stand in sections, each an island that is drawn only when something in
// it has changed, and laid out only while it is in sight.
import { wholeNumbers } from "../../../basics/numbers"
import { sameItems } from "../../../basics/records"
import type { CanNodeParameter } from "../../../contracts/services"
import { formatCanParameterValue, isEmptyCanValue } from "../../../runtime/can/canValues"
import { attributes, corvanePatchHTML, html, type Markup, textField } from "../../../ui/kit"
import type { CanParameterDraft } from "../canDrafts"
import type { CanView } from "./CanChoices"

const TITLES = ["参数", "类型", "当前值", "默认值", "节点范围", "预修改"]
const SECTION_ROWS = 12

const drawnFrom = new WeakMap<Element, readonly unknown[]>()

/** With empty sections. Each node has a table of its own, and so begins at the top. */
export function parameterTable({ node, parameters }: CanView): Markup {
  const sections = wholeNumbers(1, Math.ceil(parameters.length / SECTION_ROWS))
  return html`
    <div id="can-table-${node?.nodeId}" class="table can-table" tabindex="0" role="region" aria-label="节点参数"><table>
      <thead><tr>${TITLES.map(title => html`<th scope="col">${title}</th>`)}</tr></thead>
      ${sections.map(section => html`<tbody data-row="${section}" data-island></tbody>`)}
    </table>${sections.length === 0 && html`<p class="table-empty">尚无匹配参数。</p>`}</div>`
}

export function fillParameterTable(root: HTMLElement, { node, parameters, shown, isLocked }: CanView): void {
  if (!node) return
  const { nodeId } = node
  const drafts = new Map(
    shown.drafts.filter(draft => draft.nodeId === nodeId).map(draft => [draft.name, draft]),
  )
  root.querySelectorAll(".can-table tbody").forEach((section, index) => {
    const own = parameters.slice(index * SECTION_ROWS, (index + 1) * SECTION_ROWS)
    const inputs = [isLocked, ...own, JSON.stringify(own.map(({ name }) => drafts.get(name)))]
    if (sameItems(drawnFrom.get(section), inputs)) return
    drawnFrom.set(section, inputs)
    const rows = own.map(parameter => parameterLine(nodeId, parameter, drafts.get(parameter.name), isLocked))
    corvanePatchHTML(section, html`${rows}`)
  })
}

function parameterLine(
  nodeId: number,
  { name, value, defaultValue, minValue, maxValue }: CanNodeParameter,
  draft: CanParameterDraft | undefined,
  isLocked: boolean,
): Markup {
  const current = formatCanParameterValue(value)
  const field = textField({
    value: draft?.raw ?? current,
    "data-draft": name,
    "data-draft-node": nodeId,
    "aria-label": `预修改 ${name}`,
    "aria-invalid": draft?.error ? "true" : undefined,
    disabled: isLocked || isEmptyCanValue(value),
  })
  const cells = [
    value.tag,
    current,
    formatCanParameterValue(defaultValue),
    `${formatCanParameterValue(minValue)} ~ ${formatCanParameterValue(maxValue)}`,
    html`${field}${draft?.error && html`<p class="can-warning">${draft.error}</p>`}`,
  ]
  const row = { "data-row": name, "data-staged": draft && (draft.error ? "invalid" : "pending") }
  return html`<tr${attributes(row)}><td data-kind="code">${name}</td>${cells.map(cell => html`<td>${cell}</td>`)}</tr>`
}
