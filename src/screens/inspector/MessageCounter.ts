// Counts the messages of one type from one sender. A log download brings tens of thousands a second, so counting
// copies nothing, and messages of one millisecond share an entry.
import { freezeClone } from "../../basics/snapshotStore"
import { type InspectedMessage, type InspectorMessageStats, RATE_WINDOW_MS, type Source } from "./statistics"

/**
 * At one sample every half second, 40 entries cover about 20 seconds.
 */
const RATE_HISTORY_LENGTH = 40

/**
 * What came within one millisecond. The list of these is in order of time, oldest first.
 */
type Arrivals = { readonly atMs: number; count: number; bytes: number }

export class MessageCounter {
  readonly key: string
  readonly #source: Source
  readonly #arrivals: Arrivals[] = []
  #lastMessage: InspectedMessage
  #lastSeenMs = 0
  #count = 0
  #totalBytes = 0
  #rateHistory: readonly number[] = []

  /**
   * The first message only supplies the type until add is called; the count starts at 0.
   */
  constructor(key: string, { systemId, componentId }: Source, first: InspectedMessage) {
    this.key = key
    this.#source = { systemId, componentId }
    this.#lastMessage = first
  }

  add(message: InspectedMessage, bytes: number, nowMs: number): void {
    // Kept by reference. The copy is made in sample, so a burst of messages costs one clone per
    // publication.
    this.#lastMessage = message
    this.#lastSeenMs = nowMs
    this.#count++
    this.#totalBytes += bytes
    const latest = this.#arrivals.at(-1)
    if (latest?.atMs === nowMs) {
      latest.count++
      latest.bytes += bytes
    } else {
      // Old entries are dropped here as well as in sample, because sample isn't called during a
      // pause and the list would otherwise keep growing.
      this.#forgetOld(nowMs)
      this.#arrivals.push({ atMs: nowMs, count: 1, bytes })
    }
  }

  /** Each call adds the present rate to the history. */
  sample(nowMs: number): InspectorMessageStats {
    this.#forgetOld(nowMs)
    // Divides by the whole window even if less time has passed: 90 messages in a window of 3
    // seconds give 30 Hz.
    const perSecond = (field: "count" | "bytes") =>
      this.#arrivals.reduce((sum, arrivals) => sum + arrivals[field], 0) / (RATE_WINDOW_MS / 1000)
    const rateHz = perSecond("count")
    this.#rateHistory = [...this.#rateHistory, rateHz].slice(-RATE_HISTORY_LENGTH)
    return {
      key: this.key,
      ...this.#source,
      type: this.#lastMessage.type,
      count: this.#count,
      rateHz,
      bytesPerSec: perSecond("bytes"),
      totalBytes: this.#totalBytes,
      lastSeenMs: this.#lastSeenMs,
      lastMessage: freezeClone(this.#lastMessage),
      rateHistory: this.#rateHistory,
    }
  }

  #forgetOld(nowMs: number): void {
    // An empty list falls back to nowMs, which isn't older than the window, so the loop ends.
    while ((this.#arrivals[0]?.atMs ?? nowMs) < nowMs - RATE_WINDOW_MS) this.#arrivals.shift()
  }
}
