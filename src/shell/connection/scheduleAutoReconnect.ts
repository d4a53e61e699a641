// After a restart nobody knows when the vehicle is back. So a reconnect is tried again every two seconds, each
// attempt ending the one before, until one succeeds, time is up, or somebody cancels it.
import type { Scheduler } from "../../contracts/Scheduler"
import { deferred } from "../../runtime/Waits"

export type ReconnectAttempt = {
  /** True when this attempt has restored the link. */
  readonly result: Promise<boolean>
  /** Abandons the attempt, and undoes what it began. */
  readonly cancel: () => void
}

export type AutoReconnectHandle = {
  /** Completes when the link is back. */
  readonly promise: Promise<void>
  readonly cancel: () => void
}

const LATER_ATTEMPTS_MS = [2000, 4000, 6000, 8000]
const GIVE_UP_MS = 10_000

export function scheduleAutoReconnect(
  scheduler: Scheduler,
  start: (attempt: number) => ReconnectAttempt,
): AutoReconnectHandle {
  const { promise, resolve, reject } = deferred<void>()
  let settled = false
  let current: ReconnectAttempt | undefined
  let attempts = 0

  function settle(failure?: string): void {
    if (settled) return
    settled = true
    for (const timer of timers) timer.cancel()
    if (failure === undefined) {
      resolve()
      return
    }
    current?.cancel()
    reject(new Error(failure))
  }

  function attempt(): void {
    if (settled) return
    current?.cancel()
    current = undefined
    const number = ++attempts
    try {
      current = start(number)
    } catch {
      return
    }
    const judge = (isBack: boolean) => isBack && number === attempts && settle()
    current.result.then(judge, () => {})
  }

  const timers = [
    ...LATER_ATTEMPTS_MS.map(ms => scheduler.schedule(attempt, ms)),
    scheduler.schedule(() => settle("自动重连未成功，请检查连接并手动重连。"), GIVE_UP_MS),
  ]
  attempt()
  return { promise, cancel: () => settle("自动重连已取消。") }
}
