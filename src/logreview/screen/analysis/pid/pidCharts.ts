// Tables and charts that several pages of the PID tab have.
import type { SummaryStatistics, TransferFunctionEstimate } from "../../../../contracts/pidAnalysis"
import type { AmplitudeScale } from "../../../../contracts/spectrum"
import type { Point } from "../../../../ui/charts/surface"
import type { Column, Content, Markup } from "../../../../ui/kit"
import { psdDisplayValue } from "../../../engine/spectrumValues"
import type { AnalysisSheet, ChartAxes } from "../AnalysisSheet"
import { analysisTable, type Cell, note, numberColumns, pointsOf } from "../pieces"

/**
 * Fixed, so that estimated, measured and compared step responses can be read against each other.
 * The ideal line on the response page ends at the same 0.5 s.
 */
export const STEP_AXES: ChartAxes = {
  yLabel: "输出 / 输入",
  xLabel: "阶跃后时间 / s",
  bounds: { start: 0, end: 0.5 },
}
/**
 * Goes with `sharePoints`, which turns probabilities into percent.
 */
export const SHARE_LABEL = "样本占比 / %"

/** `exported`: the unit in a file. */
export const RESPONSE_QUANTITIES = [
  { key: "gain", name: "增益", unit: "dB", exported: "dB" },
  { key: "phase", name: "展开相位", unit: "°", exported: "deg" },
  { key: "coherence", name: "相干性", unit: "0–1", exported: "1" },
  { key: "delay", name: "相位延迟", unit: "ms", exported: "ms" },
  { key: "groupDelay", name: "群延迟", unit: "ms", exported: "ms" },
] as const

/**
 * Without a highest frequency, as for an empty frequency array, the axis runs from 0 to 1.
 */
export function frequencyAxes(yLabel: string, highest: number | undefined): ChartAxes {
  return { yLabel, xLabel: "频率 / Hz", bounds: { start: 0, end: highest ?? 1 } }
}

/**
 * Must agree with what `psdDisplayValue` returns for the scale: decibels refer to power density,
 * the linear scale to amplitude density, hence the square root of hertz.
 */
export function densityLabel(scale: AmplitudeScale, unit: string): string {
  return scale === "db" ? `dB re 1 (${unit})²/Hz` : `${unit}/√Hz`
}

/**
 * Converts each density for display and pairs it with the frequency at the same index; the arrays
 * passed in stay unchanged.
 */
export function densityPoints(
  { frequency, psd }: { readonly frequency: Float64Array; readonly psd: Float64Array },
  scale: AmplitudeScale,
): readonly Point[] {
  return pointsOf(
    frequency,
    psd.map(density => psdDisplayValue(density, scale)),
  )
}

/** Named after its first column. */
export function tableCard(
  sheet: AnalysisSheet,
  columns: readonly (Column | string)[],
  rows: readonly (readonly Cell[])[],
): Markup {
  // A column is either plain text or an object with a title, and both kinds may come first. An
  // empty list gives an empty name.
  const [first = ""] = columns
  const title = `${typeof first === "string" ? first : first.title} · 数据`
  return sheet.card(title, analysisTable(title, columns, rows))
}

/**
 * The cells are in the order of the headings above them, so a statistic must be added in both
 * places.
 */
export function statisticsCard(
  sheet: AnalysisSheet,
  rows: readonly (readonly [label: string, unit: string, statistics: SummaryStatistics])[],
): Markup {
  return tableCard(
    sheet,
    ["信号", "单位", ...numberColumns("样本", "均值", "标准差", "RMS", "|值| P95", "最小", "最大")],
    rows.map(([label, unit, { count, mean, std, rms, p95, min, max }]) => [
      label,
      unit,
      count,
      mean,
      std,
      rms,
      p95,
      min,
      max,
    ]),
  )
}

/**
 * A probability of 0.25 becomes 25, to suit an axis in percent.
 */
export function sharePoints({ bins }: SummaryStatistics): readonly Point[] {
  return bins.map(({ x, probability }) => [x, 100 * probability])
}

/** From the first bin to the last. */
export function binBounds(bins: readonly { readonly x: number }[]) {
  // Relies on bins in ascending order. Without bins the range is 0 to 1, which still gives the
  // chart a usable axis.
  return { start: bins[0]?.x ?? 0, end: bins.at(-1)?.x ?? 1 }
}

/**
 * The title also names the single trace.
 */
export function distributionChart(
  sheet: AnalysisSheet,
  title: string,
  statistics: SummaryStatistics,
  xLabel: string,
): Markup {
  const axes = { yLabel: SHARE_LABEL, xLabel, bounds: binBounds(statistics.bins) }
  return sheet.chart(title, [{ label: title, points: sharePoints(statistics) }], axes)
}

export function frequencyResponse(
  sheet: AnalysisSheet,
  estimate: TransferFunctionEstimate | undefined,
  title: string,
): Content {
  // Covers both a missing estimate and one that found no usable window.
  if (!estimate?.windows) return note("连续、对齐样本不足。")
  const { windows, frequency } = estimate
  // One chart for each entry of `RESPONSE_QUANTITIES`, whose `key` picks the array of the
  // estimate. All share one frequency axis, up to the last frequency.
  return [
    note(`有效窗 ${windows} · 相干性 < 0.5 或激励不足的频点不显示相位/延迟。`),
    RESPONSE_QUANTITIES.map(({ key, name, unit }) =>
      sheet.chart(
        `${title} · ${name}`,
        [{ label: name, points: pointsOf(frequency, estimate[key]) }],
        frequencyAxes(unit, frequency.at(-1)),
      ),
    ),
  ]
}
