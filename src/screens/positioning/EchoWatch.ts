// Tells whether the way to the vehicle has room for more corrections. A network takes far more than the radio behind it
// carries, and doesn't say so: there corrections would get old, and so would the commands behind them.
//
// So the vehicle is asked again and again for an echo, and each question names how many messages went before it. What
// follows is one rule: no more is under way than arrives in two seconds.
import { sleepOn } from "../../basics/deadlines"
import type { MessageOf } from "../../contracts/messages"
import type { PositioningSender } from "./RtcmInjection"

const LONGEST_WAY_MS = 2000
/** The slowest radio carries so many in that time, and a satellite this many with each answer. */
const LEAST_ROOM = 8
/** Answers come in bursts: what they prove is counted over so long at least. */
const COUNTED_MS = 1000
const ASK_AGAIN_MS = 1000
const UNANSWERED_MS = 5000

export class EchoWatch {
  readonly #sender: PositioningSender
  #sent = 0
  #arrived = 0
  /** So many may be under way. */
  #room = LEAST_ROOM
  /** What had arrived when the count began. */
  #count = { sinceMs: 0, arrived: 0 }
  /** Echoes come, as far as anybody knows. */
  #hasEcho = false

  constructor(sender: PositioningSender) {
    this.#sender = sender
  }

  get isUnanswered(): boolean {
    return this.#sent > this.#arrived && this.#countedMs > UNANSWERED_MS
  }

  get #countedMs(): number {
    return this.#sender.clock.nowMs() - this.#count.sinceMs
  }

  hasRoomFor(messages: number): boolean {
    const underWay = this.#sent - this.#arrived
    return underWay === 0 || underWay + messages <= this.#room
  }

  countSent(): void {
    if (this.#sent === this.#arrived) this.#beginCount()
    this.#sent++
  }

  ask(): void {
    // Without a link the corrections fail, too, and tell.
    this.#sender.send({ type: "TIMESYNC", tc1: 0, ts1: this.#sent }).catch(() => {})
  }

  /** An answer may get lost. Some links even leave out all echoes, but the answer to a command is as good. */
  async keepAsking(isWanted: () => boolean): Promise<void> {
    while (isWanted()) {
      this.ask()
      await sleepOn(this.#sender.clock, ASK_AGAIN_MS)
      if (this.isUnanswered) this.#hasEcho = false
      if (this.#hasEcho || !isWanted()) continue
      const sent = this.#sent
      const proving = this.#sender.awaitAnswer().then(() => this.#prove(sent))
      await proving.catch(() => {})
    }
  }

  /** Answers to others repeat their time, which is a far larger number. */
  hear({ tc1, ts1 }: MessageOf<"TIMESYNC">): void {
    if (tc1 === 0 || ts1 > this.#sent) return
    this.#hasEcho = true
    this.#prove(ts1)
  }

  #prove(arrived: number): void {
    if (arrived <= this.#arrived) return
    this.#arrived = arrived
    const isCounted = this.#countedMs >= COUNTED_MS
    const perMs = (arrived - this.#count.arrived) / Math.max(this.#countedMs, COUNTED_MS)
    this.#room = Math.max(isCounted ? LEAST_ROOM : this.#room, perMs * LONGEST_WAY_MS)
    if (isCounted) this.#beginCount()
  }

  #beginCount(): void {
    this.#count = { sinceMs: this.#sender.clock.nowMs(), arrived: this.#arrived }
  }
}
