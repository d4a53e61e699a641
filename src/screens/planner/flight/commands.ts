// Flight commands, and the modes that some of them need. A command is sent once and never again: the vehicle may
// have carried it out although its answer got lost.

import { errorText } from "../../../basics/errorText"
import type { MavlinkMessage, MessageOf } from "../../../contracts/messages"
import type { RuntimeSnapshot } from "../../../contracts/vehicle"
import { isOtherVehicle } from "../../../editing/guards"
import { COPTER_MODE_LABELS, PLANE_MODE_LABELS } from "../../../metadata/flightModeLabels"
import { readParameterValue } from "../../../parameters/snapshotReaders"
import { MAV_CMD, MAV_MODE_FLAG, MAV_RESULT } from "../../../protocol/enumerations"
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

type Sign = (heartbeat: MessageOf<"HEARTBEAT">, params: readonly number[]) => boolean

const isArmed = ({ baseMode }: MessageOf<"HEARTBEAT">): boolean =>
  (baseMode & MAV_MODE_FLAG.SAFETY_ARMED) !== 0

/** How a heartbeat shows that a command was carried out. The other commands leave no sign there. */
const SIGNS: Readonly<Record<number, Sign>> = {
  [FLIGHT_COMMAND.setMode]: ({ customMode }, [, mode]) => customMode === mode,
  [FLIGHT_COMMAND.arm]: (heartbeat, [arms]) => isArmed(heartbeat) === (arms === 1),
}

export type CommandRole = {
  /** Another command follows, and needs the mode that this one switches to. */
  readonly isModeStep?: boolean
  /** The last command with the same number. */
  readonly previous: CommandStep | undefined
  /** The vehicle stands on the ground, and would refuse to disarm in flight. */
  readonly canTakeBack: boolean
}

/**
 * Succeeds when the command is accepted and, for a mode step, a heartbeat shows the mode too. An answer names only the
 * number of its command: while an earlier one may still be answered, the heartbeat decides alone.
 */
export class CommandStep extends Operation<void> {
  readonly #command: Command
  readonly #isModeStep: boolean
  readonly #trustsAnswers: boolean
  readonly #sign: Sign | undefined
  #dueMs: number
  #isAnswered = false
  #isShown: boolean
  #canTakeBack: boolean

  constructor(
    line: VehicleLine,
    report: (progress: OperationProgress) => void,
    command: Command,
    { isModeStep = false, previous, canTakeBack }: CommandRole,
  ) {
    super(line, report)
    const sign = SIGNS[command.id]
    this.#command = command
    this.#isModeStep = isModeStep
    this.#trustsAnswers = !sign || !previous?.mayBeAnswered
    this.#sign = isModeStep || !this.#trustsAnswers ? sign : undefined
    this.#isShown = !this.#sign
    this.#canTakeBack = canTakeBack && command.id === FLIGHT_COMMAND.arm && command.params[0] === 1
    this.#dueMs = line.clock.nowMs() + ANSWER_WITHIN_MS
  }

  get mayBeAnswered(): boolean {
    return !this.#isAnswered && this.line.clock.nowMs() < this.#dueMs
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
    this.#dueMs = this.line.clock.nowMs() + ANSWER_WITHIN_MS
    this.#sendCommand({ id: FLIGHT_COMMAND.arm, params: [0] })
  }

  receive(message: MavlinkMessage): void {
    const { id, params } = this.#command
    if (message.type === "COMMAND_ACK" && this.#trustsAnswers && message.command === id)
      this.#hearAnswer(message)
    if (message.type === "HEARTBEAT") {
      if (isArmed(message)) this.#canTakeBack = false
      if (this.#sign) this.#isShown = this.#sign(message, params)
    }
    if ((this.#isAnswered || !this.#trustsAnswers) && this.#isShown) this.succeed()
  }

  supervise(): void {
    if (this.line.clock.nowMs() < this.#dueMs) return
    this.cancel(
      this.#isModeStep
        ? "未确认飞控进入目标模式，已停止后续动作；请检查实时状态。"
        : "命令超时，执行结果未知，请检查遥测。",
    )
  }

  /** What was never sent needs no way back, so this fails where `send` cancels. */
  #sendCommand({ id, params }: Command): void {
    const message: MavlinkMessage = {
      type: "COMMAND_LONG",
      targetSystem: this.line.vehicle.systemId,
      targetComponent: this.line.vehicle.componentId,
      command: id,
      confirmation: 0,
      params: Array.from({ length: COMMAND_PARAMETERS }, (_, index) => params[index] ?? 0),
    }
    this.line.send(message).catch(thrown => this.fail(errorText(thrown, "飞控未连接。")))
  }

  #hearAnswer({ result, progress }: MessageOf<"COMMAND_ACK">): void {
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
}
