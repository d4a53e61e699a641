// Who waits for the answer to which command. An answer serves everybody who waits for that command by the same asker
// (see Askers); commands sent with `ownAck` instead take one answer each, the oldest first.
import type { MessageOf } from "../../contracts/messages"
import type { Cancellable, Scheduler } from "../../contracts/Scheduler"
import type { CommandOptions } from "../../contracts/services"
import { MAV_RESULT } from "../../protocol/enumerations"
import { deferred, type Wait } from "../Waits"

export type CommandAck = MessageOf<"COMMAND_ACK">

export type AckWaitOptions = Pick<CommandOptions, "requireFinalAck" | "ownAck"> & {
  readonly timeoutMs: number
  readonly rejectOnFailure: boolean
  /** The component that sent the command. An answer to any serves where it is left out. */
  readonly asker?: number
}

export type AckErrors = {
  readonly refused: (command: number, result: number) => Error
  readonly timedOut: (command: number, timeoutMs: number) => Error
}

type Entry = AckWaitOptions & {
  readonly command: number
  readonly resolve: (ack: CommandAck) => void
  readonly reject: (error: Error) => void
  timer: Cancellable
  inProgress?: CommandAck
}

export class AckWaits {
  readonly #scheduler: Scheduler
  readonly #errors: AckErrors
  /** In the order of sending. */
  readonly #entries = new Set<Entry>()

  constructor(scheduler: Scheduler, errors: AckErrors) {
    this.#scheduler = scheduler
    this.#errors = errors
  }

  get size(): number {
    return this.#entries.size
  }

  begin(command: number, options: AckWaitOptions): Wait<CommandAck> {
    const { promise, resolve, reject } = deferred<CommandAck>()
    const entry: Entry = { ...options, command, resolve, reject, timer: { cancel() {} } }
    this.#startTimer(entry)
    this.#entries.add(entry)
    return {
      result: promise,
      cancel: error => {
        if (this.#remove(entry)) reject(error)
      },
    }
  }

  /** The answer to what this component asked. */
  settle(ack: CommandAck, asker: number): void {
    const waiting = [...this.#entries].filter(
      entry => entry.command === ack.command && (entry.asker ?? asker) === asker,
    )
    const nextOwn = waiting.find(({ ownAck }) => ownAck)
    for (const entry of waiting.filter(entry => !entry.ownAck || entry === nextOwn)) {
      if (ack.result === MAV_RESULT.IN_PROGRESS) {
        entry.inProgress = ack
        this.#startTimer(entry)
      } else {
        this.#remove(entry)
        if (ack.result === MAV_RESULT.ACCEPTED || !entry.rejectOnFailure) entry.resolve(ack)
        else entry.reject(this.#errors.refused(ack.command, ack.result))
      }
    }
  }

  rejectAll(error: Error): void {
    for (const entry of [...this.#entries]) {
      this.#remove(entry)
      entry.reject(error)
    }
  }

  #startTimer(entry: Entry): void {
    entry.timer.cancel()
    entry.timer = this.#scheduler.schedule(() => this.#timeOut(entry), entry.timeoutMs)
  }

  #timeOut(entry: Entry): void {
    this.#entries.delete(entry)
    if (entry.inProgress && !entry.requireFinalAck) entry.resolve(entry.inProgress)
    else entry.reject(this.#errors.timedOut(entry.command, entry.timeoutMs))
  }

  #remove(entry: Entry): boolean {
    entry.timer.cancel()
    return this.#entries.delete(entry)
  }
}
