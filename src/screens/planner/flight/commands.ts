// Flight commands, and the modes that some of them need. A command is sent once and never again, as the vehicle may have
// carried it out although its answer got lost. Only a return or a landing, which a pilot in trouble waits for, is sent
// until the vehicle has heard it.

import { errorText } from "../../../basics/errorText"
import type { MavlinkMessage } from "../../../contracts/messages"
import type { RuntimeSnapshot } from "../../../contracts/vehicle"
import { isOtherVehicle } from "../../../editing/guards"
import { COPTER_MODE_LABELS, PLANE_MODE_LABELS } from "../../../metadata/flightModeLabels"
import { readParameterValue } from "../../../parameters/snapshotReaders"
import { MAV_CMD, MAV_MODE_FLAG, MAV_RESULT } from "../../../protocol/enumerations"
import type { AnswerListener, CommandAck } from "../../../runtime/commands/SentCommands"
import { Operation, type OperationProgress, type VehicleLine } from "./Operation"

export const FLIGHT_COMMAND = {
  takeOff: 22,
  setMode: MAV_CMD.DO_SET_MODE,
  changeSpeed: 178,
  setHome: 179,
  startLanding: 189,
  pauseOrContinue: 193,
  setCurrent: 224,
  startMission: 300,
  arm: 400,
} as const

export const COPTER_MODE = { auto: 3, guided: 4, returnHome: 6, land: 9 } as const
export const PLANE_MODE = { auto: 10, guided: 15, returnHome: 11 } as const

export const COMMAND_PARAMETERS = 7
const ANSWER_WITHIN_MS = 10_000
const REPEATED_AFTER_MS = 1000

export type FlightMode = { readonly id: number; readonly label: string }

const listed = (labels: typeof COPTER_MODE_LABELS) =>
  Object.freeze(labels.map(([id, label]) => ({ id, label })))
const isHovering = ({ id }: FlightMode) => id >= 17 && id <= 23

const COPTER_MODES = listed(COPTER_MODE_LABELS)
const QUADPLANE_MODES = listed(PLANE_MODE_LABELS)
const PLANE_MODES = Object.freeze(QUADPLANE_MODES.filter(mode => !isHovering(mode)))
const NO_MODES: readonly FlightMode[] = Object.freeze([])

/** The same list for as long as the same modes are offered. */
export function offeredModes(snapshot: RuntimeSnapshot | undefined): readonly FlightMode[] {
  // The same numbers mean other modes there.
  if (isOtherVehicle(snapshot)) return NO_MODES
  if (snapshot?.vehicle?.vehicle !== "ArduPlane") return COPTER_MODES
  return (readParameterValue(snapshot, "Q_ENABLE") ?? 0) > 0 ? QUADPLANE_MODES : PLANE_MODES
}

export type Command = { readonly id: number; readonly params: readonly number[] }

/** The mode without which the vehicle would not follow the command. */
export function requiredMode({ id, params }: Command, isPlane: boolean, mode: number | null): number | null {
  const { auto, guided } = isPlane ? PLANE_MODE : COPTER_MODE
  if (id === FLIGHT_COMMAND.takeOff) return isPlane ? null : guided
  if (id === FLIGHT_COMMAND.changeSpeed) return mode === auto ? auto : guided
  const continues = id === FLIGHT_COMMAND.pauseOrContinue && params[0] === 1
  return continues || id === FLIGHT_COMMAND.startMission ? auto : null
}

export const modeCommand = (mode: number): Command => ({ id: FLIGHT_COMMAND.setMode, params: [1, mode] })

const REFUSAL_WORDS: Readonly<Record<number, string>> = {
  1: "暂时拒绝",
  3: "不支持",
  4: "执行失败",
  6: "取消",
}

/** How things stand when a command is given. */
export type Situation = {
  readonly isPlane: boolean
  readonly armed: boolean | null
  readonly mode: number | null
  /** For which the vehicle was asked last, while no heartbeat has shown it. */
  readonly askedMode: number | null
}

/** The mode that shows the command carried out. One in which the vehicle was before shows nothing. */
function provingMode({ id, params }: Command, { isPlane, mode }: Situation): number | undefined {
  const landing = isPlane && id === FLIGHT_COMMAND.startLanding ? PLANE_MODE.auto : undefined
  const proof = id === FLIGHT_COMMAND.setMode ? params[1] : landing
  return proof === mode ? undefined : proof
}

/** Succeeds when the command is accepted, or when a heartbeat shows the mode that it brings. */
export class CommandStep extends Operation<void> implements AnswerListener {
  protected readonly command: Command
  protected readonly situation: Situation
  protected isAnswered = false
  protected isShown = false
  readonly #provingMode: number | undefined
  readonly #dueMs: number

  constructor(
    line: VehicleLine,
    report: (progress: OperationProgress) => void,
    command: Command,
    situation: Situation,
  ) {
    super(line, report)
    this.command = command
    this.situation = situation
    this.#provingMode = provingMode(command, situation)
    this.#dueMs = line.clock.nowMs() + ANSWER_WITHIN_MS
  }

  start(): void {
    this.sendCommand(this.command)
  }

  get isWaiting(): boolean {
    return this.isRunning
  }

  hear({ result, progress }: CommandAck): void {
    if (!this.isRunning) return
    if (result === MAV_RESULT.IN_PROGRESS) {
      this.report({ status: "飞控执行中", progress })
      return
    }
    this.isAnswered = true
    if (result !== MAV_RESULT.ACCEPTED)
      this.fail(
        `飞控${REFUSAL_WORDS[result] ?? "拒绝"}命令（MAV_RESULT ${result}）；请检查飞行模式和飞控消息。`,
      )
    else if (this.isDone) this.succeed()
  }

  /** With its vehicle, the controller cancels the step. */
  giveUp(): void {}

  receive(message: MavlinkMessage): void {
    if (message.type !== "HEARTBEAT") return
    this.isShown = message.customMode === this.#provingMode
    if (this.isDone) this.succeed()
  }

  supervise(): void {
    if (this.line.clock.nowMs() >= this.#dueMs) this.cancel(this.timeoutText)
  }

  protected get isDone(): boolean {
    return this.isAnswered || this.isShown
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

/** Another command follows, and needs this mode: it must be accepted, and a heartbeat must show it. */
export class ModeStep extends CommandStep {
  protected override get isDone(): boolean {
    return this.isAnswered && this.isShown
  }

  protected override get timeoutText(): string {
    return "未确认飞控进入目标模式，已停止后续动作；请检查实时状态。"
  }
}

/** "返航" and "降落": sent until the vehicle has heard it, or the pilot has taken over by his switch. */
class RescueStep extends CommandStep {
  #isRepeating = true
  #sentAtMs = 0

  static serves({ id, params: [, mode] }: Command, { isPlane }: Situation): boolean {
    if (id === FLIGHT_COMMAND.startLanding) return isPlane
    const modes: readonly unknown[] = isPlane
      ? [PLANE_MODE.returnHome]
      : [COPTER_MODE.returnHome, COPTER_MODE.land]
    return id === FLIGHT_COMMAND.setMode && modes.includes(mode)
  }

  override hear(answer: CommandAck): void {
    this.#isRepeating = false
    super.hear(answer)
  }

  override receive(message: MavlinkMessage): void {
    super.receive(message)
    const { mode, askedMode } = this.situation
    // Our own last switch may show only now.
    if (message.type === "HEARTBEAT" && ![mode, askedMode].includes(message.customMode))
      this.#isRepeating = false
  }

  override supervise(): void {
    super.supervise()
    const isDue = this.line.clock.nowMs() - this.#sentAtMs >= REPEATED_AFTER_MS
    if (this.isRunning && this.#isRepeating && isDue) this.sendCommand(this.command)
  }

  protected override sendCommand(command: Command): void {
    this.#sentAtMs = this.line.clock.nowMs()
    super.sendCommand(command)
  }
}

/**
 * A link that has stalled may deliver the arming much later, when somebody is back at the propellers. So the way back
 * follows an arming that was given up.
 */
class ArmingStep extends CommandStep {
  #isArmed = false

  /** Where the vehicle stands on the ground. A plane without GPS doesn't know that it flies, and would obey in the air. */
  static serves({ id, params }: Command, { isPlane, armed }: Situation): boolean {
    return id === FLIGHT_COMMAND.arm && params[0] === 1 && armed === false && !isPlane
  }

  override receive(message: MavlinkMessage): void {
    super.receive(message)
    if (message.type === "HEARTBEAT" && (message.baseMode & MAV_MODE_FLAG.SAFETY_ARMED) !== 0)
      this.#isArmed = true
  }

  override cancel(reason: string): void {
    if (!this.isRunning) return
    this.fail(reason)
    if (!this.isAnswered && !this.#isArmed) this.sendCommand({ id: FLIGHT_COMMAND.arm, params: [0] })
  }
}

export const stepFor = (command: Command, situation: Situation): typeof CommandStep =>
  [RescueStep, ArmingStep].find(Step => Step.serves(command, situation)) ?? CommandStep
