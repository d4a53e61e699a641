// The commands that keep a forwarding alive and end it. Nobody waits for their answers, but the vehicle gives
// them, and an answer doesn't say which bus it is about. So a request for another bus waits until they are in:
// otherwise the "accepted" for the end of CAN1 would pass for the start of a CAN2 that the vehicle doesn't have.
import { withDeadline } from "../../basics/deadlines"
import type { CanBusServiceHost } from "../../contracts/services"
import { MAV_CMD } from "../../protocol/enumerations"

/** An answer that takes longer is lost. */
const ANSWER_WAIT_MS = 1500

export class ForwardCommands {
  readonly #host: CanBusServiceHost
  /** When each command that is still unanswered went out, oldest first. */
  #unanswered: number[] = []
  #stopListening: (() => void) | undefined
  #onAllAnswered: (() => void) | undefined

  constructor(host: CanBusServiceHost) {
    this.#host = host
  }

  /** Bus 0 ends the forwarding. Never fails. */
  async sendCanForward(bus: number): Promise<void> {
    const { session, scheduler, getTargetSystem, getTargetComponent } = this.#host
    this.#unanswered = [...this.#stillExpected(), scheduler.nowUnixMs()]
    this.#stopListening ??= session.onMessage(({ message }) => {
      if (message.type !== "COMMAND_ACK" || message.command !== MAV_CMD.CAN_FORWARD) return
      this.#unanswered.shift()
      if (this.#unanswered.length === 0) this.forget()
    })
    await session
      .send({
        type: "COMMAND_LONG",
        targetSystem: getTargetSystem(),
        targetComponent: getTargetComponent(),
        command: MAV_CMD.CAN_FORWARD,
        confirmation: 0,
        params: [bus, 0, 0, 0, 0, 0, 0],
      })
      .catch(() => {})
  }

  /** Completes when no answer is under way any more. */
  async answered(): Promise<void> {
    if (this.#stillExpected().length === 0) return
    const answers = new Promise<void>(resolve => {
      this.#onAllAnswered = resolve
    })
    await withDeadline(answers, this.#host.scheduler, ANSWER_WAIT_MS, "").catch(() => {})
  }

  forget(): void {
    this.#unanswered = []
    this.#stopListening?.()
    this.#stopListening = undefined
    this.#onAllAnswered?.()
    this.#onAllAnswered = undefined
  }

  #stillExpected(): number[] {
    return this.#unanswered.filter(sentMs => this.#host.scheduler.nowUnixMs() - sentMs < ANSWER_WAIT_MS)
  }
}
