// The PID tab: one control loop of the log on seven pages.
import type { PidAnalysis, TuneAdvice } from "../../../../contracts/pidAnalysis"
import type { AmplitudeScale } from "../../../../contracts/spectrum"
import {
  button,
  type Content,
  card,
  type EventElement,
  externalLink,
  html,
  type Markup,
} from "../../../../ui/kit"
import { PID_WINDOW_SIZES } from "../../../engine/pid/windowSizes"
import type { ReviewFrame, ReviewTab } from "../../ReviewTab"
import type { AnalysisSheet } from "../AnalysisSheet"
import { ExtraAnalysisView } from "../ExtraAnalysisView"
import { analysisJson, choiceField, labelled, note, warningLines } from "../pieces"
import { comparePage } from "./comparePage"
import { exportPidCsv } from "./exportPidCsv"
import {
  delayPage,
  errorPage,
  type PageData,
  responsePage,
  spectrumPage,
  statsPage,
  timePage,
} from "./pidPages"
import {
  FIRST_PID_STATE,
  MOST_COMPARISONS,
  PID_TOOLBOX_PAGES,
  type PidPage,
  type PidState,
  pageControls,
  SIGNAL_SETTINGS,
  withSetting,
} from "./pidSettings"

const WINDOWS = PID_WINDOW_SIZES.map(value => ({ value, label: `${value} 点` }))
const SCALES = labelled({ linear: "ASD / √Hz", db: "PSD / dB" })

/**
 * Keyed by every `PidPage`, so a page added to the type must get its function here. All take the
 * same `PageData`.
 */
const PAGES: Readonly<Record<PidPage, (data: PageData) => Content>> = {
  response: responsePage,
  time: timePage,
  error: errorPage,
  spectrum: spectrumPage,
  delay: delayPage,
  stats: statsPage,
  compare: comparePage,
}

/**
 * `state` is replaced as a whole and never changed in place. `show` serves what can be drawn from
 * the present result, `analyzeWith` what the worker has to compute again.
 */
export function createPidTab(frame: ReviewFrame): ReviewTab {
  let state = FIRST_PID_STATE

  const show = (changed: Partial<PidState>) => {
    state = { ...state, ...changed }
    view.redraw()
  }
  const analyzeWith = (changed: Partial<PidState>) => {
    state = { ...state, ...changed }
    void view.run()
  }
  // Handles every control whose id begins with "lr-pid-"; the rest of the id is the name of the
  // setting. The segments checkbox changes only the drawing, so it needs no run. `runWithStatus`
  // surrounds both ways, so an error thrown by `withSetting` reaches the status line.
  const changeSetting = ({ id, value = "", checked = false }: EventElement) =>
    frame.runWithStatus(() =>
      id === "lr-pid-segments"
        ? show({ showSegments: checked })
        : analyzeWith({ settings: withSetting(state.settings, id.replace("lr-pid-", ""), value, checked) }),
    )
  // Ties a result to its file and range, because a pinned one outlives the log it came from. There
  // is nothing to give while a run is under way.
  const present = () =>
    view.result && {
      file: frame.review.getSnapshot().fileName,
      range: frame.timeRange(),
      result: view.result,
    }
  // The keys are the `data-pid` values of the buttons.
  const actions: Readonly<Record<string, () => void>> = {
    // Without a result, `concat` receives an empty list and adds nothing. The slice keeps the
    // earliest entries, so once the list is full another pin leaves it as it was.
    pin: () => show({ comparisons: state.comparisons.concat(present() ?? []).slice(0, MOST_COMPARISONS) }),
    clear: () => show({ comparisons: [] }),
    csv: () => {
      const entry = present()
      if (entry) frame.saveFile(`${entry.file}-pid.csv`, exportPidCsv(entry.file, entry.range, entry.result))
    },
    "comparison-json": () => frame.saveFile("pid-comparison.json", analysisJson(state.comparisons)),
  }

  const view: ExtraAnalysisView<PidAnalysis> = new ExtraAnalysisView(frame, {
    id: "pid",
    title: "PID 控制器分析",
    folds: true,
    analyze: range => {
      // An empty source is left out of the question, so the worker picks the loop. The settings
      // are spread beside the window size, not nested.
      const { source, windowSize, settings } = state
      return frame.review.analyze("pid", range, { ...(source && { source }), windowSize, ...settings })
    },
    // The state is read at each drawing, so changing the page or the scale needs only a redraw.
    draw: (result, sheet) => renderPidPage(state, result, view.lastResult, sheet),
    reset: () => {
      // The source and the signal settings belong to the old log. `SIGNAL_SETTINGS` is spread last
      // so that it overrides them, while the other settings, the page, the window size and the
      // pinned comparisons stay.
      state = { ...state, source: "", settings: { ...state.settings, ...SIGNAL_SETTINGS } }
    },
    on: {
      "change #lr-extra-source": ({ value = "" }) => analyzeWith({ source: value }),
      "change #lr-extra-size": ({ value }) => analyzeWith({ windowSize: Number(value) }),
      "change #lr-extra-scale": ({ value }) => show({ scale: value as AmplitudeScale }),
      "change [id^=lr-pid-]": changeSetting,
      "click [data-pid-page]": ({ dataset }) => show({ page: dataset.pidPage as PidPage }),
      "click [data-pid]": ({ dataset }) => actions[dataset.pid ?? ""]?.(),
    },
  })
  return view.tab
}

/** `last`: what the controls take their choices from while there is no result. */
function renderPidPage(
  state: PidState,
  result: PidAnalysis | undefined,
  last: PidAnalysis | undefined,
  sheet: AnalysisSheet,
): Markup {
  // An answer without `toolbox` means that the log has no usable loop; it still has its list of
  // sources.
  const loop = last && "toolbox" in last ? last : undefined
  // True only once an answer has said so. Before the first answer `last` is undefined, and the
  // page buttons are shown. The source list stays in either case, so the user can choose another
  // loop.
  const hasNoLoop = last !== undefined && !loop
  return html`
    <div class="card lr-pid-controls">
      <div class="lr-toolbar">
        ${choiceField("控制轴 / 消息", "lr-extra-source", last?.sources ?? [], state.source || (loop?.source ?? ""))}
        ${choiceField("FFT 窗长", "lr-extra-size", WINDOWS, state.windowSize)}
        ${choiceField("频谱显示", "lr-extra-scale", SCALES, state.scale)}
        <div class="lr-end">
          ${button("导出 CSV", { look: "bare", icon: "download", "data-pid": "csv", disabled: !result })}
          ${button("导出对比 JSON", { look: "bare", icon: "download", "data-pid": "comparison-json", disabled: !state.comparisons.length })}
        </div>
      </div>
      ${!hasNoLoop && [pageButtons(state.page), pageControls(state, loop?.toolbox)]}
    </div>
    ${result && renderPidToolbox(state, result, sheet)}
    ${result && state.page === "response" && sheet.card("孤立阶跃调参复核（独立于反卷积估计）", renderTuneReviewCard(result.advice))}`
}

/**
 * Offers the pages in the order of `PID_TOOLBOX_PAGES` and marks the shown one as pressed. The
 * click handler reads the page back from `data-pid-page`.
 */
function pageButtons(shown: PidPage): Markup {
  return html`<div class="lr-pages" role="group" aria-label="PID Toolbox 分析视图">${Object.entries(
    PID_TOOLBOX_PAGES,
  ).map(([page, label]) =>
    button(label, { look: "bare", "data-pid-page": page, "aria-pressed": String(page === shown) }),
  )}</div>`
}

/**
 * Asks for `toolbox` again because it gets the present result, whereas the controls went by the
 * last one. Past that check the loop data is there for any page.
 */
function renderPidToolbox(state: PidState, result: PidAnalysis, sheet: AnalysisSheet): Content {
  if (!("toolbox" in result)) return note("所选日志没有可用 PID / RATE 控制环数据。")
  const { toolbox } = result
  return [warningLines(toolbox.warnings), PAGES[state.page]({ state, loop: result, toolbox, sheet })]
}

/**
 * Shows the suggestions only if the data is eligible; otherwise the reasons stand in their place.
 * Method, advice on recording and sources are shown in both cases.
 */
function renderTuneReviewCard({
  eligible,
  method,
  suggestions,
  reasons,
  acquisition,
  sources,
}: TuneAdvice): Markup {
  const paragraphs = (texts: readonly string[]) => texts.map(text => html`<p>${text}</p>`)
  // This card lies inside a folding card of the sheet. `ExtraAnalysisView` notes only a `details`
  // directly below `.lr-pid-fold`, so opening the inner one is not recorded among its open folds.
  return card(
    {
      title: eligible ? "PID 调参复核建议" : "当前数据不足以给出 PID 调参建议",
      icon: eligible ? "check" : "info",
      className: "lr-advice",
    },
    note(method),
    paragraphs(eligible ? suggestions : reasons),
    html`
      <details class="lr-notes" data-fold="lr-acquisition">
        <summary>如何获取可用于判断的数据</summary>${paragraphs(acquisition)}
      </details>
      <p>${sources.map(({ title, url }, index) => [index > 0 && " · ", externalLink(title, url)])}</p>`,
  )
}
