// Moves the cursor through the time range at the pace of the flight, or faster. It goes by the time that has
// really passed, so a late tick does not slow it down.
import type { ReviewFrame } from "../ReviewTab"

const TICK_MS = 100

type Cursor = Pick<ReviewFrame, "timeRange" | "cursorTime" | "moveCursor">

export class Replay {
  speed = 1
  readonly #cursor: Cursor
  readonly #onTick: () => void
  #timer: ReturnType<typeof setInterval> | undefined
  #lastTickMs = 0

  constructor(cursor: Cursor, onTick: () => void) {
    this.#cursor = cursor
    this.#onTick = onTick
  }

  get playing(): boolean {
    return this.#timer !== undefined
  }

  start(): void {
    const { start, end } = this.#cursor.timeRange()
    if (this.#cursor.cursorTime() >= end) this.#cursor.moveCursor(start)
    this.#lastTickMs = performance.now()
    this.#timer ??= setInterval(() => this.#tick(), TICK_MS)
  }

  stop(): void {
    clearInterval(this.#timer)
    this.#timer = undefined
  }

  #tick(): void {
    const { end } = this.#cursor.timeRange()
    const nowMs = performance.now()
    const time = Math.min(end, this.#cursor.cursorTime() + ((nowMs - this.#lastTickMs) / 1000) * this.speed)
    this.#lastTickMs = nowMs
    this.#cursor.moveCursor(time)
    if (time >= end) this.stop()
    this.#onTick()
  }
}
