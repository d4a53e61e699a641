// A timer that keeps its beat in a hidden window. Browsers let the timers of a hidden page run once a minute,
// and a vehicle that hears no ground station for so long starts its failsafe. A worker's timers go on.
import type { Scheduler } from "../contracts/Scheduler"

export const steadyBeat: Scheduler["repeat"] = (beat, periodMs) => {
  if (typeof Worker === "undefined") return pageBeat(beat, periodMs)
  const worker = new Worker(new URL("./steadyBeat.worker.ts", import.meta.url), { type: "module" })
  let fallback: ReturnType<typeof pageBeat> | undefined
  worker.onmessage = beat
  worker.onerror = () => {
    fallback ??= pageBeat(beat, periodMs)
  }
  worker.postMessage(periodMs)
  return {
    cancel: () => {
      worker.onerror = null
      worker.onmessage = null
      worker.terminate()
      fallback?.cancel()
    },
  }
}

const pageBeat: Scheduler["repeat"] = (beat, periodMs) => {
  const timer = setInterval(beat, periodMs)
  return { cancel: () => clearInterval(timer) }
}
