// Every command from its sending to its answer. Here alone is known which answer belongs to which command.
//
// An answer names the number of its command and the component that asked, and nothing else. So a command that could be
// taken for an earlier one of the same number, whose answer is late or lost, is sent in the name of another component of
// this station. However late an answer comes, it then tells which command it is about. It may even come over the next
// link, so one record serves the whole page.
import type { MessageOf } from "../../contracts/messages"
import type { Scheduler } from "../../contracts/Scheduler"
import { MAV_RESULT } from "../../protocol/enumerations"

export type CommandAck = MessageOf<"COMMAND_ACK">

/** Who waits for an answer. */
export type AnswerListener = {
  readonly isWaiting: boolean
  readonly hear: (answer: CommandAck) => void
  /** No answer will come any more. */
  readonly giveUp: (error: Error) => void
}

type SentCommand = {
  readonly command: number
  readonly params: string
  /** What follows a command that means the same doesn't undo it. */
  readonly meaning: string
  readonly asker: number
  readonly sentAtMs: number
  readonly listener: AnswerListener | undefined
}

/** A vehicle that checks signatures knows only a few senders. */
const MOST_ASKERS = 4
/** What is still unanswered then got lost, unless the answer names it. */
const LATEST_ANSWER_MS = 5000

export class SentCommands {
  readonly #askers: readonly number[]
  readonly #clock: Pick<Scheduler, "nowMs">
  /** Those without an answer, the oldest first. */
  #sent: readonly SentCommand[] = []

  constructor(ownComponentId: number, clock: Pick<Scheduler, "nowMs">) {
    this.#askers = Array.from({ length: MOST_ASKERS }, (_, index) => ownComponentId + index)
    this.#clock = clock
  }

  get listeners(): readonly AnswerListener[] {
    return this.#sent.flatMap(({ listener }) => (listener?.isWaiting ? [listener] : []))
  }

  /** Call it before the command leaves. Answers with the component in whose name to send it. */
  add(
    { command, params: values }: Pick<MessageOf<"COMMAND_LONG">, "command" | "params">,
    listener?: AnswerListener,
    meaning = values.join(),
  ): number {
    const asker = this.#chooseAsker(command, meaning)
    const sentAtMs = this.#clock.nowMs()
    this.#sent = [...this.#sent, { command, params: values.join(), meaning, asker, sentAtMs, listener }]
    return asker
  }

  /** It counts for the oldest command that may still get one, and for all that say the same. */
  hear(answer: CommandAck): void {
    const unanswered = this.#unanswered(answer.command)
    // Firmware up to 4.1 names nobody, nor does any when it starts a CompassMot.
    const asker = answer.targetComponent || (unanswered.find(this.#isRecent) ?? unanswered.at(-1))?.asker
    const asked = unanswered.filter(sent => sent.asker === asker)
    const answered = asked.find(this.#isExpected) ?? asked[0]
    const alike = asked.filter(({ params }) => params === answered?.params)
    // The own answers of those that still wait come, too, and then nobody waits for them any more.
    const isAnsweredBefore = (sent: SentCommand) => alike.includes(sent) && sent.listener?.isWaiting
    if (answer.result !== MAV_RESULT.IN_PROGRESS)
      this.#sent = this.#sent
        .filter(sent => sent !== answered)
        .map(sent => (isAnsweredBefore(sent) ? { ...sent, listener: undefined } : sent))
    for (const { listener } of alike) listener?.hear(answer)
  }

  /**
   * A command that only repeats the last one keeps its asker: an answer to either will do. Once another came between them
   * it won't, as that has undone what the first one did.
   */
  #chooseAsker(command: number, meaning: string): number {
    const unanswered = this.#unanswered(command)
    const last = unanswered.at(-1)
    if (last?.meaning === meaning) return last.asker
    // One without an open question, or the one whose last question is the oldest.
    const lastUse = (asker: number) => unanswered.findLastIndex(sent => sent.asker === asker)
    const [asker = 0] = this.#askers.toSorted((one, other) => lastUse(one) - lastUse(other))
    this.#sent = this.#sent.filter(
      sent => sent.command !== command || sent.asker !== asker || this.#isRecent(sent),
    )
    return asker
  }

  #unanswered(command: number): readonly SentCommand[] {
    return this.#sent.filter(sent => sent.command === command)
  }

  readonly #isRecent = ({ sentAtMs }: SentCommand): boolean =>
    this.#clock.nowMs() - sentAtMs < LATEST_ANSWER_MS

  /** An answer that nobody waits for comes all the same. One that was given up is most likely lost. */
  readonly #isExpected = (sent: SentCommand): boolean => sent.listener?.isWaiting ?? this.#isRecent(sent)
}
