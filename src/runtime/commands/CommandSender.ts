// Sends commands to the vehicle. Whoever needs proof waits for the vehicle's answer; a refusal or a silence
// becomes an error that quotes what the vehicle said meanwhile. The error of a refusal comes a second late, with
// the reason that followed it.

import { sleepOn } from "../../basics/deadlines"
import { errorText } from "../../basics/errorText"
import type { GcsIdentity, MessageOf } from "../../contracts/messages"
import type { Scheduler } from "../../contracts/Scheduler"
import type {
  AppendStatusEntry,
  CommandOptions,
  CommandParams,
  MessageLink,
  VehicleCommands,
} from "../../contracts/services"
import type { PreArmIssue, StatusTextEntry, VehicleIdentity } from "../../contracts/vehicle"
import { assertDisarmed } from "../../parameters/drafts/toolGate"
import { MAV_CMD, MAV_RESULT } from "../../protocol/enumerations"
import { describeRefusal, describeTimeout, type LoggedAck, REASON_WAIT_MS, withLoggedAck } from "./AckLog"
import { AckWait, type AckWaitOptions } from "./AckWait"
import { CommandRefusal, CommandUnanswered, withReason } from "./CommandRefusal"
import { commandResultName } from "./commandNames"
import type { AnswerListener, CommandAck, SentCommands } from "./SentCommands"

export type CommandSenderHost = {
  readonly scheduler: Scheduler
  readonly protocol: Pick<MessageLink, "send">
  /** Under which we send. */
  readonly identity: GcsIdentity
  readonly sentCommands: SentCommands
  readonly vehicle: () => VehicleIdentity | undefined
  /** Newest first. */
  readonly notices: () => readonly StatusTextEntry[]
  readonly preArmIssues: () => ReadonlyMap<string, PreArmIssue>
  readonly appendStatusEntry: AppendStatusEntry
}

export class CommandSender implements VehicleCommands {
  readonly #host: CommandSenderHost
  #log: readonly LoggedAck[] = []
  #refusedMessageIntervalRequests = 0

  constructor(host: CommandSenderHost) {
    this.#host = host
  }

  readonly sendCommand = async (
    command: number,
    params: CommandParams,
    options: CommandOptions = {},
  ): Promise<CommandAck | undefined> => {
    const wait = options.waitForAck ? this.waitForCommandAck(command, options) : undefined
    await this.send(this.toVehicle(command, params), wait, options.meaning)
    try {
      return await wait?.result
    } catch (error) {
      throw options.refuseAtOnce ? error : await withReason(error)
    }
  }

  /** Whoever wants to hear the answers is noted first: one may come while the message is still being sent. */
  async send(message: MessageOf<"COMMAND_LONG">, listener?: AnswerListener, meaning?: string): Promise<void> {
    const componentId = this.#host.sentCommands.add(message, listener, meaning)
    try {
      await this.#host.protocol.send(message, { componentId })
    } catch (error) {
      const failure =
        error instanceof Error ? error : new Error(errorText(error, "Unknown command send error."))
      listener?.giveUp(failure)
      throw failure
    }
  }

  readonly assertNotArmed = (text: string): void => {
    assertDisarmed(this.#host.vehicle(), text)
  }

  /** For a command that is about to be sent with it. */
  protected waitForCommandAck(command: number, options: AckWaitOptions = {}): AckWait {
    const { scheduler, notices } = this.#host
    return new AckWait(scheduler, options, {
      refused: result => this.#refusal(command, result),
      timedOut: timeoutMs =>
        new CommandUnanswered(describeTimeout(command, timeoutMs, this.#log, notices(), scheduler.nowMs())),
    })
  }

  protected toVehicle(command: number, params: CommandParams): MessageOf<"COMMAND_LONG"> {
    const { systemId = 1, componentId = 1 } = this.#host.vehicle() ?? {}
    return {
      type: "COMMAND_LONG",
      command,
      targetSystem: systemId,
      targetComponent: componentId,
      confirmation: 0,
      params,
    }
  }

  processCommandAck(ack: CommandAck, systemId: number, componentId: number): void {
    // Several ground stations may share one vehicle. An answer to another one proves nothing to us.
    if (ack.targetSystem !== 0 && ack.targetSystem !== this.#host.identity.systemId) return
    const vehicle = this.#host.vehicle()
    const foreign =
      vehicle !== undefined && (vehicle.systemId !== systemId || vehicle.componentId !== componentId)
    // The pre-arm poll asks every few seconds and would fill the log.
    if (ack.command !== MAV_CMD.RUN_PREARM_CHECKS) {
      this.#log = withLoggedAck(this.#log, {
        command: ack.command,
        result: ack.result,
        receivedAtMs: this.#host.scheduler.nowMs(),
        sourceSystemId: systemId,
        sourceComponentId: componentId,
        foreign,
      })
    }
    if (foreign) return
    this.resolveCommandAckWaiters(ack)
    this.#noteRefusedStream(ack)
  }

  resolveCommandAckWaiters(ack: CommandAck): void {
    this.#host.sentCommands.hear(ack)
  }

  rejectCommandAckWaiters(error: Error): void {
    for (const listener of this.#host.sentCommands.listeners) listener.giveUp(error)
  }

  getDiagnostics(): { readonly pendingAcknowledgements: number } {
    return { pendingAcknowledgements: this.#host.sentCommands.listeners.length }
  }

  reset(): void {
    this.#log = []
    this.#refusedMessageIntervalRequests = 0
  }

  shutdown(): void {
    this.rejectCommandAckWaiters(new Error("Runtime destroyed before command acknowledgment was received."))
  }

  #refusal(command: number, result: number): CommandRefusal {
    const { scheduler, notices, preArmIssues } = this.#host
    const refusedAtMs = scheduler.nowMs()
    const describe = () => describeRefusal(command, result, notices(), preArmIssues().values(), refusedAtMs)
    return new CommandRefusal(describe(), async () => {
      const leftMs = Math.min(REASON_WAIT_MS, refusedAtMs + REASON_WAIT_MS - scheduler.nowMs())
      if (leftMs > 0) await sleepOn(scheduler, leftMs)
      return describe()
    })
  }

  #noteRefusedStream({ command, result }: CommandAck): void {
    if (command !== MAV_CMD.SET_MESSAGE_INTERVAL) return
    if (result === MAV_RESULT.ACCEPTED || result === MAV_RESULT.IN_PROGRESS) return
    const count = ++this.#refusedMessageIntervalRequests
    const requests =
      count === 1 ? "a live telemetry stream request" : `${count} live telemetry stream requests`
    this.#host.appendStatusEntry(
      "warning",
      `The autopilot refused ${requests} (${commandResultName(result)}). Any readout that stays empty is one of them — optical flow, ESC telemetry and DroneCAN node status are compile-time or bridge features a given firmware may simply not have.`,
    )
  }
}
