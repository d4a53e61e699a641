// Where everything of a series chart stands, and which values it shows: every series has an axis of its own, in
// turn at the left and at the right of the plot.
import type { SeriesPoint } from "../../contracts/logReview"
import type { Area, Position } from "./surface"
import type { Span } from "./zoomSpan"

export type ChartSeries = {
  readonly id: string
  readonly label: string
  readonly unit: string
  readonly color: string
  readonly points: readonly SeriesPoint[]
  /** Two points further apart, in seconds, are not joined. */
  readonly gap?: number
}

/** Belongs to the caller, and keeps what the user has set from one drawing to the next. */
export type SeriesChartView = {
  /** The visible time. */
  x?: Span
  /** The visible values of each series. */
  axes?: Map<string, Span>
  /** The raw value that an axis shows as 0. */
  zeros?: Map<string, number>
}

export type SeriesChartOptions = {
  /** The time for which the series were fetched. */
  readonly start: number
  readonly end: number
  /** Each axis counts from its first point, unless the user has set another zero. */
  readonly zero?: boolean
  readonly scientific?: boolean
}

export type SeriesAxis = {
  readonly series: ChartSeries
  readonly side: "left" | "right"
  /** Where the axis line stands. */
  readonly line: number
  /** Where the pointer is on this axis. */
  readonly zone: Area
}

export const COLUMN = 76
const EDGE = 16
export const TOP = 48
const BELOW = 36
const MARGIN = 0.08

/** Below this, the axes would leave no room for the plot. */
export function narrowestChart(series: number): number {
  return 360 + COLUMN * series
}

export function layAxes(
  series: readonly ChartSeries[],
  width: number,
  height: number,
): { readonly plot: Area; readonly axes: readonly SeriesAxis[] } {
  const left = EDGE + Math.ceil(series.length / 2) * COLUMN
  const right = width - EDGE - Math.floor(series.length / 2) * COLUMN
  const bottom = height - BELOW
  const axes = series.map((each, index): SeriesAxis => {
    const column = Math.floor(index / 2) * COLUMN
    const isLeft = index % 2 === 0
    const line = isLeft ? left - column : right + column
    const zone = { x: isLeft ? line - COLUMN : line, y: 0, width: COLUMN, height: bottom }
    return { series: each, side: isLeft ? "left" : "right", line, zone }
  })
  return { plot: { x: left, y: TOP, width: right - left, height: bottom - TOP }, axes }
}

/** All values in the fetched time, with some air around them. */
export function automaticSpan({ points }: ChartSeries, { start, end }: SeriesChartOptions): Span {
  let low = Number.POSITIVE_INFINITY
  let high = Number.NEGATIVE_INFINITY
  for (const [time, value] of points) {
    if (time < start || time > end || !Number.isFinite(value)) continue
    low = Math.min(low, value)
    high = Math.max(high, value)
  }
  if (low > high) [low, high] = [-1, 1]
  const margin = MARGIN * (high - low || Math.max(1, 0.1 * Math.abs(low)))
  return [low - margin, high + margin]
}

export function zeroOf(
  { id, points }: ChartSeries,
  view: SeriesChartView,
  options: SeriesChartOptions,
): number {
  return view.zeros?.get(id) ?? (options.zero ? (points[0]?.[1] ?? 0) : 0)
}

export function toPixels(plot: Area, x: Span, y: Span): (time: number, value: number) => Position {
  return (time, value) => ({
    x: plot.x + ((time - x[0]) / (x[1] - x[0])) * plot.width,
    y: plot.y + plot.height - ((value - y[0]) / (y[1] - y[0])) * plot.height,
  })
}
