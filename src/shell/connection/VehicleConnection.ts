// The page's one link to a vehicle. A connect builds a runtime, shows it to every controller and opens its
// transport. An end takes the runtime away from everybody at once, and then closes it.
//
// Calls overtake each other, so two rules hold. The current runtime belongs to the newest call: whoever finds
// another revision after a wait gives up quietly. And only #end() closes a runtime, so that each is closed once.

import { sleepOn } from "../../basics/deadlines"
import type { Scheduler } from "../../contracts/Scheduler"
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import type { MavlinkSessionOptions } from "../../protocol/MavlinkSession"
import type { ArduPilotRuntime } from "../../runtime/ArduPilotRuntime"
import type { SerialLinkInUse } from "../../runtime/links/WebSerialTransport"
import type { Controllers } from "../controllers"
import { attachControllers, detachControllers } from "./attachControllers"
import { chooseLink } from "./chooseLink"
import { createRuntime, type LinkChoice } from "./createRuntime"
import type { ConnectionOperations, LinkKind, LinkSettings } from "./operations"
import {
  type AutoReconnectHandle,
  type ReconnectAttempt,
  scheduleAutoReconnect,
} from "./scheduleAutoReconnect"
import type { BrowserPorts } from "./serial/BrowserPorts"
import { isUsbPort } from "./serial/desktopPorts"
import { installVehicleQuestions } from "./vehicleQuestions"

/**
 * What reconnectLastLink repeats. It outlives the runtime, so a link that has ended can still be
 * opened again.
 */
type LastLink = { readonly kind: LinkKind; readonly settings: LinkSettings }

/** How long one attempt to reconnect listens for the vehicle, before the next one begins. */
const VEHICLE_WAIT_MS = 1800

export class VehicleConnection {
  readonly #controllers: Controllers
  readonly #browserPorts: BrowserPorts
  readonly #scheduler: Scheduler
  #runtime: ArduPilotRuntime | undefined
  /**
   * Raised by each disconnect and each connect that the firmware check lets through. A call keeps
   * the number it saw and compares it after a wait.
   */
  #revision = 0
  /** Completes when the last runtime has let go of its port. */
  #lastDisconnect = Promise.resolve()
  #lastLink: LastLink | undefined
  #pendingReconnect: AutoReconnectHandle | undefined
  /**
   * A count and not a flag, because an overtaken connect runs on until its next check. Two that
   * overlap count 2, 1, 0.
   */
  #runningConnects = 0
  #unfollow = () => {}
  #usbConnected = false
  /**
   * Not cleared when a link ends, so currentVehicleLink reports it only while there is a runtime.
   */
  #serialLink: SerialLinkInUse = {}
  #serialPageActive = false
  #page = ""

  constructor(controllers: Controllers, browserPorts: BrowserPorts, scheduler: Scheduler) {
    this.#controllers = controllers
    this.#browserPorts = browserPorts
    this.#scheduler = scheduler
  }

  get revision(): number {
    return this.#revision
  }

  readonly isConnecting = (): boolean => this.#runningConnects > 0 || this.#pendingReconnect !== undefined
  readonly runtimeSnapshot = (): RuntimeSnapshot | undefined => this.#runtime?.getSnapshot()
  readonly currentVehicleLink = (): SerialLinkInUse => (this.#runtime ? this.#serialLink : {})
  readonly isSimulated = (): boolean =>
    this.#runtime !== undefined && this.#lastLink?.kind.startsWith("demo") === true

  /** Completes when no earlier link holds a port any more. */
  readonly portsFree = (): Promise<void> => this.#lastDisconnect

  readonly connect: ConnectionOperations["connect"] = async (...link) => {
    this.#runningConnects++
    await this.#connect(...link).finally(() => this.#runningConnects--)
  }

  /**
   * Ends the old link, chooses the new one, waits until the old port is free, and only then builds
   * and opens a runtime. An overtaken call resolves without an error, so success alone doesn't
   * tell the caller that its own link is up.
   */
  readonly #connect = async (
    kind: LinkKind,
    settings: LinkSettings,
    reconnecting = false,
    signal?: AbortSignal,
  ): Promise<void> => {
    if (this.#controllers.firmware.getSnapshot().writing) throw new Error("请等待固件操作完成。")
    // An attempt to reconnect comes through here too, and must not cancel the schedule that is
    // running it.
    if (!reconnecting) this.#pendingReconnect?.cancel()
    // Copied, so that later edits to the caller's object don't change what a reconnect uses. Kept
    // before anything can fail, so a failed connect can be repeated as well.
    this.#lastLink = { kind, settings: { ...settings } }
    const revision = ++this.#revision
    const isOvertaken = () => revision !== this.#revision || signal?.aborted === true
    this.#end()

    // A browser asks the user for a port only right after the click, so this comes before any wait.
    const link = await chooseLink(kind, settings, this.#browserPorts)
    // Without this wait the new link could ask for a port that the old one still holds. With two
    // connects during one closing, both wait here, and the older then finds a higher revision and
    // opens nothing.
    await this.#lastDisconnect
    if (isOvertaken()) return
    if (link.kind === "web-serial" && link.port && !reconnecting) {
      const heard = this.#browserPorts.confirmVehicle(link.port)
      await heard.catch(failure => {
        // A failure that belongs to an overtaken call is dropped, as the user has already moved on
        // to something else.
        if (!isOvertaken()) throw failure
      })
    }
    const usbConnected = await isOnUsb(link)
    // The last check before the runtime is built. From here until #open() has set #runtime nothing
    // is awaited, so no other call can come between. An await added there would need a check of
    // its own.
    if (isOvertaken()) return

    const runtime = this.#createRuntime(link)
    this.#serialLink = serialLinkOf(link)
    try {
      await this.#open(runtime, usbConnected)
    } catch (failure) {
      // Compares the revision alone. A newer call has already ended this runtime, and #end() here
      // would hit the newer one. After a mere abort the revision is still the same, and this call
      // has to clean up itself.
      if (revision !== this.#revision) return
      this.#end()
      await this.#lastDisconnect
      throw kind === "serial" ? serialFailure(failure) : failure
    }
    // Not awaited: connect completes when the link is up, not when the parameters have been read.
    if (revision === this.#revision) void this.#controllers.parameterReading.read()
  }

  /**
   * keepPendingReconnect is for a disconnect that is itself part of a reconnect. Any other one
   * also cancels the schedule. force goes past the check for a running firmware write.
   */
  readonly disconnect = async (keepPendingReconnect = false, force = false): Promise<void> => {
    if (!force && this.#controllers.firmware.getSnapshot().writing)
      throw new Error("固件操作进行中，请等待完成。")
    if (!keepPendingReconnect) this.#pendingReconnect?.cancel()
    // Raised even when there is no runtime, so that a connect still waiting for its port or its
    // choice gives up.
    this.#revision++
    this.#end()
    const { tlogRecording } = this.#controllers
    // Without unsaved bytes there is nothing to stop, and the recorder's last message stays true.
    const saved = tlogRecording.getSnapshot().bytes > 0 && tlogRecording.stop()
    await Promise.all([this.#lastDisconnect, saved])
  }

  readonly reconnectLastLink = async (onAttempt = (_attempt: number) => {}, pauseMs = 0): Promise<void> => {
    const link = this.#lastLink
    if (!link) throw new Error("没有可用于重连的连接设置。")
    this.#pendingReconnect?.cancel()
    const ended = this.disconnect(true)
    // disconnect runs up to its first await before it returns, so its own increase is already in
    // this number. Read after the wait instead, the number would hide a connect or disconnect that
    // came meanwhile.
    const revision = this.#revision
    await ended
    if (pauseMs > 0) await sleepOn(this.#scheduler, pauseMs)
    if (revision !== this.#revision) throw new Error("自动重连已取消。")
    const reconnect = scheduleAutoReconnect(this.#scheduler, attempt => {
      onAttempt(attempt)
      return this.#tryAgain(link)
    })
    this.#pendingReconnect = reconnect
    try {
      await reconnect.promise
    } finally {
      // A later reconnect may have put its own handle here, and that one must stay.
      if (this.#pendingReconnect === reconnect) this.#pendingReconnect = undefined
    }
  }

  readonly setSerialPageActive = (active: boolean): void => {
    this.#serialPageActive = active
    this.#tellPortWatch()
  }

  readonly pageShown = (page: string): void => {
    // Remembered also without a runtime, because #open() hands the page to the next one.
    this.#page = page
    this.#runtime?.propellers.forget()
    this.#runtime?.showPage(page)
  }

  /**
   * One attempt: connect again, give the vehicle VEHICLE_WAIT_MS to be heard, and report true only
   * if that same runtime is still current and connected.
   */
  #tryAgain({ kind, settings }: LastLink): ReconnectAttempt {
    const abort = new AbortController()
    const restore = async () => {
      await this.connect(kind, settings, true, abort.signal)
      // connect also resolves when it was overtaken, so the runtime and the signal have to be
      // looked at again.
      const runtime = this.#runtime
      if (abort.signal.aborted || !runtime) return false
      await runtime.waitForVehicle({ timeoutMs: VEHICLE_WAIT_MS })
      const isCurrent = !abort.signal.aborted && runtime === this.#runtime
      return isCurrent && runtime.getSnapshot().connection.kind === "connected"
    }
    return {
      result: restore(),
      cancel: () => {
        abort.abort()
        // Nobody waits for this disconnect, so a refusal, such as during a firmware write, is
        // dropped here.
        this.disconnect(true).catch(() => {})
      },
    }
  }

  #createRuntime(link: LinkChoice): ArduPilotRuntime {
    const { tlogRecording, turningMotors, vehicleStarts } = this.#controllers
    const recording: MavlinkSessionOptions = {
      isRecording: () => tlogRecording.getSnapshot().active,
      onInboundFrame: (frame, timeMs) => {
        // Compared as each frame arrives, so late frames of a link that has ended don't get into
        // the recording of the next.
        if (runtime === this.#runtime) tlogRecording.record(frame, timeMs)
      },
    }
    const runtime = createRuntime(link, recording, { turningMotors, vehicleStarts })
    return runtime
  }

  async #open(runtime: ArduPilotRuntime, usbConnected: boolean): Promise<void> {
    // Set before the transport opens, so that #end() finds the runtime and undoes all of this if
    // opening fails. The subscription and the controllers also come first, and are in place when
    // the link comes up.
    this.#runtime = runtime
    this.#usbConnected = usbConnected
    this.#unfollow = this.#follow(runtime)
    installVehicleQuestions(runtime)
    this.#tellPortWatch()
    runtime.showPage(this.#page)
    attachControllers(this.#controllers, runtime, usbConnected)
    await runtime.connect()
  }

  #follow(runtime: ArduPilotRuntime): () => void {
    const { tlogRecording, parameterReading } = this.#controllers
    // Lives as long as this subscription. Only the step from no vehicle to a vehicle starts a
    // reading; further snapshots of the same vehicle don't.
    let isIdentified = false
    return runtime.subscribe(({ connection, vehicle, parameterStats }) => {
      tlogRecording.setConnected(connection.kind === "connected")
      const wasIdentified = isIdentified
      isIdentified = vehicle !== undefined
      // A vehicle may be switched on long after its radio. The first reading has given up waiting by then.
      if (isIdentified && !wasIdentified && parameterStats.status === "idle") void parameterReading.read()
    })
  }

  #end(): void {
    const runtime = this.#runtime
    if (!runtime) return
    // Cleared first, so a second call returns above and nothing that runs during the detaching
    // finds the old runtime.
    this.#runtime = undefined
    this.#usbConnected = false
    this.#unfollow()
    this.#controllers.tlogRecording.setConnected(false)
    detachControllers(this.#controllers)
    runtime.setUartsRefreshContext({ usbConnected: false, requested: false })
    // Replacing the earlier promise loses nothing: a runtime becomes current only after #connect()
    // has waited for the closing before it.
    this.#lastDisconnect = close(runtime)
  }

  #tellPortWatch(): void {
    const context = { usbConnected: this.#usbConnected, requested: this.#serialPageActive }
    this.#runtime?.setUartsRefreshContext(context)
  }
}

/** What can't be closed is gone already. */
async function close(runtime: ArduPilotRuntime): Promise<void> {
  // The failure is swallowed so that destroy still runs, and so that a port which is gone doesn't
  // make the next connect fail while it waits for #lastDisconnect.
  await runtime.disconnect().catch(() => {})
  runtime.destroy()
}

function serialLinkOf(link: LinkChoice): SerialLinkInUse {
  if (link.kind === "native-serial") return { path: link.path }
  return link.kind === "web-serial" && link.port ? { port: link.port } : {}
}

async function isOnUsb(link: LinkChoice): Promise<boolean> {
  if (link.kind === "native-serial") return isUsbPort(link.path)
  // Web Serial gives a vendor id only for ports that belong to a USB device.
  if (link.kind === "web-serial") return link.port?.getInfo().usbVendorId !== undefined
  return link.kind === "web-usb-serial"
}

function serialFailure(cause: unknown): Error {
  const text = "串口连接失败，请确认设备仍连接，且未被 Mission Planner、其他程序或网页占用。"
  // The advice comes first and the transport's own words after it. The original error stays
  // available as the cause.
  return new Error(cause instanceof Error ? `${text} ${cause.message}` : text, { cause })
}
