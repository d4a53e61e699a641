// One step of a flight command. A command is sent once and never again, as the vehicle may have carried it out although
// its answer got lost. Only what a user in trouble presses is repeated, and only for seconds.
import { errorText } from "../../../basics/errorText"
import type { MavlinkMessage } from "../../../contracts/messages"
import { MAV_RESULT } from "../../../protocol/enumerations"
import type { AnswerListener, CommandAck } from "../../../runtime/commands/SentCommands"
import { COMMAND_PARAMETERS, type Command, FLIGHT_COMMAND, isCarriedOut, isUrgent } from "./commands"
import { stateIn, type VehicleState } from "./flightFacts"
import { Operation, type OperationProgress, type VehicleLine } from "./Operation"

const ANSWER_WITHIN_MS = 10_000
const URGENT = { sentEveryMs: 500, sentForMs: 3000, answerWithinMs: 4000 } as const
/** A vehicle tells its mode every second at least. */
const MODE_HOLDS_MS = 1000

const REFUSAL_WORDS: Readonly<Record<number, string>> = {
  1: "暂时拒绝",
  3: "不支持",
  4: "执行失败",
  6: "取消",
}

/** How things stand when a command is given. */
export type Situation = VehicleState & { readonly isPlane: boolean }

/** Succeeds when the command is accepted, or when a heartbeat shows it carried out: the answer may get lost. */
export class CommandStep extends Operation<void> implements AnswerListener {
  protected readonly command: Command
  protected readonly before: Situation
  protected readonly startedMs: number

  constructor(
    line: VehicleLine,
    report: (progress: OperationProgress) => void,
    command: Command,
    before: Situation,
  ) {
    super(line, report)
    this.command = command
    this.before = before
    this.startedMs = line.clock.nowMs()
  }

  start(): void {
    this.sendCommand(this.command)
  }

  get isWaiting(): boolean {
    return this.isRunning
  }

  hear({ result, progress }: CommandAck): void {
    if (!this.isRunning) return
    if (result === MAV_RESULT.IN_PROGRESS) this.report({ status: "飞控执行中", progress })
    else if (result === MAV_RESULT.ACCEPTED) this.accepted()
    else
      this.fail(
        `飞控${REFUSAL_WORDS[result] ?? "拒绝"}命令（MAV_RESULT ${result}）；请检查飞行模式和飞控消息。`,
      )
  }

  /** With its vehicle, the controller cancels the step. */
  giveUp(): void {}

  receive(message: MavlinkMessage): void {
    if (message.type === "HEARTBEAT") this.look(stateIn(message))
  }

  supervise(): void {
    if (this.line.clock.nowMs() >= this.startedMs + this.answerWithinMs) this.cancel(this.timeoutText)
  }

  protected accepted(): void {
    this.succeed()
  }

  /** What the vehicle was before the command shows nothing. */
  protected look(now: VehicleState): void {
    const { command, before } = this
    if (isCarriedOut(command, before.isPlane, now) && !isCarriedOut(command, before.isPlane, before))
      this.succeed()
  }

  protected get answerWithinMs(): number {
    return ANSWER_WITHIN_MS
  }

  protected get timeoutText(): string {
    return "命令超时，执行结果未知，请检查遥测。"
  }

  /** What was never sent needs no way back, so this fails where `send` cancels. */
  protected sendCommand({ id, params }: Command): void {
    const message: MavlinkMessage = {
      type: "COMMAND_LONG",
      targetSystem: this.line.vehicle.systemId,
      targetComponent: this.line.vehicle.componentId,
      command: id,
      confirmation: 0,
      params: Array.from({ length: COMMAND_PARAMETERS }, (_, index) => params[index] ?? 0),
    }
    this.line.send(message, this).catch(thrown => this.fail(errorText(thrown, "飞控未连接。")))
  }
}

/** Another command follows, and needs this mode: only a heartbeat shows it. */
export class ModeStep extends CommandStep {
  protected override accepted(): void {}

  protected override get timeoutText(): string {
    return "未确认飞控进入目标模式，已停止后续动作；请检查实时状态。"
  }
}

/**
 * What somebody in trouble presses goes out every half second, but for three seconds at most: then only his next click
 * sends it. Another mode is somebody's hand, a pilot's at his switch most likely, and must not be taken from him. While no
 * heartbeat tells, he may have taken over, too.
 */
class UrgentStep extends CommandStep {
  #nextMs = this.startedMs + URGENT.sentEveryMs
  #toldMs = this.startedMs

  /** Also when the vehicle says that it has only begun. */
  override hear(answer: CommandAck): void {
    this.#nextMs = Number.POSITIVE_INFINITY
    super.hear(answer)
  }

  override supervise(): void {
    super.supervise()
    const nowMs = this.line.clock.nowMs()
    const untilMs = Math.min(this.startedMs + URGENT.sentForMs, this.#toldMs + MODE_HOLDS_MS)
    if (nowMs < this.#nextMs || nowMs > untilMs) return
    this.#nextMs = nowMs + URGENT.sentEveryMs
    this.sendCommand(this.command)
  }

  protected override look(now: VehicleState): void {
    super.look(now)
    this.#toldMs = this.line.clock.nowMs()
    // A disarming takes the vehicle from nobody.
    const isTakenOver = this.command.id !== FLIGHT_COMMAND.arm && now.mode !== this.before.mode
    if (isTakenOver) this.#nextMs = Number.POSITIVE_INFINITY
  }

  protected override get answerWithinMs(): number {
    return URGENT.answerWithinMs
  }

  protected override get timeoutText(): string {
    return "飞控尚未确认，可能未收到；如仍需要，请再次点击。"
  }
}

/**
 * A link that has stalled may deliver the arming much later, when somebody is back at the propellers. So the way back
 * follows an arming that was given up.
 */
class ArmingStep extends CommandStep {
  override cancel(reason: string): void {
    if (!this.isRunning) return
    this.fail(reason)
    this.sendCommand({ id: FLIGHT_COMMAND.arm, params: [0] })
  }
}

export function stepFor(command: Command, { isPlane, armed }: Situation): typeof CommandStep {
  if (isUrgent(command, isPlane)) return UrgentStep
  const arms = command.id === FLIGHT_COMMAND.arm && command.params[0] === 1
  // A plane without GPS doesn't know that it flies: it disarms in the air when it is told to.
  return arms && armed === false && !isPlane ? ArmingStep : CommandStep
}
