// The one question about propellers. Whatever changes the vehicle comes by here first, and waits for a yes when it
// could arm the vehicle or turn a motor. One yes is enough until the screen is left, or the vehicle restarts or is
// exchanged. Stops, and putting back what the program itself has changed, never come by here.
//
// A screen that asks something anyway asks this in the same breath, so that only one question opens:
//   await propellers.askAlong("restart", "重启飞控？", question => screen.ask(question))
import { canMoveMotors, type MotorFacts, type VehicleChange } from "./canMoveMotors"

const SENTENCE = "此操作可能使电机转动，请先拆下全部桨叶。"
const REFUSED = "已取消。请先拆下全部桨叶，再重试。"

/** Shows the sentence to the user. True is a yes. */
export type AskAboutPropellers = (sentence: string) => Promise<boolean>

export class PropellerQuestion {
  readonly #facts: MotorFacts
  #ask: AskAboutPropellers | undefined
  #isConfirmed = false
  /** A run of writes that began with a yes also ends with it, wherever the user has gone meanwhile. */
  readonly #begun = new WeakSet<Exclude<VehicleChange, "restart">>()

  constructor(facts: MotorFacts) {
    this.#facts = facts
  }

  /** Without one, as in a program that has no screen, nobody is asked. */
  askThrough(ask: AskAboutPropellers | undefined): void {
    this.#ask = ask
  }

  /** What the user must be asked before this change. Empty when it can't move a motor, or a yes still holds. */
  sentenceFor(change: VehicleChange): string {
    const isCovered = this.#isConfirmed || (change !== "restart" && this.#begun.has(change))
    return this.#ask && !isCovered && canMoveMotors(change, this.#facts) ? SENTENCE : ""
  }

  /** Asks `question`, and about the propellers with it where that is needed. Its yes counts for both. */
  async askAlong(
    change: VehicleChange,
    question: string,
    ask: (question: string) => Promise<boolean>,
  ): Promise<boolean> {
    const sentence = this.sentenceFor(change)
    const isYes = await ask([question, sentence].filter(Boolean).join("\n\n"))
    if (isYes && sentence) this.confirmed()
    return isYes
  }

  /** The user has ticked that the propellers are off. */
  readonly confirmed = (): void => {
    this.#isConfirmed = true
  }

  /** Notes that the change goes on now, with all that was to be asked answered. */
  begin(change: VehicleChange): void {
    if (this.#isConfirmed && change !== "restart") this.#begun.add(change)
  }

  /** Fails when the user says no. */
  async ask(change: VehicleChange): Promise<void> {
    const sentence = this.sentenceFor(change)
    if (!sentence) return
    if (!(await this.#ask?.(sentence))) throw new Error(REFUSED)
    this.confirmed()
  }

  /** The propellers may be on by the next time: the screen was left, or the vehicle isn't the same any more. */
  readonly forget = (): void => {
    this.#isConfirmed = false
  }
}
