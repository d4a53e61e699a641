// Giving up on long work: whoever starts it keeps the handle, whoever does it watches the signal.
import type { AbortHandle } from "../contracts/files"

export const createAbortHandle = (): AbortHandle => new AbortController()

/** The outcome of the work, or a failure as soon as the signal aborts. */
export function abortableWait<T>(work: Promise<T>, signal: AbortSignal): Promise<T> {
  return new Promise<T>((resolve, reject) => {
    const giveUp = () => reject(new Error("Parameter sync cancelled."))
    signal.addEventListener("abort", giveUp, { once: true })
    if (signal.aborted) giveUp()
    work.then(resolve, reject).finally(() => signal.removeEventListener("abort", giveUp))
  })
}
