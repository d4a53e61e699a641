// The page's one link to a vehicle. A connect builds a runtime, shows it to every controller and opens its
// transport. An end takes the runtime away from everybody at once, and then closes it. Only #end() closes a
// runtime, and only the current one: so each is closed once, whatever overtakes what.
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import type { ArduPilotRuntime } from "../../runtime/ArduPilotRuntime"
import type { Controllers } from "../controllers"
import { attachControllers, detachControllers } from "./attachControllers"
import { chooseLink } from "./chooseLink"
import { createRuntime, type LinkChoice } from "./createRuntime"
import type { LinkKind, LinkSettings } from "./operations"
import { installParameterRangeConfirmation } from "./rangeConfirmation"

export class VehicleConnection {
  readonly #controllers: Controllers
  #runtime: ArduPilotRuntime | undefined
  #revision = 0
  /** Completes when the last runtime has let go of its port. */
  #closed = Promise.resolve()
  #unfollow = () => {}
  #usbConnected = false
  #serialPageActive = false

  constructor(controllers: Controllers) {
    this.#controllers = controllers
  }

  get revision(): number {
    return this.#revision
  }

  readonly runtimeSnapshot = (): RuntimeSnapshot | undefined => this.#runtime?.getSnapshot()

  readonly connect = async (
    kind: LinkKind,
    settings: LinkSettings,
    _reconnecting = false,
    signal?: AbortSignal,
  ): Promise<void> => {
    if (this.#controllers.firmware?.getSnapshot().busy) throw new Error("请等待固件操作完成。")
    const revision = ++this.#revision
    const isOvertaken = () => revision !== this.#revision || signal?.aborted === true
    const link = chooseLink(kind, settings)
    this.#end()
    await this.#closed
    if (isOvertaken()) return
    try {
      await this.#open(link)
    } catch (failure) {
      if (revision !== this.#revision) return
      this.#end()
      await this.#closed
      throw failure
    }
    if (!isOvertaken()) void this.#controllers.parameterReading.read()
  }

  readonly disconnect = async (_keepPendingReconnect = false, force = false): Promise<void> => {
    if (!force && this.#controllers.firmware?.getSnapshot().busy)
      throw new Error("固件操作进行中，请等待完成。")
    this.#revision++
    this.#end()
    await Promise.all([this.#closed, this.#controllers.tlogRecording.stop()])
  }

  readonly setSerialPageActive = (active: boolean): void => {
    this.#serialPageActive = active
    this.#tellPortWatch()
  }

  async #open(link: LinkChoice): Promise<void> {
    const { tlogRecording } = this.#controllers
    const runtime = createRuntime(link, {
      onInboundFrame: (frame, timeMs) => {
        if (runtime === this.#runtime) tlogRecording.record(frame, timeMs)
      },
    })
    this.#runtime = runtime
    this.#unfollow = runtime.subscribe(({ connection }) =>
      tlogRecording.setConnected(connection.kind === "connected"),
    )
    installParameterRangeConfirmation(runtime)
    this.#tellPortWatch()
    attachControllers(this.#controllers, runtime, this.#usbConnected)
    await runtime.connect()
  }

  #end(): void {
    const runtime = this.#runtime
    if (!runtime) return
    this.#runtime = undefined
    this.#usbConnected = false
    this.#unfollow()
    this.#controllers.tlogRecording.setConnected(false)
    detachControllers(this.#controllers)
    runtime.setUartsRefreshContext({ usbConnected: false, requested: false })
    this.#closed = close(runtime)
  }

  #tellPortWatch(): void {
    const context = { usbConnected: this.#usbConnected, requested: this.#serialPageActive }
    this.#runtime?.setUartsRefreshContext(context)
  }
}

/** What can't be closed is gone already. */
async function close(runtime: ArduPilotRuntime): Promise<void> {
  await runtime.disconnect().catch(() => {})
  runtime.destroy()
}
