// A listening UDP socket hears everybody, but one link serves one vehicle. It stays with the first that speaks:
// were it to answer whoever spoke last, a command could reach another vehicle than the one on the screen.

export type PeerAddress = { readonly host: string; readonly port: number }

/** A vehicle speaks every second. After this silence another one may take its place, or itself from a new port. */
const SILENT_AFTER_MS = 5000

export class SpeakingPeer {
  #peer: PeerAddress | undefined
  #heardMs = Number.NEGATIVE_INFINITY

  /** Where answers go; nothing until somebody has spoken. */
  get address(): PeerAddress | undefined {
    return this.#peer
  }

  /** Whether a packet belongs to this link. */
  admits({ host, port }: PeerAddress, nowMs: number): boolean {
    const isSame = this.#peer?.host === host && this.#peer.port === port
    if (!isSame && nowMs - this.#heardMs < SILENT_AFTER_MS) return false
    if (!isSame) this.#peer = { host, port }
    this.#heardMs = nowMs
    return true
  }
}
