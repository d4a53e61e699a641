/*
 * Runs the reconnect schedule on a fake clock against attempts with scripted delays, and checks
 * both the outcome and the order of events. Starts log their number and cancellations an x with
 * that number, into one shared list.
 */
import { expect, test } from "vitest"
import { FakeScheduler } from "../../../test/support/FakeScheduler"
import { scheduleAutoReconnect } from "./scheduleAutoReconnect"

const GAVE_UP = "自动重连未成功，请检查连接并手动重连。"
const CANCELLED = "自动重连已取消。"

// How long each attempt takes to succeed. One that is missing never does, and a negative one fails.
test.each<[string, readonly (number | undefined)[], number | undefined, string, string]>([
  ["the first attempt succeeds", [1200], undefined, "1", "back"],
  ["an early failure waits for the next attempt", [-10, 500], undefined, "1 x1 2", "back"],
  ["a success that comes too late doesn't count", [2500, undefined, 500], undefined, "1 x1 2 x2 3", "back"],
  ["nobody answers", [], undefined, "1 x1 2 x2 3 x3 4 x4 5 x5", GAVE_UP],
  ["somebody cancels", [], 3000, "1 x1 2 x2", CANCELLED],
  ["cancelling comes too late", [1000], 3000, "1", "back"],
])("%s", async (_name, answersMs, cancelAtMs, attempts, outcome) => {
  const clock = new FakeScheduler()
  const told: string[] = []
  const { promise, cancel } = scheduleAutoReconnect(clock, attempt => {
    told.push(`${attempt}`)
    const ms = answersMs[attempt - 1]
    const result = new Promise<boolean>((resolve, reject) => {
      if (ms === undefined) return
      clock.schedule(() => (ms < 0 ? reject(new Error("refused")) : resolve(true)), Math.abs(ms))
    })
    return { result, cancel: () => told.push(`x${attempt}`) }
  })
  if (cancelAtMs !== undefined) clock.schedule(cancel, cancelAtMs)
  // Attached before the clock moves, so that a rejection on the way already has its handler.
  const ended = promise.then(
    () => "back",
    (failure: Error) => failure.message,
  )
  // Runs past the limit of 10 s. A first attempt of 2500 ms is cancelled at 2000, so its late
  // answer is ignored; the third starts at 4000 and wins at 4500.
  await clock.passAsync(12_000)
  expect(await ended).toBe(outcome)
  expect(told.join(" ")).toBe(attempts)
  // Success must also cancel the later attempts and the time limit; a timer left over would show
  // here.
  expect(clock.waiting).toBe(0)
})
