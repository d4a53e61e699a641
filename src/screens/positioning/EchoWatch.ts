// Tells whether the way to the vehicle is full. A network takes far more than the radio behind it carries, and doesn't
// say so: there corrections would get old, and so would the commands behind them. So the vehicle is asked again and again
// for an echo, and each question names how many messages went before it.
import type { MessageOf } from "../../contracts/messages"
import type { Cancellable } from "../../contracts/Scheduler"
import type { PositioningSender } from "./RtcmInjection"

/** A slow radio carries so many in a second and a half, and a satellite this many with each answer. */
const MOST_UNDER_WAY = 8
const MESSAGES_PER_QUESTION = 3
/** An answer may get lost. */
const ASK_AGAIN_MS = 1000

export class EchoWatch {
  readonly #sender: PositioningSender
  readonly #timer: Cancellable
  readonly #patientUntilMs: number
  #sent = 0
  #arrived: number | undefined

  /** Some vehicles never answer. Until `patienceMs` are over, the way counts as full without a first answer. */
  constructor(sender: PositioningSender, patienceMs: number) {
    this.#sender = sender
    this.#patientUntilMs = sender.clock.nowMs() + patienceMs
    this.#timer = sender.clock.repeat(() => this.#ask(), ASK_AGAIN_MS)
    this.#ask()
  }

  get isFull(): boolean {
    if (this.#arrived === undefined) return this.#sender.clock.nowMs() < this.#patientUntilMs
    return this.#sent - this.#arrived >= MOST_UNDER_WAY
  }

  countSent(): void {
    this.#sent++
    if (this.#sent % MESSAGES_PER_QUESTION === 0) this.#ask()
  }

  /** Answers to others repeat their time, which is a far larger number. */
  hear({ tc1, ts1 }: MessageOf<"TIMESYNC">): void {
    if (tc1 !== 0 && ts1 <= this.#sent) this.#arrived = Math.max(ts1, this.#arrived ?? 0)
  }

  end(): void {
    this.#timer.cancel()
  }

  #ask(): void {
    // Without a link the corrections fail, too, and tell.
    this.#sender.send({ type: "TIMESYNC", tc1: 0, ts1: this.#sent }).catch(() => {})
  }
}
