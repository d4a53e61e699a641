// A vehicle doesn't list the parameters of what is switched off, but answers them by name. Some that the references
// know it may not have at all, so silence is no error: each name is asked for twice or more, a few at a time.
import type { Scheduler } from "../contracts/Scheduler"
import type { ArduPilotRuntime } from "../runtime/ArduPilotRuntime"

export type NameReader = Pick<ArduPilotRuntime, "subscribe" | "getParameter" | "requestParameterValues">

export type NameReading = {
  readonly runtime: NameReader
  readonly scheduler: Pick<Scheduler, "schedule">
  /** Asked before each batch. */
  readonly isWanted: () => boolean
  /** Ends the wait for a batch at once. */
  readonly signal?: AbortSignal
  /** How often each name is asked for until it is answered. */
  readonly passes?: number
}

const BATCH_SIZE = 8
const BATCH_WAIT_MS = 800

/** False when it was given up on the way. */
export async function readByName(ids: readonly string[], reading: NameReading): Promise<boolean> {
  const { passes = 2 } = reading
  for (let pass = 0; pass < passes; pass++) {
    const missing = ids.filter(id => !reading.runtime.getParameter(id))
    for (let at = 0; at < missing.length; at += BATCH_SIZE) {
      if (reading.signal?.aborted || !reading.isWanted()) return false
      await readBatch(missing.slice(at, at + BATCH_SIZE), reading)
    }
  }
  return true
}

async function readBatch(ids: readonly string[], { runtime, scheduler, signal }: NameReading): Promise<void> {
  const areKnown = () => ids.every(id => runtime.getParameter(id))
  let release = () => {}
  const released = new Promise<void>(resolve => {
    release = resolve
  })
  const timer = scheduler.schedule(release, BATCH_WAIT_MS)
  const stopListening = runtime.subscribe(() => areKnown() && release())
  signal?.addEventListener("abort", release)
  try {
    await runtime.requestParameterValues(ids)
    if (!areKnown()) await released
  } finally {
    timer.cancel()
    stopListening()
    signal?.removeEventListener("abort", release)
  }
}
