// What a tab of the log review is, and what the frame around it offers. The frame owns the file, the time range
// and the status line; a tab draws its own part and keeps its own choices.
//
// To add a tab, write a function that makes one and give it a row in tabs.ts.
import type { Evidence } from "../../contracts/logChecks"
import type { LogReviewState, OpenedLog, TimeRange } from "../../contracts/logReview"
import type { NoiseVehicle } from "../../contracts/tuning"
import type { Markup } from "../../ui/kit"
import type { ScreenEvents } from "../../ui/screen"
import type { LogReviewController } from "./LogReviewController"

export type ReviewTab = {
  /** The log has changed, or its status: choices that belong to the old one go. */
  readonly reset: (state: LogReviewState) => void
  /** Told to every tab that it concerns, shown or not, before the shown one enters again. */
  readonly rangeChanged?: () => void
  /** The tab is shown now, or shows another time range or another log. There may be no log. */
  readonly enter?: () => void
  /** Another tab is shown, or another screen: whatever runs must stop. */
  readonly leave?: () => void
  /** The user follows a finding of the report. Told to every tab, before the data browser is shown. */
  readonly pointAt?: (evidence: Evidence) => void
  readonly draw: (log: OpenedLog) => Markup
  /** What stands below the invitation to open a log. */
  readonly drawWithoutLog?: () => Markup
  /**
   * After each drawing, and when the page has another width: the place to fill canvases. What has not changed
   * may stay, unless `anew` is set.
   */
  readonly drawn?: (root: HTMLElement, anew?: boolean) => void
  /** Heard only while the tab is shown, so two tabs may use the same selector. */
  readonly on: ScreenEvents
}

export type ReviewFrame = {
  readonly review: LogReviewController
  /** Takes filter settings. Missing where the application cannot write them. */
  readonly vehicle: NoiseVehicle | undefined
  /** The range that this tab looks at, in seconds from the log's start. */
  readonly timeRange: () => TimeRange
  /** The instant that the replay shows and that zooming keeps in view, in seconds from the log's start. */
  readonly cursorTime: () => number
  /** Draws nothing: a replay moves it ten times a second. */
  readonly moveCursor: (time: number) => void
  /** Opens the data browser at the field and time of a finding. */
  readonly seekToEvidence: (evidence: Evidence) => void
  /** Tells a failure in the status line. */
  readonly showPageError: (error: unknown) => void
  /** Runs what a control starts; a failure is told in the status line. */
  readonly runWithStatus: (action: () => Promise<void> | void) => Promise<void>
  readonly redraw: () => void
  /** Offers a text as a file; the name begins with the log's own. */
  readonly saveText: (suffix: string, text: string) => void
  /** The same, under a name of its own. */
  readonly saveFile: (name: string, text: string) => void
  readonly printPage: () => void
  /** The file is named after the log and the canvas, unless `name` takes the place of its id. */
  readonly exportCanvasPng: (canvasId: string, name?: string) => Promise<void>
}
