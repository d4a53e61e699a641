// The results that the user has pinned, side by side. Only what has the same unit shares a chart.
import type { TimeRange } from "../../../../contracts/logReview"
import type { LoopAnalysis, SignalSpectrum } from "../../../../contracts/pidAnalysis"
import { shortestValueText } from "../../../../parameters/values"
import { button, type Content, html } from "../../../../ui/kit"
import type { AnalysisSheet } from "../AnalysisSheet"
import { analysisTable, codeColumn, formatNumber, numberColumns } from "../pieces"
import {
  binBounds,
  densityPoints,
  frequencyAxes,
  SHARE_LABEL,
  STEP_AXES,
  sharePoints,
  tableCard,
} from "./pidCharts"
import type { PageData } from "./pidPages"
import { MOST_COMPARISONS } from "./pidSettings"

/**
 * One pinned result that carries a toolbox, with the texts the tables and charts show for it.
 * `range` arrives with the spread result, not from the comparison entry around it.
 */
type Pinned = LoopAnalysis & {
  readonly name: string
  /** Begins with the number that the tables use: every memory card calls its first log 00000001.BIN. */
  readonly label: string
  readonly range: TimeRange
}

/**
 * Drops entries without a toolbox first and numbers the rest afterwards, so a label's number
 * equals its row in the first table and its column in the parameter table. With three pins of
 * which the second has no toolbox, the third is labelled 2. Numbering before the filter would
 * break that match.
 */
export function comparePage({ state: { comparisons }, sheet }: PageData): Content {
  const pinned = comparisons
    .flatMap(({ file, result }) =>
      "toolbox" in result ? [{ ...result, name: `${file} / ${result.source}` }] : [],
    )
    .map((loop, index): Pinned => ({ ...loop, label: `${index + 1} · ${loop.name}` }))
  // A spectrum that is absent or has no windows gets no trace. The `label` added here carries the
  // pin's number into the spectrum charts.
  const spectra = pinned.flatMap(({ label, toolbox: { spectrum } }) =>
    spectrum?.windows ? [{ ...spectrum, label }] : [],
  )
  return [
    html`<div class="actions">
      ${button("保存当前结果用于对比", { look: "primary", "data-pid": "pin", disabled: pinned.length >= MOST_COMPARISONS })}
      ${button("清空对比", { "data-pid": "clear" })}
      <span class="hint">${pinned.length} / ${MOST_COMPARISONS}</span>
    </div>`,
    tableCard(
      sheet,
      ["序号", "文件 / 轴", "区间 s", "单位", ...numberColumns("样本", "误差 RMS", "响应片段")],
      pinned.map(({ name, range, samples, toolbox }, index) => [
        index + 1,
        name,
        `${formatNumber(range.start)}–${formatNumber(range.end)}`,
        toolbox.unit,
        samples,
        toolbox.error.rms,
        toolbox.step?.count ?? 0,
      ]),
    ),
    inGroups(pinned, ({ toolbox }) => toolbox.unit).map(([unit, loops]) => compareLoops(sheet, unit, loops)),
    inGroups(spectra, ({ id, unit }) => `${id} [${unit}]`).map(([signal, own]) =>
      compareSpectra(sheet, signal, own),
    ),
    compareParameters(sheet, pinned),
  ]
}

/** In the order in which the keys first occur. */
function inGroups<Item>(items: readonly Item[], keyOf: (item: Item) => string) {
  // A Set keeps insertion order and `filter` keeps item order, so units deg, rad, deg give deg
  // with items 1 and 3, then rad with item 2. An empty list gives no groups, hence the compare
  // functions get at least one item each.
  return [...new Set(items.map(keyOf))].map(key => [key, items.filter(item => keyOf(item) === key)] as const)
}

/**
 * Expects loops of one unit, since the errors share an axis in that unit.
 */
function compareLoops(sheet: AnalysisSheet, unit: string, loops: readonly Pinned[]): Content {
  const labelOf = ({ label, range }: Pinned) => `${label} / ${formatNumber(range.start)}s`
  // A loop without a step response still gets a trace, with no points.
  const steps = loops.map(loop => ({
    label: `${labelOf(loop)} ${loop.toolbox.step?.normalized ? "[归一化]" : "[原增益]"}`,
    points: loop.toolbox.step?.mean ?? [],
  }))
  const errors = loops.map(loop => ({ label: labelOf(loop), points: sharePoints(loop.toolbox.error) }))
  // The axis spans the union of the bins: loops covering −20 to 30 and −5 to 50 give −20 to 50.
  const spans = loops.map(({ toolbox }) => binBounds(toolbox.error.bins))
  const bounds = {
    start: Math.min(...spans.map(({ start }) => start)),
    end: Math.max(...spans.map(({ end }) => end)),
  }
  return [
    sheet.chart(`阶跃对比 · ${unit}`, steps, STEP_AXES),
    sheet.chart(`误差分布对比 · ${unit}`, errors, { yLabel: SHARE_LABEL, xLabel: `误差 / ${unit}`, bounds }),
  ]
}

function compareSpectra(
  sheet: AnalysisSheet,
  signal: string,
  spectra: readonly (SignalSpectrum & { readonly label: string })[],
): Content {
  // Always in dB here, whatever scale the spectrum page uses.
  const traces = spectra.map(spectrum => ({ label: spectrum.label, points: densityPoints(spectrum, "db") }))
  // The axis ends at the lowest half rate. Signals at 400 Hz and 1000 Hz are shown up to 200 Hz,
  // the range that both cover.
  return sheet.chart(
    `频谱对比 · ${signal}`,
    traces,
    frequencyAxes("dB", Math.min(...spectra.map(({ rate }) => rate / 2))),
  )
}

function compareParameters(sheet: AnalysisSheet, pinned: readonly Pinned[]): Content {
  const lists = pinned.map(({ toolbox }) => toolbox.loggedParameters)
  // Rows are the union of the names in all results; a result that did not log a name leaves its
  // cell undefined.
  const rows = [...new Set(lists.flat().map(({ name }) => name))].map(name => [
    name,
    ...lists.map(list => {
      const logged = list.find(each => each.name === name)
      return logged && `${shortestValueText(logged.value)}${logged.changes ? "（变化）" : ""}`
    }),
  ])
  // The column headings are the pins' numbers, in the same order as `lists`.
  const columns = [codeColumn("参数"), ...numberColumns(...lists.map((_, index) => String(index + 1)))]
  // Gives `false` instead of an empty card when no result has logged parameters.
  return rows.length > 0 && sheet.card("记录参数对比", analysisTable("记录参数对比", columns, rows))
}
