// Keeps the vehicle from arming while a wizard has the user move the sticks: yaw held right with the throttle down
// is its arming gesture, and any switch may be its arming switch. A vehicle that is told of a radio calibration
// refuses to arm until it is told of its end, or restarts.

import { Turns } from "../../basics/Turns"
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import { validPwm } from "../../editing/receiverInput"
import { MAV_CMD, MAV_RESULT } from "../../protocol/enumerations"
import type { ArduPilotRuntime } from "../../runtime/ArduPilotRuntime"
import type { ReceiverValues } from "./receiverRules"

export type CommandingRuntime = Pick<ArduPilotRuntime, "sendCommand">

const BLOCK_TIMEOUT_MS = 3000
const LIFT_TIMEOUT_MS = 1000
/** All attempts fit into the moment for which a closing link stays open. */
const PARTING_TIMEOUT_MS = 240
const LIFT_REPEATS = 3

export class ArmingBlock {
  /** A repeat of an earlier lift must never lift a newer block. */
  readonly #orders = new Turns()
  /** From the moment at which it is asked for until its end is answered: an answer can be lost, too. */
  #mayHold = false
  #lifting: Promise<number | undefined> | undefined

  get mayHold(): boolean {
    return this.#mayHold
  }

  /** Whether the vehicle has confirmed it. */
  async engage(runtime: CommandingRuntime): Promise<boolean> {
    const isCurrent = this.#orders.begin()
    // Answers name only the command: that to a lift must not pass for this one's.
    await this.#lifting
    if (!isCurrent()) return false
    this.#mayHold = true
    const result = await tell(runtime, 1, BLOCK_TIMEOUT_MS)
    // An autopilot obeys, and answers that it doesn't know the command.
    return result === MAV_RESULT.ACCEPTED || result === MAV_RESULT.UNSUPPORTED
  }

  /** Sends before its first wait, if there is anything to lift. False when the vehicle has never answered. */
  async lift(runtime: CommandingRuntime, { parting = false } = {}): Promise<boolean> {
    const isCurrent = this.#orders.begin()
    for (let attempt = 0; attempt <= LIFT_REPEATS && this.#mayHold; attempt++) {
      this.#lifting = tell(runtime, 0, parting ? PARTING_TIMEOUT_MS : LIFT_TIMEOUT_MS)
      const result = await this.#lifting
      if (!isCurrent()) return true
      if (result !== undefined) this.#mayHold = false
    }
    return !this.#mayHold
  }
}

/** A rover arms by its steering. */
export const armingChannel = (vehicle: RuntimeSnapshot | undefined, values: ReceiverValues): number =>
  values.get(vehicle?.vehicle?.vehicle === "ArduRover" ? "RCMAP_ROLL" : "RCMAP_YAW") ?? 0

/** More than half way to the right, as the vehicle reads it. A frame of any age counts: nothing newer is known. */
export function isHeldToArm(vehicle: RuntimeSnapshot, channel: number, values: ReceiverValues): boolean {
  const setting = (name: string) => values.get(`RC${channel}_${name}`)
  const pwm = validPwm(vehicle.liveVerification.rcInput.channels, channel)
  const [trim, end] = [setting("TRIM"), setting(setting("REVERSED") ? "MIN" : "MAX")]
  return pwm !== undefined && trim !== undefined && end !== undefined && (pwm - trim) / (end - trim) > 0.5
}

/** The vehicle's result, or nothing when it gives none. */
async function tell(
  runtime: CommandingRuntime,
  calibrating: 0 | 1,
  ackTimeoutMs: number,
): Promise<number | undefined> {
  const options = { waitForAck: true, rejectAckOnFailure: false, ownAck: true, ackTimeoutMs }
  const answer = await runtime
    .sendCommand(MAV_CMD.PREFLIGHT_CALIBRATION, [0, 0, 0, calibrating, 0, 0, 0], options)
    .catch(() => undefined)
  return answer?.result
}
