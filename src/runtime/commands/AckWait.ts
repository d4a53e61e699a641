// One wait for the answer to a command. "In progress" begins its time anew.
import type { Cancellable, Scheduler } from "../../contracts/Scheduler"
import type { CommandOptions } from "../../contracts/services"
import { MAV_RESULT } from "../../protocol/enumerations"
import { deferred } from "../Waits"
import type { AnswerListener, CommandAck } from "./SentCommands"

export type AckWaitOptions = Pick<CommandOptions, "requireFinalAck" | "rejectAckOnFailure" | "ackTimeoutMs">

/**
 * Functions, so that an error is made only when the wait ends with it.
 */
export type AckErrors = {
  readonly refused: (result: number) => Error
  readonly timedOut: (timeoutMs: number) => Error
}

const ACK_TIMEOUT_MS = 3000

/**
 * The wait runs from construction until the first of three: a final answer, `giveUp`, or the
 * timer. Each goes through `#end`, which settles `result`.
 */
export class AckWait implements AnswerListener {
  readonly #scheduler: Scheduler
  readonly #options: AckWaitOptions
  readonly #rejectOnFailure: boolean
  readonly #errors: AckErrors
  readonly #outcome = deferred<CommandAck>()
  /**
   * Also tells whether the wait still runs: `#end` sets it to undefined.
   */
  #timer: Cancellable | undefined
  #inProgress: CommandAck | undefined

  constructor(scheduler: Scheduler, options: AckWaitOptions, errors: AckErrors) {
    this.#scheduler = scheduler
    this.#options = options
    this.#rejectOnFailure = options.rejectAckOnFailure ?? true
    this.#errors = errors
    // Last, since it reads the fields above.
    this.#startTimer()
  }

  get result(): Promise<CommandAck> {
    return this.#outcome.promise
  }

  get isWaiting(): boolean {
    return this.#timer !== undefined
  }

  hear(answer: CommandAck): void {
    // Otherwise a late "in progress" would start the timer of a wait that is over.
    if (!this.isWaiting) return
    if (answer.result === MAV_RESULT.IN_PROGRESS) {
      this.#inProgress = answer
      this.#startTimer()
      return
    }
    // With `rejectAckOnFailure` false, a refusal resolves `result` like any other final answer.
    const isRefusal = answer.result !== MAV_RESULT.ACCEPTED && this.#rejectOnFailure
    this.#end(isRefusal ? this.#errors.refused(answer.result) : answer)
  }

  giveUp(error: Error): void {
    this.#end(error)
  }

  #startTimer(): void {
    const { ackTimeoutMs = ACK_TIMEOUT_MS, requireFinalAck } = this.#options
    // With 3000 ms and an "in progress" at 2000, this runs at 5000. That answer then counts as the
    // outcome, unless `requireFinalAck` asks for a final one.
    const timeOut = () =>
      this.#end((!requireFinalAck && this.#inProgress) || this.#errors.timedOut(ackTimeoutMs))
    this.#timer?.cancel()
    this.#timer = this.#scheduler.schedule(timeOut, ackTimeoutMs)
  }

  #end(outcome: CommandAck | Error): void {
    this.#timer?.cancel()
    this.#timer = undefined
    if (outcome instanceof Error) this.#outcome.reject(outcome)
    else this.#outcome.resolve(outcome)
  }
}
