import { expect, test } from "vitest"
import { steadyBeat } from "./steadyBeat"

test("beats from a worker until it is cancelled", async () => {
  let beats = 0
  let timer = { cancel() {} }
  await new Promise<void>(resolve => {
    timer = steadyBeat(() => ++beats === 3 && resolve(), 5)
  })
  timer.cancel()
  const counted = beats
  await new Promise(resolve => setTimeout(resolve, 50))
  expect(beats).toBe(counted)
})
