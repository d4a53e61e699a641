// Who asks: the document in the top frame of a window that the host opened. It ends when its page reloads or
// closes, and whatever the host holds for it ends with it.
import type { BridgeEvents, EventName } from "./requests"

export type BridgeWindow = {
  /** The bridge that its page gets: the main window's, or that of the video window. */
  readonly bridge: "nimbrelDesktop" | "nimbrelVideo"
  /** The address on which it was opened. */
  readonly address: string
  /** Where its page is now. */
  readonly currentAddress: () => string
  readonly onClosed: (listener: () => void) => void
}

export type BridgeSender = {
  readonly window: BridgeWindow
  /** Resolves when the page can take more. Events with the same first argument keep their order. */
  readonly emit: <Name extends EventName>(name: Name, ...args: BridgeEvents[Name]) => Promise<void>
  readonly onGone: (listener: () => void) => void
}
