// Is the vehicle still there, and is it still the same? A radio or a network link stays up while the vehicle behind
// it falls silent, restarts or is exchanged for another, so the link's state tells nothing of that. Its messages do:
// the kind in its heartbeat, its time since boot, and after a long gap its board and firmware.
import type { MavlinkMessage } from "../../contracts/messages"
import type { Cancellable, Scheduler } from "../../contracts/Scheduler"
import type { HardwareBoard, VehicleIdentity, VehicleKind } from "../../contracts/vehicle"
import { readHardwareBoard } from "../board/hardwareBoard"

export type VehicleChange = "restarted" | "exchanged"

/** A longer silence is enough to put another vehicle in its place. */
export const HEARTBEAT_GAP_MS = 4000
const SILENT_AFTER_MS = 5000
/** Messages overtake each other by less. */
const UPTIME_TOLERANCE_MS = 1000
/** Messages that a link has held back for a while arrive late by as much. */
const RESTART_LAG_MS = 2000
/** Several streams carry the time, many times a second. A restart ends them all, and can be too short for a gap. */
const OVERDUE_MS = 1500

export type VehicleWatchHost = {
  readonly scheduler: Scheduler
  readonly getBoard: () => HardwareBoard | undefined
  /** Asks the vehicle to say this message once. */
  readonly ask: (message: "ATTITUDE" | "AUTOPILOT_VERSION") => void
  /** How many frames were refused so far for their signature. */
  readonly countRefusedFrames: () => number
  /** `isSilent` has changed. */
  readonly emit: () => void
}

type Uptime = {
  readonly ms: number
  readonly heardAtMs: number
  /** By our clock, as the message tells that was under way for the shortest time. */
  readonly bootedAtMs: number
}

export class VehicleWatch {
  readonly #host: VehicleWatchHost
  #kind: VehicleKind | undefined
  #uptime: Uptime | undefined
  #aliveAtMs: number | undefined
  #refusedWhenAlive = 0
  #silenceTimer: Cancellable | undefined
  #isSilent = false
  #awaitsBoard = false
  /** As the last heartbeat had it, and as the known vehicle surely was. */
  #armed = { heard: false, sure: false }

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

  /** Silent only because what comes in doesn't carry the signature that we want. */
  get isUnverified(): boolean {
    return this.#isSilent && this.#host.countRefusedFrames() > this.#refusedWhenAlive
  }

  /** Whether the vehicle of before was armed. To be asked once, after a change. */
  takeArmed(): boolean {
    const { sure } = this.#armed
    this.#armed.sure = false
    return sure
  }

  hearHeartbeat({ vehicle: kind, armed }: VehicleIdentity): VehicleChange | undefined {
    const known = this.#kind
    this.#kind = kind
    const nowMs = this.#host.scheduler.nowUnixMs()
    const wasQuiet = nowMs - (this.#aliveAtMs ?? nowMs) > OVERDUE_MS
    this.#noteAlive()
    this.#armed.heard = armed
    if (known !== undefined && known !== kind) return this.#forget("exchanged")
    if (this.#uptime && nowMs - this.#uptime.heardAtMs > OVERDUE_MS) this.#host.ask("ATTITUDE")
    // Two vehicles that were switched on together differ in nothing else.
    if (this.#awaitsBoard || wasQuiet) this.#host.ask("AUTOPILOT_VERSION")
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
    this.#armed = { heard: false, sure: false }
  }

  #hearUptime(ms: number): VehicleChange | undefined {
    // Nothing is sent in the first millisecond: a zero is a time that was left out.
    if (ms === 0) return undefined
    const nowMs = this.#host.scheduler.nowUnixMs()
    const known = this.#uptime
    const bootedAtMs = nowMs - ms
    const change = known && hasRestarted(known, ms, nowMs) ? this.#forget("restarted") : undefined
    const isOlder = !change && known !== undefined && known.bootedAtMs - bootedAtMs > UPTIME_TOLERANCE_MS
    if (isOlder && this.#host.getBoard()) {
      this.#awaitsBoard = true
      this.#host.ask("AUTOPILOT_VERSION")
    }
    if (!change) this.#noteSame()
    const sameBoot = change || isOlder ? undefined : known
    this.#uptime = {
      ms,
      heardAtMs: nowMs,
      bootedAtMs: Math.min(bootedAtMs, sameBoot?.bootedAtMs ?? bootedAtMs),
    }
    return change
  }

  #hearBoard(board: HardwareBoard): VehicleChange | undefined {
    const known = this.#host.getBoard()
    this.#awaitsBoard = false
    if (!known) return undefined
    const isSame =
      known.uid === board.uid &&
      known.firmwareVersion === board.firmwareVersion &&
      known.firmwareGitHash === board.firmwareGitHash
    if (!isSame) return this.#forget("exchanged")
    this.#noteSame()
    return undefined
  }

  /** A stranger's first heartbeat comes before anything tells that it is one. */
  #noteSame(): void {
    if (!this.isInDoubt) this.#armed.sure = this.#armed.heard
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
    this.#refusedWhenAlive = this.#host.countRefusedFrames()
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

/** Its time went back; or, after a gap, it is so short that the vehicle must have started meanwhile. */
function hasRestarted({ ms: lastMs, heardAtMs, bootedAtMs }: Uptime, ms: number, nowMs: number): boolean {
  if (lastMs - ms > UPTIME_TOLERANCE_MS) return true
  return ms < nowMs - heardAtMs && nowMs - ms - bootedAtMs > RESTART_LAG_MS
}
