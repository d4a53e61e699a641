// Fills the canvases of the FFT tab: the spectrum of each shown axis and stage, and the maps over time. Both maps
// share one range of colours, so that they can be compared at a glance.

import type { OpenedLog, SpectrumReply, TimeRange } from "../../../contracts/logReview"
import type { AmplitudeScale, Axis, SpectrumResult } from "../../../contracts/spectrum"
import { heatmapFrames } from "../../../ui/charts/heatmapCells"
import { type ChartTrace, type FrequencyMarker, LineChart } from "../../../ui/charts/LineChart"
import { formatDecimal3 } from "../../../ui/charts/numbers"
import { paletteColor } from "../../../ui/charts/palette"
import { type OverlayTrack, SpectrogramPlot, type SpectrogramView } from "../../../ui/charts/SpectrogramPlot"
import type { Span } from "../../../ui/charts/zoomSpan"
import { summarizeOnboardFftPeaks } from "../../engine/onboardFft"
import { psdDisplayValue } from "../../engine/spectrumValues"
import { AXES, type FftSettings } from "./fftSettings"

export type FftDrawing = {
  readonly log: OpenedLog
  readonly fft: SpectrumReply | undefined
  readonly settings: FftSettings
  readonly range: TimeRange
  /** Where each map is zoomed to: the main one and the comparison. */
  readonly views: readonly [SpectrogramView, SpectrogramView]
}

const POST_FILTER_DASH = [6, 4]
/** The first colours belong to the axes. */
const FIRST_TRACK_COLOR = 3

export function drawFftCharts(root: HTMLElement, drawing: FftDrawing): void {
  const { log, fft, settings, range } = drawing
  const tracks = log.onboardFft.map(
    (track, index): OverlayTrack => ({
      ...track,
      color: paletteColor(index + FIRST_TRACK_COLOR),
    }),
  )
  const overlays = settings.onboardOverlay ? tracks : []
  const isOnHeatAxis = ({ axis }: OverlayTrack) => axis === "all" || axis === settings.heatAxis
  const markers = peakMarkers(overlays, settings, range)
  const shown = shownSpectra(fft, settings)

  const spectrum = findCanvas(root, "lr-fft-canvas")
  if (spectrum) drawSpectrum(spectrum, shown, markers, drawing)
  // What the pointer read there belongs to the old picture.
  root.querySelector("#lr-fft-hover")?.replaceChildren()
  const legend = root.querySelector("#lr-fft-legend")
  if (legend) legend.textContent = legendText(shown, markers, settings.onboardOverlay)

  const heatmap = findCanvas(root, "lr-heat-canvas")
  if (fft) drawHeatmaps(root, shown, overlays.filter(isOnHeatAxis), drawing)
  else if (heatmap) LineChart(heatmap, overlays.filter(isOnHeatAxis), { ...range, yLabel: "机载 FFT / Hz" })
}

function drawSpectrum(
  canvas: HTMLCanvasElement,
  spectra: readonly SpectrumResult[],
  markers: readonly FrequencyMarker[],
  { fft, settings }: FftDrawing,
): void {
  const { scale, axes, logFrequency: logX, minFrequency, maxFrequency } = settings
  const resolution = fft?.resolution ?? 1
  const start = logX ? Math.max(resolution, minFrequency) : minFrequency
  const fastest = fft ? Math.max(fft.rate, fft.comparison?.rate ?? 0) / 2 : Number.POSITIVE_INFINITY
  const end = Math.max(start + resolution, Math.min(maxFrequency, fastest))
  const traces = spectra.flatMap(({ sensor, frequency, psd }) =>
    AXES.filter(axis => axes.has(axis)).map(
      (axis): ChartTrace => ({
        label: `${sensor.label} · ${axis.toUpperCase()}`,
        color: paletteColor(AXES.indexOf(axis)),
        dash: sensor.stage === "post" ? POST_FILTER_DASH : [],
        points: Array.from(frequency, (hertz, bin) => [hertz, psdDisplayValue(psd[axis][bin] ?? 0, scale)]),
        unit: amplitudeUnit(scale, sensor.unit),
      }),
    ),
  )
  const yLabel = fft ? amplitudeUnit(scale, fft.sensor.unit) : "仅频率标记 · 无幅值"
  LineChart(canvas, traces, { start, end, xLabel: "频率 / Hz", yLabel, logX, markers })
}

function drawHeatmaps(
  root: HTMLElement,
  shown: readonly SpectrumResult[],
  overlays: readonly OverlayTrack[],
  { fft, settings, views }: FftDrawing,
): void {
  const { heatAxis, heatScale, minFrequency: freqMin, maxFrequency: freqMax, logFrequency: logX } = settings
  const colorRange = sharedRange(shown, heatAxis, heatScale)
  const maps = [
    ["lr-heat-canvas", fft, views[0]],
    ["lr-heat-comparison", fft?.comparison, views[1]],
  ] as const
  for (const [id, result, view] of maps) {
    const canvas = findCanvas(root, id)
    if (!canvas || !result || !shown.includes(result)) continue
    const options = { freqMin, freqMax, logX, view, overlays, colorRange }
    SpectrogramPlot(canvas, result, heatAxis, heatScale, psdDisplayValue, options)
  }
}

function shownSpectra(fft: SpectrumReply | undefined, { stages }: FftSettings): readonly SpectrumResult[] {
  const spectra: readonly (SpectrumResult | undefined)[] = [fft, fft?.comparison]
  return spectra.filter(spectrum => spectrum !== undefined).filter(({ sensor }) => stages.has(sensor.stage))
}

function peakMarkers(
  tracks: readonly OverlayTrack[],
  { axes }: FftSettings,
  range: TimeRange,
): readonly FrequencyMarker[] {
  const shown = tracks.filter(({ axis }) => axis === "all" || axes.has(axis))
  return summarizeOnboardFftPeaks(shown, range).map(peak => ({
    ...peak,
    color: tracks.find(({ id }) => id === peak.id)?.color ?? paletteColor(FIRST_TRACK_COLOR),
  }))
}

function legendText(
  spectra: readonly SpectrumResult[],
  markers: readonly FrequencyMarker[],
  overlay: boolean,
): string {
  const labels = spectra.map(({ sensor }) => sensor.label).join("；")
  if (!overlay) return labels
  const peaks = markers.map(({ label, frequency }) => `${label} ${formatDecimal3(frequency)} Hz`).join("；")
  return [labels, peaks || "当前时间区间无有效机载 FFT 频率"].filter(Boolean).join(" · ")
}

/** The display value rises with the density, so the extremes of one are those of the other. */
function sharedRange(spectra: readonly SpectrumResult[], axis: Axis, scale: AmplitudeScale): Span {
  let low = Number.POSITIVE_INFINITY
  let high = Number.NEGATIVE_INFINITY
  for (const spectrum of spectra)
    for (const { psd } of heatmapFrames(spectrum))
      for (const density of psd[axis]) {
        if (density < low) low = density
        if (density > high) high = density
      }
  return [psdDisplayValue(low, scale), psdDisplayValue(high, scale)]
}

function amplitudeUnit(scale: AmplitudeScale, unit: string): string {
  return scale === "db" ? "dB" : `${unit}/√Hz`
}

function findCanvas(root: HTMLElement, id: string): HTMLCanvasElement | undefined {
  const canvas = root.querySelector(`#${id}`)
  return canvas instanceof HTMLCanvasElement ? canvas : undefined
}
