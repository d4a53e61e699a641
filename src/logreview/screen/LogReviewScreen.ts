// The log review as a page: opens files, shows how far they are, holds the time range, and shows one tab. What
// the user has chosen stays while other pages are shown; only another log resets it.
import { clamp } from "../../basics/numbers"
import "./logReview.css"
import { errorText } from "../../basics/errorText"
import type { FieldReference, LogReviewState, TimeRange } from "../../contracts/logReview"
import type { PageView } from "../../contracts/pages"
import type { NoiseVehicle } from "../../contracts/tuning"
import { createScreen, html, pageHead, tabs } from "../../ui/kit"
import type { ScreenEvents } from "../../ui/screen"
import { createLoggingSettingsCard, type FftLogging } from "./fft/loggingSettingsCard"
import { FieldHelp } from "./fieldHelp/fieldHelp"
import { fileActions, fileLine, noLog, rangeForm, statusLine } from "./frameMarkup"
import type { LogReviewController } from "./LogReviewController"
import type { ReviewFrame, ReviewTab } from "./ReviewTab"
import { LOG_REVIEW_TABS, type TabEntry } from "./tabs"
import { aroundEvidence, checkRange, pan, wholeLog, zoomIn } from "./timeWindow"

/** The findings of the report lead here. Its chart zooms by itself, without a new range. */
const DATA_TAB = "data"

export type LogReviewHost = {
  readonly logRecording?: FftLogging
  readonly vehicle?: NoiseVehicle | undefined
  readonly saveText: (name: string, text: string) => void
  readonly savePicture: (name: string, picture: Blob) => Promise<void>
}

export function createLogReviewScreen(
  review: LogReviewController,
  host: LogReviewHost,
  entries: readonly TabEntry[] = LOG_REVIEW_TABS,
): PageView {
  let pageMessage = ""
  let timeRange: TimeRange = { start: 0, end: 1 }
  let cursorTime = 0
  let stateKey = ":empty"
  let page: HTMLElement | undefined
  /** Typed into the range form, but not yet applied. */
  const drafts = new Map<string, string>()
  const help = new FieldHelp()
  const loggingCard = createLoggingSettingsCard(host.logRecording, () => screen.redraw())

  const duration = () => review.getSnapshot().summary?.duration ?? 0
  const logFileStem = () => review.getSnapshot().fileName.replace(/\.(bin|log)$/i, "")
  const setRange = (range: TimeRange) => {
    timeRange = range
    drafts.clear()
    for (const { tab } of offered) tab.rangeChanged?.()
  }

  const frame: ReviewFrame = {
    review,
    vehicle: host.vehicle,
    timeRange: () => timeRange,
    applyTimeRange: range => {
      setRange(checkRange(range, duration()))
      cursorTime = clamp(cursorTime, range.start, range.end)
      review.clearSpectrum()
      active().enter?.()
      screen.redraw()
    },
    cursorTime: () => cursorTime,
    moveCursor: time => {
      cursorTime = time
    },
    showTab: id => {
      switchTab(id)
      active().enter?.()
      screen.redraw()
    },
    seekToEvidence: evidence => {
      // The tab first: the report would start anew on the range that is only meant for a look at the data.
      switchTab(DATA_TAB)
      for (const { tab } of offered) tab.pointAt?.(evidence)
      const range = aroundEvidence(evidence, duration())
      cursorTime = evidence.start ?? range.start
      frame.applyTimeRange(range)
      page?.closest("main")?.scrollTo({ top: 0 })
    },
    showPageError: error => {
      pageMessage = errorText(error, String(error))
      screen.redraw()
    },
    runWithStatus: async action => {
      pageMessage = ""
      try {
        await action()
      } catch (error) {
        frame.showPageError(error)
      }
      screen.redraw()
    },
    redraw: () => screen.redraw(),
    saveText: (suffix, text) => host.saveText(logFileStem() + suffix, text),
    saveFile: (name, text) => host.saveText(name, text),
    exportCanvasPng: async (id, name = id) => {
      const canvas = page?.querySelector(`canvas#${id}`)
      if (!(canvas instanceof HTMLCanvasElement)) return
      const picture = await new Promise<Blob | null>(resolve => canvas.toBlob(resolve, "image/png"))
      if (picture) await host.savePicture(`${logFileStem()}-${name}.png`, picture)
    },
  }

  const offered = entries.map(({ id, label, make }) => ({ id, label, tab: make(frame) }))
  let activeTab = offered[0]?.id ?? ""
  const active = (): ReviewTab => (offered.find(({ id }) => id === activeTab) ?? offered[0])?.tab ?? NO_TAB

  /** Another file, or another status of it. Followed for good, since a log also loads behind other pages. */
  const followLog = () => {
    const state = review.getSnapshot()
    const key = `${state.fileName}:${state.status}`
    if (key === stateKey) return
    stateKey = key
    help.close()
    pageMessage = ""
    setRange(
      state.importPlan?.range ?? (state.summary ? wholeLog(state.summary.duration) : { start: 0, end: 1 }),
    )
    cursorTime = timeRange.start
    for (const { tab } of offered) tab.reset(state)
    // Not at once: the controller is about to start the log's first spectrum itself.
    queueMicrotask(() => {
      if (page && key === stateKey) active().enter?.()
    })
  }
  review.subscribe(followLog)

  const switchTab = (id: string) => {
    help.close()
    active().leave?.()
    activeTab = id
  }
  const tabEvents: ScreenEvents = Object.fromEntries(
    offered
      .flatMap(({ tab }) => Object.keys(tab.on))
      .map(name => [name, (element, event) => active().on[name]?.(element, event)]),
  )
  const moveRange = (move: () => TimeRange) => frame.runWithStatus(() => frame.applyTimeRange(move()))
  const showHelp = (target?: FieldReference) =>
    frame.runWithStatus(() => help.open(review.getSnapshot().summary, target))
  const actions: Readonly<Record<string, () => void>> = {
    "open-log": () => page?.querySelector<HTMLInputElement>("#lr-file")?.click(),
    "field-guide": () => showHelp(),
    close: () => review.close(),
    cancel: () => review.cancel(),
    "reset-range": () => moveRange(() => wholeLog(duration())),
    "zoom-in": () => moveRange(() => zoomIn(timeRange, duration(), cursorTime)),
    "pan-left": () => moveRange(() => pan(timeRange, duration(), -1)),
    "pan-right": () => moveRange(() => pan(timeRange, duration(), 1)),
  }

  const screen = createScreen({
    follow: [loggingCard, review],
    draw: () => {
      const state: LogReviewState = review.getSnapshot()
      const { summary } = state
      return html`
        <div class="log-review" tabindex="-1">
          ${pageHead("日志解析", "LOG REVIEW", "", html`${fileLine(state)}<div class="actions">${fileActions(state)}</div>`)}
          <div class="lr-tabs">${tabs("日志解析子页面", offered, activeTab)}${statusLine(state, pageMessage)}</div>
          ${activeTab === "fft" && loggingCard.draw()}
          ${summary && rangeForm(summary, timeRange, drafts, activeTab !== DATA_TAB)}
          <div class="lr-body" id="lr-body-${activeTab}">
            ${summary ? active().draw(summary) : [noLog(state), active().drawWithoutLog?.()]}
          </div>
        </div>`
    },
    drawn: root => active().drawn?.(root),
    shown: root => {
      page = root
      active().enter?.()
      const size = new ResizeObserver(() => active().drawn?.(root))
      size.observe(root)
      // A canvas writes in whatever font is there, and does not change its mind when the right one arrives.
      const rewriteCharts = () => active().drawn?.(root, true)
      document.fonts.addEventListener("loadingdone", rewriteCharts)
      return () => {
        size.disconnect()
        document.fonts.removeEventListener("loadingdone", rewriteCharts)
        active().leave?.()
        help.close()
        page = undefined
      }
    },
    on: {
      ...tabEvents,
      "click #lr-logging-write": loggingCard.write,
      "click [data-lr]": element => actions[element.dataset.lr ?? ""]?.(),
      "click .lr-tabs [data-tab]": element => frame.showTab(element.dataset.tab ?? activeTab),
      "click [data-field-help]": element => showHelp(JSON.parse(element.dataset.fieldHelp ?? "")),
      "click .pager button": element =>
        element.closest(".card")?.querySelector(".table")?.scrollTo({ top: 0 }),
      "change #lr-file": element => {
        const [file] = element.files ?? []
        if (file) void review.open(file)
        // So that the same file can be chosen again.
        if (element instanceof HTMLInputElement) element.value = ""
      },
      "input #lr-range [name]": element => {
        drafts.set(element.getAttribute("name") ?? "", element.value ?? "")
      },
      "submit #lr-range": (form, event) => {
        event.preventDefault()
        const values = new FormData(form as HTMLElement as HTMLFormElement)
        moveRange(() => ({ start: Number(values.get("start")), end: Number(values.get("end")) }))
      },
      "dragover .log-review": (element, event) => {
        if (!(event instanceof DragEvent) || !event.dataTransfer?.types.includes("Files")) return
        event.preventDefault()
        element.dataset.drop = ""
      },
      "dragleave .log-review": (element, event) => {
        const target = event instanceof DragEvent ? event.relatedTarget : null
        if (!(target instanceof Node && element.contains(target))) delete element.dataset.drop
      },
      "drop .log-review": (element, event) => {
        delete element.dataset.drop
        const [file] = (event instanceof DragEvent && event.dataTransfer?.files) || []
        event.preventDefault()
        if (file) void review.open(file)
      },
    },
  })
  return screen
}

const NO_TAB: ReviewTab = { reset: () => {}, draw: () => html``, on: {} }
