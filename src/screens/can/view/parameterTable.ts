// The parameters of the chosen node. Ages and counts around them change several times a second, while these hundreds
// of fields hardly ever do: so they stand in an island, which is drawn only when something in it has changed.
import { sameItems } from "../../../basics/records"
import type { CanNodeParameter } from "../../../contracts/services"
import { type Column, corvanePatchHTML, dataTable, html, type TableRow, textField } from "../../../ui/kit"
import { isEmptyCanValue } from "../bus/canValues"
import type { CanParameterDraft } from "../canDrafts"
import { formatCanParameterValue } from "../parameterText"
import type { CanView } from "./CanChoices"

const COLUMNS: readonly Column[] = [
  { title: "参数", kind: "code", width: "27%" },
  { title: "类型", width: "58px" },
  { title: "当前值" },
  { title: "默认值", width: "11%" },
  { title: "节点范围", width: "15%" },
  { title: "预修改", width: "22%" },
]

const drawnFrom = new WeakMap<Element, readonly unknown[]>()

export function drawParameterTable(root: HTMLElement, { node, shown, isLocked, choices }: CanView): void {
  const island = root.querySelector(".can-table")
  if (!island || !node) return
  const search = choices.parameterSearch.trim().toLowerCase()
  const drafts = shown.drafts.filter(({ nodeId }) => nodeId === node.nodeId)
  const inputs = [node.parameters, search, isLocked, JSON.stringify(drafts)]
  if (sameItems(drawnFrom.get(island), inputs)) return
  drawnFrom.set(island, inputs)
  const draftsByName = new Map(drafts.map(draft => [draft.name, draft]))
  const rows = node.parameters
    .filter(({ name }) => name.toLowerCase().includes(search))
    .map(parameter => parameterLine(node.nodeId, parameter, draftsByName.get(parameter.name), isLocked))
  corvanePatchHTML(island, dataTable("节点参数", COLUMNS, rows, "尚无匹配参数。"))
}

function parameterLine(
  nodeId: number,
  { name, value, defaultValue, minValue, maxValue }: CanNodeParameter,
  draft: CanParameterDraft | undefined,
  isLocked: boolean,
): TableRow {
  const current = formatCanParameterValue(value)
  const field = textField({
    value: draft?.raw ?? current,
    "data-draft": name,
    "data-draft-node": nodeId,
    "aria-label": `预修改 ${name}`,
    "aria-invalid": draft?.error ? "true" : undefined,
    disabled: isLocked || isEmptyCanValue(value),
  })
  return {
    key: name,
    more: { "data-state": draft && (draft.error ? "invalid" : "pending") },
    cells: [
      name,
      value.tag,
      current,
      formatCanParameterValue(defaultValue),
      `${formatCanParameterValue(minValue)} ~ ${formatCanParameterValue(maxValue)}`,
      html`${field}${draft?.error && html`<p class="can-warning">${draft.error}</p>`}`,
    ],
  }
}
