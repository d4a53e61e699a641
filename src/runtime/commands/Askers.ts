// An answer names the number of its command and the component that asked, and nothing else. So a command that could be
// taken for an earlier one of the same number, whose answer is late or lost, is sent in the name of another component of
// this station. However late an answer comes, it then tells which command it is about.
import { MAV_RESULT } from "../../protocol/enumerations"
import type { CommandAck } from "./AckWaits"

/** A vehicle that checks signatures knows only a few senders. */
const MOST_ASKERS = 4

type Unanswered = { readonly asker: number; readonly meaning: string; readonly commands: number }

export class Askers {
  readonly #ownComponentId: number
  /** By command, the oldest first. */
  readonly #unanswered = new Map<number, readonly Unanswered[]>()

  constructor(ownComponentId: number) {
    this.#ownComponentId = ownComponentId
  }

  /**
   * In whose name to send. A command that only repeats the last one keeps its asker: an answer to either will do. Once
   * another came between them it won't, as that has undone what the first one did.
   */
  choose(command: number, meaning: string): number {
    const unanswered = this.#unanswered.get(command) ?? []
    const last = unanswered.at(-1)
    if (last?.meaning === meaning) {
      this.#unanswered.set(command, [...unanswered.slice(0, -1), { ...last, commands: last.commands + 1 }])
      return last.asker
    }
    const all = Array.from({ length: MOST_ASKERS }, (_, index) => this.#ownComponentId + index)
    const asker =
      all.find(each => unanswered.every(other => other.asker !== each)) ??
      // What has gone unanswered for longest is lost.
      unanswered[0]?.asker ??
      this.#ownComponentId
    const others = unanswered.filter(other => other.asker !== asker)
    this.#unanswered.set(command, [...others, { asker, meaning, commands: 1 }])
    return asker
  }

  /** Who asked for this answer. Old firmware names nobody, and is taken to answer who has waited longest. */
  hear({ command, result, targetComponent }: CommandAck): number {
    const unanswered = this.#unanswered.get(command) ?? []
    const asker = targetComponent || (unanswered[0]?.asker ?? this.#ownComponentId)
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
