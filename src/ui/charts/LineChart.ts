// Lines over time or frequency, with an optional logarithmic axis, marked frequencies and a cursor.
import { clamp } from "../../basics/numbers"
import { pointWithKeys } from "./keyPointer"
import { formatTickNumber } from "./numbers"
import { CHART_COLORS, paletteColor } from "./palette"
import {
  type Area,
  clipped,
  lineMark,
  MarkLayer,
  nearestPoint,
  type Point,
  pointerPosition,
  type Surface,
  setupCanvas,
  strokeLine,
  strokePoints,
  tellHover,
  tooltipMark,
} from "./surface"

/**
 * Draws traces on a canvas and shows the values under the pointer. `LineChart` first derives a
 * `Scale` from the size of the surface and the data, and the grid, the traces and the tooltip use
 * that same scale, so what is read off matches what is drawn. The pointer handlers put their marks
 * on a separate `MarkLayer` and don't run the drawing functions again. The returned `at` lets the
 * caller turn a screen position into x.
 */
export type ChartTrace = {
  /** In the order of x. */
  readonly points: readonly Point[]
  /**
   * Without a label the name in the tooltip is the `id`, then X, Y or Z for the first three
   * traces, then the number of the trace.
   */
  readonly label?: string
  readonly id?: string
  readonly color?: string
  readonly dash?: readonly number[]
  /**
   * The tooltip falls back to `yLabel` without it.
   */
  readonly unit?: string
  /** The longest step in x that the line may bridge. */
  readonly gap?: number
}

export type FrequencyMarker = {
  readonly label: string
  /**
   * Must be written as #rrggbb, because `drawTraces` appends two more digits for the opacity of
   * the band.
   */
  readonly color: string
  readonly frequency: number
  readonly min: number
  readonly max: number
}

export type LineChartOptions = {
  readonly start: number
  readonly end: number
  readonly yLabel?: string
  readonly xLabel?: string
  /** For the tooltip, where x is neither seconds nor Hz. */
  readonly xUnit?: string
  /**
   * In units of x. Nothing is drawn for a cursor outside `start` to `end`.
   */
  readonly cursor?: number
  readonly logX?: boolean
  readonly markers?: readonly FrequencyMarker[]
}

type Scale = {
  readonly plot: Area
  /** From x to pixels and back. */
  readonly toPixelX: (x: number) => number
  readonly fromPixelX: (pixel: number) => number
  /**
   * `high` is above `low` even for flat or missing data, and `drawTraces` relies on this when it
   * divides by the difference.
   */
  readonly low: number
  readonly high: number
}

const AXIS_NAMES = ["X", "Y", "Z"]
const GRID_STEPS_X = 5
const GRID_STEPS_Y = 4
/** How near the pointer must be to name a marker. */
const MARKER_REACH_PX = 12

export function LineChart(
  canvas: HTMLCanvasElement,
  traces: readonly ChartTrace[],
  options: LineChartOptions,
): { readonly at: (clientX: number) => number } {
  const surface = setupCanvas(canvas)
  const scale = makeScale(surface, traces, options)
  // The grid goes first, so that the traces lie over it.
  drawGrid(surface, scale, options)
  drawTraces(surface, scale, traces, options)
  const marks = new MarkLayer(surface)
  const at = (event: MouseEvent) => scale.fromPixelX(pointerPosition(surface, event).x)

  pointWithKeys(surface, scale.plot, marks)
  // Assigned as properties, so a new drawing on the same canvas replaces the old handlers instead
  // of adding to them.
  canvas.onpointerleave = () => marks.clear()
  canvas.onpointermove = event => {
    const { plot } = scale
    const position = pointerPosition(surface, event)
    const x = clamp(position.x, plot.x, plot.x + plot.width)
    const lines = describe(at(event), x, traces, scale, options)
    tellHover(canvas, lines)
    const height = lines.length * 18 + 12
    // Just below the pointer, but kept inside the plot. The inner `max` matters when the tooltip
    // is taller than the plot: it then starts at the upper edge.
    const top = clamp(position.y + 12, plot.y, Math.max(plot.y, plot.y + plot.height - height))
    marks.show([
      lineMark({ x, y: plot.y }, { x, y: plot.y + plot.height }, [3, 3]),
      tooltipMark(surface, lines, { x, top, narrowest: 130 }),
    ])
  }
  // Wrapped in an event so that it takes the same way as a real pointer.
  return { at: clientX => at(new MouseEvent("pointermove", { clientX })) }
}

function makeScale(surface: Surface, traces: readonly ChartTrace[], options: LineChartOptions): Scale {
  const { start, end, logX = false } = options
  // Leaves 70 px on the left for the y labels, 18 on the right, 25 above and 35 below.
  const plot = { x: 70, y: 25, width: surface.width - 88, height: surface.height - 60 }
  // The logarithm of 0 is minus infinity, so a logarithmic axis that starts at 0 begins at 1e-6
  // instead.
  const transform = (x: number) => (logX ? Math.log10(Math.max(x, 1e-6)) : x)
  const from = transform(start)
  // `|| 1` avoids a division by zero when start and end are the same.
  const span = transform(end) - from || 1
  let low = Number.POSITIVE_INFINITY
  let high = Number.NEGATIVE_INFINITY
  for (const { points } of traces)
    for (const [x, y] of points) {
      // Values out of view must not stretch the y axis, and one NaN would spoil both limits.
      if (x < start || x > end || !Number.isFinite(y)) continue
      low = Math.min(low, y)
      high = Math.max(high, y)
    }
  // Values from 10 to 20 give an axis from 9.4 to 20.6, and a single value of 5 gives 4 to 6. If
  // nothing was found, `low` is still above `high`, and the axis below becomes 0 to 1.
  const margin = low === high ? 1 : (high - low) * 0.06
  return {
    plot,
    toPixelX: x => plot.x + ((transform(x) - from) / span) * plot.width,
    fromPixelX: pixel => {
      // The reverse of `toPixelX`, held to the ends of the axis. On a logarithmic axis from 10 to
      // 1000 the middle is 1 + 0.5 * 2 = 2, which is 100.
      const position = from + (clamp(pixel - plot.x, 0, plot.width) / plot.width) * span
      return logX ? 10 ** position : position
    },
    ...(low <= high ? { low: low - margin, high: high + margin } : { low: 0, high: 1 }),
  }
}

function drawGrid(
  { context }: Surface,
  { plot, fromPixelX, low, high }: Scale,
  options: LineChartOptions,
): void {
  const right = plot.x + plot.width
  const bottom = plot.y + plot.height
  context.strokeStyle = CHART_COLORS.grid
  context.fillStyle = CHART_COLORS.text
  context.lineWidth = 1
  for (let step = 0; step <= GRID_STEPS_Y; step++) {
    // Half a pixel more puts a line of width 1 onto one row of pixels instead of blurring it over
    // two.
    const y = Math.round(plot.y + (plot.height * step) / GRID_STEPS_Y) + 0.5
    strokeLine(context, { x: plot.x, y }, { x: right, y })
    context.fillText(formatTickNumber(high - ((high - low) * step) / GRID_STEPS_Y), 5, y + 4, plot.x - 10)
  }
  for (let step = 0; step <= GRID_STEPS_X; step++) {
    const x = plot.x + (plot.width * step) / GRID_STEPS_X
    strokeLine(context, { x: Math.round(x) + 0.5, y: plot.y }, { x: Math.round(x) + 0.5, y: bottom })
    // Read back through the scale, so evenly spaced lines get the right numbers on a logarithmic
    // axis too.
    const label = formatTickNumber(fromPixelX(x))
    const width = context.measureText(label).width
    // Centred under its line, except at the ends, where the label is pushed back inside the plot.
    context.fillText(label, clamp(x - width / 2, plot.x, right - width), bottom + 18)
  }
  context.fillText(options.yLabel ?? "", plot.x, 15)
  const xLabel = options.xLabel ?? "时间 / s"
  context.fillText(xLabel, right - context.measureText(xLabel).width, bottom + 32)
}

function drawTraces(
  { context }: Surface,
  scale: Scale,
  traces: readonly ChartTrace[],
  { start, end, markers = [], cursor }: LineChartOptions,
): void {
  const { plot, toPixelX, low, high } = scale
  const bottom = plot.y + plot.height
  const inside = (x: number) => x >= start && x <= end
  const vertical = (x: number, dash: readonly number[]) => {
    context.setLineDash([...dash])
    strokeLine(context, { x: toPixelX(x), y: plot.y }, { x: toPixelX(x), y: bottom })
  }
  clipped(context, plot, () => {
    context.lineWidth = 1.5
    context.lineJoin = "round"
    traces.forEach(({ points, color, dash = [], gap }, index) => {
      context.strokeStyle = color ?? paletteColor(index)
      context.setLineDash([...dash])
      // Points out of view keep their place in the list but lose their value.
      const shown = points.map(([x, y]): Point => [x, inside(x) ? y : Number.NaN])
      const toPixels = (x: number, y: number) => ({
        x: toPixelX(x),
        y: bottom - ((y - low) / (high - low)) * plot.height,
      })
      strokePoints(context, shown, toPixels, gap)
    })
    context.lineWidth = 1
    for (const { color, frequency, min, max } of markers) {
      if (max < start || min > end) continue
      // A band that is partly in view is cut to the axis: 90–120 on an axis up to 100 is filled
      // from 90 to 100. The width of at least 1 px keeps a very narrow band visible.
      const left = toPixelX(Math.max(start, min))
      context.fillStyle = `${color}18`
      context.fillRect(left, plot.y, Math.max(1, toPixelX(Math.min(end, max)) - left), plot.height)
      context.strokeStyle = color
      // The band may reach into view while its middle lies outside.
      if (inside(frequency)) vertical(frequency, [5, 4])
    }
    context.strokeStyle = "#fff"
    if (cursor !== undefined && inside(cursor)) vertical(cursor, [4, 4])
  })
  if (traces.some(({ points }) => points.length)) return
  context.fillStyle = CHART_COLORS.text
  context.fillText("此区间没有可绘制数据", 90, 60)
}

function describe(
  x: number,
  pixel: number,
  traces: readonly ChartTrace[],
  { toPixelX }: Scale,
  { xLabel = "时间 / s", xUnit, yLabel = "", markers = [] }: LineChartOptions,
): readonly string[] {
  const values = traces.flatMap(({ points, label, id, unit }, index) => {
    const nearest = nearestPoint(points, x)
    const name = label ?? id ?? AXIS_NAMES[index] ?? String(index + 1)
    return nearest ? [`${name}: ${formatTickNumber(nearest[1])} ${unit ?? yLabel}`] : []
  })
  // Measured in pixels and not in Hz, so a marker is equally easy to hit anywhere on a logarithmic
  // axis.
  const near = markers
    .filter(({ frequency }) => Math.abs(toPixelX(frequency) - pixel) <= MARKER_REACH_PX)
    .map(({ label, frequency, min, max }) => {
      const [middle, low, high] = [frequency, min, max].map(formatTickNumber)
      return `${label}: 中位 ${middle} Hz · 范围 ${low}–${high} Hz`
    })
  // Without `xUnit` the axis label decides: Hz if it contains that, otherwise seconds.
  return [`${formatTickNumber(x)} ${xUnit ?? (xLabel.includes("Hz") ? "Hz" : "s")}`, ...values, ...near]
}
