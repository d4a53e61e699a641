// How much telemetry the link carries. A link that is filled with telemetry loses part of it, and the vehicle's answers
// as well, so it is asked for less until most of it comes, and for more once that has held for a while.

/** No stream may come more often than this. A link that can't carry one step gets the next. */
const STEPS_US = [0, 100_000, 200_000, 1_000_000] as const

const SLOW_SHARE = 0.83
/** More telemetry that comes by so much worse is too much. */
const WORSE_BY = 0.08
/** One slow window may be a hiccup. */
const SLOW_WINDOWS = 2
/** A link that was only weak for a while gets its rates back. */
const FIRST_PATIENCE_WINDOWS = 3
const MORE_PATIENCE = 3

export class StreamPace {
  #step = 0
  /** Since the last whole one. */
  #slowWindows = 0
  #wholeWindows = 0
  #patienceWindows = FIRST_PATIENCE_WINDOWS
  /** More was tried last, and so much came before. When that fails, the next try waits much longer. */
  #shareBeforeTry: number | undefined
  #share = 1

  /** The shortest interval that any stream should have. */
  get shortestUs(): number {
    return STEPS_US[this.#step] ?? 0
  }

  /**
   * Takes how much of what was asked for came in each window. A vehicle slows down by itself while its radio's buffer is
   * full: as long as it gets going again, the link isn't slow.
   */
  judge(share: number, isArmed: boolean): void {
    const isGrowing = share > this.#share
    this.#share = share
    if (share >= Math.max(SLOW_SHARE, (this.#shareBeforeTry ?? 0) - WORSE_BY)) {
      this.#slowWindows = 0
      this.#wholeWindows++
    } else if (!isGrowing) this.#slowWindows++
    const hasHeld = this.#hasTried && this.#wholeWindows >= FIRST_PATIENCE_WINDOWS
    if (hasHeld) {
      this.#shareBeforeTry = undefined
      this.#patienceWindows = FIRST_PATIENCE_WINDOWS
    }
    // Answers may get lost while the last step is tried, so that isn't done in flight.
    const mayTry = this.#step > (isArmed ? 1 : 0)
    if (this.#slowWindows >= SLOW_WINDOWS) this.#spare()
    else if (this.#wholeWindows >= this.#patienceWindows && mayTry) this.#enter(this.#step - 1, share)
  }

  /** Until the last try has held. */
  get #hasTried(): boolean {
    return this.#shareBeforeTry !== undefined
  }

  /** Where less didn't help either, the link isn't full but weak, and that may soon be over. */
  #spare(): void {
    this.#patienceWindows = this.#hasTried ? this.#patienceWindows * MORE_PATIENCE : FIRST_PATIENCE_WINDOWS
    this.#enter(Math.min(this.#step + 1, STEPS_US.length - 1), undefined)
  }

  #enter(step: number, shareBeforeTry: number | undefined): void {
    this.#step = step
    this.#shareBeforeTry = shareBeforeTry
    this.#slowWindows = 0
    this.#wholeWindows = 0
  }
}
