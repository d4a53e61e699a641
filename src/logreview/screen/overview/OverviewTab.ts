// The first tab: what the log holds, a replay of the flight, and all that the vehicle said on the way.
import "./overview.css"
import { sameItems } from "../../../basics/records"
import { Turns } from "../../../basics/Turns"
import type { LogEvent, LogReviewState, LogSeries } from "../../../contracts/logReview"
import { TrackPlot } from "../../../ui/charts/TrackPlot"
import { html } from "../../../ui/kit"
import { formatCsv } from "../../engine/formatCsv"
import { plainSeconds } from "../../engine/plainValues"
import { timeInRange } from "../../engine/times"
import type { ReviewFrame, ReviewTab } from "../ReviewTab"
import { AttitudeReplay, loadAttitudeSeries } from "./AttitudeReplay"
import { cursorText, eventsCard, keyFigures, replayCard, trackAndAttitude } from "./overviewMarkup"
import { Replay } from "./Replay"

/**
 * The state of the tab lives in this closure, beside the page. `draw` turns it into markup;
 * `drawn` then receives the root in which `paint` fills the canvases and the model. What changes
 * the markup goes through `frame.redraw`, while a mere move of the cursor calls `paint` alone.
 */
export function createOverviewTab(frame: ReviewFrame): ReviewTab {
  const { review } = frame
  const logs = new Turns()
  const attitude = new AttitudeReplay()
  let attitudeSeries: readonly LogSeries[] = []
  let trackIndex = 0
  let eventSearch = ""
  let eventPage = 0
  let page: HTMLElement | undefined
  // What the last painting was made from. Emptying it makes the next `paint` work even if nothing
  // else has changed.
  let paintedFrom: readonly unknown[] = []

  /** All that follows the cursor, and nothing else: this runs ten times a second. */
  const paint = (anew = false) => {
    const canvas = page?.querySelector<HTMLCanvasElement>("#lr-track")
    if (!page || !canvas) return
    const time = frame.cursorTime()
    const { summary } = review.getSnapshot()
    const track = summary?.tracks[trackIndex]
    // The canvas and its width belong to the comparison: a replaced or resized canvas needs
    // painting again although track and time are the same.
    const source = [canvas, canvas.clientWidth, track, attitudeSeries, time]
    if (!anew && sameItems(source, paintedFrom)) return
    paintedFrom = source
    TrackPlot(canvas, track, time)
    attitude.paint(page, summary, attitudeSeries, time)
    showCursor(page, time)
  }
  // `Replay` stops itself before it reports its last tick. So that tick finds `playing` false and
  // redraws the whole tab, which turns the pause button back into a play button.
  const replay = new Replay(frame, () => (replay.playing ? paint() : frame.redraw()))
  const stop = () => {
    replay.stop()
    attitude.dispose()
    // `dispose` has dropped the 3D model. Without this, returning at the same cursor time could
    // count as already painted, and the model would not be built again.
    paintedFrom = []
  }
  const loadAttitude = async ({ summary }: LogReviewState) => {
    // The turn begins even when there is no summary, so a load still under way for the previous
    // log cannot deliver its series into this one. A failed load leaves the series empty.
    const isCurrent = logs.begin()
    const series = summary && (await loadAttitudeSeries(review, summary).catch(() => undefined))
    if (!series || !isCurrent()) return
    attitudeSeries = series
    frame.redraw()
  }
  const matchingEvents = (): readonly LogEvent[] => {
    const wanted = eventSearch.toLowerCase()
    // Events without a time pass whatever the range is. The search looks at type and text joined
    // by a space, ignoring case; an empty search matches them all.
    return (review.getSnapshot().summary?.events ?? []).filter(
      ({ time, type, text }) =>
        (time === null || timeInRange(time, frame.timeRange())) &&
        `${type} ${text}`.toLowerCase().includes(wanted),
    )
  }
  const exportEvents = () => {
    const rows = matchingEvents().map(({ time, type, text }) => [
      time === null ? undefined : plainSeconds(time),
      type,
      text,
    ])
    frame.saveText("-events.csv", formatCsv([["Time_s", "Type", "Message"], ...rows]))
  }
  // Dragging the slider or clicking an event's time paints at once, without waiting for a redraw
  // of the tab.
  const moveCursor = (time: number) => {
    frame.moveCursor(time)
    paint()
  }

  return {
    reset: state => {
      stop()
      attitudeSeries = []
      trackIndex = 0
      eventSearch = ""
      void loadAttitude(state)
    },
    rangeChanged: () => {
      // A narrower range may hold fewer pages than the one that was open.
      eventPage = 0
    },
    enter: () => {
      replay.stop()
      replay.speed = 1
    },
    leave: () => {
      stop()
      // Without a page `paint` returns early, until `drawn` hands over a new root.
      page = undefined
    },
    draw: log => html`
      ${keyFigures(log)}
      ${replayCard(log, { range: frame.timeRange(), cursorTime: frame.cursorTime(), playing: replay.playing, speed: replay.speed })}
      ${trackAndAttitude(log, trackIndex)}
      ${eventsCard(matchingEvents(), eventSearch, eventPage)}`,
    drawn: (root, anew) => {
      page = root
      paint(anew)
    },
    on: {
      "click #lr-play": () => {
        if (replay.playing) replay.stop()
        else replay.start()
        frame.redraw()
      },
      "change #lr-speed": ({ value }) => {
        // A running replay takes the new speed from its next tick on, as it reads `speed` each
        // time.
        replay.speed = Number(value)
        frame.redraw()
      },
      "input #lr-cursor": ({ value }) => moveCursor(Number(value)),
      "click [data-event-time]": ({ dataset }) => moveCursor(Number(dataset.eventTime)),
      "change #lr-track-source": ({ value }) => {
        trackIndex = Number(value)
        frame.redraw()
      },
      "input #lr-event-search": ({ value = "" }) => {
        eventSearch = value
        eventPage = 0
      },
      "click [data-pager]": ({ dataset }) => {
        eventPage = Number(dataset.page)
        frame.redraw()
      },
      "click #lr-export-events": () => frame.runWithStatus(exportEvents),
    },
  }
}

/**
 * Writes the time straight into the slider and the readout, because ticks do not render the card
 * again. The text comes from `cursorText`, as in `replayCard`, so both ways show the same.
 */
function showCursor(page: HTMLElement, time: number): void {
  const track = page.querySelector<HTMLInputElement>("#lr-cursor")
  const readout = page.querySelector(".lr-replay output")
  if (track) track.valueAsNumber = time
  if (readout) readout.textContent = cursorText(time)
}
