// How much telemetry the link carries, told by how often ATTITUDE comes: a link that is filled with telemetry loses part
// of it, and the vehicle's answers as well.
import type { MavlinkMessageType } from "../../contracts/messages"

/** No stream may come more often than this. A link that can't carry one step gets the next. */
const STEPS_US = [0, 100_000, 200_000, 750_000] as const

const WINDOW_MS = 2500
const SLOW_SHARE = 0.8
/** One slow window may be a hiccup. */
const SLOW_WINDOWS = 2
/** A link that was only weak for a while gets its rates back. */
const FIRST_PATIENCE_WINDOWS = 24
/** After such a silence the link was down, or this program busy. */
const GAP_MS = 1000
/** While a vehicle sends parameters, files or a mission, it lets its streams wait. */
const TRANSFERS: ReadonlySet<MavlinkMessageType> = new Set([
  "PARAM_VALUE",
  "FILE_TRANSFER_PROTOCOL",
  "MISSION_REQUEST",
  "MISSION_REQUEST_INT",
])

export class AttitudePace {
  #step = 0
  /** Since the last whole one. */
  #slowWindows = 0
  #wholeWindows = 0
  #patienceWindows = FIRST_PATIENCE_WINDOWS
  /** More was tried last. When that fails, the next try waits twice as long. */
  #hasTried = false
  #window = { sinceMs: 0, attitudes: 0, hasTransfer: false }
  /** How much of what was asked for came in the last window. */
  #share = 1
  #heardAtMs = 0

  /** The shortest interval that any stream should have. */
  get shortestUs(): number {
    return STEPS_US[this.#step] ?? 0
  }

  /** One more slow window, and the link is spared. */
  get isInDoubt(): boolean {
    return this.#slowWindows > 0
  }

  /**
   * Takes every message of the vehicle. ATTITUDE was asked for with this interval; 0 where its pace tells nothing. Answers
   * may get lost while more is tried, so that isn't done in flight.
   */
  hear(type: MavlinkMessageType, nowMs: number, attitudeUs: number, isArmed: boolean): void {
    const silenceMs = nowMs - this.#heardAtMs
    this.#heardAtMs = nowMs
    if (attitudeUs <= 0 || silenceMs >= GAP_MS) this.#beginWindow(nowMs)
    const window = this.#window
    if (type === "ATTITUDE") window.attitudes++
    if (TRANSFERS.has(type)) window.hasTransfer = true
    const passedMs = nowMs - window.sinceMs
    if (passedMs < WINDOW_MS) return
    this.#beginWindow(nowMs)
    if (!window.hasTransfer) this.#judge((window.attitudes * attitudeUs) / (passedMs * 1000), isArmed)
  }

  /** A vehicle slows down by itself while its radio's buffer is full. As long as it gets going again, the link isn't slow. */
  #judge(share: number, isArmed: boolean): void {
    const isGrowing = share > this.#share
    this.#share = share
    if (share >= SLOW_SHARE) {
      this.#slowWindows = 0
      this.#wholeWindows++
    } else if (!isGrowing) this.#slowWindows++
    const isRecovered = this.#step > 0 && this.#wholeWindows >= this.#patienceWindows
    if (this.#slowWindows >= SLOW_WINDOWS) this.#spare()
    else if (isRecovered && !isArmed) this.#tryMore()
  }

  #beginWindow(nowMs: number): void {
    this.#window = { sinceMs: nowMs, attitudes: 0, hasTransfer: false }
  }

  #spare(): void {
    if (this.#hasTried) this.#patienceWindows *= 2
    this.#hasTried = false
    this.#enter(Math.min(this.#step + 1, STEPS_US.length - 1))
  }

  #tryMore(): void {
    this.#hasTried = true
    this.#enter(this.#step - 1)
  }

  #enter(step: number): void {
    this.#step = step
    this.#slowWindows = 0
    this.#wholeWindows = 0
  }
}
