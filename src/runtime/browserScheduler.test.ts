import { expect, test, vi } from "vitest"
import { browserScheduler } from "./browserScheduler"

test("time goes on evenly while the computer's clock is set right", () => {
  const beforeMs = browserScheduler.nowMs()
  const wallClock = vi.spyOn(Date, "now").mockReturnValue(beforeMs + 3_600_000)
  expect(browserScheduler.nowMs() - beforeMs).toBeLessThan(60_000)
  wallClock.mockRestore()
})
