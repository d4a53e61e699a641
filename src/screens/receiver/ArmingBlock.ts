// Keeps the vehicle from arming while a wizard has the user move the sticks: yaw held right with the throttle down
// is its arming gesture, and any switch may be its arming switch. A vehicle that is told of a radio calibration
// refuses to arm until it is told of its end, or restarts. Here alone is decided when it is told.

import { ListenerSet } from "../../basics/ListenerSet"
import { Turns } from "../../basics/Turns"
import type { RuntimeSnapshot, VehicleStart } from "../../contracts/vehicle"
import { freshChannels, validPwm } from "../../editing/receiverInput"
import { heldRight } from "../../parameters/propellers/heldRight"
import { armingChannels } from "../../parameters/propellers/stickMap"
import { MAV_CMD, MAV_RESULT } from "../../protocol/enumerations"
import type { ArduPilotRuntime } from "../../runtime/ArduPilotRuntime"
import type { ReceiverValues } from "./receiverRules"

export type CommandingRuntime = Pick<ArduPilotRuntime, "sendCommand">

/** Where the stick stands that arms. Whatever is not known counts as held. */
export type ArmingStick = "released" | "held" | "unknown"

/** What keeps the block in place. "user": he was moving the sticks when the wizard broke off, and may still be. */
export type BlockHolder = "wizard" | "user" | "stick" | "unknown stick"

const BLOCK_TIMEOUT_MS = 3000
const LIFT_TIMEOUT_MS = 1000
/** All attempts fit into the moment for which a closing link stays open. */
const PARTING_TIMEOUT_MS = 240
const LIFT_REPEATS = 3

export class ArmingBlock {
  readonly #listeners = new ListenerSet<void>()
  /** A repeat of an earlier lift must never lift a newer block. */
  readonly #orders = new Turns()
  /** Set from the moment at which it is asked for until its end is answered: an answer can be lost, too. */
  #mayHold = false
  /** The vehicle's start in which it was asked for, once that is known. */
  #start: VehicleStart | undefined
  #isWizardOpen = false
  #awaitsUser = false
  #lifting: Promise<boolean> | undefined
  #isLiftUnanswered = false

  readonly subscribe = (listener: () => void): (() => void) => this.#listeners.add(listener)

  get mayHold(): boolean {
    return this.#mayHold
  }

  /** The vehicle refuses to arm although no wizard is open, and nothing is under way that would end it. */
  get isLeft(): boolean {
    return this.mayHold && !this.#isWizardOpen && !this.#lifting
  }

  get isLiftUnanswered(): boolean {
    return this.#isLiftUnanswered
  }

  holder(stick: ArmingStick): BlockHolder | undefined {
    if (!this.mayHold) return undefined
    if (this.#isWizardOpen) return "wizard"
    if (this.#awaitsUser) return "user"
    return stick === "released" ? undefined : stick === "held" ? "stick" : "unknown stick"
  }

  /** For a wizard that opens. Whether the vehicle has confirmed it. */
  async engage(runtime: CommandingRuntime): Promise<boolean> {
    const isCurrent = this.#orders.begin()
    this.#isWizardOpen = true
    // A lift that is under way ends first, as it goes by whether there is a block.
    await this.#lifting
    if (!isCurrent()) return false
    this.#mayHold = true
    this.#start = undefined
    const result = await tell(runtime, 1, BLOCK_TIMEOUT_MS)
    // An autopilot obeys, and answers that it doesn't know the command.
    return result === MAV_RESULT.ACCEPTED || result === MAV_RESULT.UNSUPPORTED
  }

  /** The wizard has ended. Unless that was the user's wish, the block stays until he says that he is done. */
  wizardEnded(byUser: boolean): void {
    if (!this.#isWizardOpen) return
    this.#isWizardOpen = false
    this.#awaitsUser = !byUser
    this.#listeners.tell()
  }

  acknowledge(): void {
    this.#awaitsUser = false
  }

  /** A vehicle that was started after the block was asked for knows nothing of it. */
  followStart(start: VehicleStart | undefined): void {
    if (!this.#mayHold || !start) return
    this.#start ??= start
    if (start !== this.#start) this.#end()
  }

  /** Lifts the block if the vehicle may arm, and looks again before each repeat. Sends before its first wait. */
  async settle(runtime: CommandingRuntime, mayArm: () => boolean, { parting = false } = {}): Promise<void> {
    if (!this.mayHold || (this.#lifting && !parting) || !mayArm()) return
    this.#lifting = this.#lift(runtime, parting ? PARTING_TIMEOUT_MS : LIFT_TIMEOUT_MS, mayArm)
    this.#isLiftUnanswered = !(await this.#lifting)
    this.#lifting = undefined
    this.#listeners.tell()
  }

  /** False when the vehicle has never answered. */
  async #lift(runtime: CommandingRuntime, timeoutMs: number, mayArm: () => boolean): Promise<boolean> {
    const isCurrent = this.#orders.begin()
    for (let attempt = 0; attempt <= LIFT_REPEATS && this.mayHold && mayArm(); attempt++) {
      const result = await tell(runtime, 0, timeoutMs)
      if (!isCurrent()) return true
      if (result !== undefined) this.#end()
    }
    return !this.mayHold
  }

  #end(): void {
    this.#mayHold = false
    this.#awaitsUser = false
    this.#isLiftUnanswered = false
    this.#listeners.tell()
  }
}

/** Held from half way to the right, as the vehicle reads it. */
export function armingStick(
  vehicle: RuntimeSnapshot | undefined,
  values: ReceiverValues,
  nowMs: number,
): ArmingStick {
  const channels = armingChannels({
    value: id => values.get(id),
    start: () => vehicle?.start,
    isRover: () => vehicle?.vehicle?.vehicle === "ArduRover",
  })
  const sticks = channels.map(channel => stickOn(vehicle, channel, values, nowMs))
  return sticks.find(stick => stick !== "released") ?? "released"
}

function stickOn(
  vehicle: RuntimeSnapshot | undefined,
  channel: number,
  values: ReceiverValues,
  nowMs: number,
): ArmingStick {
  const setting = (name: string) => values.get(`RC${channel}_${name}`)
  const pwm = validPwm(freshChannels(vehicle, nowMs), channel)
  const held = pwm === undefined ? undefined : heldRight(pwm, setting)
  if (held === undefined || setting("REVERSED") === undefined) return "unknown"
  return held <= 0.5 ? "released" : "held"
}

/** The vehicle's result, or nothing when it gives none. */
async function tell(
  runtime: CommandingRuntime,
  calibrating: 0 | 1,
  ackTimeoutMs: number,
): Promise<number | undefined> {
  const options = { waitForAck: true, rejectAckOnFailure: false, ackTimeoutMs }
  const answer = await runtime
    .sendCommand(MAV_CMD.PREFLIGHT_CALIBRATION, [0, 0, 0, calibrating, 0, 0, 0], options)
    .catch(() => undefined)
  return answer?.result
}
