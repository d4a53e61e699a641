// One message that the vehicle was asked to send again and again. Its answer may be that to another request, so what comes
// decides whether it has heard.
import type { MessageOf } from "../../contracts/messages"
import { MAV_RESULT } from "../../protocol/enumerations"

const MOST_TRIES = 10
/** In tries. Some messages only come once there is something to say, and four answers in a row don't all err. */
const ANSWER_COST = 2
/** So many tell that a message comes as often as it should. */
const SURE_COUNT = 20

export class StreamRequest {
  readonly intervalUs: number
  #triesLeft: number
  /** Without an answer so far, or without the messages that it promised. */
  #isOpen = true
  #isLate = false
  /** The window that runs began before the vehicle heard of it. */
  #isFresh = true
  /** Since they were compared last. */
  #due = 0
  #came = 0

  constructor(intervalUs: number, triesLeft = MOST_TRIES) {
    this.intervalUs = intervalUs
    this.#triesLeft = triesLeft
  }

  get isToBeMade(): boolean {
    return this.#isOpen && this.#triesLeft > 0
  }

  /** When less comes than was asked for. Not so of what the vehicle has just heard of, or won't do after all tries. */
  get tellsOfLink(): boolean {
    return !this.#isFresh && (!this.#isOpen || this.#triesLeft > 0)
  }

  noteTry(): void {
    this.#triesLeft--
    this.#isLate = this.#triesLeft === 0
  }

  /** After all tries without an answer: the vehicle may hear us only now. */
  tryOnceMore(): void {
    if (this.#isOpen && this.#isLate) this.#triesLeft = 1
  }

  hearAnswer({ result, targetSystem }: MessageOf<"COMMAND_ACK">): void {
    this.#isOpen = false
    this.#isLate = false
    // Firmware up to 4.1 doesn't say whom it answers.
    const isSurelyRefused = result !== MAV_RESULT.ACCEPTED && targetSystem !== 0
    this.#triesLeft = isSurelyRefused ? 0 : this.#triesLeft - ANSWER_COST
    this.#isFresh = true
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
    if (!isOff) this.#triesLeft = MOST_TRIES
    this.#begin()
  }

  #begin(): void {
    this.#due = 0
    this.#came = 0
  }
}
