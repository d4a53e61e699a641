// The markup of the MAVLink inspector: its tools, one table for each sender, what we send, and the plots.
import {
  attributes,
  button,
  type Choice,
  type Content,
  card,
  chip,
  dataTable,
  dock,
  type Feedback,
  html,
  type Markup,
  notice,
  pageHead,
  selectField,
  textField,
} from "../../ui/kit"
import { plotPanel, trendLine } from "./drawings"
import { type FieldRow, formatByteRate, messageFieldRows } from "./fieldValues"
import { CUSTOM_MESSAGE, type Direction, type InspectorChoices, rowKey } from "./InspectorChoices"
import { type InspectorSnapshot, LINK_LOST } from "./InspectorController"
import { COMMON_MAVLINK_MESSAGES } from "./messageRequests"
import {
  groupStatsBySource,
  type InspectorMessageStats,
  isStreamStale,
  MAX_PLOTS,
  type SourceGroup,
  sortInspectorStats,
  streamHealth,
  summarizeInspectorStats,
} from "./statistics"

export type InspectorView = {
  readonly inspector: InspectorSnapshot
  readonly choices: InspectorChoices
  /** Ages and plots are drawn against this. It stands still during a pause. */
  readonly nowMs: number
  readonly failure: string
}

const ORDERS: readonly Choice[] = [
  { value: "name", label: "名称" },
  { value: "rate", label: "频率" },
  { value: "bandwidth", label: "带宽" },
  { value: "recent", label: "最近收到" },
]

const MESSAGES: readonly Choice[] = [
  ...COMMON_MAVLINK_MESSAGES.map(({ id, name }) => ({ value: id, label: `${name} (${id})` })),
  { value: CUSTOM_MESSAGE, label: "自定义" },
]

const NO_MATCH = "没有匹配的消息。"

export function inspectorPage(view: InspectorView): Markup {
  const { inspector, nowMs } = view
  return html`
    ${pageHead("MAVLink 检查器", "MAVLINK INSPECTOR", "", stateChip(inspector))}
    ${card({ title: "实时消息", icon: "activity", aside: summaryLine(inspector), className: "inspector-tools" }, displayTools(view), requestTools(view))}
    <div class="inspector">
      <div class="stack">${receivedSection(view)}${sentCard(view)}</div>
      ${inspector.plots.length > 0 && html`<div class="inspector-plots stack">${inspector.plots.map(plot => plotPanel(plot, nowMs))}</div>`}
    </div>
    ${dock(
      feedback(view),
      inspector.paused &&
        notice("展示已冻结；后台仍计数、采样和录制，继续后显示最新数据。", { tone: "pending" }),
    )}`
}

function feedback({ inspector: { notice, error, pending }, failure }: InspectorView): Feedback {
  // A lost link is no success, though the controller has only a notice for it.
  if (failure || error || notice === LINK_LOST) return { error: failure || error || notice }
  return pending ? { progress: notice } : { note: notice }
}

function stateChip({ connected, paused }: InspectorSnapshot): Markup {
  if (!connected) return chip("连接不可用", "warning")
  return paused ? chip("已暂停展示", "pending") : chip("实时采集", "accent")
}

function summaryLine({ stats }: InspectorSnapshot): string {
  const { sourceCount, typeCount, totalRateHz, totalBytesPerSec, totalCount } = summarizeInspectorStats(stats)
  return `${sourceCount} 个来源 · ${typeCount} 种消息 · ${traffic(totalRateHz, totalBytesPerSec)} · 累计 ${totalCount} 条`
}

const traffic = (rateHz: number, bytesPerSec: number): string =>
  `${rateHz.toFixed(1)} msg/s · ${formatByteRate(bytesPerSec)}`

function displayTools({ inspector, choices }: InspectorView): Markup {
  const { paused, recording, recordedCount, connected, expert } = inspector
  return html`
    <div class="actions">
      <label for="inspector-order">排序</label>${selectField(ORDERS, { id: "inspector-order", value: choices.order })}
      ${button(paused ? "继续展示" : "暂停展示", { id: "inspector-pause", icon: paused ? "play" : "pause", "aria-pressed": String(paused) })}
      ${button("清空统计", { id: "inspector-clear" })}
      ${button("导出统计 JSON", { id: "inspector-export" })}
      ${button(recording ? "停止录制" : "开始录制", { id: "inspector-record", look: recording ? "pending" : "plain", disabled: !(connected && expert) })}
      ${button("下载录制", { id: "inspector-recording", icon: "download", disabled: recordedCount === 0 })}
      ${(recording || recordedCount > 0) && html`<span class="caption">已录制 ${recordedCount} 条</span>`}
    </div>`
}

function requestTools({ inspector, choices }: InspectorView): Markup {
  const disabled = inspector.pending || !inspector.connected || !inspector.expert
  const customId = {
    id: "inspector-id",
    value: choices.customId,
    placeholder: "消息 ID",
    inputmode: "numeric",
    "aria-label": "自定义消息 ID",
  }
  return html`
    <div class="actions">
      <label for="inspector-message">消息</label>${selectField(MESSAGES, { id: "inspector-message", value: choices.message })}
      ${choices.message === CUSTOM_MESSAGE && textField(customId)}
      <label for="inspector-rate">频率 Hz</label>${textField({ id: "inspector-rate", value: choices.rate, inputmode: "decimal" })}
      ${button("单次请求", { id: "inspector-once", disabled })}
      ${button("设置消息流", { id: "inspector-stream", look: "primary", disabled })}
      ${button("禁用", { id: "inspector-disable", disabled: disabled || choices.messageId === 0 })}
    </div>`
}

function receivedSection(view: InspectorView): Markup {
  const { stats, connected } = view.inspector
  const groups = groupStatsBySource(sortInspectorStats(stats, view.choices.order))
  return html`
    <h2 class="caption">已接收信息</h2>
    ${groups.length === 0 && notice(connected ? "等待飞控消息…" : "连接飞控后开始采集消息。")}
    ${groups.map(group => sourceCard(view, group))}`
}

function sourceCard(view: InspectorView, { id, label, stats, rateHz, bytesPerSec }: SourceGroup): Markup {
  const health = view.inspector.sourceHealth.find(source => source.id === id)
  const loss = health ? `${health.lossPct.toFixed(1)}% 丢包 · ${health.dropped} 丢失` : "丢包未知"
  const stale = stats.filter(row => isStreamStale(row.lastSeenMs, view.nowMs)).length
  const aside = html`
    <span>${traffic(rateHz, bytesPerSec)}</span>
    <span class="inspector-loss">${loss} · ${stale} 过期</span>
    ${searchField(view, `rx:${id}`, `${id} 接收消息`)}`
  return card(
    {
      title: label.replace("autopilot", "飞控"),
      className: "flush",
      attributes: { "data-group": id },
      aside,
    },
    messageTable(view, "rx", stats, NO_MATCH),
  )
}

function sentCard(view: InspectorView): Markup {
  const stats = sortInspectorStats(view.inspector.sentStats, view.choices.order)
  return card(
    {
      title: "已发送消息",
      className: "flush",
      attributes: { "data-group": "tx" },
      aside: searchField(view, "tx", "已发送消息"),
    },
    messageTable(view, "tx", stats, stats.length > 0 ? NO_MATCH : "尚无发送消息。"),
  )
}

function searchField({ choices }: InspectorView, key: string, label: string): Markup {
  const value = choices.searches.get(key) ?? ""
  return textField({
    type: "search",
    value,
    placeholder: "搜索消息或字段",
    "aria-label": `搜索${label}`,
    "data-search": key,
  })
}

function messageTable(
  view: InspectorView,
  direction: Direction,
  stats: readonly InspectorMessageStats[],
  whenEmpty: string,
): Markup {
  const rows = stats.filter(row => view.choices.isShown(direction, row))
  const titles = [
    "消息 / 展开字段",
    "频率",
    "趋势",
    "带宽",
    "累计",
    direction === "rx" ? "最后接收" : "最后发送",
  ]
  return html`
    <div class="table inspector-messages"><table>
      <thead><tr>${titles.map(title => html`<th scope="col">${title}</th>`)}</tr></thead>
      <tbody>${rows.length === 0 ? html`<tr><td class="table-empty" colspan="6">${whenEmpty}</td></tr>` : rows.map(row => messageRows(view, direction, row))}</tbody>
    </table></div>`
}

function messageRows(view: InspectorView, direction: Direction, row: InspectorMessageStats): Markup {
  const key = rowKey(direction, row)
  const isOpen = view.choices.isOpen(direction, row)
  const health = streamHealth(row.lastSeenMs, view.nowMs, row.rateHistory, row.rateHz)
  const ageMs = view.nowMs - row.lastSeenMs
  return html`
    <tr${attributes({ "data-row": key, "data-message": key, "data-health": health })}>
      <td><button type="button" class="inspector-toggle" aria-expanded="${String(isOpen)}"><i aria-hidden="true">${isOpen ? "▾" : "▸"}</i>${row.type}</button></td>
      <td>${row.rateHz.toFixed(1)} Hz</td>
      <td>${trendLine(row.rateHistory)}</td>
      <td>${formatByteRate(row.bytesPerSec)}</td>
      <td>${row.count}</td>
      <td>${ageMs < 1000 ? "刚刚" : `${(ageMs / 1000).toFixed(1)} 秒前`} ${health === "stale" && chip("过期")}${health === "slow" && chip("降速", "warning")}</td>
    </tr>
    ${isOpen && html`<tr class="inspector-fields" data-row="fields ${key}" data-message="${key}"><td colspan="6">${fieldDetails(view, direction, row)}</td></tr>`}`
}

function fieldDetails(view: InspectorView, direction: Direction, row: InspectorMessageStats): Markup {
  const searched = view.choices.searched(direction, row)
  const rows = messageFieldRows(row.lastMessage).map(field => ({
    key: field.key,
    cells: [
      marked(field.key, searched),
      field.value,
      field.type,
      html`${button("复制", { look: "bare", "data-copy": field.key })}${direction === "rx" && plotButton(view, row, field)}`,
    ],
  }))
  const columns = [
    { title: "字段", width: "32%" },
    { title: "值" },
    { title: "类型", width: "72px" },
    { title: "操作", width: "124px" },
  ]
  return html`${button("复制 JSON", { "data-copy-json": true })}${dataTable(`${row.type} 字段`, columns, rows)}`
}

function plotButton(
  { inspector: { plots } }: InspectorView,
  row: InspectorMessageStats,
  field: FieldRow,
): Content {
  const isPlotted = plots.some(({ key }) => key === `${row.key}:${field.key}`)
  const disabled = isPlotted || plots.length >= MAX_PLOTS
  return (
    field.plottable &&
    button(isPlotted ? "已绘制" : "绘制", { look: "bare", "data-plot": field.key, disabled })
  )
}

function marked(name: string, searched: string): Content {
  const start = searched ? name.toLowerCase().indexOf(searched) : -1
  const end = start + searched.length
  return start < 0
    ? name
    : html`${name.slice(0, start)}<mark>${name.slice(start, end)}</mark>${name.slice(end)}`
}
