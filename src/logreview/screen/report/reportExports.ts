// A report as a file: a table for spreadsheets, or a text for people.

import { escapeMarkdown } from "../../../basics/escapeMarkdown"
import type { AutoReport, CheckResult, Evidence } from "../../../contracts/logChecks"
import type { LogValue } from "../../../contracts/logReview"
import { CHECK_STATUS_ORDER } from "../../checks/checkStatus"
import { formatCsv } from "../../engine/formatCsv"
import { plainSeconds } from "../../engine/plainValues"

/**
 * The order must match the cells of each row: five of the check, the six from `evidenceCells`
 * (signal to detail), then the two joined lists. Nothing ties them together but their position.
 */
const CSV_HEADER = [
  "rule_version",
  "check_id",
  "question",
  "status",
  "summary",
  "signal",
  "start_s",
  "end_s",
  "value",
  "unit",
  "detail",
  "limitations",
  "recommendations",
]

/** A row for each item of evidence, and one for a check that has none. */
export function analysisReportCsv({ ruleVersion, results }: AutoReport): string {
  // A check with two items gives two rows that repeat its own columns. One with none is given an
  // empty item, which leaves the six evidence cells blank but keeps the check in the table.
  const rows = results.flatMap(({ id, question, status, summary, evidence, limitations, recommendations }) =>
    (evidence.length ? evidence : [{}]).map(item => [
      ruleVersion,
      id,
      question,
      status,
      summary,
      ...evidenceCells(item),
      limitations.join("\n"),
      recommendations.join("\n"),
    ]),
  )
  return formatCsv([CSV_HEADER, ...rows])
}

function evidenceCells({ signal, start, end, value, unit, detail }: Partial<Evidence>): readonly LogValue[] {
  // A null time and one that is absent altogether both become undefined, which is written as a
  // blank cell. A time of 0 is a number and is kept.
  const times = [start, end].map(time => (typeof time === "number" ? plainSeconds(time) : undefined))
  return [signal, ...times, value, unit, detail]
}

/**
 * Joins the head, a line of counts in the fixed status order and the lines of each result. Without
 * a file name its line stays, with nothing behind the colon.
 */
export function analysisReportMarkdown(report: AutoReport, fileName = ""): string {
  const { range, counts } = report
  const lines = [
    "# 自动日志分析报告",
    "",
    `文件：${escapeMarkdown(fileName)}`,
    `规则版本：${escapeMarkdown(report.ruleVersion)}；机型：${escapeMarkdown(report.vehicle)}`,
    `区间：${spanText(range.start, range.end)}`,
    escapeMarkdown(report.scope.note),
    "",
    CHECK_STATUS_ORDER.map(status => `${status}: ${counts[status]}`).join(" · "),
    "",
    "PASS仅表示已记录样本未触发该规则，不代表整机适航。",
    ...report.results.flatMap(resultLines),
  ]
  return `${lines.join("\n")}\n`
}

/**
 * Begins with an empty line, which sets the heading apart from the result before it.
 */
function resultLines(result: CheckResult): readonly string[] {
  return [
    "",
    `## ${result.status} · ${escapeMarkdown(result.question)}`,
    `规则：${result.id}`,
    escapeMarkdown(result.summary),
    `方法：${escapeMarkdown(result.method)}`,
    ...result.evidence.map(evidenceLine),
    ...result.limitations.map(text => `- 限制：${escapeMarkdown(text)}`),
    ...result.recommendations.map(text => `- 复核：${escapeMarkdown(text)}`),
    ...result.sources.map(({ title, url }) => `- 依据：${escapeMarkdown(title)} ${url}`),
  ]
}

function spanText(start: number, end: number): string {
  return `${plainSeconds(start)}–${plainSeconds(end)} s`
}

function evidenceLine({ start, end, ...item }: Evidence): string {
  // `map` also passes the index and the array, so a second parameter added to `escapeMarkdown`
  // would take effect here.
  const [signal, value, unit, detail] = [item.signal, item.value, item.unit, item.detail].map(escapeMarkdown)
  // Without a start no time is written. Without an end the start is repeated, so 1.5 and null give
  // "1.5–1.5 s · ".
  const time = start === null ? "" : `${spanText(start, end ?? start)} · `
  return `- ${time}${signal}：${value} ${unit}；${detail}`
}
