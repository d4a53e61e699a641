// The FFT tab: vibration before and after the filters, over frequency and over time, and the noise in it.

import { rounded } from "../../../basics/numbers"
import { sameItems } from "../../../basics/records"
import type { SpectrumReply } from "../../../contracts/logReview"
import type { AmplitudeScale, Axis, FilterStage } from "../../../contracts/spectrum"
import { parseValueText } from "../../../parameters/values"
import type { SpectrogramView } from "../../../ui/charts/SpectrogramPlot"
import type { ChartCanvas } from "../../../ui/charts/surface"
import { html } from "../../../ui/kit"
import type { EventElement } from "../../../ui/screen"
import { spectrumCsv } from "../../engine/spectrumValues"
import { NoisePanel } from "../noise/NoisePanel"
import type { ReviewFrame, ReviewTab } from "../ReviewTab"
import { drawFftCharts } from "./drawFftCharts"
import { fftPage } from "./fftMarkup"
import { AXES, type FftSettings, FIRST_SETTINGS, settingsForLog, toggled, wantsSpectrum } from "./fftSettings"

/**
 * Holds the settings and heat map views of the FFT tab in a closure and passes them to the page
 * markup and the charts, while the spectrum itself stays in the review. Settings that only affect
 * the display are changed and redrawn; another sensor or window also clears the spectrum, which
 * then has to be computed again. Entering the tab computes one if wantsSpectrum asks for it. A
 * NoisePanel is embedded: it is mounted, drawn and left along with the tab, adds its events, and
 * its choices go into each computation.
 */
export function createFftTab(frame: ReviewFrame): ReviewTab {
  const { review } = frame
  let settings = FIRST_SETTINGS
  let views: readonly [SpectrogramView, SpectrogramView] = [{}, {}]
  let seenResult: SpectrumReply | undefined
  /** What the charts were last drawn from: they are only drawn anew when something of it has changed. */
  let drawnFrom: readonly unknown[] = []

  const change = (changed: Partial<FftSettings>) => {
    settings = { ...settings, ...changed }
    frame.redraw()
  }
  /** Another source makes the old spectrum wrong. The user asks for the next one. */
  const changeSource = (changed: Partial<FftSettings>) => {
    // Cleared before the change asks for a redraw, so that the old spectrum is not drawn under the
    // new settings.
    review.clearSpectrum()
    change(changed)
  }
  // Refers to noise, which is declared on the next line and in turn receives compute. This works
  // because the body runs only when called, after both exist; calling it earlier would throw.
  // Settings, range and choices are read at the time of the call.
  const compute = () => review.fft(settings.sensor, { ...frame.timeRange() }, settings.window, noise.choices)
  const noise: NoisePanel = new NoisePanel(frame, compute)
  const setFrequencies = (root: HTMLElement) =>
    frame.runWithStatus(() => {
      const [minFrequency, maxFrequency] = ["#lr-freq-min", "#lr-freq-max"].map(id =>
        parseValueText(root.querySelector<HTMLInputElement>(id)?.value ?? ""),
      ) as [number, number]
      // Written as a negated condition so that NaN is refused too, since every comparison with it
      // is false. 0 to 200 passes; 50 to 50 and an infinite maximum do not. The throw comes before
      // the change, so the former limits stay in force.
      if (!(minFrequency >= 0 && maxFrequency > minFrequency && Number.isFinite(maxFrequency)))
        throw new Error("频率范围须为非负数，且最高频率大于最低频率。")
      change({ minFrequency, maxFrequency })
    })
  const actions: Readonly<Record<string, (root: HTMLElement) => void>> = {
    compute: () => frame.runWithStatus(compute),
    "export-spectrum": () =>
      frame.runWithStatus(() => {
        // Read at the click. Without a spectrum nothing is saved.
        const { fft } = review.getSnapshot()
        if (fft) frame.saveText("-fft.csv", spectrumCsv(fft))
      }),
    image: () => frame.runWithStatus(() => frame.exportCanvasPng("lr-fft-canvas")),
    "heat-zoom-in": root => eachHeatmap(root, canvas => canvas.lrZoom?.(0.5)),
    "heat-zoom-out": root => eachHeatmap(root, canvas => canvas.lrZoom?.(2)),
    "heat-auto": root => eachHeatmap(root, canvas => canvas.lrAuto?.()),
  }
  return {
    reset: state => {
      // The former settings go in along with the new log's state, so settingsForLog decides what
      // carries over.
      settings = settingsForLog(settings, state)
      views = [{}, {}]
      noise.reset()
    },
    leave: () => {
      noise.unmount()
      // On the next visit the spectrum reaches up to half its rate again.
      seenResult = undefined
      drawnFrom = []
    },
    enter: () => {
      // The range goes into the question because a spectrum from an earlier visit may still be
      // there.
      noise.mount()
      const { start, end } = frame.timeRange()
      if (wantsSpectrum(review.getSnapshot(), settings.sensor, start, end)) void compute()
    },
    draw: log => {
      // Sets the settings directly instead of through change, which would ask for another redraw
      // in the middle of drawing. A new spectrum with a rate of 1000 sets the upper limit to 500.
      const state = review.getSnapshot()
      // A measured rate is never a round number, and the field would show all its digits.
      if (state.fft && state.fft !== seenResult)
        settings = { ...settings, maxFrequency: rounded(state.fft.rate / 2, 1) }
      // Remembered so that later draws of the same spectrum leave a limit typed by the user alone.
      seenResult = state.fft
      return html`${fftPage(state, log, settings)}${noise.draw()}`
    },
    drawWithoutLog: () => noise.draw(),
    drawn: (root, anew = false) => {
      // Comes before the early return below: the panel has to be told of each draw, even when
      // there is no log or the FFT charts are unchanged.
      noise.drawn(root, settings.scale, anew)
      const { summary: log, fft } = review.getSnapshot()
      const canvases = [...root.querySelectorAll("canvas")]
      const range = frame.timeRange()
      // Includes every canvas and its width, so a replaced or resized canvas is painted again even
      // if the data is the same.
      const source = [log, fft, settings, range, views, ...canvases.flatMap(each => [each, each.clientWidth])]
      if (!log || (!anew && sameItems(source, drawnFrom))) return
      drawnFrom = source
      drawFftCharts(root, { log, fft, settings, range, views })
    },
    on: {
      ...noise.on,
      "click [data-fft]": element => actions[element.dataset.fft ?? ""]?.(pageOf(element)),
      "change #lr-sensor": ({ value = "" }) => changeSource({ sensor: value }),
      "change #lr-window": ({ value }) => changeSource({ window: Number(value) }),
      "change [data-lr-axis]": ({ dataset, checked = false }) =>
        change({ axes: toggled(settings.axes, dataset.lrAxis as Axis, checked) }),
      "change [data-lr-stage]": ({ dataset, checked = false }) =>
        change({ stages: toggled(settings.stages, dataset.lrStage as FilterStage, checked) }),
      "change #lr-onboard-fft": ({ checked = false }) => change({ onboardOverlay: checked }),
      "change #lr-scale": ({ value }) => change({ scale: value as AmplitudeScale }),
      "change #lr-frequency-scale": ({ value }) => change({ logFrequency: value === "log" }),
      "change #lr-freq-min": element => setFrequencies(pageOf(element)),
      "change #lr-freq-max": element => setFrequencies(pageOf(element)),
      "change #lr-heat-scale": ({ value }) => change({ heatScale: value as AmplitudeScale }),
      "change #lr-heat-axis": ({ value }) => change({ heatAxis: AXES.find(axis => axis === value) ?? "x" }),
      "pointermove #lr-fft-canvas": canvas => {
        const readOut = pageOf(canvas).querySelector("#lr-fft-hover")
        if (readOut) readOut.textContent = canvas.dataset.hover ?? ""
      },
    },
  }
}

/**
 * The handlers receive just the element of the event, while the inputs and canvases lie elsewhere
 * on the page, so the search starts from their common ancestor. Outside such a page it falls back
 * to the element itself.
 */
function pageOf(element: EventElement): HTMLElement {
  return element.closest<HTMLElement>(".log-review") ?? element
}

function eachHeatmap(root: HTMLElement, act: (canvas: ChartCanvas) => void): void {
  // Matches by the start of the id, so one button moves all heat maps under the root together.
  for (const canvas of root.querySelectorAll<ChartCanvas>("canvas[id^=lr-heat]")) act(canvas)
}
