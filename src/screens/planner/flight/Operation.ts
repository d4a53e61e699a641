// One exchange with the vehicle: a transfer, or one step of a command. It hears the vehicle's messages until it
// ends, and it ends once, whether by an answer, a time-out or the user.
import { errorText } from "../../../basics/errorText"
import type { MavlinkMessage } from "../../../contracts/messages"
import type { Scheduler } from "../../../contracts/Scheduler"
import type { VehicleIdentity } from "../../../contracts/vehicle"
import type { ArduPilotRuntime } from "../../../runtime/ArduPilotRuntime"

/** The way to the vehicle that was there when the operation began. */
export type VehicleLine = {
  readonly vehicle: Pick<VehicleIdentity, "systemId" | "componentId">
  readonly send: ArduPilotRuntime["sendFlightPlanner"]
  readonly clock: Scheduler
}

export type OperationProgress = { readonly progress: number; readonly status?: string }

export const addressOf = ({ vehicle }: VehicleLine) => ({
  target_system: vehicle.systemId,
  target_component: vehicle.componentId,
})

export abstract class Operation<Result> {
  readonly result: Promise<Result>
  protected readonly line: VehicleLine
  protected readonly report: (progress: OperationProgress) => void
  #settle: { resolve: (result: Result) => void; reject: (error: Error) => void } | undefined

  constructor(line: VehicleLine, report: (progress: OperationProgress) => void) {
    this.line = line
    this.report = report
    this.result = new Promise((resolve, reject) => {
      this.#settle = { resolve, reject }
    })
  }

  get isRunning(): boolean {
    return this.#settle !== undefined
  }

  /** Sends the first message. The answer may come before this returns. */
  abstract start(): void

  /** Only while it runs, and only messages from its vehicle to this station. */
  abstract receive(message: MavlinkMessage): void

  /** Ten times a second while it runs: the place for resending and for giving up. */
  abstract supervise(): void

  cancel(reason: string): void {
    this.fail(reason)
  }

  protected succeed(result: Result): void {
    this.#settle?.resolve(result)
    this.#settle = undefined
  }

  protected fail(reason: string): void {
    this.#settle?.reject(new Error(reason))
    this.#settle = undefined
  }

  /** A message that can't be sent ends the operation. */
  protected send(message: MavlinkMessage): Promise<void> {
    return this.line.send(message).catch(thrown => this.cancel(errorText(thrown, "飞控未连接。")))
  }
}
