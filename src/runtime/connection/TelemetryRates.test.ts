// What the vehicle is asked for, on links that carry it and on links that don't.
import { expect, test } from "vitest"
import { linkVehicle, type Meeting } from "../../../test/support/meetVehicle"
import { serveCanBus } from "../../../test/vehicle/canBus"
import type { ScriptedVehicle } from "../../../test/vehicle/ScriptedVehicle"

const SET_MESSAGE_INTERVAL = 511
const RUN_PREARM_CHECKS = 401
const ATTITUDE = 30
const LOG = new Uint8Array(90_000).fill(7)

/** How often the vehicle was last asked for ATTITUDE. */
function attitudeMs(vehicle: ScriptedVehicle): number {
  const requests = vehicle
    .heard("COMMAND_LONG")
    .filter(({ command }) => command === SET_MESSAGE_INTERVAL)
    .map(({ params }) => params as readonly number[])
  return (requests.findLast(([messageId]) => messageId === ATTITUDE)?.[1] ?? 0) / 1000
}

test.each([
  ["a quick link keeps its rates", 20_000, 25],
  ["a slow link carries less", 1500, 100],
  ["a very slow one hardly any", 700, 750],
])("%s, and every command is answered", async (_name, bytesPerS, intervalMs) => {
  const { clock, vehicle, runtime } = await linkVehicle({ bytesPerS })
  await clock.passAsync(60_000)
  expect(attitudeMs(vehicle)).toBe(intervalMs)
  for (let count = 0; count < 10; count++) {
    const answer = runtime.sendCommand(RUN_PREARM_CHECKS, [0, 0, 0, 0, 0, 0, 0], { waitForAck: true })
    await Promise.all([clock.passAsync(1000), answer])
  }
})

test("a quick link isn't slow because another station asks for less, and recovers from a weak spell on the ground", async () => {
  const { clock, vehicle } = await linkVehicle()
  await clock.passAsync(10_000)
  vehicle.stream("ATTITUDE", 250)
  await clock.passAsync(20_000)
  expect(attitudeMs(vehicle)).toBe(25)

  vehicle.armed = true
  const endSpell = vehicle.whenSaying("ATTITUDE", { lose: true })
  await clock.passAsync(60_000)
  endSpell()
  await clock.passAsync(300_000)
  expect(attitudeMs(vehicle)).toBe(750)
  vehicle.armed = false
  await clock.passAsync(300_000)
  expect(attitudeMs(vehicle)).toBe(25)
})

test("a log that fills the link gets it, until it is whole or given up", async () => {
  const { clock, vehicle, runtime } = await linkVehicle({ logs: [{ id: 1, bytes: LOG }] })
  vehicle.logPacketsPerBeat = 1
  await clock.passAsync(5000)
  for (const isGivenUp of [false, true]) {
    const log = runtime.downloadVerifiedOnboardLog(1, LOG.length).catch(() => undefined)
    await clock.passAsync(5000)
    expect(attitudeMs(vehicle)).toBe(1000)
    if (isGivenUp) runtime.cancelOnboardLogDownload()
    await clock.passAsync(20_000)
    expect((await log)?.bytes.length).toBe(isGivenUp ? undefined : LOG.length)
    expect(attitudeMs(vehicle)).toBe(25)
  }
})

test("a CAN bus changes nothing on a quick link", async () => {
  const { clock, vehicle, runtime } = await linkVehicle()
  serveCanBus(vehicle)
  // Its nodes speak up right after the start.
  await clock.passAsync(9900)
  await Promise.all([runtime.startCanBusForward(1), clock.passAsync(5000, 2)])
  expect(runtime.getSnapshot().canBus.nodes.at(-1)?.parameters).toHaveLength(377)
  expect(attitudeMs(vehicle)).toBe(25)
})

test.each([
  ["its forwarding is stopped", ({ runtime }: Meeting) => runtime.stopCanBusForward()],
  ["the vehicle restarts", ({ vehicle }: Meeting) => vehicle.reboot()],
])("a CAN bus that telemetry leaves no room gets it, until %s", async (_name, end) => {
  const meeting = await linkVehicle({ bytesPerS: 3200 })
  const { clock, vehicle, runtime } = meeting
  serveCanBus(vehicle)
  await clock.passAsync(10_000)
  expect(attitudeMs(vehicle)).toBe(25)
  await Promise.all([runtime.startCanBusForward(1), clock.passAsync(30_000)])
  expect(runtime.getSnapshot().canBus.nodes.at(-1)?.parameters).toHaveLength(377)
  expect(attitudeMs(vehicle)).toBe(1000)
  vehicle.armed = true
  await clock.passAsync(5000)
  expect(attitudeMs(vehicle)).toBe(200)
  end(meeting)
  await clock.passAsync(20_000)
  expect(attitudeMs(vehicle)).toBe(25)
})
