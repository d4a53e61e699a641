import { expect, test } from "vitest"
import { steadyBeat } from "./steadyBeat"

test("beats from a worker until it is cancelled", async () => {
  let beats = 0
  const timer = steadyBeat(() => beats++, 5)
  await expect.poll(() => beats).toBeGreaterThan(2)
  timer.cancel()
  const counted = beats
  await new Promise(resolve => setTimeout(resolve, 50))
  expect(beats).toBe(counted)
})
