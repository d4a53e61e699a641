import { expect, test } from "vitest"
import { decodeVehicleIdentity } from "./vehicleIdentity"

test.each([
  ["a copter before 4.4 that has no frame yet", 0, 81, "ArduCopter"],
  ["a CAN node that is connected by itself", 0, 1, "Unknown"],
])("%s", (_name, vehicleType, baseMode, vehicle) => {
  const rest = { type: "HEARTBEAT", autopilot: 3, customMode: 0, systemStatus: 3, mavlinkVersion: 3 } as const
  expect(decodeVehicleIdentity({ ...rest, vehicleType, baseMode }, 1, 1).vehicle).toBe(vehicle)
})
