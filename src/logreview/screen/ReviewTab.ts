// What a tab of the log review is, and what the frame around it offers. The frame owns the file, the time range
// and the status line; a tab draws its own part and keeps its own choices.
//
// To add a tab, write a function that makes one and put it into its row in tabs.ts. A row without one is not
// shown.
import type { LogReviewState, OpenedLog, TimeRange } from "../../contracts/logReview"
import type { Markup } from "../../ui/kit"
import type { ScreenEvents } from "../../ui/screen"
import type { LogReviewController } from "./LogReviewController"

export type ReviewTab = {
  /** The log has changed, or its status: choices that belong to the old one go. */
  readonly reset: (state: LogReviewState) => void
  /** The tab is shown now, or shows another time range. */
  readonly enter?: () => void
  /** Another tab is shown, or another screen: whatever runs must stop. */
  readonly leave?: () => void
  readonly draw: (log: OpenedLog) => Markup
  /**
   * After each drawing, and when the page has another width: the place to fill canvases. What has not changed
   * may stay, unless `anew` is set.
   */
  readonly drawn?: (root: HTMLElement, anew?: boolean) => void
  readonly on: ScreenEvents
}

export type ReviewFrame = {
  readonly review: LogReviewController
  /** Shared by all tabs, in seconds from the log's start. */
  readonly timeRange: () => TimeRange
  /** Throws when the range does not lie in the log. */
  readonly applyTimeRange: (range: TimeRange) => void
  /** Runs what a control starts; a failure is told in the status line. */
  readonly run: (action: () => Promise<void> | void) => Promise<void>
  readonly redraw: () => void
  /** Offers a text as a file; the name begins with the log's own. */
  readonly saveText: (suffix: string, text: string) => void
  readonly savePicture: (canvasId: string) => Promise<void>
}
