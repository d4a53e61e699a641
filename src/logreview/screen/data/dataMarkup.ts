// The cards of the data browser: the tree of fields, their curves, and the records as they were decoded.
import type { FieldInfo, FieldReference, LogValue, MessageGroup } from "../../../contracts/logReview"
import { formatLogNumber } from "../../../ui/charts/numbers"
import {
  button,
  card,
  checkBox,
  dataTable,
  html,
  icon,
  type Markup,
  pager,
  selectField,
  switchBox,
} from "../../../ui/kit"
import { fieldHelpButton } from "../fieldHelp/fieldHelp"
import { captioned, ROWS_PER_PAGE, searchField } from "../frameMarkup"
import { type DataState, isGroupOpen } from "./DataBrowser"
import { groupTitle, MOST_SERIES, matchingFields, PRESETS, seriesId } from "./fieldChoice"

/**
 * Turns the message groups and the DataState into three cards: the field tree, the curves with
 * their controls, and the decoded records. Nothing is kept or changed here. The ids and data
 * attributes written into the markup are what the event handlers of the tab select by, so both
 * sides must be renamed together. Fields travel through them as the text made by seriesId, which
 * also finds their colour and loaded data. The canvas is left empty here, and the tab paints it
 * after the markup is in place.
 */
export const SERIES_CANVAS = "lr-series-combined"

export function dataPage(groups: readonly MessageGroup[], state: DataState): Markup {
  return html`
    <div class="lr-browser">
      ${fieldsCard(groups, state)}
      ${seriesCard(groups, state)}
    </div>
    ${recordsCard(groups, state)}`
}

function fieldsCard(groups: readonly MessageGroup[], state: DataState): Markup {
  // A group without a matching field disappears from the tree. Since the group name is part of the
  // searched text, searching for "att" keeps all plottable fields of ATT.
  const branches = groups.flatMap(group => {
    const fields = matchingFields(group, state.fieldSearch)
    return fields.length ? [branch(group, fields, state)] : []
  })
  return card(
    {
      title: "数据字段",
      icon: "list",
      aside: `${state.selectedSeries.length} / ${MOST_SERIES}`,
      className: "flush lr-fields",
    },
    html`
      <div class="lr-toolbar">
        ${searchField("lr-field-search", state.fieldSearch, "搜索日志字段", "消息、实例或字段")}
        ${PRESETS.map(({ label }, index) => button(label, { "data-preset": index }))}
        ${button("清除", { id: "lr-clear-fields", look: "bare" })}
      </div>
      <div class="lr-tree">${branches.length ? branches : html`<p class="lr-quiet">没有匹配的数值字段。</p>`}</div>`,
  )
}

function branch(group: MessageGroup, fields: readonly FieldInfo[], state: DataState): Markup {
  const { key } = group
  const open = isGroupOpen(state, key)
  // Compared as id texts, because two references to the same field need not be the same object.
  const chosen = state.selectedSeries.map(seriesId)
  const row = ({ name, unit }: FieldInfo) => {
    const id = seriesId({ key, field: name })
    const checked = chosen.includes(id)
    // At the limit the unticked boxes lock, while ticked ones stay usable so that room can be
    // made. With 8 chosen, a ninth cannot be ticked until one is removed; withField keeps the same
    // limit for the selection itself.
    const disabled = !checked && chosen.length >= MOST_SERIES
    return html`
      <div class="lr-leaf" data-row="${name}">
        ${checkBox(html`${name} <small>${unit}</small>`, { "data-plot": id, checked, disabled })}
        ${fieldHelpButton(key, name, `${group.name}.${name}`)}
      </div>`
  }
  // The rows are built only for an open group, so a closed one costs just its heading.
  return html`
    <div data-group="${key}">
      <button type="button" class="lr-branch" data-branch="${key}" aria-expanded="${String(open)}">${icon("down")}${groupTitle(group)} <small>${group.count}</small></button>
      ${open && fields.map(row)}
    </div>`
}

function seriesCard(groups: readonly MessageGroup[], state: DataState): Markup {
  // The name must be a key of CHART_ACTIONS in the tab; with any other name a click does nothing.
  const action = (label: string, name: string) => button(label, { look: "bare", "data-chart": name })
  const aside = html`
    ${action("放大", "series-zoom-in")}${action("缩小", "series-zoom-out")}
    ${action("自动缩放", "series-auto")}${action("纵轴自动对齐", "series-align")}
    ${button("PNG", { id: "lr-series-picture", look: "bare", icon: "picture" })}`
  return card(
    {
      title: "数据曲线",
      icon: "chart",
      aside,
      className: "flush lr-chart",
      attributes: { "aria-busy": String(state.seriesBusy) },
    },
    html`
      <div class="lr-toolbar">
        ${switchBox("科学计数法（绝对值 > 100000）", { id: "lr-scientific", checked: state.scientific })}
        ${switchBox("起点归零", { id: "lr-zero", checked: state.zeroAtStart })}
        ${state.selectedSeries.length === 0 && html`<p class="hint">在左侧选择数据字段后显示曲线。</p>`}
      </div>
      <div class="lr-scroll"><canvas id="${SERIES_CANVAS}" data-island data-height="440" role="img" aria-label="数据曲线"></canvas></div>
      <div class="lr-legend">${state.selectedSeries.map(entry => seriesControl(entry, groups, state))}</div>`,
  )
}

function seriesControl(entry: FieldReference, groups: readonly MessageGroup[], state: DataState): Markup {
  const id = seriesId(entry)
  const group = groups.find(({ key }) => key === entry.key)
  const loaded = state.seriesData.get(id)
  // Until the answer is there, the label is put together from the group and the field, such as
  // "ATT.Roll", so the control can be shown and removed while loading.
  const label = loaded?.label ?? `${group?.name}.${entry.field}`
  // Uses || and not ??, so that an empty unit also falls through: first the loaded series, then
  // the field's entry in the group, then the text for no unit.
  const unit = loaded?.unit || group?.fields.find(({ name }) => name === entry.field)?.unit || "无单位"
  const color = state.seriesColors.get(id)
  return html`
    <div class="lr-series" data-row="${id}">
      <input type="color" value="${color}" data-color-of="${id}" aria-label="${label} 颜色">
      <span style="color:${color}">${label} [${unit}]</span>
      ${fieldHelpButton(entry.key, entry.field, label)}
      <button type="button" class="lr-link" data-remove="${id}">移除</button>
    </div>`
}

function recordsCard(groups: readonly MessageGroup[], state: DataState): Markup {
  // The value is the group key, not the title, because that is what the change handler passes on
  // to load the table.
  const types = groups.map(group => ({ value: group.key, label: `${groupTitle(group)} · ${group.count}` }))
  const aside = html`
    ${captioned("消息类型", selectField(types, { id: "lr-table-type", value: state.tableType, "aria-label": "消息类型" }))}
    ${button("导出当前类型 CSV", { id: "lr-export-table", look: "bare", icon: "download" })}`
  return card(
    { title: "原始数据", icon: "overview", aside, className: "flush lr-records lr-raw" },
    recordsTable(state),
  )
}

function recordsTable({ table, scientific }: DataState): Markup | undefined {
  // There is no table before the first answer, nor after pointAt has cleared it.
  if (!table) return undefined
  // Key and page come from the answer and not from tableType and tablePage, which already name the
  // next question while the old rows are still shown.
  const { key, page, total } = table
  const columns = table.columns.map(name => ({ title: html`${name} ${fieldHelpButton(key, name)}` }))
  const rows = table.rows.map((row, index) => ({
    key: String(index),
    cells: row.map(value => formatTableCell(value, scientific)),
  }))
  // The last page may be partly filled: one record more than two full pages gives 3. Pages count
  // from 0, as in the offset that loadRawTablePage computes.
  const shown = { items: rows, total, page, pages: Math.ceil(total / ROWS_PER_PAGE) }
  return html`
    <div data-row="${key}">${dataTable("原始数据", columns, rows, "此区间无记录")}</div>
    <div class="card-foot">${pager("table", shown, ROWS_PER_PAGE)}</div>`
}

function formatTableCell(value: LogValue, scientific: boolean): string {
  if (typeof value === "number") return formatLogNumber(value, scientific)
  // A list stays in one cell, in brackets and separated by commas, each entry formatted like a
  // single number.
  if (typeof value === "object") return `[${value.map(each => formatLogNumber(each, scientific)).join(",")}]`
  return value ?? ""
}
