// What the vehicle reports about itself without being asked each time: which messages somebody wants, and the
// moment in which the vehicle is. Who sends them, and how often, is decided in DemoVehicle.
import type { MavlinkMessage } from "../../contracts/messages"
import type { Scheduler } from "../../contracts/Scheduler"
import { MAVLINK_MESSAGE_IDS as IDS } from "../../protocol/messageCatalogue"
import type { ParameterSet } from "../parameters/parameterSets"
import { INITIAL_SCRIPT_STATE, runDemoScriptTick } from "./events"
import { MOTION_TICK_MS } from "./motion"
import { SAMPLES, type VehicleMoment } from "./samples"

export class Telemetry {
  readonly #scheduler: Scheduler
  readonly #parameters: ParameterSet
  readonly #requestedMessageIds = new Set<number>()
  #startedAtMs: number | undefined
  #moves = false
  #script = INITIAL_SCRIPT_STATE

  constructor(scheduler: Scheduler, parameters: ParameterSet) {
    this.#scheduler = scheduler
    this.#parameters = parameters
  }

  /** The link is open, and time begins to run. */
  start(moves: boolean): void {
    this.#startedAtMs = this.#scheduler.nowMs()
    this.#moves = moves
  }

  request(messageId: number): void {
    this.#requestedMessageIds.add(messageId)
  }

  stop(messageId: number): void {
    this.#requestedMessageIds.delete(messageId)
  }

  /** Nothing for a message that the vehicle doesn't have. */
  sample(messageId: number): MavlinkMessage | undefined {
    return SAMPLES.get(messageId)?.(this.#moment())
  }

  /** Those of the messages that somebody wants. */
  report(messageIds: readonly number[]): MavlinkMessage[] {
    return messageIds.flatMap(messageId => {
      const wanted = this.#requestedMessageIds.has(messageId) && this.#hasSensorFor(messageId)
      return (wanted && this.sample(messageId)) || []
    })
  }

  /** One more step of what befalls the vehicle. */
  goOn(): readonly MavlinkMessage[] {
    const { state, messages } = runDemoScriptTick(this.#script, this.#parameters)
    this.#script = state
    return messages
  }

  #hasSensorFor(messageId: number): boolean {
    return messageId !== IDS.DISTANCE_SENSOR || Boolean(this.#parameters.get("RNGFND1_TYPE"))
  }

  #moment(): VehicleMoment {
    const nowMs = this.#scheduler.nowMs()
    const elapsedMs = Math.max(0, nowMs - (this.#startedAtMs ?? nowMs))
    return {
      elapsedMs,
      ...(this.#moves && { motionTick: elapsedMs / MOTION_TICK_MS }),
      script: this.#script,
      batteryCapacityMah: this.#parameters.get("BATT_CAPACITY") ?? 0,
    }
  }
}
