// The cards of one drawing of an analysis. Each chart is noted as its card is made, and painted later, once its
// canvas stands in the page and can be seen: a page may have a hundred charts in closed cards.
import type { TimeRange } from "../../../contracts/logReview"
import { type ChartTrace, LineChart } from "../../../ui/charts/LineChart"
import { nearestPoint } from "../../../ui/charts/surface"
import { button, type Content, card, foldCard, html, type Markup } from "../../../ui/kit"
import { formatNumber, legend, note } from "./pieces"

export type ChartAxes = {
  readonly yLabel?: string
  readonly xLabel?: string
  /** Of the x axis. Without them it is the analysed time. */
  readonly bounds?: TimeRange
}

type Paint = (canvas: HTMLCanvasElement) => void

export class AnalysisSheet {
  readonly #range: TimeRange
  readonly #openFolds: ReadonlySet<string> | undefined
  readonly #charts = new Map<string, Paint>()
  readonly #paintedWidths = new WeakMap<HTMLCanvasElement, number>()

  /** With `openFolds`, every card folds, and is closed unless its title is among them. */
  constructor(range: TimeRange, openFolds?: ReadonlySet<string>) {
    this.#range = range
    this.#openFolds = openFolds
  }

  card(title: string, body: Content, aside?: Content): Markup {
    if (!this.#openFolds)
      return card({ title, aside, className: "lr-sheet", attributes: { "data-row": title } }, body)
    const open = this.#openFolds.has(title)
    return html`<div class="lr-sheet lr-pid-fold" data-row="${title}">${foldCard({ key: title, title, open, aside }, body)}</div>`
  }

  chart(title: string, traces: readonly ChartTrace[], axes: ChartAxes = {}): Markup {
    if (!traces.some(({ points }) => points.length)) return note("此区间没有足够数据。")
    const { yLabel = "", xLabel = "时间 / s", bounds = this.#range } = axes
    const id = this.#register(canvas => {
      const xUnit = xLabel.split(" / ").at(-1) ?? ""
      const { at } = LineChart(canvas, traces, {
        start: bounds.start,
        end: bounds.end,
        yLabel,
        xLabel,
        xUnit,
      })
      const showTooltip = canvas.onpointermove
      canvas.onpointermove = event => {
        showTooltip?.call(canvas, event)
        canvas.nextElementSibling?.replaceChildren(readOut(traces, at(event.clientX)))
      }
    })
    const names = traces.map(trace => `${nameOf(trace)}${trace.unit ? ` [${trace.unit}]` : ""}`)
    const below = html`<p class="lr-read-out" id="${id}-hover" data-island></p>`
    return this.card(title, [legend(names), canvasOf(id, title, 260), below], exportButton(id))
  }

  /** A chart that paints itself. */
  picture(title: string, height: number, paint: Paint): Markup {
    const id = this.#register(paint)
    return this.card(title, canvasOf(id, title, height), exportButton(id))
  }

  /** Leaves what is painted already, unless `anew`. */
  paint(root: HTMLElement, anew = false): void {
    for (const canvas of root.querySelectorAll("canvas")) {
      const paint = this.#charts.get(canvas.id)
      if (!paint || canvas.closest("details:not([open])")) continue
      if (!anew && this.#paintedWidths.get(canvas) === canvas.clientWidth) continue
      paint(canvas)
      this.#paintedWidths.set(canvas, canvas.clientWidth)
    }
  }

  #register(paint: Paint): string {
    const id = `lr-extra-chart-${this.#charts.size}`
    this.#charts.set(id, paint)
    return id
  }
}

function canvasOf(id: string, title: string, height: number): Markup {
  return html`<canvas id="${id}" data-island data-height="${height}" role="img" aria-label="${title}"></canvas>`
}

function exportButton(id: string): Markup {
  return button("导出 PNG", { look: "bare", icon: "picture", "data-extra-image": id })
}

function nameOf({ label, id }: ChartTrace): string {
  return label ?? id ?? ""
}

function readOut(traces: readonly ChartTrace[], x: number): string {
  const values = traces.map(trace => {
    const nearest = nearestPoint(trace.points, x)
    return nearest ? `${nameOf(trace)}: ${formatNumber(nearest[1])}` : ""
  })
  return [formatNumber(x), ...values].join(" · ")
}
