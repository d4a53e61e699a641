// Flight commands, and the modes that some of them need. A command is sent once and never again, as the vehicle may have
// carried it out although its answer got lost. Only a return or a landing, which a pilot in trouble waits for, is sent
// until the vehicle has heard it.

import { errorText } from "../../../basics/errorText"
import type { MavlinkMessage, MessageOf } from "../../../contracts/messages"
import type { RuntimeSnapshot } from "../../../contracts/vehicle"
import { isOtherVehicle } from "../../../editing/guards"
import { COPTER_MODE_LABELS, PLANE_MODE_LABELS } from "../../../metadata/flightModeLabels"
import { readParameterValue } from "../../../parameters/snapshotReaders"
import { MAV_CMD, MAV_MODE_FLAG, MAV_RESULT } from "../../../protocol/enumerations"
import type { Askers } from "../../../runtime/commands/Askers"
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

/** "返航" and "降落". */
function isRescue({ id, params: [, mode] }: Command, isPlane: boolean): boolean {
  if (id === FLIGHT_COMMAND.startLanding) return isPlane
  const modes: readonly unknown[] = isPlane
    ? [PLANE_MODE.returnHome]
    : [COPTER_MODE.returnHome, COPTER_MODE.land]
  return id === FLIGHT_COMMAND.setMode && modes.includes(mode)
}

export type CommandRole = {
  /** Another command follows, and needs the mode that this one switches to. */
  readonly isModeStep?: boolean
  readonly isPlane: boolean
  readonly modeBefore: number | null
  readonly askers: Askers
  /** The vehicle stands on the ground, and would refuse to disarm in flight. */
  readonly canTakeBack: boolean
}

/**
 * Succeeds when the command is accepted and, for a mode step, a heartbeat shows the mode too. A return or a landing
 * needs only one of the two.
 */
export class CommandStep extends Operation<void> {
  readonly #command: Command
  readonly #role: CommandRole
  readonly #isRescue: boolean
  /** The mode that shows the command carried out. */
  readonly #awaitedMode: number | undefined
  readonly #dueMs: number
  #asker = 0
  #sentAtMs = 0
  #isRepeating: boolean
  #isAnswered = false
  #isShown = false
  #canTakeBack: boolean

  constructor(
    line: VehicleLine,
    report: (progress: OperationProgress) => void,
    command: Command,
    role: CommandRole,
  ) {
    super(line, report)
    this.#command = command
    this.#role = role
    this.#isRescue = isRescue(command, role.isPlane)
    // A plane that flies its mission already shows nothing new when it heads for the landing.
    const landingMode = role.modeBefore === PLANE_MODE.auto ? undefined : PLANE_MODE.auto
    this.#awaitedMode = command.id === FLIGHT_COMMAND.setMode ? command.params[1] : landingMode
    this.#isRepeating = this.#isRescue
    this.#canTakeBack = role.canTakeBack && command.id === FLIGHT_COMMAND.arm && command.params[0] === 1
    this.#dueMs = line.clock.nowMs() + ANSWER_WITHIN_MS
  }

  start(): void {
    this.#sendCommand(this.#command)
  }

  /**
   * A link that has stalled may deliver the arming much later, when somebody is back at the propellers. So the way back
   * follows it.
   */
  override cancel(reason: string): void {
    if (!this.isRunning) return
    this.fail(reason)
    if (!this.#canTakeBack || this.#isAnswered) return
    this.#sendCommand({ id: FLIGHT_COMMAND.arm, params: [0] })
  }

  receive(message: MavlinkMessage): void {
    if (message.type === "COMMAND_ACK" && message.command === this.#command.id) this.#hearAnswer(message)
    if (message.type === "HEARTBEAT") this.#hearHeartbeat(message)
    const isDone = this.#role.isModeStep ? this.#isAnswered && this.#isShown : this.#isAnswered
    if (isDone || (this.#isRescue && this.#isShown)) this.succeed()
  }

  supervise(): void {
    const nowMs = this.line.clock.nowMs()
    if (nowMs >= this.#dueMs)
      this.cancel(
        this.#role.isModeStep
          ? "未确认飞控进入目标模式，已停止后续动作；请检查实时状态。"
          : "命令超时，执行结果未知，请检查遥测。",
      )
    else if (this.#isRepeating && nowMs - this.#sentAtMs >= REPEATED_AFTER_MS)
      this.#sendCommand(this.#command)
  }

  /** What was never sent needs no way back, so this fails where `send` cancels. */
  #sendCommand({ id, params }: Command): void {
    this.#asker = this.#role.askers.choose(id, params.join())
    this.#sentAtMs = this.line.clock.nowMs()
    const message: MavlinkMessage = {
      type: "COMMAND_LONG",
      targetSystem: this.line.vehicle.systemId,
      targetComponent: this.line.vehicle.componentId,
      command: id,
      confirmation: 0,
      params: Array.from({ length: COMMAND_PARAMETERS }, (_, index) => params[index] ?? 0),
    }
    this.line
      .send(message, { componentId: this.#asker })
      .catch(thrown => this.fail(errorText(thrown, "飞控未连接。")))
  }

  #hearAnswer({ result, progress, targetComponent }: MessageOf<"COMMAND_ACK">): void {
    if (targetComponent !== this.#asker) return
    this.#isRepeating = false
    if (result === MAV_RESULT.IN_PROGRESS) {
      this.report({ status: "飞控执行中", progress })
      return
    }
    this.#isAnswered = true
    if (result !== MAV_RESULT.ACCEPTED)
      this.fail(
        `飞控${REFUSAL_WORDS[result] ?? "拒绝"}命令（MAV_RESULT ${result}）；请检查飞行模式和飞控消息。`,
      )
  }

  #hearHeartbeat({ baseMode, customMode }: MessageOf<"HEARTBEAT">): void {
    if ((baseMode & MAV_MODE_FLAG.SAFETY_ARMED) !== 0) this.#canTakeBack = false
    this.#isShown = customMode === this.#awaitedMode
    // In a third mode the pilot has taken over by his switch.
    if (!this.#isShown && customMode !== this.#role.modeBefore) this.#isRepeating = false
  }
}
