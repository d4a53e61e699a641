// What is remembered of a vehicle's start while links end and open.
import { beforeAll, expect, test } from "vitest"
import { FakeScheduler } from "../../../test/support/FakeScheduler"
import { meetVehicle } from "../../../test/support/meetVehicle"
import { loadWorkbookFromDisk } from "../../../test/support/workbook"
import type { HardwareBoard } from "../../contracts/vehicle"
import { StartWatch, type VehicleStarts } from "./VehicleStarts"

beforeAll(loadWorkbookFromDisk)

const HOUR = 3_600_000

test("the values of the start outlast writes, a new table and the link, but no restart", async () => {
  const vehicleStarts: VehicleStarts = new Map()
  const { clock, vehicle, runtime } = await meetVehicle({ parameters: { A: 1, B: 2 } }, { vehicleStarts })
  const read = async () => {
    const reading = runtime.requestParameterList({ strategy: "parameter-protocol", fresh: true })
    await clock.passAsync(2000)
    await reading
  }
  const { start } = runtime.getSnapshot()
  void runtime.setParameter("A", 5)
  await clock.passAsync(100)
  vehicle.parameters.set("LATER", { type: "INT8", value: 7, defaultValue: 7 })
  await read()
  void runtime.setParameter("LATER", 8)
  await clock.passAsync(100)
  await runtime.disconnect()
  await clock.passAsync(30_000)
  await runtime.connect()
  await clock.passAsync(1000)
  expect(runtime.getSnapshot().start).toBe(start)
  await read()
  expect(Object.fromEntries(start?.values ?? [])).toEqual({ A: 1, B: 2, LATER: 7 })

  vehicle.reboot()
  await clock.passAsync(5000)
  const { start: next } = runtime.getSnapshot()
  expect(next).not.toBe(start)
  expect(Object.fromEntries(next?.values ?? [])).toEqual({ A: 5, B: 2, LATER: 8 })
})

test.each<[string, { steady?: number; wall?: number; lateMs?: number; uid?: string }, boolean]>([
  ["the computer slept meanwhile", { steady: -HOUR }, true],
  ["its clock was set right", { wall: HOUR }, true],
  ["the old link was slow", { lateMs: -5000 }, true],
  ["the vehicle has restarted", { lateMs: 61_000 }, false],
  ["another one was switched on together with it", { uid: "other" }, false],
])("over a new link, when %s", (_name, { steady = 0, wall = 0, lateMs = 0, uid = "one" }, isSame) => {
  const starts: VehicleStarts = new Map()
  const meet = (ms: number, heardAt: { steady: number; wall: number }, uid: string) => {
    const bootedAt = { steady: heardAt.steady - ms, wall: heardAt.wall - ms }
    const mark = { uptime: { ms, heardAt, bootedAt, offMs: HOUR }, board: { uid } as HardwareBoard }
    return new StartWatch(starts, { scheduler: new FakeScheduler(), getMark: () => mark })
  }
  const watch = meet(60_000, { steady: HOUR, wall: HOUR }, "one")
  const { start } = watch
  watch.leave()
  const later = { steady: 3 * HOUR + steady, wall: 3 * HOUR + wall }
  expect(meet(60_000 + 2 * HOUR - lateMs, later, uid).start === start).toBe(isSame)
})
