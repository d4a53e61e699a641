// The data browser as a tab: its controls, and the chart of the chosen fields.
import "./data.css"
import { sameItems } from "../../../basics/records"
import { paletteColor } from "../../../ui/charts/palette"
import { type ChartSeries, SeriesChart, type SeriesChartView } from "../../../ui/charts/SeriesChart"
import type { ChartCanvas } from "../../../ui/charts/surface"
import type { ScreenEvents } from "../../../ui/screen"
import type { ReviewFrame, ReviewTab } from "../ReviewTab"
import { DataBrowser, type DataState } from "./DataBrowser"
import { dataPage, SERIES_CANVAS } from "./dataMarkup"
import { PRESETS, presetFields, seriesId, withField } from "./fieldChoice"

/**
 * Joins a DataBrowser, which holds the state and asks for the data, to the markup of dataPage and
 * to the chart on the canvas. An event calls the browser, the browser replaces its state and asks
 * the frame to redraw, draw turns that state into markup, and drawn then paints the curves.
 * Entering the tab starts both fetches, and leaving it makes answers still under way count for
 * nothing. The zoom and alignment buttons bypass this path and act on the canvas directly.
 */
const CHART_ACTIONS: Readonly<Record<string, (canvas: ChartCanvas) => void>> = {
  "series-zoom-in": canvas => canvas.lrZoom?.(0.5),
  "series-zoom-out": canvas => canvas.lrZoom?.(2),
  "series-auto": canvas => canvas.lrAuto?.(),
  "series-align": canvas => canvas.lrAlign?.(),
}

export function createDataTab(frame: ReviewFrame): ReviewTab {
  const browser = new DataBrowser(frame)
  let seriesView: SeriesChartView = {}
  let drawnFrom: readonly unknown[] = []
  return {
    reset: () => browser.reset(),
    rangeChanged: () => {
      // Set before forgetRange, which asks for a redraw: that redraw must already find the new
      // view. As a new object it also differs from the one in drawnFrom.
      seriesView = {}
      browser.forgetRange()
    },
    pointAt: evidence => browser.pointAt(evidence),
    enter: () => {
      // Without a summary there are no groups to ask about. The two loads run side by side and
      // show their own errors, so neither is awaited. Both take their defaults from the state,
      // which is how a field set by pointAt gets fetched.
      if (!frame.review.getSnapshot().summary) return
      void browser.loadSelectedSeries()
      void browser.loadRawTablePage()
    },
    leave: () => {
      browser.abandon()
      drawnFrom = []
    },
    draw: ({ groups }) => dataPage(groups, browser.state),
    drawn: (root, anew = false) => {
      const canvas = root.querySelector<ChartCanvas>(`#${SERIES_CANVAS}`)
      if (!canvas) return
      const { selectedSeries, seriesData, seriesColors, zeroAtStart: zero, scientific } = browser.state
      const source = [
        canvas,
        root.clientWidth,
        selectedSeries,
        seriesData,
        seriesColors,
        zero,
        scientific,
        seriesView,
      ]
      // The browser replaces changed parts of its state and keeps the others, so unrelated changes
      // such as a search leave these items as they were and the chart is not painted again.
      if (!anew && sameItems(source, drawnFrom)) return
      drawnFrom = source
      SeriesChart(canvas, chartSeries(browser.state), seriesView, { ...frame.timeRange(), zero, scientific })
    },
    on: { ...fieldEvents(browser), ...chartEvents(browser, frame), ...tableEvents(browser, frame) },
  }
}

function chartSeries({ selectedSeries, seriesData, seriesColors }: DataState): readonly ChartSeries[] {
  // A chosen field without an answer yet is left out, so after forgetRange the chart gets no
  // curves until new ones arrive. The order is that of the selection.
  return selectedSeries.map(seriesId).flatMap(id => {
    const series = seriesData.get(id)
    return series ? [{ ...series, id, color: seriesColors.get(id) ?? paletteColor(0) }] : []
  })
}

function fieldEvents(browser: DataBrowser): ScreenEvents {
  // The id is the JSON text that seriesId wrote, so parsing gives back the key and field. The
  // whole new selection is then fetched, not just the ticked field.
  const tick = (id: string, ticked: boolean) =>
    browser.loadSelectedSeries(withField(browser.state.selectedSeries, JSON.parse(id), ticked))
  return {
    "input #lr-field-search": ({ value = "" }) =>
      browser.change({ fieldSearch: value, foldedGroups: new Set() }),
    "click [data-branch]": ({ dataset }) => browser.toggleGroup(dataset.branch ?? ""),
    "change [data-plot]": ({ dataset, checked = false }) => tick(dataset.plot ?? "", checked),
    "click [data-remove]": ({ dataset }) => tick(dataset.remove ?? "", false),
    "click [data-preset]": ({ dataset }) =>
      browser.loadSelectedSeries(
        presetFields(browser.groups, PRESETS[Number(dataset.preset)]?.messages ?? []),
      ),
    "click #lr-clear-fields": () => browser.loadSelectedSeries([]),
  }
}

function chartEvents(browser: DataBrowser, frame: ReviewFrame): ScreenEvents {
  return {
    "click [data-chart]": button => {
      const canvas = button.closest(".card")?.querySelector("canvas")
      if (canvas) CHART_ACTIONS[button.dataset.chart ?? ""]?.(canvas)
    },
    "click #lr-series-picture": () => frame.runWithStatus(() => frame.exportCanvasPng(SERIES_CANVAS)),
    "change #lr-scientific": ({ checked = false }) => browser.change({ scientific: checked }),
    "change #lr-zero": ({ checked = false }) => browser.change({ zeroAtStart: checked }),
    "input [data-color-of]": ({ dataset, value = "" }) =>
      browser.change({ seriesColors: new Map(browser.state.seriesColors).set(dataset.colorOf ?? "", value) }),
  }
}

function tableEvents(browser: DataBrowser, frame: ReviewFrame): ScreenEvents {
  // Reads the group and the time range at the moment of the click. No page goes along, so the
  // export does not depend on the page being shown.
  const exportTable = async () =>
    frame.saveText("-data.csv", await frame.review.exportTable(browser.state.tableType, frame.timeRange()))
  // The pager continues the table that is on screen, whose key may differ from tableType while
  // another answer is awaited. A newly picked type starts at page 0.
  return {
    "change #lr-table-type": ({ value }) => browser.loadRawTablePage(value, 0),
    "click [data-pager]": ({ dataset }) =>
      browser.loadRawTablePage(browser.state.table?.key, Number(dataset.page)),
    "click #lr-export-table": () => frame.runWithStatus(exportTable),
  }
}
