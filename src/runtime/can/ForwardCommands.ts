// The commands that begin a forwarding, keep it alive and end it. The vehicle answers each, but doesn't say which bus
// an answer is about. So a request for a bus waits until all answers before it are in, also those that nobody waits
// for: otherwise the "accepted" for the end of CAN1 would pass for the start of a CAN2 that the vehicle doesn't have.
//
// A bus carries far more than a radio does. So the vehicle is told to forward only what we read. It keeps that list
// for whoever asks next, until it is emptied.
import { withDeadline } from "../../basics/deadlines"
import type { MessageOf } from "../../contracts/messages"
import type { CanBusServiceHost } from "../../contracts/services"
import { MAV_CMD } from "../../protocol/enumerations"
import { READ_TYPE_IDS } from "./CanChannel"

/** An answer that takes longer is lost: no request for a bus waits longer for its own. */
const ANSWER_WAIT_MS = 3000
const REPLACE_FILTER = 0

export class ForwardCommands {
  readonly #host: CanBusServiceHost
  /** When each command that is still unanswered went out, oldest first. */
  #unanswered: number[] = []
  #stopListening: (() => void) | undefined
  #onAllAnswered: (() => void) | undefined
  /** The last one that was asked for. */
  #bus = 1

  constructor(host: CanBusServiceHost) {
    this.#host = host
  }

  /** Completes once the vehicle has accepted to forward this bus. Nothing is sent when it isn't wanted any more. */
  async request(bus: number, isWanted: () => boolean): Promise<void> {
    await this.#answered()
    if (!isWanted()) return
    this.#expectAnswer()
    this.#bus = bus
    await this.#host.confirmForward(bus)
    if (isWanted()) void this.#host.session.send(this.#filter(READ_TYPE_IDS)).catch(() => {})
  }

  /** Only these types are forwarded. Bus 0 ends the forwarding. Never fails. */
  async sendCanForward(bus: number, typeIds: readonly number[] = []): Promise<void> {
    const { session, getTargetSystem, getTargetComponent } = this.#host
    this.#expectAnswer()
    const command: MessageOf<"COMMAND_LONG"> = {
      type: "COMMAND_LONG",
      targetSystem: getTargetSystem(),
      targetComponent: getTargetComponent(),
      command: MAV_CMD.CAN_FORWARD,
      confirmation: 0,
      params: [bus, 0, 0, 0, 0, 0, 0],
    }
    await session.sendTogether([command, this.#filter(typeIds)]).catch(() => {})
  }

  forget(): void {
    this.#unanswered = []
    this.#stopListening?.()
    this.#stopListening = undefined
    this.#onAllAnswered?.()
    this.#onAllAnswered = undefined
  }

  #filter(ids: readonly number[]): MessageOf<"CAN_FILTER_MODIFY"> {
    return {
      type: "CAN_FILTER_MODIFY",
      targetSystem: this.#host.getTargetSystem(),
      targetComponent: this.#host.getTargetComponent(),
      bus: this.#bus,
      operation: REPLACE_FILTER,
      numIds: ids.length,
      ids,
    }
  }

  #expectAnswer(): void {
    this.#unanswered = [...this.#stillExpected(), this.#host.scheduler.nowMs()]
    this.#stopListening ??= this.#host.session.onMessage(({ message }) => {
      if (message.type !== "COMMAND_ACK" || message.command !== MAV_CMD.CAN_FORWARD) return
      this.#unanswered = this.#stillExpected().slice(1)
      if (this.#unanswered.length === 0) this.forget()
    })
  }

  async #answered(): Promise<void> {
    if (this.#stillExpected().length === 0) return
    const answers = new Promise<void>(resolve => {
      this.#onAllAnswered = resolve
    })
    await withDeadline(answers, this.#host.scheduler, ANSWER_WAIT_MS, "").catch(() => {})
  }

  #stillExpected(): number[] {
    return this.#unanswered.filter(sentMs => this.#host.scheduler.nowMs() - sentMs < ANSWER_WAIT_MS)
  }
}
