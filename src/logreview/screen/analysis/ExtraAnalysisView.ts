// What the tabs for hardware, compass and PID have in common. Each asks the worker one question whenever it is
// shown, or its range or one of its choices has changed, and shows the answer as cards. An answer that comes
// after the user has moved on is dropped.
import "./analysis.css"
import { errorText } from "../../../basics/errorText"
import { Turns } from "../../../basics/Turns"
import type { LogReviewState, TimeRange } from "../../../contracts/logReview"
import { button, type Content, html, type Markup, type ScreenEvents } from "../../../ui/kit"
import type { ReviewFrame, ReviewTab } from "../ReviewTab"
import { AnalysisSheet } from "./AnalysisSheet"
import { analysisJson, formatNumber } from "./pieces"

export type Analysis<Result> = {
  /** The tab's id, which also names its files. */
  readonly id: string
  readonly title: string
  /** Its cards are closed until the user opens them. */
  readonly folds?: boolean
  readonly analyze: (range: TimeRange) => Promise<Result>
  /** There is no result while the worker is at it, or after it has failed. */
  readonly draw: (result: Result | undefined, sheet: AnalysisSheet) => Content
  readonly reset?: (state: LogReviewState) => void
  readonly on?: ScreenEvents
}

export class ExtraAnalysisView<Result> {
  readonly #frame: ReviewFrame
  readonly #analysis: Analysis<Result>
  readonly #runs = new Turns()
  /** By title. They stay open while a changed setting replaces their contents. */
  readonly #openFolds = new Set<string>()
  #result: Result | undefined
  #lastResult: Result | undefined
  #busy = false
  #failure = ""
  /** Kept until something of it changes: the page is also drawn for the progress of other work. */
  #drawing: { readonly markup: Markup; readonly sheet: AnalysisSheet } | undefined

  constructor(frame: ReviewFrame, analysis: Analysis<Result>) {
    this.#frame = frame
    this.#analysis = analysis
  }

  get result(): Result | undefined {
    return this.#result
  }

  /** Of this log, even while the next one is awaited: the controls keep their choices by it. */
  get lastResult(): Result | undefined {
    return this.#lastResult
  }

  get tab(): ReviewTab {
    const { id, on, reset } = this.#analysis
    return {
      reset: state => {
        this.#drop()
        this.#lastResult = undefined
        reset?.(state)
      },
      enter: () => void this.run(),
      leave: () => this.#drop(),
      draw: () => {
        this.#drawing ??= this.#draw()
        return this.#drawing.markup
      },
      drawn: (root, anew) => this.#drawing?.sheet.paint(root, anew),
      on: {
        "click [data-extra=run]": () => void this.run(),
        "click [data-extra=json]": () => this.#exportJson(),
        "click [data-extra-image]": ({ dataset: { extraImage: chart = "" } }) =>
          this.#frame.runWithStatus(() => this.#frame.exportCanvasPng(chart, `${id}-${chart}`)),
        "toggle .lr-pid-fold > details": fold => this.#noteFold(fold),
        ...on,
      },
    }
  }

  async run(): Promise<void> {
    this.#drop()
    if (!this.#frame.review.getSnapshot().summary) return
    const isCurrent = this.#runs.join()
    this.#busy = true
    this.redraw()
    try {
      const result = await this.#analysis.analyze({ ...this.#frame.timeRange() })
      if (!isCurrent()) return
      this.#result = result
      this.#lastResult = result
    } catch (error) {
      if (!isCurrent()) return
      this.#failure = errorText(error, String(error))
    }
    this.#busy = false
    this.redraw()
  }

  /** After a change that needs no new answer. */
  redraw(): void {
    this.#drawing = undefined
    this.#frame.redraw()
  }

  #drop(): void {
    this.#runs.begin()
    this.#result = undefined
    this.#busy = false
    this.#failure = ""
    this.#drawing = undefined
  }

  #draw() {
    const { title, folds, draw } = this.#analysis
    const range = this.#frame.timeRange()
    const sheet = new AnalysisSheet(range, folds ? this.#openFolds : undefined)
    const { fileName } = this.#frame.review.getSnapshot()
    const markup = html`
      <div class="lr-analysis" aria-busy="${String(this.#busy)}">
        <header class="lr-analysis-head">
          <h2>${title}</h2>
          <p class="hint">共用当前日志 · ${fileName} · ${formatNumber(range.start)}–${formatNumber(range.end)} s</p>
          <p class="lr-analysis-status" role="status" data-tone="${this.#failure ? "warning" : "pending"}">${this.#failure || (this.#busy && "正在分析…")}</p>
          <div class="actions">
            ${button("重新分析", { icon: "reload", "data-extra": "run", disabled: this.#busy })}
            ${button("导出分析 JSON", { icon: "download", "data-extra": "json", disabled: !this.#result })}
          </div>
        </header>
        ${draw(this.#result, sheet)}
      </div>`
    return { markup, sheet }
  }

  #noteFold(fold: HTMLElement): void {
    const title = fold.dataset.fold ?? ""
    if (fold.hasAttribute("open")) this.#openFolds.add(title)
    else this.#openFolds.delete(title)
    this.#frame.redraw()
  }

  #exportJson(): void {
    if (!this.#result) return
    const file = this.#frame.review.getSnapshot().fileName
    const text = analysisJson({ file, range: this.#frame.timeRange(), analysis: this.#result })
    this.#frame.saveText(`-${this.#analysis.id}.json`, text)
  }
}
