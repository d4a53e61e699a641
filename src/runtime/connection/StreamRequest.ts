// One message that the vehicle was asked to send again and again. Its answer may be that to another request, so what comes
// decides whether it has heard. Until then it is asked after ever longer pauses: it may hear us only much later, and some
// messages only come once there is something to say.
import type { MessageOf } from "../../contracts/messages"
import { MAV_RESULT } from "../../protocol/enumerations"

const FIRST_PAUSE_MS = 1000
const LONGEST_PAUSE_MS = 32_000
const FOR_EVER = Number.POSITIVE_INFINITY
/** So many tell that a message comes as often as it should. */
const SURE_COUNT = 20

export class StreamRequest {
  readonly intervalUs: number
  /** Without an answer so far, or without the messages that it promised. */
  #isOpen = true
  #triedAtMs = 0
  #pauseMs: number
  /** The window that runs began before the vehicle heard of it. */
  #isFresh = true
  /** Since they were compared last. */
  #due = 0
  #came = 0

  /** What the user asks for himself is only kept up once it has come. */
  constructor(intervalUs: number, { isUsers = false } = {}) {
    this.intervalUs = intervalUs
    this.#pauseMs = isUsers ? FOR_EVER : 0
  }

  isToBeMade(nowMs: number): boolean {
    return this.#isOpen && nowMs - this.#triedAtMs >= this.#pauseMs
  }

  /** When less comes than was asked for. Not so of what the vehicle has just heard of, or won't do after many tries. */
  get tellsOfLink(): boolean {
    return !this.#isFresh && (!this.#isOpen || this.#pauseMs < LONGEST_PAUSE_MS)
  }

  noteTry(nowMs: number): void {
    this.#triedAtMs = nowMs
    this.#pauseMs = Math.min(Math.max(2 * this.#pauseMs, FIRST_PAUSE_MS), LONGEST_PAUSE_MS)
  }

  hearAnswer({ result, targetSystem }: MessageOf<"COMMAND_ACK">): void {
    this.#isOpen = false
    this.#isFresh = true
    // Firmware up to 4.1 doesn't say whom it answers.
    const isSurelyRefused = result !== MAV_RESULT.ACCEPTED && targetSystem !== 0
    if (isSurelyRefused) this.#pauseMs = FOR_EVER
  }

  /** Takes how many messages a window should have brought, and how many it did. */
  compare(due: number, came: number): void {
    if (this.#isFresh) {
      this.#isFresh = false
      this.#begin()
      return
    }
    this.#due += due
    this.#came += came
    // Chance alone hardly makes more.
    const isOff = Math.abs(this.#came - this.#due) > 2 * Math.sqrt(this.#due)
    if (!isOff && this.#due < SURE_COUNT) return
    this.#isOpen = isOff
    if (!isOff) this.#pauseMs = 0
    this.#begin()
  }

  #begin(): void {
    this.#due = 0
    this.#came = 0
  }
}
