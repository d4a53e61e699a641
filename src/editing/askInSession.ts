// A question about one vehicle must never be answered for another.
import type { Screen } from "../ui/kit"

/** Hands the dialog a signal that takes it back when the screen is left, the link ends or the vehicle restarts. */
export async function askInSession<Answer>(
  controller: { readonly onNewSession: (listener: () => void) => () => void },
  screen: Pick<Screen, "left">,
  ask: (signal: AbortSignal) => Promise<Answer>,
): Promise<Answer> {
  const ended = new AbortController()
  const stopWatching = controller.onNewSession(() => ended.abort())
  try {
    return await ask(AbortSignal.any([screen.left(), ended.signal]))
  } finally {
    stopWatching()
  }
}
