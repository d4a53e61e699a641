// An answer names the number of its command and the component that asked, and nothing else. So a command that could be
// taken for an earlier one of the same number, whose answer is late or lost, is sent in the name of another component of
// this station. However late an answer comes, it then tells which command it is about.
import { MAV_RESULT } from "../../protocol/enumerations"
import type { CommandAck } from "./AckWaits"

/** A vehicle that checks signatures knows only a few senders. */
const MOST_ASKERS = 4

type Unanswered = { readonly meaning: string; readonly commands: number }

export class Askers {
  readonly #ownComponentId: number
  /** By command and by asker. Who asked last stands last. */
  readonly #unanswered = new Map<number, Map<number, Unanswered>>()

  constructor(ownComponentId: number) {
    this.#ownComponentId = ownComponentId
  }

  /** In whose name to send. Commands with the same meaning share an asker: an answer to any of them will do. */
  choose(command: number, meaning: string): number {
    const unanswered = this.#unanswered.get(command) ?? new Map<number, Unanswered>()
    this.#unanswered.set(command, unanswered)
    const all = Array.from({ length: MOST_ASKERS }, (_, index) => this.#ownComponentId + index)
    const asker =
      all.find(each => unanswered.get(each)?.meaning === meaning) ??
      all.find(each => !unanswered.has(each)) ??
      [...unanswered.keys()][0] ??
      this.#ownComponentId
    const before = unanswered.get(asker)
    unanswered.delete(asker)
    unanswered.set(asker, { meaning, commands: before?.meaning === meaning ? before.commands + 1 : 1 })
    return asker
  }

  /** Who asked for this answer. Old firmware names nobody, and is taken to answer who has waited longest. */
  hear({ command, result, targetComponent }: CommandAck): number {
    const unanswered = this.#unanswered.get(command)
    const asker = targetComponent || ([...(unanswered?.keys() ?? [])][0] ?? this.#ownComponentId)
    const left = unanswered?.get(asker)
    if (!left || result === MAV_RESULT.IN_PROGRESS) return asker
    if (left.commands > 1) unanswered?.set(asker, { ...left, commands: left.commands - 1 })
    else unanswered?.delete(asker)
    return asker
  }
}
