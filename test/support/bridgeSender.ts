import type { BridgeSender, BridgeWindow } from "../../src/host/bridge/BridgeSender"

const ADDRESS = "http://127.0.0.1:4000/corvane.html"

/** A page that asks the host for something. `now` is where it is, seen from where its window was opened. */
export function bridgeSender(bridge: BridgeWindow["bridge"] = "nimbrelDesktop", now = ""): BridgeSender {
  const window = { bridge, address: ADDRESS, currentAddress: () => new URL(now, ADDRESS).href, onClosed() {} }
  return { window, emit: async () => {}, onGone() {} }
}
