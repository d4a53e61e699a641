// An answer names the number of its command and the component that asked, and nothing else. So a command that could be
// taken for an earlier one of the same number, whose answer is late or lost, is sent in the name of another component of
// this station. However late an answer comes, it then tells which command it is about.
import type { Scheduler } from "../../contracts/Scheduler"
import { MAV_RESULT } from "../../protocol/enumerations"
import type { CommandAck } from "./AckWaits"

/** A vehicle that checks signatures knows only a few senders. */
const MOST_ASKERS = 4
/** What is still unanswered then got lost, as far as an answer that names nobody is concerned. */
const LATEST_ANSWER_MS = 5000

type Unanswered = {
  readonly asker: number
  readonly meaning: string
  readonly commands: number
  readonly sentAtMs: number
}

export class Askers {
  readonly #ownComponentId: number
  readonly #clock: Pick<Scheduler, "nowMs">
  /** By command, the oldest first. */
  readonly #unanswered = new Map<number, readonly Unanswered[]>()

  constructor(ownComponentId: number, clock: Pick<Scheduler, "nowMs">) {
    this.#ownComponentId = ownComponentId
    this.#clock = clock
  }

  /**
   * In whose name to send. A command that only repeats the last one keeps its asker: an answer to either will do. Once
   * another came between them it won't, as that has undone what the first one did.
   */
  choose(command: number, meaning: string): number {
    const unanswered = this.#unanswered.get(command) ?? []
    const sentAtMs = this.#clock.nowMs()
    const last = unanswered.at(-1)
    if (last?.meaning === meaning) {
      const repeated = { ...last, commands: last.commands + 1, sentAtMs }
      this.#unanswered.set(command, [...unanswered.slice(0, -1), repeated])
      return last.asker
    }
    const all = Array.from({ length: MOST_ASKERS }, (_, index) => this.#ownComponentId + index)
    const asker =
      all.find(each => unanswered.every(other => other.asker !== each)) ??
      // What has gone unanswered for longest is lost.
      unanswered[0]?.asker ??
      this.#ownComponentId
    const others = unanswered.filter(other => other.asker !== asker)
    this.#unanswered.set(command, [...others, { asker, meaning, commands: 1, sentAtMs }])
    return asker
  }

  /**
   * Who asked for this answer. Firmware up to 4.1 names nobody, nor does any when it starts a CompassMot: it is taken to
   * answer who has waited longest, without what got lost before.
   */
  hear({ command, result, targetComponent }: CommandAck): number {
    const unanswered = this.#unanswered.get(command) ?? []
    const sinceMs = this.#clock.nowMs() - LATEST_ANSWER_MS
    const answered = unanswered.find(({ sentAtMs }) => sentAtMs > sinceMs) ?? unanswered.at(-1)
    const asker = targetComponent || (answered?.asker ?? this.#ownComponentId)
    if (result === MAV_RESULT.IN_PROGRESS) return asker
    const left = unanswered.map(each =>
      each.asker === asker ? { ...each, commands: each.commands - 1 } : each,
    )
    this.#unanswered.set(
      command,
      left.filter(({ commands }) => commands > 0),
    )
    return asker
  }
}
