/*
 * Plays a vehicle that reports one CAN node each second, and follows that node through asking,
 * naming, falling silent and removal.
 */
import { expect, test } from "vitest"
import { meetVehicle } from "../../../test/support/meetVehicle"

test("a reported node is asked for its name now and then, turns offline when silent, and goes", async () => {
  const { clock, vehicle, runtime } = await meetVehicle({ parameters: { CAN_P1_DRIVER: 1 } })
  const questions = () => vehicle.heard("COMMAND_LONG").filter(({ command }) => command === 5200).length
  const reports = vehicle.every(() => vehicle.say("UAVCAN_NODE_STATUS", { health: 1, uptime_sec: 9 }), 1000)
  await clock.passAsync(7500)
  expect(questions()).toBe(2)

  vehicle.say("UAVCAN_NODE_INFO", { name: "gps", uptime_sec: 1 })
  // The empty name must not wipe out "gps", or the questions would begin again.
  vehicle.say("UAVCAN_NODE_INFO", { name: "" })
  await clock.passAsync(10_000)
  expect(questions()).toBe(2)
  expect(runtime.getSnapshot().canNodes).toMatchObject([
    { name: "gps", health: "warning", mode: "operational", uptimeSec: 9 },
  ])

  // Silence passes 3000 ms before the first check, and 30,000 ms before the second, at 31,000.
  reports.cancel()
  await clock.passAsync(4000)
  expect(runtime.getSnapshot().canNodes).toMatchObject([{ mode: "offline" }])
  await clock.passAsync(27_000)
  expect(runtime.getSnapshot().canNodes).toEqual([])
})
