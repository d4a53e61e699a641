// The controller on a real runtime, with a vehicle that speaks MAVLink.
import { expect, test } from "vitest"
import { linkVehicle } from "../../../test/support/meetVehicle"
import type { VehicleOptions } from "../../../test/vehicle/ScriptedVehicle"
import { encodeFrame } from "../../../test/vehicle/wire"
import { guessCells, type KnownCells } from "./batteryCells"
import { OverviewController } from "./OverviewController"

async function overviewOf(options: VehicleOptions = {}) {
  const meeting = await linkVehicle(options)
  const overview = new OverviewController(meeting.clock)
  overview.attach(meeting.runtime)
  return { ...meeting, overview }
}

const textOf = (overview: OverviewController, id: string) =>
  overview.getSnapshot().fields.find(field => field.id === id)?.text

test("shows the vehicle's values, and nothing of them once they are older than five seconds", async () => {
  const { clock, vehicle, runtime, overview } = await overviewOf({ parameters: { SCHED_LOOP_RATE: 400 } })
  vehicle.telemetry.GLOBAL_POSITION_INT = { lat: 399000000, lon: 1164000000, relative_alt: 12_400, vz: -83 }
  await clock.passAsync(4900)
  runtime.appendStatusEntry("warning", "差分注入已停止。", true)
  runtime.appendStatusEntry("info", "Only noted down.")
  await clock.passAsync(100)
  const now = overview.getSnapshot()
  expect(now).toMatchObject({
    connected: true,
    silent: false,
    identity: { vehicle: "ArduCopter", systemId: 1, armed: false, flightMode: "Stabilize" },
    battery: { total: { text: "16.2" }, averageCell: { text: "4.05" }, cells: 4 },
    gps: { fix: "RTK Fixed", hdop: { text: "1.21" } },
    cpu: { load: { text: "23.5" } },
    hud: { altitude: { text: "12.4" }, climb: { text: "0.8" }, power: { text: "8.1", unit: "W" } },
  })
  expect(now.messages[0]?.text).toBe("差分注入已停止。")

  vehicle.silent = true
  await clock.passAsync(5500)
  expect(overview.getSnapshot()).toMatchObject({
    connected: true,
    silent: true,
    battery: { total: { text: "—", state: "stale" } },
    hud: { climb: { text: "—", state: "stale" } },
    prearm: { state: "stale" },
  })

  vehicle.hangUp()
  await clock.passAsync(100)
  expect(overview.getSnapshot()).toMatchObject({ connected: false, identity: {}, messages: [] })
  expect(overview.getSnapshot().hud.altitude.state).toBe("missing")
})

test("a vehicle that boots long after the link came up is not taken for a silent one", async () => {
  const { clock, vehicle, overview } = await overviewOf()
  vehicle.silent = true
  await clock.passAsync(8000)
  const silences = new Set<boolean>()
  overview.subscribe(() => {
    const { connected, silent } = overview.getSnapshot()
    if (connected) silences.add(silent)
  })
  vehicle.silent = false
  await clock.passAsync(3000)
  expect([...silences]).toEqual([false])
})

test.each([
  ["guesses the cells from the highest voltage", {}, [5000, 25_200, 12_000], 6],
  ["guesses them anew for another battery", {}, [25_200, 0, 16_800], 4],
  ["the vehicle's own setting counts first", { OSD_CELL_COUNT: 6 }, [16_800], 6],
  ["the vehicle's setting can ask for none", { OSD_CELL_COUNT: -1 }, [16_800], undefined],
])("%s", async (_name, parameters, voltages, cells) => {
  const { clock, vehicle, runtime, overview } = await overviewOf({ parameters })
  await clock.passAsync(1500)
  const ready = runtime.requestParameterList({ strategy: "parameter-protocol" })
  await clock.passAsync(2000)
  await ready
  for (const voltage_battery of voltages) {
    vehicle.telemetry.SYS_STATUS = { voltage_battery }
    await clock.passAsync(2000)
  }
  expect(overview.getSnapshot().battery.cells).toBe(cells)
})

test("one reading that is too high adds no cell", () => {
  // A reading is looked at several times.
  const readings = [25.2, 25.2, 25.52, 25.52, 25.2]
  const seenAt = [0, 1, 2, 2, 3]
  const guess = (cells: KnownCells, value: number, index: number) =>
    guessCells(cells, { value, text: "", unit: "V", state: "valid", observedAt: seenAt[index] ?? 0 })
  expect(readings.reduce(guess, {}).inferred).toBe(6)
})

test("guesses no cells in flight: a battery that is half empty would read full", async () => {
  const { clock, vehicle, overview } = await overviewOf()
  vehicle.armed = true
  for (const armed of [true, false]) {
    vehicle.armed = armed
    await clock.passAsync(3000)
    const { total, averageCell } = overview.getSnapshot().battery
    expect([total.text, averageCell.text]).toEqual(["16.2", "—"])
  }
})

test.each([
  [-2.508, "216.3"],
  [-0.0001, "0"],
])("a yaw of %d is told as the heading %s", async (yaw, heading) => {
  const { clock, vehicle, overview } = await overviewOf()
  vehicle.telemetry.ATTITUDE = { yaw }
  await clock.passAsync(2000)
  expect([textOf(overview, "yaw"), overview.getSnapshot().attitude.yaw.text]).toEqual([heading, heading])
})

test("offers every field that anybody has sent, but takes readings from the vehicle alone", async () => {
  const { clock, vehicle, overview } = await overviewOf()
  await clock.passAsync(3000)
  const radio = { system: 51, component: 68, sequence: 0 }
  vehicle.sayBytes(encodeFrame("SYS_STATUS", { load: 990, voltage_battery: 9000 }, radio))
  await clock.passAsync(300)
  expect(textOf(overview, "51:68:SYS_STATUS.load")).toBe("990")
  expect(textOf(overview, "1:1:SYS_STATUS.load")).toBe("235")
  expect(overview.getSnapshot().cpu.load.text).toBe("23.5")
})

test("keeps the user's choice of fields as long as their vehicle is there", async () => {
  const { clock, vehicle, overview } = await overviewOf()
  await clock.passAsync(3000)
  const raw = "1:1:ATTITUDE.rollRad"
  overview.selectFields([raw, "load"])
  expect(overview.getSnapshot().selectedFields.map(({ label }) => label)).toEqual([
    "ATTITUDE.rollRad",
    "CPU 负载",
  ])
  for (const wrong of [[], ["alt", "alt"], ["no such field"]])
    expect(() => overview.selectFields(wrong)).toThrow()
  vehicle.hangUp()
  await clock.passAsync(100)
  expect(overview.getSnapshot().selectedIds).toEqual(["load"])
})
