import { expect, test, vi } from "vitest"
import { type Meeting, meetVehicle, openLink } from "../../test/support/meetVehicle"
import { VehicleRestart } from "./VehicleRestart"

const REBOOT = 246

test.each<[string, (meeting: Meeting & { restart: VehicleRestart }) => unknown, boolean]>([
  ["the vehicle is silent", ({ vehicle }) => vehicle.reboot(8000), true],
  ["the vehicle is back at once", ({ vehicle }) => vehicle.reboot(500), true],
  ["the link goes, too", ({ vehicle }) => vehicle.hangUp(), true],
  ["the vehicle goes on", () => {}, false],
  ["the user disconnects", ({ restart }) => restart.detach(), false],
])("after a restart without an answer, %s: it reconnects: %s", async (_name, happens, reconnects) => {
  const reconnect = vi.fn(async () => {})
  const restart = new VehicleRestart(reconnect)
  const meeting = await meetVehicle()
  restart.attach(meeting.runtime)
  meeting.vehicle.onCommand(REBOOT, () => void happens({ ...meeting, restart }))
  const told = restart.restart(() => {}).catch(String)
  await meeting.clock.passAsync(4000)
  await told
  expect(reconnect).toHaveBeenCalledTimes(Number(reconnects))
})

test.each([
  ["says so, until the vehicle has restarted after all", true],
  ["says nothing of one that came through", false],
])("on a radio that was silent just then, it %s", async (_name, isLost) => {
  const vehicleStarts = new Map()
  const { clock, vehicle, runtime } = await meetVehicle({}, { vehicleStarts })
  const restart = new VehicleRestart(async () => {
    await runtime.disconnect()
    restart.attach(await openLink(vehicle, clock, { vehicleStarts }))
  })
  restart.attach(runtime)
  vehicle.whenHearing("COMMAND_LONG", { where: ({ command }) => isLost && command === REBOOT, lose: true })
  const heard = vehicle.whenSaying("*", { lose: true })
  const done = restart.restart(() => {})
  await clock.passAsync(3100)
  heard()
  await Promise.all([done, clock.passAsync(5000)])
  expect(restart.getSnapshot().isMissed).toBe(isLost)
  vehicle.reboot()
  await clock.passAsync(6000)
  expect(restart.getSnapshot().isMissed).toBe(false)
})
