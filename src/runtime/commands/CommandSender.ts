// Sends commands to the vehicle. Whoever needs proof waits for the vehicle's answer; a refusal or a silence
// becomes an error that quotes what the vehicle said meanwhile. The error of a refusal comes a second late, with
// the reason that followed it.

import { sleepOn } from "../../basics/deadlines"
import { errorText } from "../../basics/errorText"
import type { GcsIdentity } from "../../contracts/messages"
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
import type { Wait } from "../Waits"
import { describeRefusal, describeTimeout, type LoggedAck, REASON_WAIT_MS, withLoggedAck } from "./AckLog"
import { type AckWaitOptions, AckWaits, type CommandAck } from "./AckWaits"
import { Askers } from "./Askers"
import { CommandRefusal, CommandUnanswered, withReason } from "./CommandRefusal"
import { commandResultName } from "./commandNames"

const ACK_TIMEOUT_MS = 3000

export type CommandSenderHost = {
  readonly scheduler: Scheduler
  readonly protocol: Pick<MessageLink, "send">
  /** Under which we send. */
  readonly identity: GcsIdentity
  readonly vehicle: () => VehicleIdentity | undefined
  /** Newest first. */
  readonly notices: () => readonly StatusTextEntry[]
  readonly preArmIssues: () => ReadonlyMap<string, PreArmIssue>
  readonly appendStatusEntry: AppendStatusEntry
}

export class CommandSender implements VehicleCommands {
  readonly #host: CommandSenderHost
  readonly #waits: AckWaits
  readonly #askers: Askers
  #log: readonly LoggedAck[] = []
  #refusedMessageIntervalRequests = 0

  constructor(host: CommandSenderHost) {
    this.#host = host
    const now = host.scheduler.nowMs
    this.#askers = new Askers(host.identity.componentId, host.scheduler)
    this.#waits = new AckWaits(host.scheduler, {
      refused: (command, result) => this.#refusal(command, result),
      timedOut: (command, timeoutMs) =>
        new CommandUnanswered(describeTimeout(command, timeoutMs, this.#log, host.notices(), now())),
    })
  }

  readonly sendCommand = async (
    command: number,
    params: CommandParams,
    options: CommandOptions = {},
  ): Promise<CommandAck | undefined> => {
    const vehicle = this.#host.vehicle()
    const asker = options.waitForAck
      ? this.#askers.choose(command, options.meaning ?? params.join())
      : this.#host.identity.componentId
    // The wait begins first: an answer may arrive while the message is still being sent.
    const wait = options.waitForAck ? this.#beginWait(command, asker, options) : undefined
    const message = {
      type: "COMMAND_LONG",
      command,
      targetSystem: vehicle?.systemId ?? 1,
      targetComponent: vehicle?.componentId ?? 1,
      confirmation: 0,
      params,
    } as const
    try {
      await this.#host.protocol.send(message, { componentId: asker })
    } catch (error) {
      const failure =
        error instanceof Error ? error : new Error(errorText(error, "Unknown command send error."))
      wait?.cancel(failure)
      throw failure
    }
    try {
      return await wait?.result
    } catch (error) {
      throw options.refuseAtOnce ? error : await withReason(error)
    }
  }

  readonly assertNotArmed = (text: string): void => {
    assertDisarmed(this.#host.vehicle(), text)
  }

  waitForCommandAck(
    command: number,
    timeoutMs = ACK_TIMEOUT_MS,
    options: Partial<Omit<AckWaitOptions, "timeoutMs">> = {},
  ): Wait<CommandAck> {
    return this.#waits.begin(command, { rejectOnFailure: true, ...options, timeoutMs })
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
    this.#waits.settle(ack, this.#askers.hear(ack))
  }

  rejectCommandAckWaiters(error: Error): void {
    this.#waits.rejectAll(error)
  }

  getDiagnostics(): { readonly pendingAcknowledgements: number } {
    return { pendingAcknowledgements: this.#waits.size }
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

  #beginWait(command: number, asker: number, options: CommandOptions): Wait<CommandAck> {
    return this.waitForCommandAck(command, options.ackTimeoutMs, {
      asker,
      rejectOnFailure: options.rejectAckOnFailure ?? true,
      ...(options.requireFinalAck && { requireFinalAck: true }),
      ...(options.ownAck && { ownAck: true }),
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
