// What comes of each message, counted for a few seconds at a time.
import type { MavlinkMessageType } from "../../contracts/messages"

const WINDOW_MS = 2500
/** After such a silence the link was down, or this program busy. */
const GAP_MS = 1000
/** While a vehicle sends parameters, files or a mission, it lets its streams wait. */
const TRANSFERS: readonly MavlinkMessageType[] = [
  "PARAM_VALUE",
  "FILE_TRANSFER_PROTOCOL",
  "MISSION_REQUEST",
  "MISSION_REQUEST_INT",
]

export type Arrivals = {
  readonly passedMs: number
  readonly counts: ReadonlyMap<MavlinkMessageType, number>
}

export class ArrivalWindow {
  #sinceMs = 0
  #heardAtMs = 0
  #counts = new Map<MavlinkMessageType, number>()

  /** Takes every message, and gives each window that is over and tells what the link carries. */
  hear(type: MavlinkMessageType, nowMs: number, isLinkShared: boolean): Arrivals | undefined {
    const silenceMs = nowMs - this.#heardAtMs
    this.#heardAtMs = nowMs
    if (isLinkShared || silenceMs >= GAP_MS) this.#begin(nowMs)
    this.#counts.set(type, (this.#counts.get(type) ?? 0) + 1)
    const arrivals = { passedMs: nowMs - this.#sinceMs, counts: this.#counts }
    if (arrivals.passedMs < WINDOW_MS) return undefined
    this.#begin(nowMs)
    return TRANSFERS.some(transfer => arrivals.counts.has(transfer)) ? undefined : arrivals
  }

  #begin(nowMs: number): void {
    this.#sinceMs = nowMs
    this.#counts = new Map()
  }
}
