// A listening UDP socket hears everybody, but one link serves one vehicle. It stays with the first that speaks:
// were it to answer whoever spoke last, a command could reach another vehicle than the one on the screen.
import { vehicleSystemIn } from "./vehicleHeartbeat"

export type PeerAddress = { readonly host: string; readonly port: number }

/** A vehicle speaks every second. After this silence it may speak from a new address. */
const SILENT_AFTER_MS = 5000

export class SpeakingPeer {
  #peer: PeerAddress | undefined
  /** Of the vehicle that speaks from there, once its heartbeat has been heard. */
  #systemId: number | undefined
  #heardMs = Number.NEGATIVE_INFINITY

  /** Where answers go; nothing until somebody has spoken. */
  get address(): PeerAddress | undefined {
    return this.#peer
  }

  /** Whether a packet belongs to this link. */
  admits({ host, port }: PeerAddress, packet: Uint8Array, nowMs: number): boolean {
    const isSame = this.#peer?.host === host && this.#peer.port === port
    if (!isSame || this.#systemId === undefined) {
      const systemId = vehicleSystemIn(packet)
      if (!isSame && !this.#givesWayTo(systemId, nowMs)) return false
      this.#systemId ??= systemId
    }
    if (!isSame) this.#peer = { host, port }
    this.#heardMs = nowMs
    return true
  }

  #givesWayTo(systemId: number | undefined, nowMs: number): boolean {
    const isSilent = nowMs - this.#heardMs >= SILENT_AFTER_MS
    if (this.#systemId !== undefined) return isSilent && systemId === this.#systemId
    // An antenna tracker or another station that spoke first holds no vehicle off.
    return isSilent || systemId !== undefined
  }
}
