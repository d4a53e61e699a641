// Vibration over time and frequency, as a map of colours that can be zoomed.
import type { AmplitudeScale, Axis, OnboardFftTrack, SpectrumResult } from "../../contracts/spectrum"
import { layHeatmap } from "./heatmapCells"
import { type HeatmapPicture, paintHeatmap } from "./heatmapImage"
import { formatTickNumber } from "./numbers"
import { CHART_COLORS, heatmapColor, heatmapIndex } from "./palette"
import { followPlotPointer } from "./plotPointer"
import { type Area, type ChartCanvas, clipped, type Surface, setupCanvas, strokePoints } from "./surface"
import { type Span, zoomSpan } from "./zoomSpan"

/** Belongs to the caller, and keeps the zoom from one drawing to the next. */
export type SpectrogramView = {
  result?: SpectrumResult
  /**
   * The frequency limits and the kind of axis for which x and y were chosen. If it or the result
   * changes, the zoom starts over from the full range.
   */
  key?: string
  /** Seconds. */
  x?: Span
  /** Hz. */
  y?: Span
}

export type OverlayTrack = OnboardFftTrack & { readonly color: string }

export type SpectrogramOptions = {
  readonly freqMin?: number
  readonly freqMax?: number
  readonly logX?: boolean
  readonly view?: SpectrogramView
  readonly overlays?: readonly OverlayTrack[]
  readonly colorRange?: Span
}

type Display = (density: number, scale: AmplitudeScale) => number

const COLOR_BAR = 120

/**
 * Does the work that zooming does not change, namely the layout, the displayed values and the
 * colour range, and hands it to drawMap. Zooming then repeats drawMap alone, without converting
 * the values again.
 */
export function SpectrogramPlot(
  canvas: ChartCanvas,
  result: SpectrumResult,
  axis: Axis,
  scale: AmplitudeScale,
  display: Display,
  options: SpectrogramOptions = {},
): void {
  const layout = layHeatmap(result)
  if (!layout) return void setupCanvas(canvas)
  const { logX = false, view = {}, freqMin = 0, freqMax = result.rate / 2, overlays = [] } = options
  // A logarithmic axis cannot begin at 0, so it begins at one resolution step or higher.
  const lowest = logX ? Math.max(result.resolution, freqMin) : freqMin
  // Not above half the sampling rate, yet at least one step above the lowest, so the range cannot
  // be empty even when freqMax lies below freqMin. With rate 6, resolution 1 and no limits given,
  // the range is 0 to 3, or 1 to 3 on a logarithmic axis.
  const highest = Math.max(lowest + result.resolution, Math.min(freqMax, result.rate / 2))
  const full = { x: [layout.start, layout.end] as Span, y: [lowest, highest] as Span }
  const key = `${freqMin}:${freqMax}:${logX}`
  // The result is compared by identity, so an equal but newly built one also resets the zoom. The
  // object is changed in place, since the caller's reference carries the zoom to the next call.
  if (view.result !== result || view.key !== key) Object.assign(view, { result, key, ...full })
  const values = layout.frames.map(({ psd }) => psd[axis].map(density => display(density, scale)))
  const colorRange = widen(options.colorRange ?? valueRange(values))
  const unit = scale === "db" ? "dB" : `${result.sensor.unit}/√Hz`
  const { resolution } = result
  drawMap(canvas, { layout, values, colorRange, axis, scale, unit, resolution, logX, overlays, view, full })
}

/** All that stays the same while the map is zoomed. */
type PreparedMap = Pick<HeatmapPicture, "layout" | "values" | "colorRange"> & {
  readonly axis: Axis
  readonly scale: AmplitudeScale
  readonly unit: string
  /** Hz from one value of a frame to the next. */
  readonly resolution: number
  readonly logX: boolean
  readonly overlays: readonly OverlayTrack[]
  readonly view: SpectrogramView
  readonly full: { readonly x: Span; readonly y: Span }
}

/**
 * Draws the zoomed part and then binds the zoom functions to the spans just drawn. They write new
 * spans into the view and call this function again, which binds new ones.
 */
function drawMap(canvas: ChartCanvas, map: PreparedMap): void {
  const { layout, values, colorRange, unit, resolution, logX, view, full } = map
  const { x = full.x, y = full.y } = view
  const surface = setupCanvas(canvas)
  const plot = { x: 70, y: 30, width: surface.width - 90, height: surface.height - 95 }
  // On a logarithmic axis equal shares multiply the frequency by equal factors: from 1 to 100 Hz,
  // the share 0.5 is 10 Hz, where a linear axis has 50.5. This needs y[0] above 0.
  const frequencyAt = (share: number) => (logX ? y[0] * (y[1] / y[0]) ** share : y[0] + (y[1] - y[0]) * share)
  const timeAt = (share: number) => x[0] + (x[1] - x[0]) * share

  drawPicture(surface, plot, {
    layout,
    values,
    colorRange,
    width: Math.max(1, Math.round(plot.width * surface.ratio)),
    height: Math.max(1, Math.round(plot.height * surface.ratio)),
    timeAt,
    binAt: share => frequencyAt(share) / resolution,
  })
  drawOverlays(surface, plot, map.overlays, x, y, logX)
  drawTexts(surface, plot, { ...map, timeAt, frequencyAt })

  const redraw = () => drawMap(canvas, map)
  const zoom = (factor: number, across: number, up: number): boolean => {
    // False tells the caller that zooming out has nothing left to show, and nothing is redrawn.
    if (factor > 1 && isWhole(x, full.x) && isWhole(y, full.y)) return false
    view.x = zoomSpan(x, factor, across, full.x)
    // Zooming the logarithms keeps the frequency at the given share in place, because that axis is
    // linear in them. The bounds must be logarithms as well.
    view.y = logX
      ? exponents(zoomSpan(logarithms(y), factor, up, logarithms(full.y)))
      : zoomSpan(y, factor, up, full.y)
    redraw()
    return true
  }
  canvas.lrZoom = factor => void zoom(factor, 0.5, 0.5)
  canvas.lrAuto = () => {
    Object.assign(view, full)
    redraw()
  }
  followPlotPointer(surface, plot, {
    zoom,
    redraw,
    // Takes shares of the plot and only changes the view. Drawing is left to redraw, which is
    // handed over beside it.
    select: (from, to) => {
      view.x = [timeAt(from.x), timeAt(to.x)]
      view.y = [frequencyAt(from.y), frequencyAt(to.y)]
    },
    describe: (across, up) => {
      const time = timeAt(across)
      // On a border shared by two cells the earlier one wins. Where no cell fits, the index is -1,
      // no column is found, and the text for an unsampled time is returned.
      const cell = layout.cells.findIndex(({ left, right }) => time >= left && time <= right)
      const column = values[cell]
      if (!column) return "此时间格没有采样"
      // The nearest bin, held to the last one because the axis can reach beyond the values. With
      // three values at 1 Hz steps, 1.98 Hz reads bin 2, and so does 3 Hz.
      const bin = Math.min(column.length - 1, Math.round(frequencyAt(up) / resolution))
      const [seconds, hertz, value] = [
        layout.cells[cell]?.time ?? time,
        bin * resolution,
        column[bin] ?? Number.NaN,
      ].map(formatTickNumber)
      return `${seconds} s · ${hertz} Hz · ${value} ${unit}`
    },
  })
}

function drawPicture(surface: Surface, plot: Area, picture: HeatmapPicture): void {
  const image = document.createElement("canvas")
  image.width = picture.width
  image.height = picture.height
  // putImageData ignores clipping and transforms and writes raw pixels. Going through a canvas of
  // its own lets drawImage fit the picture, made in device pixels, into the plot's area.
  image.getContext("2d")?.putImageData(paintHeatmap(picture), 0, 0)
  surface.context.drawImage(image, plot.x, plot.y, plot.width, plot.height)
}

function drawOverlays(
  { context }: Surface,
  plot: Area,
  tracks: readonly OverlayTrack[],
  [start, end]: Span,
  frequencies: Span,
  logX: boolean,
): void {
  // Limits and points are both turned into logarithms, so that a track lies on the same scale as
  // the map beneath it.
  const [low, high] = logX ? logarithms(frequencies) : frequencies
  clipped(context, plot, () => {
    context.lineWidth = 2
    context.setLineDash([6, 3])
    for (const { color, points, gap } of tracks) {
      context.strokeStyle = color
      // Zero and negative frequencies have no place on a logarithmic axis. They become NaN on
      // either kind of axis, instead of being drawn as points at the bottom.
      const found = points.map(([time, hertz]) => [time, hertz > 0 ? hertz : Number.NaN] as const)
      const toPixels = (time: number, hertz: number) => ({
        x: plot.x + ((time - start) / (end - start)) * plot.width,
        y: plot.y + (1 - ((logX ? Math.log(hertz) : hertz) - low) / (high - low)) * plot.height,
      })
      strokePoints(context, found, toPixels, gap)
    }
  })
}

type Texts = {
  readonly axis: Axis
  readonly scale: AmplitudeScale
  readonly unit: string
  readonly colorRange: Span
  readonly timeAt: (share: number) => number
  readonly frequencyAt: (share: number) => number
}

function drawTexts({ context, height }: Surface, plot: Area, texts: Texts): void {
  const { axis, scale, unit, colorRange, timeAt, frequencyAt } = texts
  const right = plot.x + plot.width
  const bottom = plot.y + plot.height
  context.fillStyle = CHART_COLORS.text
  const measure = scale === "db" ? "dB" : "Linear Density"
  context.fillText(`频率 / Hz · ${axis.toUpperCase()} · ${measure}`, plot.x, 18)
  for (let step = 0; step <= 4; step++) {
    const share = step / 4
    // The last argument is the greatest width: longer numbers are squeezed to fit left of the
    // plot.
    context.fillText(formatTickNumber(frequencyAt(share)), 5, bottom - share * plot.height + 4, plot.x - 10)
    // The label at the right end is moved left, to begin 48 pixels before the edge, so that it
    // does not run out of the plot.
    const x = Math.min(plot.x + share * plot.width, right - 48)
    context.fillText(`${formatTickNumber(timeAt(share))} s`, x, bottom + 17)
  }
  for (let column = 0; column < COLOR_BAR; column++) {
    // Dividing by one less than the width lets the bar include both ends of the palette, 0 in the
    // first column and 1 in the last.
    context.fillStyle = heatmapColor(heatmapIndex(column / (COLOR_BAR - 1)))
    context.fillRect(plot.x + column, bottom + 30, 1, 9)
  }
  const [low, high] = colorRange.map(formatTickNumber)
  context.fillStyle = CHART_COLORS.text
  context.fillText(`${low} → ${high} ${unit}`, 200, bottom + 39)
  context.fillText("平滑显示 · 长采样缺口留空 · 悬停读取最近窗口原值", plot.x, height - 8)
}

/**
 * Without a finite value the limits stay reversed, from Infinity to -Infinity, which widen
 * recognizes and replaces.
 */
function valueRange(values: readonly Float64Array[]): Span {
  let low = Number.POSITIVE_INFINITY
  let high = Number.NEGATIVE_INFINITY
  for (const column of values)
    for (const value of column) {
      // The logarithm of a density of 0 is -Infinity, and one such value would make the whole
      // colour range useless.
      if (!Number.isFinite(value)) continue
      if (value < low) low = value
      if (value > high) high = value
    }
  return [low, high]
}

/**
 * Makes sure the range can be divided by its length. If all values are 1, the range is 1 to 2 and
 * they take its lowest colour; if there are none, it is 0 to 1.
 */
function widen([low, high]: Span): Span {
  if (!Number.isFinite(low) || !Number.isFinite(high)) return [0, 1]
  return [low, high === low ? high + 1 : high]
}

/** But for what rounding takes. */
const isWhole = ([low, high]: Span, bounds: Span): boolean =>
  high - low > (bounds[1] - bounds[0]) * (1 - 1e-9)

/**
 * Both ends must be above 0, which the lowest frequency of a logarithmic axis ensures.
 */
function logarithms([low, high]: Span): Span {
  return [Math.log(low), Math.log(high)]
}

function exponents([low, high]: Span): Span {
  return [Math.exp(low), Math.exp(high)]
}
