// Whether a log of the vehicle is being read, and slowly: then telemetry takes a part of the link that it needs.
import { LOG_DATA_BYTES } from "../logs/logMessages"

const QUICK_BYTES_PER_S = 20_000
const WINDOW_MS = 2000
const PAUSE_MS = 1000
const OVER_MS = 5000

export class LogPace {
  #isSlow = false
  #window = { sinceMs: 0, packets: 0 }
  #heardAtMs = Number.NEGATIVE_INFINITY

  isRead(nowMs: number): boolean {
    return nowMs - this.#heardAtMs <= OVER_MS
  }

  /** Until it is over: it may come quickly only because it was given room. */
  isSlow(nowMs: number): boolean {
    return this.#isSlow && this.isRead(nowMs)
  }

  /** Takes every LOG_DATA. */
  hear(nowMs: number): void {
    if (!this.isRead(nowMs)) this.#isSlow = false
    if (nowMs - this.#heardAtMs > PAUSE_MS) this.#window = { sinceMs: nowMs, packets: 0 }
    this.#heardAtMs = nowMs
    this.#window.packets++
    const { sinceMs, packets } = this.#window
    if (nowMs - sinceMs < WINDOW_MS) return
    this.#window = { sinceMs: nowMs, packets: 0 }
    if ((packets * LOG_DATA_BYTES * 1000) / (nowMs - sinceMs) < QUICK_BYTES_PER_S) this.#isSlow = true
  }
}
