// How much telemetry the link carries. One that is filled with it loses the vehicle's answers, and keeps a log waiting.
// Three things tell: ATTITUDE comes clearly slower than it was asked for, a log is slow, or a CAN bus is starved. The
// vehicle drops what it can't forward at once, so telemetry that just fits leaves next to nothing of a bus.
import type { MavlinkMessageType } from "../../contracts/messages"
import { LOG_DATA_BYTES } from "../logs/logMessages"

/** No stream may come more often than this. A link that can't carry one step gets the next. */
const STEPS_US = [0, 100_000, 750_000] as const
const BESIDE_LOG_US = 1_000_000
const BESIDE_BUS_US = 1_000_000
/** Whoever flies goes on seeing where the vehicle is. */
const BESIDE_BUS_ARMED_US = 200_000

const WINDOW_MS = 2500
/** One slow window may be a hiccup. */
const SLOW_WINDOWS = 2
const SLOW_SHARE = 0.7
/** A link that carries less than this can't carry the first step either. */
const VERY_SLOW_SHARE = 0.4
/** A link that was only weak for a while gets its rates back. Each slow spell doubles the wait for the next try. */
const FIRST_PATIENCE_WINDOWS = 24
/** After such a silence the link was down, or this program busy. */
const GAP_MS = 1000
/** While a vehicle sends parameters, files or a mission, it lets its streams wait so many times as long. */
const TRANSFER_DELAY = 4
const TRANSFERS: ReadonlySet<MavlinkMessageType> = new Set([
  "PARAM_VALUE",
  "FILE_TRANSFER_PROTOCOL",
  "MISSION_REQUEST",
  "MISSION_REQUEST_INT",
])

const QUICK_LOG_BYTES_PER_S = 20_000
const LOG_WINDOW_MS = 2000
const LOG_OVER_MS = 5000

export class LinkLoad {
  #step = 0
  #slowWindows = 0
  #wholeWindows = 0
  #patienceWindows = FIRST_PATIENCE_WINDOWS
  #window = { sinceMs: 0, attitudes: 0, hasTransfer: false }
  #heardAtMs = 0
  #isLogSlow = false
  #log = { sinceMs: 0, packets: 0 }
  #logAtMs = Number.NEGATIVE_INFINITY
  #besideBusUs = 0

  /** The shortest interval that any stream should have. */
  get shortestUs(): number {
    const besideLogUs = this.#isLogSlow ? BESIDE_LOG_US : 0
    return Math.max(STEPS_US[this.#step] ?? 0, besideLogUs, this.#besideBusUs)
  }

  /** One more slow window, and the link is spared. */
  get isInDoubt(): boolean {
    return this.#slowWindows > 0
  }

  /**
   * Takes every message of the vehicle. ATTITUDE was asked for with this interval; 0 while that is not settled. Answers
   * may get lost while more is tried, so that isn't done in flight.
   */
  hear(
    type: MavlinkMessageType,
    nowMs: number,
    attitudeUs: number,
    isArmed: boolean,
    isBusStarved: boolean,
  ): void {
    const silenceMs = nowMs - this.#heardAtMs
    this.#heardAtMs = nowMs
    if (type === "LOG_DATA") this.#hearLog(nowMs)
    const isLogOver = nowMs - this.#logAtMs > LOG_OVER_MS
    if (isLogOver) this.#isLogSlow = false
    this.#besideBusUs = isBusStarved ? (isArmed ? BESIDE_BUS_ARMED_US : BESIDE_BUS_US) : 0
    const isAlone = isLogOver && !isBusStarved
    if (isAlone && silenceMs < GAP_MS && attitudeUs > 0) this.#judge(type, nowMs, attitudeUs, isArmed)
    else this.#window = { sinceMs: nowMs, attitudes: 0, hasTransfer: false }
  }

  #judge(type: MavlinkMessageType, nowMs: number, attitudeUs: number, isArmed: boolean): void {
    const window = this.#window
    if (type === "ATTITUDE") window.attitudes++
    if (TRANSFERS.has(type)) window.hasTransfer = true
    const passedMs = nowMs - window.sinceMs
    if (passedMs < WINDOW_MS) return
    this.#window = { sinceMs: nowMs, attitudes: 0, hasTransfer: false }
    const expected = (passedMs * 1000) / attitudeUs / (window.hasTransfer ? TRANSFER_DELAY : 1)
    const share = window.attitudes / expected
    if (share < SLOW_SHARE) {
      this.#slowWindows++
      this.#wholeWindows = 0
    } else if (!window.hasTransfer) {
      this.#slowWindows = 0
      this.#wholeWindows++
    }
    if (this.#slowWindows >= SLOW_WINDOWS) this.#enter(this.#step + (share < VERY_SLOW_SHARE ? 2 : 1))
    else if (this.#wholeWindows >= this.#patienceWindows && !isArmed) this.#enter(this.#step - 1)
  }

  #enter(wanted: number): void {
    const step = Math.max(0, Math.min(wanted, STEPS_US.length - 1))
    if (step > this.#step) this.#patienceWindows *= 2
    this.#step = step
    this.#slowWindows = 0
    this.#wholeWindows = 0
  }

  #hearLog(nowMs: number): void {
    if (nowMs - this.#logAtMs > GAP_MS) this.#log = { sinceMs: nowMs, packets: 0 }
    this.#logAtMs = nowMs
    this.#log.packets++
    const { sinceMs, packets } = this.#log
    if (nowMs - sinceMs < LOG_WINDOW_MS) return
    this.#log = { sinceMs: nowMs, packets: 0 }
    if ((packets * LOG_DATA_BYTES * 1000) / (nowMs - sinceMs) < QUICK_LOG_BYTES_PER_S) this.#isLogSlow = true
  }
}
