// A signal's spectrum over time or over the throttle: blue and dark where it is quiet, red and light where not.
import { clamp } from "../../../../basics/numbers"
import type { HeatColumn, SignalSpectrum } from "../../../../contracts/pidAnalysis"
import type { AmplitudeScale } from "../../../../contracts/spectrum"
import { isFromKeys, pointWithKeys } from "../../../../ui/charts/keyPointer"
import { CHART_COLORS } from "../../../../ui/charts/palette"
import {
  type Area,
  clipped,
  MarkLayer,
  pointerPosition,
  setupCanvas,
  tooltipMark,
} from "../../../../ui/charts/surface"
import { psdDisplayValue } from "../../../engine/spectrumValues"
import { densityLabel } from "./pidCharts"

/**
 * What painting, labelling and the pointer text share. `layOut` computes it once for each
 * rendering, so colours, labels and the text under the pointer agree.
 */
type HeatMap = {
  /** Only those with samples. Their spectra are in the scale that is shown. */
  readonly columns: readonly HeatColumn[]
  readonly start: number
  readonly end: number
  readonly axisName: string
  readonly axisUnit: string
  /** The highest frequency. */
  readonly top: number
  readonly low: number
  readonly high: number
  readonly unit: string
}

/**
 * The plot ends at 30 + 225 = 255 and the lowest label has its baseline 42 below, at 297, so the
 * height must stay above that.
 */
export const HEATMAP_HEIGHT = 310
const TICKS = [0, 0.25, 0.5, 0.75, 1]

/**
 * Draws the cells first, then the labels, and last sets up the pointer marks on the finished
 * picture.
 */
export function renderPidHeatmap(
  canvas: HTMLCanvasElement,
  spectrum: SignalSpectrum,
  kind: "time" | "throttle",
  scale: AmplitudeScale,
): void {
  const surface = setupCanvas(canvas)
  const { context } = surface
  const map = layOut(spectrum, kind, scale)
  // Leaves 65 on the left for the frequency labels and 20 on the right.
  const plot = { x: 65, y: 30, width: surface.width - 85, height: 225 }
  // Set before the early return, so that an empty map reports 0.
  canvas.dataset.heatRows = String(map.columns.length)
  canvas.title = ""
  context.fillStyle = CHART_COLORS.text
  if (!map.columns.length) {
    context.fillText("没有可用油门分箱数据", plot.x, 60)
    return
  }
  // Clipping is needed because a cell may be widened to one pixel and is drawn one pixel too tall.
  clipped(context, plot, () => paintCells(context, plot, map))
  paintLabels(context, plot, map)
  const marks = new MarkLayer(surface)
  pointWithKeys(surface, plot, marks)
  // Assigned as a property, so a new rendering replaces the handler of the one before. The
  // vertical share is turned round because pixels count downwards and frequencies upwards.
  canvas.onpointermove = event => {
    const { x, y } = pointerPosition(surface, event)
    canvas.title = describe(map, (x - plot.x) / plot.width, 1 - (y - plot.y) / plot.height)
    // The browser shows a title to the mouse alone.
    marks.show(isFromKeys(event) ? [tooltipMark(surface, [canvas.title], { x, top: plot.y + 8 })] : [])
  }
}

function layOut(spectrum: SignalSpectrum, kind: "time" | "throttle", scale: AmplitudeScale): HeatMap {
  const { heat, throttle, throttleRange } = spectrum
  const { min, max } = throttleRange
  // A throttle bin has only its middle value. Twenty bins from 0 to 100 give a half width of 2.5,
  // so the bin at 12.5 spans 10 to 15.
  const halfBin = (max - min) / throttle.length / 2
  const entries =
    kind === "time"
      ? heat
      : throttle.map(bin => ({ ...bin, start: bin.value - halfBin, end: bin.value + halfBin }))
  // Conversion to the shown scale happens here, before the extremes are taken, so that colours
  // spread evenly over the displayed values.
  const columns = entries
    .filter(({ count }) => count > 0)
    .map(column => ({ ...column, psd: column.psd.map(density => psdDisplayValue(density, scale)) }))
  // Takes the ends from the unfiltered data, so empty stretches at either end keep their place on
  // the axis.
  const axis =
    kind === "time"
      ? { start: heat[0]?.start ?? 0, end: heat.at(-1)?.end ?? 1, axisName: "时间", axisUnit: "s" }
      : { start: min, end: max, axisName: "油门", axisUnit: throttleRange.unit || "%" }
  // Silence may be minus infinity in dB; counting it would ruin the colour range.
  const levels = columns.map(({ psd }) => psd.filter(Number.isFinite))
  return {
    columns,
    ...axis,
    top: spectrum.rate / 2,
    low: Math.min(...levels.map(values => Math.min(...values))),
    high: Math.max(...levels.map(values => Math.max(...values))),
    unit: densityLabel(scale, spectrum.unit),
  }
}

function paintCells(
  context: CanvasRenderingContext2D,
  plot: Area,
  { columns, start, end, low, high }: HeatMap,
): void {
  // The `|| 1` avoids a division by zero when start and end are equal.
  const toPixel = (value: number) => plot.x + ((value - start) / (end - start || 1)) * plot.width
  for (const column of columns) {
    const left = toPixel(column.start)
    const width = Math.max(1, toPixel(column.end) - left)
    const height = plot.height / column.psd.length
    column.psd.forEach((level, bin) => {
      // Levels that are not finite stay unpainted, like a gap.
      if (!Number.isFinite(level)) return
      const share = clamp((level - low) / (high - low || 1), 0, 1)
      // The lowest level is hue 240 at 25% lightness, the highest hue 0 at 60%; one halfway is hue
      // 120 at 42.5%.
      context.fillStyle = `hsl(${240 - 240 * share} 75% ${25 + 35 * share}%)`
      // Bin 0 lies at the bottom. The extra pixel overlaps the bin below and hides seams from
      // fractional heights.
      context.fillRect(left, plot.y + plot.height - (bin + 1) * height, width, height + 1)
    })
  }
}

function paintLabels(context: CanvasRenderingContext2D, plot: Area, map: HeatMap): void {
  const bottom = plot.y + plot.height
  context.fillText("频率 / Hz", 5, 18)
  for (const share of TICKS) {
    context.fillText((share * map.top).toFixed(1), 5, bottom - share * plot.height + 4)
    const label = (map.start + share * (map.end - map.start)).toFixed(1)
    // Each label moves left by its own share of its width: the first begins at the left edge, the
    // last ends at the right edge.
    context.fillText(label, plot.x + share * (plot.width - context.measureText(label).width), bottom + 18)
  }
  const levels = `${map.low.toFixed(2)} → ${map.high.toFixed(2)} ${map.unit}`
  context.fillText(`${map.axisName} / ${map.axisUnit} · ${levels}`, plot.x, bottom + 42)
}

/** `across` and `up` are shares of the plot. */
function describe({ columns, start, end, top, axisUnit, unit }: HeatMap, across: number, up: number): string {
  const value = start + across * (end - start)
  // Both ends count, so a value on a shared edge belongs to the earlier column. In a gap the list
  // is empty and the level undefined.
  const levels = columns.find(column => value >= column.start && value <= column.end)?.psd ?? []
  // With 100 bins up to 200 Hz, a pointer halfway up gives bin 50, shown as 100 Hz. At the very
  // top the index equals the length, which also reads as no sample.
  const bin = Math.floor(up * levels.length)
  const level = levels[bin]
  if (level === undefined) return "此区间无采样"
  return `${value.toFixed(2)} ${axisUnit} · ${((bin * top) / levels.length).toFixed(2)} Hz · ${level.toFixed(3)} ${unit}`
}
