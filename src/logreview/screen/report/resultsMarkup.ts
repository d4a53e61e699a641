// The results of a report, the worst first: a card for each check, which opens to show its evidence.

import type { AutoReport, CheckResult, CheckStatus, Evidence } from "../../../contracts/logChecks"
import { unitSymbol } from "../../../metadata/unitSymbols"
import { formatDecimal3 } from "../../../ui/charts/numbers"
import { chip, dataTable, html, icon, type Markup, selectField, type Tone } from "../../../ui/kit"
import { CHECK_STATUS_ORDER } from "../../checks/checkStatus"
import { captioned, searchField } from "../frameMarkup"
import type { ReportFilters, ReportState } from "./ReportSession"

/**
 * The type asks for a label for every status, so a status added to `CheckStatus` does not compile
 * until it has one here.
 */
export const STATUS_LABELS: Readonly<Record<CheckStatus, string>> = {
  FAIL: "严重",
  WARN: "需复核",
  INFO: "信息",
  PASS: "未触发",
  SKIP: "数据不足 / 未运行",
  NOT_APPLICABLE: "不适用",
}

/**
 * Partial on purpose of the type: INFO, SKIP and NOT_APPLICABLE have no entry, and `statusTone`
 * gives them "plain".
 */
const STATUS_TONES: Readonly<Partial<Record<CheckStatus, Tone>>> = {
  FAIL: "trouble",
  WARN: "warning",
  PASS: "accent",
}

export const statusTone = (status: CheckStatus): Tone => STATUS_TONES[status] ?? "plain"

export const statusChip = (status: CheckStatus): Markup => chip(STATUS_LABELS[status], statusTone(status))

/** A ratio has the unit "1", which behind its value would read as one more digit. */
export const evidenceUnit = ({ unit }: Pick<Evidence, "unit">): string =>
  unit === "1" ? "" : unitSymbol(unit)

/**
 * The status, category and search filters must all agree, and an empty one lets everything
 * through. The result is grouped in the order of CHECK_STATUS_ORDER, and within a status the
 * report's own order stays.
 */
function matchingResults(results: readonly CheckResult[], filters: ReportFilters): readonly CheckResult[] {
  // The search ignores case but is taken as one piece: "gps time" is found only where the two
  // words stand together. Evidence is searched by signal and detail, not by value.
  const wanted = filters.search.toLowerCase()
  const mentions = ({ question, id, summary, evidence }: CheckResult) =>
    [question, id, summary, ...evidence.flatMap(({ signal, detail }) => [signal, detail])]
      .join(" ")
      .toLowerCase()
      .includes(wanted)
  // Walking the statuses does the sorting. Choosing one status just leaves a single group.
  return CHECK_STATUS_ORDER.filter(status => !filters.status || status === filters.status)
    .flatMap(status => results.filter(result => result.status === status))
    .filter(
      result => (!filters.category || result.category === filters.category) && (!wanted || mentions(result)),
    )
}

export function resultsArea({ results }: AutoReport, state: ReportState): Markup {
  // A Set keeps the order of insertion, so the categories are listed as they first occur in the
  // results.
  const names = [...new Set(results.map(({ category }) => category))]
  const categories = names.map(value => ({ value, label: value }))
  // The last report may have had others, and the list shows "全部类别" for one that is gone.
  const category = names.find(name => name === state.category) ?? ""
  // The corrected category has to come after the spread. With the old one, a category missing from
  // this report would hide every result while the list says that all are shown.
  const shown = matchingResults(results, { ...state, category })
  const statuses = CHECK_STATUS_ORDER.map(value => ({ value, label: STATUS_LABELS[value] }))
  return html`
    <div class="lr-toolbar lr-unprinted">
      ${captioned("搜索问题或证据", searchField("lr-report-search", state.search, "搜索问题或证据", "电池、振动、PID…"))}
      ${captioned("类别", selectField([{ value: "", label: "全部类别" }, ...categories], { id: "lr-report-category", value: category, "aria-label": "类别" }))}
      ${captioned("状态", selectField([{ value: "", label: "全部状态" }, ...statuses], { id: "lr-report-status", value: state.status, "aria-label": "状态" }))}
      <p class="lr-hint">显示 ${shown.length}/${results.length} 项</p>
    </div>
    <div class="lr-results">${shown.map(result => resultCard(result, state.openCards.includes(result.id)))}</div>`
}

/**
 * The evidence and remarks are built only for an open card. The check's id marks both the card and
 * its button, and it is also what `openCards` holds.
 */
function resultCard(result: CheckResult, open: boolean): Markup {
  const { id, status } = result
  return html`
    <section class="card lr-result" data-row="${id}" data-status="${status}">
      <button type="button" class="lr-result-head" data-result="${id}" aria-expanded="${String(open)}">
        <span>${statusChip(status)}</span>
        <span><strong>${result.question}</strong><small>${result.category} · ${id}</small></span>
        <span>${result.summary}</span>
        ${icon("down")}
      </button>
      ${open && html`${evidenceTable(result)}${remarks(result)}`}
    </section>`
}

/**
 * Gives false for a check without evidence, so no empty table is drawn. Its remarks still follow.
 */
function evidenceTable({ id, question, evidence }: CheckResult): Markup | false {
  const columns = [
    { title: "时间 / s", width: "14%" },
    { title: "信号", kind: "code", width: "20%" },
    { title: "数值 / 单位", width: "23%" },
    { title: "证据" },
  ] as const
  // `index` is the position in the check's own evidence. Together with the id it is written on the
  // time button, so filtering or sorting before this step would make the button point at another
  // item.
  const rows = evidence.map((item, index) => {
    // Only numbers are rounded. Any other value goes into the cell unchanged.
    const value = typeof item.value === "number" ? formatDecimal3(item.value) : item.value
    return {
      key: String(index),
      cells: [
        timeButton(item, id, index),
        item.signal,
        html`${value} <small class="lr-quiet">${evidenceUnit(item)}</small>`,
        item.detail,
      ],
    }
  })
  return rows.length > 0 && dataTable(question, columns, rows)
}

/**
 * Evidence without a start has no moment to point at and gets a dash instead of a button. A start
 * of 0 is a valid time, which is why null is tested for explicitly.
 */
function timeButton({ start, end }: Evidence, id: string, index: number): Markup | string {
  if (start === null) return "—"
  // The end is added only when it differs from the start: 2 to 5 shows both times, while 2 to 2 or
  // 2 to null shows one.
  const until = end !== null && end !== start && `–${formatDecimal3(end)}`
  return html`<button type="button" class="lr-link" data-evidence-of="${id}" data-index="${index}">${formatDecimal3(start)}${until}</button>`
}

/** Without these, a list of evidence that was cut short would look complete. */
function remarks({ recommendations, limitations, method }: CheckResult): Markup {
  // The method is given for every open card. The other two lists may be empty and then add
  // nothing.
  return html`
    <div class="lr-remarks">
      ${recommendations.map(text => html`<p>复核：${text}</p>`)}
      ${limitations.map(text => html`<p class="lr-quiet">限制：${text}</p>`)}
      <p class="lr-quiet">方法：${method}</p>
    </div>`
}
