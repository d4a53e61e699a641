// How much telemetry the link carries, told by how much of two streams comes: a link that is filled with telemetry loses
// part of it, and the vehicle's answers as well.
import type { MavlinkMessageType } from "../../contracts/messages"

/** A small message, and a large one: a full radio still has room for the small. */
const JUDGED = ["ATTITUDE", "RC_CHANNELS"] as const
/** In microseconds, as the vehicle was asked. */
export type JudgedIntervals = Readonly<Record<(typeof JUDGED)[number], number>>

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

export class StreamPace {
  #step = 0
  /** Since the last whole one. */
  #slowWindows = 0
  #wholeWindows = 0
  #patienceWindows = FIRST_PATIENCE_WINDOWS
  /** More was tried last. When that fails, the next try waits twice as long. */
  #hasTried = false
  #window = { sinceMs: 0, ATTITUDE: 0, RC_CHANNELS: 0, hasTransfer: false }
  /** How much of what was asked for came in the last window. */
  #share = 1
  #heardAtMs = 0

  /** The shortest interval that any stream should have. */
  get shortestUs(): number {
    return STEPS_US[this.#step] ?? 0
  }

  /** One more slow window, and the link is spared. */
  get isInDoubt(): boolean {
    return this.#slowWindows > 0 && this.#hasNextStep
  }

  get #hasNextStep(): boolean {
    return this.#step < STEPS_US.length - 1
  }

  /**
   * Takes every message of the vehicle. No intervals are given while something else takes its part of the link. Answers may
   * get lost while more is tried, so that isn't done in flight.
   */
  hear(type: MavlinkMessageType, nowMs: number, asked: JudgedIntervals | undefined, isArmed: boolean): void {
    const silenceMs = nowMs - this.#heardAtMs
    this.#heardAtMs = nowMs
    if (!asked || silenceMs >= GAP_MS) this.#beginWindow(nowMs)
    const window = this.#window
    if (type === "ATTITUDE" || type === "RC_CHANNELS") window[type]++
    if (TRANSFERS.has(type)) window.hasTransfer = true
    const passedMs = nowMs - window.sinceMs
    if (!asked || passedMs < WINDOW_MS) return
    this.#beginWindow(nowMs)
    const streams = JUDGED.filter(name => asked[name] > 0)
    const shares = streams.map(name => (window[name] * asked[name]) / (passedMs * 1000))
    if (shares.length > 0 && !window.hasTransfer) this.#judge(Math.min(...shares), isArmed)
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
    if (this.#slowWindows >= SLOW_WINDOWS && this.#hasNextStep) this.#spare()
    else if (isRecovered && !isArmed) this.#tryMore()
  }

  #beginWindow(nowMs: number): void {
    this.#window = { sinceMs: nowMs, ATTITUDE: 0, RC_CHANNELS: 0, hasTransfer: false }
  }

  #spare(): void {
    if (this.#hasTried) this.#patienceWindows *= 2
    this.#hasTried = false
    this.#enter(this.#step + 1)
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
