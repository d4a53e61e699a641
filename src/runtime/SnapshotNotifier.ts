// Messages arrive hundreds of times a second, but nobody reads that fast. So a change only asks for a notification,
// and one snapshot tells all that has changed since the last. During long work four a second are enough.
import type { Cancellable, Scheduler } from "../contracts/Scheduler"
import type { RuntimeSnapshot } from "../contracts/vehicle"

/** Also the longest wait where nothing is drawn, as in a hidden window. */
const FALLBACK_MS = 250

/** Calls once, when it is worth drawing again. */
export type RequestFrame = (draw: () => void) => Cancellable

export type SnapshotNotifierPort = {
  readonly scheduler: Scheduler
  /** Missing where nothing is displayed: then every change is told at once. */
  readonly requestFrame: RequestFrame | undefined
  /** The parameter table is being read. */
  readonly isTableStreaming: () => boolean
  /** Brings up to date what depends on several changes, once for all of them. */
  readonly reconcile: () => void
  readonly takeSnapshot: () => RuntimeSnapshot
}

export class SnapshotNotifier {
  readonly #port: SnapshotNotifierPort
  readonly #updateListeners = new Set<(snapshot: RuntimeSnapshot) => void>()
  #pending: readonly Cancellable[] = []
  #isBatchWriting = false
  #bulkTransferDepth = 0
  #hasEnded = false

  constructor(port: SnapshotNotifierPort) {
    this.#port = port
  }

  subscribe(listener: (snapshot: RuntimeSnapshot) => void): () => void {
    this.#updateListeners.add(listener)
    listener(this.#port.takeSnapshot())
    return () => void this.#updateListeners.delete(listener)
  }

  /** Asks for a notification. */
  readonly emit = (): void => {
    const { requestFrame, scheduler } = this.#port
    if (!requestFrame) {
      this.flush()
      return
    }
    if (this.#pending.length > 0 || this.#hasEnded) return
    const isBulk = this.#isBatchWriting || this.#bulkTransferDepth > 0 || this.#port.isTableStreaming()
    const flush = () => this.flush()
    this.#pending = [scheduler.schedule(flush, FALLBACK_MS), ...(isBulk ? [] : [requestFrame(flush)])]
  }

  /** Tells everybody now. */
  flush(): void {
    this.#cancelScheduledEmit()
    if (this.#hasEnded) return
    this.#port.reconcile()
    if (this.#updateListeners.size === 0) return
    const snapshot = this.#port.takeSnapshot()
    for (const listener of [...this.#updateListeners]) {
      try {
        listener(snapshot)
      } catch (error) {
        console.error("ArduPilot runtime: a snapshot listener threw; continuing", error)
      }
    }
  }

  /** Runs long work with fewer notifications, and tells its end at once. */
  readonly runBulk = async <Result>(work: () => Promise<Result>): Promise<Result> => {
    this.#bulkTransferDepth++
    try {
      return await work()
    } finally {
      this.#bulkTransferDepth--
      if (this.#bulkTransferDepth === 0) this.flush()
    }
  }

  readonly beginBatch = (): void => {
    this.#isBatchWriting = true
  }

  readonly endBatch = (): void => {
    this.#isBatchWriting = false
    this.flush()
  }

  /** Tells what was still due. Afterwards nobody is told anything. */
  end(): void {
    if (this.#pending.length > 0) this.flush()
    this.#updateListeners.clear()
    this.#hasEnded = true
  }

  #cancelScheduledEmit(): void {
    for (const each of this.#pending) each.cancel()
    this.#pending = []
  }
}

/** Nobody can read values that change more often, and the vehicle sends hardly any of them faster. */
const FRAME_MS = 50

/**
 * A page's pace, or nothing outside a page. It is a timer, because whoever asks for a real display frame makes the
 * browser go through the whole page, even when nothing on it has changed.
 */
export const pageFrames: RequestFrame | undefined =
  typeof requestAnimationFrame === "function"
    ? draw => {
        const timer = setTimeout(draw, FRAME_MS)
        return { cancel: () => clearTimeout(timer) }
      }
    : undefined
