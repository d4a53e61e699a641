// The cards around the results: what to check, the verdicts in figures, and the reports of earlier days.
import type { AutoReport, CheckStatus } from "../../../contracts/logChecks"
import type { TimeRange } from "../../../contracts/logReview"
import { formatDecimal3 } from "../../../ui/charts/numbers"
import {
  type ButtonOptions,
  button,
  card,
  checkBox,
  dataTable,
  html,
  type Markup,
  notice,
  selectField,
} from "../../../ui/kit"
import { CHECK_STATUS_ORDER } from "../../checks/checkStatus"
import { captioned } from "../frameMarkup"
import type { Metric, ReportComparison } from "./compareReports"
import type { ReportState } from "./ReportSession"
import { evidenceUnit, resultsArea, STATUS_LABELS, statusChip, statusTone } from "./resultsMarkup"

export type ReportAction =
  | "run"
  | "all"
  | "basic"
  | "none"
  | "json"
  | "csv"
  | "markdown"
  | "print"
  | "compare"
  | "export-comparison"
  | "export-entry"
  | "delete-entry"

/**
 * A limit of the table only. The comparison itself keeps all its metrics.
 */
const METRICS_SHOWN = 3

/**
 * `data-report` is set after the options are spread, so no option can replace the action's name.
 */
const action = (label: string, name: ReportAction, options: ButtonOptions = {}) =>
  button(label, { ...options, "data-report": name })

const rangeText = ({ start, end }: TimeRange) => `${formatDecimal3(start)}–${formatDecimal3(end)} s`

/**
 * The counts and results appear only once there is a report. The options and the history are there
 * from the start, so a first analysis can be set up.
 */
export function reportPage(state: ReportState): Markup {
  const { report } = state
  return html`
    ${optionsCard(state)}
    ${report && [countsCard(report, state.status), resultsArea(report, state)]}
    ${historyCard(state)}`
}

function optionsCard(state: ReportState): Markup {
  // The empty default serves the check boxes alone. The run button looks at `state.selection`
  // itself: an empty selection disables it, one that is not yet set does not.
  const { running, catalogue, selection = [], message } = state
  // Progress goes before a message, and a message before the hint about changed options. A
  // progress of 0.456 reads "46%".
  const status = running
    ? `正在分析 ${Math.round(state.progress * 100)}%…`
    : message || (state.optionsChanged ? "选项已修改" : "")
  // The warning tone needs a message and no run under way, since during a run the line shows the
  // progress instead.
  const aside = html`
    <p id="lr-report-message" role="status" data-tone="${message && !running ? "warning" : "plain"}">${status}</p>
    ${action("重新分析", "run", { look: "primary", icon: "reload", disabled: running || state.selection?.length === 0 })}`
  // The inputs are disabled during a run, so the options shown stay those the run was started
  // with. An empty catalogue shows "—" rather than a count of 0.
  return card(
    { title: "自动日志分析", icon: "shield", aside, className: "lr-report-options lr-unprinted" },
    html`
      <div class="lr-toolbar">
        ${checkBox("飞行检查优先使用已知解锁时段", { id: "lr-armed-only", checked: state.armedOnly, disabled: running })}
        ${checkBox("包含频谱与 PID", { id: "lr-advanced", checked: state.advanced, disabled: running })}
        <p class="lr-hint">共 ${catalogue.length || "—"} 项可选检查</p>
      </div>
      <details class="lr-checklist" data-fold="lr-checklist">
        <summary>选择检查项目</summary>
        <div class="actions">
          ${action("全选", "all", { disabled: running })}
          ${action("仅基础", "basic", { disabled: running })}
          ${action("清空", "none", { disabled: running })}
        </div>
        <div class="lr-checks">${catalogue.map(({ id, question }) => checkBox(question, { "data-check": id, checked: selection.includes(id), disabled: running }))}</div>
      </details>`,
  )
}

/**
 * `filter` is the status the results are narrowed to, and its count is drawn as pressed. With no
 * filter it matches none, and no button is pressed.
 */
function countsCard({ counts, coverage, vehicle, range, ruleVersion }: AutoReport, filter: string): Markup {
  // A count of zero is drawn plain, so "0" beside a severe status does not look like an alarm.
  const count = (status: CheckStatus) => html`
    <button type="button" data-count="${status}" data-tone="${counts[status] ? statusTone(status) : "plain"}" aria-pressed="${String(status === filter)}">
      <b>${counts[status]}</b><span>${STATUS_LABELS[status]}</span>
    </button>`
  // `as const` keeps the two values as literal types. Otherwise they would widen to plain strings.
  const save = { look: "bare", icon: "download" } as const
  return html`
    <section class="card lr-verdicts">
      <div class="lr-counts">${CHECK_STATUS_ORDER.map(count)}</div>
      <footer class="card-foot">
        <p>${vehicle} · ${rangeText(range)} · 规则 ${ruleVersion} · 已评估 ${coverage.evaluated}/${coverage.selected} 项</p>
        <div class="actions lr-unprinted">
          ${action("JSON", "json", save)}${action("CSV", "csv", save)}${action("Markdown", "markdown", save)}
          ${action("打印 / PDF", "print", { look: "bare" })}
        </div>
      </footer>
    </section>`
}

function historyCard({ history, historyId, report, comparison }: ReportState): Markup {
  // The entry's id is the value, because labels may be equal. The time is written in the reader's
  // own locale and time zone.
  const choices = history.map(entry => ({
    value: entry.id,
    label: `${entry.file.name} · ${new Date(entry.created).toLocaleString()} · ${rangeText(entry.report.range)}`,
  }))
  const chooser = html`
    <div class="lr-toolbar">
      ${captioned("历史报告", selectField(choices, { id: "lr-history", value: historyId, "aria-label": "历史报告" }))}
      ${action("与当前比较", "compare", { disabled: !report })}
      ${action("导出所选报告", "export-entry", { look: "bare", icon: "download" })}
      ${action("删除所选报告", "delete-entry", { look: "bare", icon: "trash" })}
    </div>`
  // The chooser is used only when there is an entry to choose. The comparison has its own
  // condition and is drawn below either content.
  return card(
    { title: "本地报告历史", icon: "save", className: "lr-history lr-unprinted" },
    history.length ? chooser : html`<p class="lr-quiet">暂无历史报告</p>`,
    comparison && comparisonArea(comparison),
  )
}

/**
 * One row for each check of the current report, in that report's order. Checks that only the
 * earlier report has are not drawn here.
 */
function comparisonArea({ sameRules, sameScope, sameVehicle, changes }: ReportComparison): Markup {
  const columns = [
    { title: "检查", width: "28%" },
    { title: "历史" },
    { title: "当前" },
    { title: "匹配指标变化" },
  ]
  // A `before` of null means the check was absent then, which is told in words instead of a status
  // chip. A check without paired numbers shows "—".
  const rows = changes.map(({ id, question, before, after, metrics }) => ({
    key: id,
    cells: [
      question,
      before ? statusChip(before) : "未运行",
      statusChip(after),
      metrics.length ? metrics.slice(0, METRICS_SHOWN).map(metricLine) : "—",
    ],
  }))
  // A single difference among the three is enough for the warning. The table is still shown.
  return html`
    ${!(sameRules && sameScope && sameVehicle) && notice("版本、机型或时段策略不一致", { tone: "warning" })}
    <div class="actions">${action("导出对比 JSON", "export-comparison", { icon: "download" })}</div>
    ${dataTable("报告对比", columns, rows)}`
}

/**
 * Shows both values and leaves out `delta`. Both are rounded for display, so a small change may
 * look like none.
 */
function metricLine({ signal, detail, unit, before, after }: Metric): Markup {
  return html`<p>${signal} · ${detail}：${formatDecimal3(before)} → ${formatDecimal3(after)} ${evidenceUnit({ unit })}</p>`
}
