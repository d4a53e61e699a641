// Does the link have room for a forwarded bus? Told by the answers to questions for parameters: how many come, and how
// many get lost. The walk through the parameters counts them here; what is sent over the link depends on it.

/** Even one slow node gives more answers than this, where they find room on the link, or have a long way. */
const STARVED_ANSWERS_PER_S = 15
/** Where a link is full, fewer come than these for each that gets lost. */
const ANSWERS_PER_LOSS = 4
/** Autopilots break an answer now and then, or a few in a row, also on a link that is only long. */
const FORGIVEN_LOSSES = 3
export const PACE_WINDOW_MS = 1500
/** In the first, telemetry still makes room. */
const CROWDED_OUT_WINDOWS = 4

export class BusPace {
  #window: { readonly sinceMs: number; answers: number }
  #slowWindows = 0
  /** Lost answers, less what has come since. */
  #losses = 0

  constructor(nowMs: number) {
    this.#window = { sinceMs: nowMs, answers: 0 }
  }

  /** The link has had no room for the answers. It stays so: whatever is read next would fill it again. */
  get isStarved(): boolean {
    return this.#slowWindows > 0
  }

  /** It isn't telemetry that takes the room, or not alone. */
  get isCrowdedOut(): boolean {
    return this.#slowWindows >= CROWDED_OUT_WINDOWS
  }

  countAnswer(): void {
    this.#window.answers++
    this.#losses = Math.max(0, this.#losses - 1 / ANSWERS_PER_LOSS)
  }

  countLoss(): void {
    this.#losses++
  }

  /** Call it often. A bus on which nobody is expected to answer says nothing about the link. */
  judge(nowMs: number, isAsking: boolean): void {
    const { sinceMs, answers } = this.#window
    if (isAsking && nowMs - sinceMs < PACE_WINDOW_MS) return
    const isFull = this.isStarved || this.#losses > FORGIVEN_LOSSES
    const isSlow = isFull && answers * 1000 < STARVED_ANSWERS_PER_S * (nowMs - sinceMs)
    if (isAsking && isSlow) this.#slowWindows++
    else if (isAsking && !this.isCrowdedOut) this.#slowWindows = Math.min(this.#slowWindows, 1)
    this.#window = { sinceMs: nowMs, answers: 0 }
  }
}
