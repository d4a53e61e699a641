// What stays behind when pages come and go.
import { afterAll, beforeAll, expect, test } from "vitest"
import { expectAtMost, watchResources } from "./pageFaults"
import { connectSimulated } from "./user"
import { startWalk, type Walk } from "./walk"

let tour: Walk
beforeAll(async () => {
  tour = await startWalk()
})
afterAll(() => tour?.app.close())

test("a hundred page changes leave nothing behind", async () => {
  const { app, walk, disconnect, errors } = tour
  const count = await watchResources(app.page)
  // The first connection furnishes the frame. Counts are taken without a vehicle, which keeps timers of its own.
  await connectSimulated(app.page)
  await disconnect()
  const before = await count()
  await walk()
  await connectSimulated(app.page)
  for (let time = 0; time < 3; time++) await walk()
  await disconnect()
  // The frame may have gained a few nodes. A page that is kept has hundreds.
  await expectAtMost(count, { ...before, nodes: before.nodes + 50 })
  expect(errors()).toEqual([])
}, 300_000)
