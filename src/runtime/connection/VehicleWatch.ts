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
/** Most messages are under way for about as long as the quickest one. */
const USUAL_DELAY_MS = 2000
/** Several streams carry the time, many times a second. A restart ends them all, and can be too short for a gap. */
const OVERDUE_MS = 1500
/** No message is overtaken by so much. */
const FAR_BACK_MS = 30_000
/** A link that has stalled brings the heartbeats of a minute at once, and the first one asks for all of them. */
const LEAST_PAUSE_MS = 100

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

/**
 * A moment by both clocks. One jumps when it is set right, the other may stand still while the computer sleeps: what
 * agrees with either of them is in order.
 */
type Moment = { readonly steady: number; readonly wall: number }

const CLOCKS = ["steady", "wall"] as const
const byEachClock = (read: (clock: keyof Moment) => number): Moment => ({
  steady: read("steady"),
  wall: read("wall"),
})

/** How long the vehicle has been on, as its last message told. */
export type Uptime = {
  readonly ms: number
  readonly heardAt: Moment
  /** As the message tells that was under way for the shortest time. */
  readonly bootedAt: Moment
  /** For so long at most it had been off then. */
  readonly offMs: number
}

export class VehicleWatch {
  readonly #host: VehicleWatchHost
  #kind: VehicleKind | undefined
  #uptime: Uptime | undefined
  #aliveAt: Moment | undefined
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

  get uptime(): Uptime | undefined {
    return this.#uptime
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

  /** Also takes how long ago the last one came. */
  hearHeartbeat({ vehicle: kind, armed }: VehicleIdentity, pauseMs: number): VehicleChange | undefined {
    const known = this.#kind
    this.#kind = kind
    const wasQuiet = this.#msSince(this.#aliveAt) > OVERDUE_MS
    this.#noteAlive()
    this.#armed.heard = armed
    if (known !== undefined && known !== kind) return this.#forget("exchanged")
    if (pauseMs < LEAST_PAUSE_MS) return undefined
    if (this.#msSince(this.#uptime?.heardAt) > OVERDUE_MS) this.#host.ask("ATTITUDE")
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
    this.#aliveAt = undefined
    this.#isSilent = false
    this.#awaitsBoard = false
    this.#armed = { heard: false, sure: false }
  }

  #hearUptime(ms: number): VehicleChange | undefined {
    // Nothing is sent in the first millisecond: a zero is a time that was left out.
    if (ms === 0) return undefined
    this.#noteGap()
    const known = this.#uptime
    // A stalled link brings first what it has held back, which looks like a restart. All of that is through once the board
    // has named itself, and until then only a time that went back is sure.
    if (this.#awaitsBoard && known && known.ms - ms <= USUAL_DELAY_MS) return undefined
    const heardAt = this.#now()
    const bootedAt = byEachClock(clock => heardAt[clock] - ms)
    const heard = { ms, heardAt, bootedAt, offMs: Number.POSITIVE_INFINITY }
    const verdict = known ? compareUptime(known, heard) : "same"
    const change = verdict === "restarted" ? this.#forget(verdict) : undefined
    if (verdict === "older" && this.#host.getBoard()) {
      this.#awaitsBoard = true
      this.#host.ask("AUTOPILOT_VERSION")
    }
    if (!change) this.#noteSame()
    this.#uptime = known ? learn(known, heard, verdict) : heard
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

  /** Whoever speaks after a long silence may be another vehicle. */
  #noteGap(): void {
    if (this.#msSince(this.#aliveAt) > HEARTBEAT_GAP_MS && this.#host.getBoard()) this.#awaitsBoard = true
  }

  #noteAlive(): void {
    this.#noteGap()
    this.#aliveAt = this.#now()
    this.#refusedWhenAlive = this.#host.countRefusedFrames()
    if (!this.#silenceTimer) this.#watchSilence(SILENT_AFTER_MS)
    this.#setSilent(false)
  }

  /** Looks again when the time is up, so that thousands of log pieces don't each set a timer. */
  #watchSilence(afterMs: number): void {
    const { scheduler } = this.#host
    this.#silenceTimer = scheduler.schedule(() => {
      this.#silenceTimer = undefined
      const leftMs = (this.#aliveAt?.steady ?? 0) + SILENT_AFTER_MS - scheduler.nowMs()
      if (leftMs > 0) this.#watchSilence(Math.min(leftMs, SILENT_AFTER_MS))
      else this.#setSilent(true)
    }, afterMs)
  }

  #now(): Moment {
    const { scheduler } = this.#host
    return { steady: scheduler.nowMs(), wall: scheduler.nowUnixMs() }
  }

  /** A gap counts by whichever clock shows more of it: a needless question to the vehicle does no harm. */
  #msSince(moment: Moment | undefined): number {
    if (!moment) return 0
    const { scheduler } = this.#host
    return Math.max(scheduler.nowMs() - moment.steady, scheduler.nowUnixMs() - moment.wall)
  }

  #setSilent(isSilent: boolean): void {
    if (isSilent === this.#isSilent) return
    this.#isSilent = isSilent
    this.#host.emit()
  }
}

/** "late": of this start, but long under way, or by a slower clock. "past": sent before this start. */
type Verdict = "same" | "restarted" | "older" | "late" | "past"

/**
 * Each message tells when the vehicle was switched on, too late by as long as it was under way. Only one that names a
 * moment at which the known vehicle was surely off already comes from another start.
 */
export function compareUptime(known: Uptime, { ms, bootedAt }: Uptime): Verdict {
  // A restart empties a full link, so that its first words may be under way for less time than the last ones before it.
  if (known.ms - ms > FAR_BACK_MS) return "restarted"
  const verdicts = CLOCKS.map((clock): Verdict => {
    const laterMs = bootedAt[clock] - known.bootedAt[clock]
    if (Math.abs(laterMs) <= USUAL_DELAY_MS) return "same"
    if (laterMs > 0) return laterMs > known.ms ? "restarted" : "late"
    // What was sent before a restart may come after it.
    return -laterMs > known.offMs ? "past" : "older"
  })
  return (["same", "restarted", "older", "late"] as const).find(one => verdicts.includes(one)) ?? "past"
}

/** What is known after one more message. */
function learn(known: Uptime, heard: Uptime, verdict: Verdict): Uptime {
  const laterMs = byEachClock(clock => heard.bootedAt[clock] - known.bootedAt[clock])
  const { offMs } = known
  const ms = Math.max(heard.ms, known.ms)
  switch (verdict) {
    case "past":
      return { ...known, heardAt: heard.heardAt }
    case "late":
      return { ...known, heardAt: heard.heardAt, ms }
    case "older":
      return { ...heard, offMs }
    case "restarted":
      return { ...heard, offMs: Math.max(laterMs.steady, laterMs.wall) - known.ms }
    case "same": {
      // A clock that has jumped meanwhile begins anew.
      const isEarliest = (clock: keyof Moment) => laterMs[clock] < 0 || laterMs[clock] > USUAL_DELAY_MS
      const bootedAt = byEachClock(clock => (isEarliest(clock) ? heard : known).bootedAt[clock])
      return { ...heard, ms, bootedAt, offMs }
    }
  }
}
