// Is the vehicle still there, and is it still the same? A radio or a network link stays up while the vehicle behind
// it falls silent, restarts or is exchanged for another, so the link's state tells nothing of that. Its messages do:
// the kind in its heartbeat, its time since boot, and after a long gap its board and firmware.
import type { MavlinkMessage } from "../../contracts/messages"
import type { Cancellable, Scheduler } from "../../contracts/Scheduler"
import type { HardwareBoard, VehicleKind } from "../../contracts/vehicle"
import { readHardwareBoard } from "../board/hardwareBoard"

export type VehicleChange = "restarted" | "exchanged"

/** A longer silence is enough to put another vehicle in its place. */
export const HEARTBEAT_GAP_MS = 4000
const SILENT_AFTER_MS = 5000
/** Messages overtake each other by less. */
const UPTIME_TOLERANCE_MS = 1000
/** Several streams carry the time, many times a second. A restart ends them all, and can be too short for a gap. */
const UPTIME_OVERDUE_MS = 1500

export type VehicleWatchHost = {
  readonly scheduler: Scheduler
  readonly getBoard: () => HardwareBoard | undefined
  /** Asks the vehicle to say this message once. */
  readonly ask: (message: "ATTITUDE" | "AUTOPILOT_VERSION") => void
  /** `isSilent` has changed. */
  readonly emit: () => void
}

export class VehicleWatch {
  readonly #host: VehicleWatchHost
  #kind: VehicleKind | undefined
  #uptime: { readonly ms: number; readonly heardAtMs: number } | undefined
  #aliveAtMs: number | undefined
  #silenceTimer: Cancellable | undefined
  #isSilent = false
  #awaitsBoard = false

  constructor(host: VehicleWatchHost) {
    this.#host = host
  }

  get isSilent(): boolean {
    return this.#isSilent
  }

  /** Whoever answers now may not be the vehicle that is known. */
  get isInDoubt(): boolean {
    return this.#isSilent || this.#awaitsBoard
  }

  hearHeartbeat(kind: VehicleKind): VehicleChange | undefined {
    const known = this.#kind
    this.#kind = kind
    this.#noteAlive()
    if (known !== undefined && known !== kind) return this.#forget("exchanged")
    const nowMs = this.#host.scheduler.nowUnixMs()
    if (this.#uptime && nowMs - this.#uptime.heardAtMs > UPTIME_OVERDUE_MS) this.#host.ask("ATTITUDE")
    if (this.#awaitsBoard) this.#host.ask("AUTOPILOT_VERSION")
    return undefined
  }

  /** Takes every other message of the vehicle itself, before anybody else hears it. */
  hear(message: MavlinkMessage): VehicleChange | undefined {
    switch (message.type) {
      case "LOG_DATA":
        // A log fills a radio link so that no heartbeat gets through.
        this.#noteAlive()
        return undefined
      case "AUTOPILOT_VERSION":
        return this.#hearBoard(readHardwareBoard(message, {}, 0))
      case "ATTITUDE":
      case "GLOBAL_POSITION_INT":
      case "RC_CHANNELS":
        return this.#hearUptime(message.timeBootMs)
      default:
        return undefined
    }
  }

  /** The link has ended, or is new. */
  reset(): void {
    this.#silenceTimer?.cancel()
    this.#silenceTimer = undefined
    this.#kind = undefined
    this.#uptime = undefined
    this.#aliveAtMs = undefined
    this.#isSilent = false
    this.#awaitsBoard = false
  }

  #hearUptime(ms: number): VehicleChange | undefined {
    // Nothing is sent in the first millisecond: a zero is a time that was left out.
    if (ms === 0) return undefined
    const wentBack = this.#uptime !== undefined && this.#uptime.ms - ms > UPTIME_TOLERANCE_MS
    const change = wentBack ? this.#forget("restarted") : undefined
    this.#uptime = { ms, heardAtMs: this.#host.scheduler.nowUnixMs() }
    return change
  }

  #hearBoard(board: HardwareBoard): VehicleChange | undefined {
    const known = this.#awaitsBoard ? this.#host.getBoard() : undefined
    this.#awaitsBoard = false
    if (!known) return undefined
    const isSame =
      known.uid === board.uid &&
      known.firmwareVersion === board.firmwareVersion &&
      known.firmwareGitHash === board.firmwareGitHash
    return isSame ? undefined : this.#forget("exchanged")
  }

  /** One change shows in several ways, and must count once. */
  #forget(change: VehicleChange): VehicleChange {
    this.#uptime = undefined
    this.#awaitsBoard = false
    return change
  }

  #noteAlive(): void {
    const nowMs = this.#host.scheduler.nowUnixMs()
    if (nowMs - (this.#aliveAtMs ?? nowMs) > HEARTBEAT_GAP_MS && this.#host.getBoard())
      this.#awaitsBoard = true
    this.#aliveAtMs = nowMs
    if (!this.#silenceTimer) this.#watchSilence(SILENT_AFTER_MS)
    this.#setSilent(false)
  }

  /** Looks again when the time is up, so that thousands of log pieces don't each set a timer. */
  #watchSilence(afterMs: number): void {
    const { scheduler } = this.#host
    this.#silenceTimer = scheduler.schedule(() => {
      this.#silenceTimer = undefined
      const leftMs = (this.#aliveAtMs ?? 0) + SILENT_AFTER_MS - scheduler.nowUnixMs()
      if (leftMs > 0) this.#watchSilence(Math.min(leftMs, SILENT_AFTER_MS))
      else this.#setSilent(true)
    }, afterMs)
  }

  #setSilent(isSilent: boolean): void {
    if (isSilent === this.#isSilent) return
    this.#isSilent = isSilent
    this.#host.emit()
  }
}
