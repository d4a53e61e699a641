// The tab of the automatic report. It asks for a report as soon as it is shown; this file holds its controls.
import "./report.css"
import type { AutoReport } from "../../../contracts/logChecks"
import type { ScreenEvents } from "../../../ui/screen"
import { analysisJson } from "../analysis/pieces"
import type { ReviewFrame, ReviewTab } from "../ReviewTab"
import { NO_FILTERS, ReportSession } from "./ReportSession"
import { analysisReportCsv, analysisReportMarkdown } from "./reportExports"
import { reportHistory } from "./reportHistory"
import { type ReportAction, reportPage } from "./reportMarkup"

/**
 * Keyed by the `data-report` value of a button. Each group below supplies some of the keys, hence
 * the partial record.
 */
type Actions = Readonly<Partial<Record<ReportAction, () => unknown>>>

/**
 * `ReportSession` holds all the state. Each change there calls `frame.redraw`, which leads back to
 * `draw` and a page made from the new state; the handlers here never touch the page themselves.
 */
export function createAutoReportView(frame: ReviewFrame): ReviewTab {
  const session = new ReportSession(frame.review, reportHistory, frame.redraw)
  const actions = {
    ...runActions(session),
    ...reportActions(session, frame),
    ...historyActions(session, frame),
  }
  return {
    reset: () => session.reset(),
    // Without an open log there is nothing to check. Coming back with the same range keeps the
    // report that is there, since `show` runs the checks only if none is present or under way.
    enter: () => {
      if (frame.review.getSnapshot().summary) void session.show(frame.timeRange())
    },
    draw: () => reportPage(session.state),
    on: {
      "click [data-report]": ({ dataset }) =>
        session.attempt(() => actions[dataset.report as ReportAction]?.()),
      "change #lr-history": ({ value = "" }) => session.change({ historyId: value, comparison: undefined }),
      ...optionEvents(session),
      ...resultEvents(session, frame),
    },
  }
}

/**
 * All three go through `changeOptions`, which marks the report as out of step with the options but
 * starts no run.
 */
function optionEvents(session: ReportSession): ScreenEvents {
  return {
    "change #lr-armed-only": ({ checked = false }) => session.changeOptions({ armedOnly: checked }),
    "change #lr-advanced": ({ checked = false }) => session.changeOptions({ advanced: checked }),
    "change [data-check]": ({ dataset: { check = "" }, checked = false }) =>
      session.changeOptions({ selection: withId(session.state.selection ?? [], check, checked) }),
  }
}

/**
 * Filters and open cards concern only the display, so they use `change` and leave `optionsChanged`
 * alone.
 */
function resultEvents(session: ReportSession, frame: ReviewFrame): ScreenEvents {
  return {
    "click [data-count]": ({ dataset: { count = "" } }) =>
      session.change({ status: session.state.status === count ? "" : count }),
    "input #lr-report-search": ({ value = "" }) => session.change({ search: value }),
    "change #lr-report-category": ({ value = "" }) => session.change({ category: value }),
    "change #lr-report-status": ({ value = "" }) => session.change({ status: value }),
    "click [data-result]": ({ dataset: { result = "" } }) => {
      // Toggles one card: with a and b open, a click on a leaves b, and another click gives b, a.
      const { openCards } = session.state
      session.change({ openCards: withId(openCards, result, !openCards.includes(result)) })
    },
    "click [data-evidence-of]": ({ dataset }) => {
      // The page names evidence by the id of its result and its position there. If either is no
      // longer found in the current report, the click does nothing.
      const result = session.state.report?.results.find(({ id }) => id === dataset.evidenceOf)
      const evidence = result?.evidence[Number(dataset.index)]
      if (evidence) void session.attempt(() => frame.seekToEvidence(evidence))
    },
  }
}

/**
 * The three selecting actions replace the whole selection, including boxes ticked by hand. Only
 * `run` starts the checks.
 */
function runActions(session: ReportSession): Actions {
  const select = (checks: readonly { readonly id: string }[]) =>
    session.changeOptions({ selection: checks.map(({ id }) => id) })
  return {
    run: () => session.run(),
    all: () => select(session.state.catalogue),
    basic: () => select(session.state.catalogue.filter(({ advanced }) => !advanced)),
    none: () => select([]),
  }
}

function reportActions(session: ReportSession, frame: ReviewFrame): Actions {
  // Does nothing while there is no report. Otherwise it hands back what `act` returns, so that
  // `attempt` can wait for the promise of `print` and show its failure as a message.
  const withReport = (act: (report: AutoReport) => unknown) => () =>
    session.state.report && act(session.state.report)
  // Read at the click rather than when the tab is created, because the frame outlives a single
  // log.
  const file = () => {
    const { fileName: name, size, fileHash: sha256 } = frame.review.getSnapshot()
    return { name, size, sha256 }
  }
  return {
    json: withReport(report => frame.saveText("-auto.json", analysisJson({ file: file(), ...report }))),
    csv: withReport(report => frame.saveText("-auto.csv", analysisReportCsv(report))),
    markdown: withReport(report => frame.saveText("-auto.md", analysisReportMarkdown(report, file().name))),
    print: withReport(async ({ results }) => {
      // Paper shows only what stands on the page, so the filters are lifted and every card is
      // opened first. They stay that way after printing.
      session.change({ ...NO_FILTERS, openCards: results.map(({ id }) => id) })
      await pageIsComplete()
      frame.printPage()
    }),
  }
}

function historyActions(session: ReportSession, frame: ReviewFrame): Actions {
  return {
    compare: () => session.compare(),
    "export-comparison": () =>
      frame.saveText("-auto-comparison.json", analysisJson(session.state.comparison)),
    "export-entry": () => {
      // The file is named after the log of the stored entry, which need not be the one that is
      // open now.
      const entry = session.chosenEntry
      if (entry) frame.saveFile(`${entry.file.name}-auto.json`, analysisJson(entry))
    },
    "delete-entry": () => session.deleteChosenEntry(),
  }
}

/** The first display frame draws the cards, and their letters are fetched only once they stand there. */
async function pageIsComplete(): Promise<void> {
  // A frame callback runs before its frame is painted. The second one therefore comes only after
  // the first frame has been laid out, which is when the browser knows which fonts it needs.
  await new Promise(requestAnimationFrame)
  await new Promise(requestAnimationFrame)
  await document.fonts.ready
}

/**
 * Removing the id first keeps it from appearing twice. An included id goes to the end: adding a to
 * a, b gives b, a.
 */
function withId(ids: readonly string[], id: string, included: boolean): readonly string[] {
  return [...ids.filter(each => each !== id), ...(included ? [id] : [])]
}
