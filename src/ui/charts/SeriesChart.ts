// Up to eight log fields over time, each on an axis of its own that can be moved and zoomed alone.
import { type DrawnAxis, drawSeriesChart } from "./drawSeriesChart"
import { SeriesPointer } from "./SeriesPointer"
import {
  automaticSpan,
  type ChartSeries,
  layAxes,
  narrowestChart,
  type SeriesChartOptions,
  type SeriesChartView,
  zeroOf,
} from "./seriesScale"
import { type ChartCanvas, setupCanvas } from "./surface"
import { centeredSpan, type Span, zoomFreely } from "./zoomSpan"

export type { ChartSeries, SeriesChartOptions, SeriesChartView } from "./seriesScale"

/**
 * Draws the chart and binds the canvas to that drawing. The caller's view holds the spans between
 * drawings: a gesture changes it and then redraw runs this function again with the same arguments,
 * so new closures see the new spans.
 */
export function SeriesChart(
  canvas: ChartCanvas,
  series: readonly ChartSeries[],
  view: SeriesChartView,
  options: SeriesChartOptions,
): void {
  canvas.style.minWidth = `${narrowestChart(series.length)}px`
  const surface = setupCanvas(canvas)
  const layout = layAxes(series, surface.width, surface.height)
  const x = view.x ?? [options.start, options.end]
  const spans = view.axes ?? new Map<string, Span>()
  view.x = x
  view.axes = spans
  const axes = layout.axes.map((axis): DrawnAxis => {
    const span = spans.get(axis.series.id) ?? automaticSpan(axis.series, options)
    // The automatic span is stored on first use. Later drawings find it in the map, and a zoom
    // starts from what is on screen.
    spans.set(axis.series.id, span)
    return { ...axis, span, zero: zeroOf(axis.series, view, options) }
  })
  drawSeriesChart(surface, layout.plot, x, axes, options)

  const redraw = () => SeriesChart(canvas, series, view, options)
  const zoomAll = (factor: number, across: number, up: number) => {
    // Both x and the spans in axes are those of this drawing, so a zoom is relative to the picture
    // it was made on.
    view.x = zoomFreely(x, factor, across)
    for (const { series: each, span } of axes) spans.set(each.id, zoomFreely(span, factor, up))
    redraw()
  }
  canvas.lrZoom = factor => zoomAll(factor, 0.5, 0.5)
  canvas.lrAuto = () => {
    view.x = [options.start, options.end]
    for (const each of series) spans.set(each.id, automaticSpan(each, options))
    redraw()
  }
  canvas.lrAlign = () => {
    for (const { series: each, span, zero } of axes) spans.set(each.id, centeredSpan(span, zero))
    redraw()
  }
  new SeriesPointer(surface, layout.plot, axes, {
    x,
    scientific: options.scientific !== false,
    redraw,
    zoomAll,
    showTime: time => {
      view.x = time
    },
    showValues: (id, span) => void spans.set(id, span),
    setZero: (id, zero) => {
      // A fresh map is built because view.zeros may still be undefined, and copying undefined
      // gives an empty map.
      view.zeros = new Map(view.zeros).set(id, zero)
    },
  }).listen()
}
