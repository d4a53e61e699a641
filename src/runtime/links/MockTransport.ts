// The link to a simulated vehicle: it plays the frames that a script gives it, a little later each, as a real
// link would.
import type { Cancellable, Scheduler } from "../../contracts/Scheduler"
import { BaseTransport } from "../../protocol/BaseTransport"
import { browserScheduler } from "../browserScheduler"

export type MockTransportOptions = {
  /** Delivered after each connect. */
  readonly initialFrames?: readonly Uint8Array[]
  /** Between the frames of one batch. */
  readonly frameIntervalMs?: number
  /** Before the first reply to a send. */
  readonly responseDelayMs?: number
  /** Cuts frames into pieces of so many bytes, 2 ms apart. 0 leaves them whole. */
  readonly chunkSize?: number
  readonly respondToOutbound?: (bytes: Uint8Array) => readonly Uint8Array[] | Promise<readonly Uint8Array[]>
  /** Lets the script speak by itself while the link is up. Returns what ends that. */
  readonly dynamicEmitter?: (emit: (frame: Uint8Array) => void) => () => void
  readonly scheduler?: Scheduler
}

const CHUNK_INTERVAL_MS = 2

export class MockTransport extends BaseTransport {
  readonly #options: MockTransportOptions
  readonly #clock: Scheduler
  readonly #sent: Uint8Array[] = []
  readonly #deliveries = new Set<Cancellable>()
  #stopEmitter: (() => void) | undefined
  #connected = false
  /** With chunks: when the link is free again, so that two frames never mix. */
  #freeAtMs = 0

  constructor(id: string, options: MockTransportOptions = {}) {
    super("mock", id)
    this.#options = options
    this.#clock = options.scheduler ?? browserScheduler
  }

  async disconnect(): Promise<void> {
    const stopEmitter = this.#stopEmitter
    this.#stopEmitter = undefined
    stopEmitter?.()
    for (const delivery of this.#deliveries) delivery.cancel()
    this.#deliveries.clear()
    this.#connected = false
    this.#freeAtMs = 0
    this.setStatus({ kind: "disconnected", reason: "Mock transport disconnected." })
  }

  async send(bytes: Uint8Array): Promise<void> {
    this.#sent.push(bytes)
    const replies = (await this.#options.respondToOutbound?.(bytes)) ?? []
    this.#queueBatch(replies, this.#options.responseDelayMs ?? 80)
  }

  /** Everything that was ever sent, oldest first. */
  outboundFrames(): readonly Uint8Array[] {
    return [...this.#sent]
  }

  queueInboundFrame(frame: Uint8Array, delayMs: number): void {
    const { chunkSize = 0 } = this.#options
    const nowMs = this.#clock.nowMs()
    const dueMs = nowMs + Math.max(0, delayMs)
    const startMs = chunkSize > 0 ? Math.max(dueMs, this.#freeAtMs) : dueMs
    const chunks = cutIntoChunks(frame, chunkSize)
    for (const [index, chunk] of chunks.entries())
      this.#deliverLater(chunk, startMs + index * CHUNK_INTERVAL_MS - nowMs)
    if (chunkSize > 0) this.#freeAtMs = startMs + chunks.length * CHUNK_INTERVAL_MS
  }

  protected async open(): Promise<void> {
    this.setStatus({ kind: "connecting" })
    this.#connected = true
    this.#freeAtMs = this.#clock.nowMs()
    this.setStatus({ kind: "connected" })
    this.#queueBatch(this.#options.initialFrames ?? [], 0)
    this.#stopEmitter = this.#options.dynamicEmitter?.(frame => {
      if (this.#connected) this.queueInboundFrame(frame, 0)
    })
  }

  #queueBatch(frames: readonly Uint8Array[], delayMs: number): void {
    const { frameIntervalMs = 150 } = this.#options
    for (const [index, frame] of frames.entries())
      this.queueInboundFrame(frame, delayMs + index * frameIntervalMs)
  }

  #deliverLater(chunk: Uint8Array, delayMs: number): void {
    const delivery = this.#clock.schedule(() => {
      this.#deliveries.delete(delivery)
      if (this.#connected) this.deliver(chunk)
    }, delayMs)
    this.#deliveries.add(delivery)
  }
}

function cutIntoChunks(frame: Uint8Array, chunkSize: number): Uint8Array[] {
  if (chunkSize <= 0) return [frame]
  const chunks: Uint8Array[] = []
  for (let start = 0; start < frame.length; start += chunkSize)
    chunks.push(frame.slice(start, start + chunkSize))
  return chunks
}
