// The log review as a page: opens files, shows how far they are, and shows one tab. What the user has chosen
// stays while other pages are shown; only another log resets it.
import "./logReview.css"
import { errorText } from "../../basics/errorText"
import type { FieldReference, TimeRange } from "../../contracts/logReview"
import type { PageView } from "../../contracts/pages"
import type { NoiseVehicle } from "../../contracts/tuning"
import { createScreen, html, type Markup, pageHead, type ScreenEvents, tabs } from "../../ui/kit"
import { createLoggingSettingsCard, type FftLogging } from "./fft/loggingSettingsCard"
import { FieldHelp } from "./fieldHelp/fieldHelp"
import { fileEvents } from "./fileEvents"
import { fileActions, fileLine, noLog, rangeForm, statusLine } from "./frameMarkup"
import type { LogReviewController } from "./LogReviewController"
import { DATA_TAB, ReviewRange } from "./ReviewRange"
import type { ReviewFrame, ReviewTab } from "./ReviewTab"
import { LOG_REVIEW_TABS, type TabEntry } from "./tabs"

export type LogReviewHost = {
  readonly logRecording?: FftLogging
  readonly vehicle?: NoiseVehicle | undefined
  readonly saveText: (name: string, text: string) => void
  readonly savePicture: (name: string, picture: Blob) => Promise<void>
  /** Fails where the vehicle would notice. */
  readonly printPage: () => void
}

type OfferedTab = TabEntry & { readonly tab: ReviewTab }

export function createLogReviewScreen(
  review: LogReviewController,
  host: LogReviewHost,
  entries: readonly TabEntry[] = LOG_REVIEW_TABS,
): PageView {
  let pageMessage = ""
  let page: HTMLElement | undefined
  const range = new ReviewRange(review)
  const help = new FieldHelp()
  const loggingCard = createLoggingSettingsCard(host.logRecording, () => screen.redraw())

  const showPageError = (error: unknown) => {
    pageMessage = errorText(error, String(error))
    screen.redraw()
  }
  const runWithStatus = async (action: () => Promise<void> | void) => {
    pageMessage = ""
    try {
      await action()
    } catch (error) {
      showPageError(error)
    }
    screen.redraw()
  }
  const frame: Omit<ReviewFrame, "timeRange"> = {
    review,
    vehicle: host.vehicle,
    cursorTime: () => range.cursorTime,
    moveCursor: time => {
      range.cursorTime = time
    },
    seekToEvidence: evidence => {
      switchTab(DATA_TAB)
      for (const { tab } of offered) tab.pointAt?.(evidence)
      range.lookAt(evidence)
      activeTab.tab.rangeChanged?.()
      enterTab()
      page?.closest("main")?.scrollTo({ top: 0 })
    },
    showPageError,
    runWithStatus,
    redraw: () => screen.redraw(),
    ...fileOutputs(review, host, () => page),
  }
  const offered: readonly OfferedTab[] = entries.map(entry => ({
    ...entry,
    tab: entry.make({ ...frame, timeRange: () => range.of(entry) }),
  }))
  let activeTab = offered[0] ?? NO_TAB

  const switchTab = (id: string) => {
    help.close()
    activeTab.tab.leave?.()
    activeTab = offered.find(each => each.id === id) ?? activeTab
    range.drafts.clear()
  }
  /** A tab may fail at what it was left with, and must be shown all the same. */
  const enterTab = () => void runWithStatus(() => activeTab.tab.enter?.())
  const applyTimeRange = (wanted: TimeRange) =>
    runWithStatus(() => {
      range.choose(wanted)
      for (const { tab } of offered) tab.rangeChanged?.()
      review.clearSpectrum()
      enterTab()
    })
  const showHelp = (target?: FieldReference) =>
    runWithStatus(() => help.open(review.getSnapshot().summary, target))
  const actions: Readonly<Record<string, () => void>> = {
    "open-log": () => page?.querySelector<HTMLInputElement>("#lr-file")?.click(),
    "field-guide": () => showHelp(),
    close: () => review.close(),
    cancel: () => review.cancel(),
  }

  followLog(review, isCurrent => {
    help.close()
    pageMessage = ""
    range.reset()
    for (const { tab } of offered) {
      tab.rangeChanged?.()
      tab.reset(review.getSnapshot())
    }
    // Not at once: the controller is about to start the log's first spectrum itself.
    queueMicrotask(() => {
      if (page && isCurrent()) enterTab()
    })
  })

  const screen = createScreen({
    follow: [loggingCard, review],
    draw: () => {
      const state = review.getSnapshot()
      const { summary } = state
      return html`
        <div class="log-review" tabindex="-1">
          ${pageHead("日志解析", "LOG REVIEW", "", html`${fileLine(state)}<div class="actions">${fileActions(state)}</div>`)}
          <div class="lr-tabs">${tabs("日志解析子页面", offered, activeTab.id, `lr-body-${activeTab.id}`)}${statusLine(state, pageMessage, activeTab.steadyFlight)}</div>
          ${activeTab.id === "fft" && loggingCard.draw()}
          ${summary && rangeForm(summary, range.of(activeTab), range.drafts, activeTab.id !== DATA_TAB)}
          <div class="lr-body" id="lr-body-${activeTab.id}" role="tabpanel" aria-labelledby="tab-${activeTab.id}">
            ${summary ? activeTab.tab.draw(summary) : [noLog(state), activeTab.tab.drawWithoutLog?.()]}
          </div>
        </div>`
    },
    drawn: root => activeTab.tab.drawn?.(root),
    shown: root => {
      page = root
      enterTab()
      const size = new ResizeObserver(() => activeTab.tab.drawn?.(root))
      size.observe(root)
      // A canvas writes in whatever font is there, and does not change its mind when the right one arrives.
      const rewriteCharts = () => activeTab.tab.drawn?.(root, true)
      document.fonts.addEventListener("loadingdone", rewriteCharts)
      return () => {
        size.disconnect()
        document.fonts.removeEventListener("loadingdone", rewriteCharts)
        activeTab.tab.leave?.()
        help.close()
        page = undefined
      }
    },
    on: {
      ...tabEvents(offered, () => activeTab.tab),
      ...fileEvents(file => void review.open(file)),
      ...range.events(() => activeTab, applyTimeRange),
      "click #lr-logging-write": loggingCard.write,
      "click [data-lr]": element => actions[element.dataset.lr ?? ""]?.(),
      "click .lr-tabs [data-tab]": element => {
        switchTab(element.dataset.tab ?? "")
        enterTab()
      },
      "click [data-field-help]": element => showHelp(JSON.parse(element.dataset.fieldHelp ?? "")),
      "click .pager button": element =>
        element.closest(".card")?.querySelector(".table")?.scrollTo({ top: 0 }),
    },
  })
  return screen
}

const NO_TAB: OfferedTab = (() => {
  const tab: ReviewTab = { reset: () => {}, draw: (): Markup => html``, on: {} }
  return { id: "", label: "", make: () => tab, tab }
})()

/** Tells of another file, or another status of it. For good, since a log also loads behind other pages. */
function followLog(review: LogReviewController, changed: (isCurrent: () => boolean) => void): void {
  let stateKey = ":empty"
  review.subscribe(() => {
    const { fileName, status } = review.getSnapshot()
    const key = `${fileName}:${status}`
    if (key === stateKey) return
    stateKey = key
    changed(() => key === stateKey)
  })
}

/** Each tab hears its events only while it is shown. */
function tabEvents(offered: readonly OfferedTab[], shown: () => ReviewTab): ScreenEvents {
  const names = offered.flatMap(({ tab }) => Object.keys(tab.on))
  return Object.fromEntries(names.map(name => [name, (element, event) => shown().on[name]?.(element, event)]))
}

function fileOutputs(
  review: LogReviewController,
  host: LogReviewHost,
  page: () => HTMLElement | undefined,
): Pick<ReviewFrame, "saveText" | "saveFile" | "printPage" | "exportCanvasPng"> {
  const logFileStem = () => review.getSnapshot().fileName.replace(/\.(bin|log)$/i, "")
  return {
    saveText: (suffix, text) => host.saveText(logFileStem() + suffix, text),
    saveFile: host.saveText,
    printPage: host.printPage,
    exportCanvasPng: async (id, name = id) => {
      const canvas = page()?.querySelector(`canvas#${id}`)
      if (!(canvas instanceof HTMLCanvasElement)) return
      // Encoding takes a while, and another log may be open by then.
      const file = `${logFileStem()}-${name}.png`
      const picture = await new Promise<Blob | null>(resolve => canvas.toBlob(resolve, "image/png"))
      if (picture) await host.savePicture(file, picture)
    },
  }
}
