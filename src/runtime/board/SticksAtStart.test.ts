import { expect, test } from "vitest"
import { SticksAtStart } from "./SticksAtStart"

const HOUR = 3_600_000

test.each([
  ["the computer slept meanwhile", { steady: -HOUR, wall: 0 }, 4],
  ["its clock was set right", { steady: 0, wall: HOUR }, 4],
  ["the vehicle has restarted", { steady: 60_000, wall: 60_000 }, 5],
])("over a new link, when %s", (_name, later, yaw) => {
  const sticks = new SticksAtStart()
  sticks.meet([1, 2, 3, 4], { steady: HOUR, wall: HOUR })
  expect(sticks.meet([1, 2, 3, 5], { steady: HOUR + later.steady, wall: HOUR + later.wall })).toEqual([
    1,
    2,
    3,
    yaw,
  ])
})
