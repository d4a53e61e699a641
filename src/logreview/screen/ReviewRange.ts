// Which part of the log each tab looks at, and the instant that the replay shows. A log opens whole, so that a
// crash in its last second is seen; only what needs steady flight leaves out both ends by itself. A range that
// the user chooses holds for every tab.
import { clamp } from "../../basics/numbers"
import type { Evidence } from "../../contracts/logChecks"
import type { LogReviewState, TimeRange } from "../../contracts/logReview"
import type { ScreenEvents } from "../../ui/screen"
import type { LogReviewController } from "./LogReviewController"
import { aroundEvidence, checkRange, pan, wholeLog, zoomIn } from "./timeWindow"

/** The findings of the report lead here. */
export const DATA_TAB = "data"

export type RangeNeeds = {
  readonly id: string
  /** Take-off, landing and what went wrong at the end would spoil its result. */
  readonly steadyFlight?: boolean
}

export type RangeChoice = {
  readonly chosen?: TimeRange
  /** Around a finding. Only its data is narrowed to it, never the report that it stands in. */
  readonly look?: TimeRange
}

type LogSource = Pick<LogReviewController, "getSnapshot">

export function rangeOfTab(
  { id, steadyFlight = false }: RangeNeeds,
  { chosen, look }: RangeChoice,
  { summary, importPlan }: Pick<LogReviewState, "summary" | "importPlan">,
): TimeRange {
  if (!summary) return { start: 0, end: 1 }
  if (look && id === DATA_TAB) return look
  return chosen ?? (steadyFlight && importPlan ? importPlan.range : wholeLog(summary.duration))
}

export class ReviewRange {
  readonly #review: LogSource
  #choice: RangeChoice = {}
  /** In seconds from the log's start, like every time in here. */
  cursorTime = 0
  /** Typed into the range form, but not yet applied. */
  readonly drafts = new Map<string, string>()

  constructor(review: LogSource) {
    this.#review = review
  }

  get duration(): number {
    return this.#review.getSnapshot().summary?.duration ?? 0
  }

  of(tab: RangeNeeds): TimeRange {
    return rangeOfTab(tab, this.#choice, this.#review.getSnapshot())
  }

  /** Throws when the range does not lie in the log. */
  choose(range: TimeRange): void {
    this.#set({ chosen: checkRange(range, this.duration) })
    this.cursorTime = clamp(this.cursorTime, range.start, range.end)
  }

  lookAt(evidence: Evidence): void {
    const look = aroundEvidence(evidence, this.duration)
    this.#set({ ...this.#choice, look })
    this.cursorTime = evidence.start ?? look.start
  }

  /** For another log. Its replay begins in flight: in the first moments there is nothing to see yet. */
  reset(): void {
    this.#set({})
    this.cursorTime = this.of({ id: "", steadyFlight: true }).start
  }

  /** The form of the tab that is shown. `apply` takes a range that may still be refused. */
  events(shown: () => RangeNeeds, apply: (range: TimeRange) => void): ScreenEvents {
    const moves: Readonly<Record<string, () => TimeRange>> = {
      "reset-range": () => wholeLog(this.duration),
      "zoom-in": () => zoomIn(this.of(shown()), this.duration, this.cursorTime),
      "pan-left": () => pan(this.of(shown()), this.duration, -1),
      "pan-right": () => pan(this.of(shown()), this.duration, 1),
    }
    return {
      "click #lr-range [data-lr]": ({ dataset }) => {
        const move = moves[dataset.lr ?? ""]
        if (move) apply(move())
      },
      "input #lr-range [name]": element => {
        this.drafts.set(element.getAttribute("name") ?? "", element.value ?? "")
      },
      "submit #lr-range": (form, event) => {
        event.preventDefault()
        const values = new FormData(form as HTMLElement as HTMLFormElement)
        apply({ start: Number(values.get("start")), end: Number(values.get("end")) })
      },
    }
  }

  #set(choice: RangeChoice): void {
    this.#choice = choice
    this.drafts.clear()
  }
}
