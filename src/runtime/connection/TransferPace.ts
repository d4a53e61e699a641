// Whether a log or the parameter table is being read, and slowly: then telemetry takes a part of the link that it needs.
const WINDOW_MS = 2000
const OVER_MS = 5000

export class TransferPace {
  readonly #quickPerS: number
  #isSlow = false
  #window = { sinceMs: 0, pieces: 0 }
  #readAtMs = Number.NEGATIVE_INFINITY

  constructor(quickPerS: number) {
    this.#quickPerS = quickPerS
  }

  isRead(nowMs: number): boolean {
    return nowMs - this.#readAtMs <= OVER_MS
  }

  /** Until it is over: it may come quickly only because it was given room. */
  get isSlow(): boolean {
    return this.#isSlow
  }

  /** Takes every message: a link that is full of telemetry may let no piece through. */
  hear(isPiece: boolean, isUnderWay: boolean, nowMs: number): void {
    const isOver = !this.isRead(nowMs)
    if (isOver) this.#isSlow = false
    if (isOver || !isUnderWay) this.#window = { sinceMs: nowMs, pieces: 0 }
    if (!isUnderWay) return
    this.#readAtMs = nowMs
    if (isPiece) this.#window.pieces++
    const { sinceMs, pieces } = this.#window
    if (nowMs - sinceMs < WINDOW_MS) return
    this.#window = { sinceMs: nowMs, pieces: 0 }
    if ((pieces * 1000) / (nowMs - sinceMs) < this.#quickPerS) this.#isSlow = true
  }
}
