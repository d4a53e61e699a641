// The host's one table of open links, by the id that the page chose.
import { setTimeout as pause } from "node:timers/promises"
import type { NativeSocketOpenOptions } from "../../contracts/desktop"
import type { TransportStatus } from "../../contracts/link"
import { createNativeTransport } from "./createNativeTransport"
import type { NativeTransport } from "./NativeTransport"

export type SocketListeners = {
  readonly onFrame: (bytes: Uint8Array) => void
  readonly onStatus: (status: TransportStatus) => void
}

type OpenSocket = {
  readonly transport: NativeTransport
  readonly stops: readonly (() => void)[]
  lastSend?: Promise<void>
}

/** What a page sends as it closes may be the stop of a motor. So long it may wait for what a slow radio still carries. */
const LAST_SEND_MS = 1000

export class NativeSocketManager {
  readonly #open = new Map<string, OpenSocket>()

  has(id: string): boolean {
    return this.#open.has(id)
  }

  /** Resolves when the link is up. */
  async open(id: string, options: NativeSocketOpenOptions, listeners: SocketListeners): Promise<void> {
    // Replacing the first one would leave it running where nobody can reach it.
    if (this.#open.has(id)) throw new Error(`Native socket ${id} is already open.`)
    const transport = createNativeTransport(id, options)
    const stops = [transport.onFrame(listeners.onFrame), transport.onStatus(listeners.onStatus)]
    this.#open.set(id, { transport, stops })
    try {
      await transport.connect()
    } catch (failure) {
      await this.close(id)
      throw failure
    }
  }

  async send(id: string, bytes: Uint8Array): Promise<void> {
    const socket = this.#open.get(id)
    if (!socket) throw new Error(`Unknown native socket ${id}.`)
    socket.lastSend = socket.transport.send(bytes)
    await socket.lastSend
  }

  setPaused(id: string, paused: boolean): void {
    this.#open.get(id)?.transport.setPaused(paused)
  }

  /** Never fails: what can't be closed is gone already. */
  async close(id: string): Promise<void> {
    const socket = this.#open.get(id)
    if (!socket) return
    this.#open.delete(id)
    for (const stop of socket.stops) stop()
    if (socket.lastSend) await Promise.race([socket.lastSend.catch(() => undefined), pause(LAST_SEND_MS)])
    await socket.transport.disconnect().catch(() => undefined)
  }

  async closeAll(): Promise<void> {
    await Promise.all([...this.#open.keys()].map(id => this.close(id)))
  }
}
