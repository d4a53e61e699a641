// The restart that a screen asks for, and the reconnect after it. All screens share one of these, and the frame follows
// it: what a screen knows ends with the link, so the frame says whether the vehicle has restarted at all.
//   await this.#restart(() => this.update({ note: "已请求重启。" }))
import type { RuntimeSnapshot, VehicleStart } from "../contracts/vehicle"
import type { ArduPilotRuntime } from "../runtime/ArduPilotRuntime"
import { type FollowedRuntime, VehicleController } from "./VehicleController"

/** Completes when the link is back. */
export type Reconnect = (onAttempt?: (attempt: number) => void) => Promise<void>

/** `onSent` is called before the reconnect begins. */
export type RestartVehicle = (onSent: () => void, onAttempt?: (attempt: number) => void) => Promise<void>

/** `endedStart`: the one that the last restart should have ended. */
type State = { readonly endedStart: VehicleStart | undefined }

export type VehicleRestartSnapshot = { readonly isMissed: boolean }

export class VehicleRestart extends VehicleController<
  State,
  VehicleRestartSnapshot,
  FollowedRuntime & Pick<ArduPilotRuntime, "reboot">
> {
  readonly #reconnect: Reconnect

  constructor(reconnect: Reconnect) {
    super({ endedStart: undefined })
    this.#reconnect = reconnect
  }

  readonly restart: RestartVehicle = async (onSent, onAttempt) => {
    const { runtime, vehicle } = this
    if (!runtime) throw new Error("请先连接飞控。")
    await runtime.reboot().catch(failure => {
      if (runtime === this.runtime) throw failure
    })
    // The vehicle may have taken the link along. Whoever has disconnected wants no reconnect.
    if (runtime !== this.runtime) throw new Error("自动重连已取消。")
    onSent()
    this.update({ endedStart: vehicle?.start })
    await this.#reconnect(onAttempt)
  }

  /** The user has read of it, and goes on. */
  dismiss(): void {
    if (this.getSnapshot().isMissed) this.update({ endedStart: undefined })
  }

  protected override onTurnEnded(): State {
    return this.state
  }

  /** On a silent radio nobody knows whether the vehicle has heard of the restart, until it is back. */
  protected describe(vehicle: RuntimeSnapshot | undefined): VehicleRestartSnapshot {
    const { endedStart } = this.state
    return { isMissed: endedStart !== undefined && vehicle?.start === endedStart }
  }
}
