// A page may flash many times, and each flash must end when the page does. A signal lets each stop listening again.
import type { BridgeSender } from "../bridge/BridgeSender"

const signals = new WeakMap<BridgeSender, AbortSignal>()

/** Ask before the first wait: a page that has gone already tells nobody. */
export function whenGone(sender: BridgeSender): AbortSignal {
  const known = signals.get(sender)
  if (known) return known
  const gone = new AbortController()
  sender.onGone(() => gone.abort())
  signals.set(sender, gone.signal)
  return gone.signal
}
