// The one clock of the page, shared by all controllers and services.
import { steadyNowMs } from "../basics/steadyClock"
import type { Scheduler } from "../contracts/Scheduler"

export const browserScheduler: Scheduler = Object.freeze({
  nowMs: steadyNowMs,
  nowUnixMs: () => Date.now(),
  schedule: (fn: () => void, ms: number) => {
    const timer = setTimeout(fn, ms)
    return { cancel: () => clearTimeout(timer) }
  },
  repeat: (fn: () => void, ms: number) => {
    const timer = setInterval(fn, ms)
    return { cancel: () => clearInterval(timer) }
  },
})
