/*
 * Runs the port search against simulated serial ports and checks which port wins, what is reported
 * for the others, and that opened ports get closed.
 */
import { expect, test } from "vitest"
import { heartbeatOf, portSaying } from "../../../test/support/serialPort"
import { detectMavlinkPort } from "./serialProbe"

test("of several ports the first with a vehicle counts, and each is closed again", async () => {
  const groundStation = portSaying(heartbeatOf(6))
  // Three stray bytes ahead of the heartbeat must not hide it from the codec.
  const vehicle = portSaying(Uint8Array.of(1, 2, 3, ...heartbeatOf(2)))
  const never = portSaying(heartbeatOf(2))
  const ports = [groundStation, vehicle, never].map(({ port }) => port)
  const { mavlinkPort, results } = await detectMavlinkPort(ports, 115200, 100)
  expect(mavlinkPort).toBe(vehicle.port)
  expect(results.map(({ hasMavlink }) => hasMavlink)).toEqual([false, true])
  expect(vehicle.calls).toEqual(["open at 115200", "close"])
  expect([groundStation.calls.at(-1), never.calls]).toEqual(["close", []])
})
