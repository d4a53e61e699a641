// What the host writes into the bridge script of one window.
import type { BridgeWindow } from "./BridgeSender"

export type BridgeSettings = {
  /** Under this name the page finds the bridge. */
  readonly name: BridgeWindow["bridge"]
  /** The only origin that gets it. */
  readonly origin: string
  /** The WebSocket of the host. */
  readonly address: string
  readonly secret: string
}
