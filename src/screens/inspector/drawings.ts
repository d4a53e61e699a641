// The inspector's two drawings: the small line of a message's rate, and the plot of one field.
import { clamp } from "../../basics/numbers"
import { button, card, html, type Markup } from "../../ui/kit"
import { type InspectorPlot, PLOT_WINDOW_MS, sourceId } from "./statistics"

const point = (x: number, y: number): string => `${x.toFixed(1)},${y.toFixed(1)}`

/**
 * Spreads the rates from x = 2 to 108 and y = 26 up to 2. A history of 0, 5, 10 gives 2,26 then
 * 55,14 then 108,2.
 */
export function trendLine(history: readonly number[]): Markup {
  // Zero is part of the scale and the span is at least 1, so a quiet message draws a flat line at
  // the bottom and nothing is divided by zero.
  const lowest = Math.min(0, ...history)
  const span = Math.max(1, ...history) - lowest
  const points = history.map((rate, index) =>
    point(2 + (106 * index) / Math.max(1, history.length - 1), 26 - (24 * (rate - lowest)) / span),
  )
  return html`<svg class="inspector-trend" viewBox="0 0 110 28" aria-hidden="true"><polyline points="${points.join(" ")}"/></svg>`
}

export function plotPanel(plot: InspectorPlot, nowMs: number): Markup {
  const { key, type, field, samples } = plot
  const values = samples.map(({ value }) => value)
  // Without samples both stay undefined, which selects the waiting text below. Math.min of nothing
  // would give Infinity.
  const [lowest, highest] = samples.length > 0 ? [Math.min(...values), Math.max(...values)] : []
  return card(
    {
      title: `${type} · ${field}`,
      className: "inspector-plot",
      attributes: { "data-row": key },
      aside: html`
        ${button("导出 CSV", { look: "bare", "data-export-plot": key, disabled: samples.length === 0 })}
        ${button("移除", { look: "bare", "data-remove-plot": key, "aria-label": `移除 ${field} 曲线` })}`,
      foot: `最新 ${shown(values.at(-1))} · 最小 ${shown(lowest)} · 最大 ${shown(highest)}`,
    },
    html`
      <p class="caption">${sourceId(plot)} · 原始字段值 · ${samples.length} 个采样</p>
      <svg viewBox="0 0 600 174" role="img" aria-label="${type} ${field} 最近 20 秒曲线">
        <path d="M72 18V140H580"/>
        <text x="72" y="164">−20 s</text>
        <text x="580" y="164" text-anchor="end">当前</text>
        ${lowest === undefined || highest === undefined ? html`<text x="326" y="84" text-anchor="middle">等待所选字段的采样…</text>` : curve(plot, lowest, highest, nowMs)}
      </svg>`,
  )
}

function curve({ samples }: InspectorPlot, lowest: number, highest: number, nowMs: number): Markup {
  // Equal values would make the span 0. A tenth of the value, but at least 1, stands in: a
  // constant 50 gives 5, and the line lies on the lower axis.
  const span = highest - lowest || Math.max(1, Math.abs(lowest) / 10)
  // The right edge is now. A sample half a window old lies at 72 + 253 = 325, and one outside the
  // window is held at the edge.
  const xOf = (t: number) => 72 + 506 * clamp(1 - (nowMs - t) / PLOT_WINDOW_MS, 0, 1)
  const points = samples.map(({ t, value }) => point(xOf(t), 138 - ((value - lowest) / span) * 110))
  // A polyline of one point draws nothing, so a lone sample gets a circle. Its value is also the
  // lowest, hence the fixed height of 138.
  const [only, second] = samples
  return html`
    <text x="66" y="32" text-anchor="end">${axisLabel(highest)}</text>
    <text x="66" y="140" text-anchor="end">${axisLabel(lowest)}</text>
    <polyline points="${points.join(" ")}"/>
    ${only && !second && html`<circle cx="${xOf(only.t).toFixed(1)}" cy="138" r="3"/>`}`
}

/**
 * Six significant digits, and the way through Number drops trailing zeros: 1234567 becomes 1234570
 * and 2.50000 becomes 2.5.
 */
const shown = (value: number | undefined): string =>
  value === undefined ? "—" : String(Number(value.toPrecision(6)))

/**
 * Long labels would run out of the margin left of the axis: 12345678901 would be shown with 11
 * characters and becomes 1.23e+10.
 */
const axisLabel = (value: number): string =>
  shown(value).length > 10 ? value.toExponential(2) : shown(value)
