// Paints a series chart: grid, axes, lines.
import { clamp, wholeNumbers } from "../../basics/numbers"
import { formatLogNumber } from "./numbers"
import { CHART_COLORS } from "./palette"
import { COLUMN, type SeriesAxis, type SeriesChartOptions, TOP, toPixels } from "./seriesScale"
import { type Area, clipped, fontOf, type Surface, strokeLine, strokePoints } from "./surface"
import type { Span } from "./zoomSpan"

/**
 * Draws back to front on a surface that is already set up: the grid with its time labels, then
 * each axis in its series' colour, then the lines on top. The layout decides where an axis stands,
 * while its span and zero come from the caller. The span places the points; the zero is only
 * subtracted from the numbers written beside the axis, so changing it alone moves no line. One
 * number format serves the times and the axes.
 */
export type DrawnAxis = SeriesAxis & { readonly span: Span; readonly zero: number }

const ROWS = 4
const COLUMNS = 5

export function drawSeriesChart(
  surface: Surface,
  plot: Area,
  x: Span,
  axes: readonly DrawnAxis[],
  { scientific = true }: SeriesChartOptions,
): void {
  const { context } = surface
  const write = (value: number) => formatLogNumber(value, scientific, true)
  drawGrid(surface, plot, x, write)
  for (const axis of axes) drawAxis(surface, plot, axis, write)
  // Points outside the visible time are still stroked; without the clip their lines would run
  // across the axis columns.
  clipped(context, plot, () => {
    context.lineWidth = 1.5
    context.lineJoin = "round"
    for (const { series, span } of axes) {
      context.strokeStyle = series.color
      strokePoints(context, series.points, toPixels(plot, x, span), series.gap)
    }
  })
}

function drawGrid(
  { context }: Surface,
  plot: Area,
  [start, end]: Span,
  write: (value: number) => string,
): void {
  const right = plot.x + plot.width
  const bottom = plot.y + plot.height
  context.strokeStyle = CHART_COLORS.grid
  context.fillStyle = CHART_COLORS.text
  for (let row = 0; row <= ROWS; row++) {
    const y = Math.round(plot.y + (plot.height * row) / ROWS) + 0.5
    strokeLine(context, { x: plot.x, y }, { x: right, y })
  }
  const labels = wholeNumbers(0, COLUMNS).map(column => {
    const x = plot.x + (plot.width * column) / COLUMNS
    strokeLine(context, { x: Math.round(x) + 0.5, y: plot.y }, { x: Math.round(x) + 0.5, y: bottom })
    const text = write(start + ((end - start) * column) / COLUMNS)
    const { width } = context.measureText(text)
    // Starts 16 pixels left of its grid line, yet inside the plot. The inner maximum keeps the
    // upper bound from falling below the lower one when a label is wider than the plot.
    return { text, width, left: clamp(x - 16, plot.x, Math.max(plot.x, right - width)) }
  })
  // Between many axes the plot is too narrow for every time to be written. The last one always is.
  const last = labels.pop()
  let writtenUpTo = Number.NEGATIVE_INFINITY
  for (const { text, width, left } of labels) {
    // With the last label at 300, one 50 wide is written at 240 (it needs 296) but skipped at 245.
    if (left < writtenUpTo + 6 || (last && left + width + 6 > last.left)) continue
    context.fillText(text, left, bottom + 19)
    writtenUpTo = left + width
  }
  if (last) context.fillText(last.text, last.left, bottom + 19)
  const title = "时间 / s"
  context.fillText(title, right - context.measureText(title).width, bottom + 33)
}

/** Every axis reads relative to its own zero. */
function drawAxis(
  { context, canvas }: Surface,
  plot: Area,
  { series, side, line, zone, span: [low, high], zero }: DrawnAxis,
  write: (value: number) => string,
): void {
  const bottom = plot.y + plot.height
  context.strokeStyle = series.color
  context.fillStyle = series.color
  strokeLine(context, { x: line + 0.5, y: TOP }, { x: line + 0.5, y: bottom })
  // Reaches 8 pixels below the plot because the lowest number has its baseline 4 below it.
  const column = { x: zone.x + 2, y: 0, width: COLUMN - 4, height: bottom + 8 }
  clipped(context, column, () => {
    context.textAlign = side === "left" ? "right" : "left"
    const x = side === "left" ? line - 5 : line + 5
    context.font = fontOf(canvas, 11)
    context.fillText(series.label, x, 16, COLUMN - 7)
    context.fillText(series.unit || "无单位", x, 33, COLUMN - 7)
    for (let row = 0; row <= ROWS; row++) {
      // Row 0 is the top. A span of 10 to 30 with zero 20 reads 10, 5, 0, -5, -10.
      const value = high - ((high - low) * row) / ROWS - zero
      context.fillText(write(value), x, plot.y + (plot.height * row) / ROWS + 4, COLUMN - 7)
    }
  })
}
