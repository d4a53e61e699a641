/*
 * Feeds parameter names and raw numbers to the decoder and checks the fields, the statuses and the
 * sorting that come out.
 */
import { expect, test } from "vitest"
import { decodeDeviceId } from "./decodeDeviceId"

// In 0x350112 the low byte 0x12 holds bus type 2 (SPI) and bus number 2, and the top byte 0x35 is
// the chip. 0x1000000 is one above the largest 24-bit number.
test.each([
  [
    "INS_ACC_ID",
    0x2a0402,
    { kind: "accel", instance: 1, bus: "SPI", busNumber: 0, address: 4, model: "SITL", hexId: "0x2A0402" },
  ],
  ["INS4_GYR_ID", 0x350112, { kind: "gyro", instance: 4, bus: "SPI", busNumber: 2, model: "ICM42605" }],
  [
    "COMPASS_DEV_ID3",
    0x037d03,
    { kind: "compass", instance: 3, bus: "DroneCAN", sensorIndex: 2, address: 0x7d },
  ],
  ["COMPASS_DEV_ID2", 0, { status: "unassigned" }],
  ["BARO_DEVID", -1, { status: "invalid" }],
  ["ARSPD2_DEVID", 0x1000000, { status: "invalid", instance: 2 }],
])("reads %s = %i", (id, value, expected) => {
  // Compares the named fields only, but the array must hold exactly one entry.
  expect(decodeDeviceId([{ id, value }])).toMatchObject([expected])
})

test("a CAN sensor has no chip name, and an unassigned one nothing but its place", () => {
  const [compass] = decodeDeviceId([{ id: "COMPASS_DEV_ID", value: 0x037d03 }])
  expect(compass).not.toHaveProperty("model")
  expect(decodeDeviceId([{ id: "BARO_DEVID", value: 0 }])).toEqual([
    { parameter: "BARO_DEVID", kind: "baro", instance: 1, rawId: 0, status: "unassigned" },
  ])
})

test("lists gyroscopes first and skips other parameters", () => {
  const ids = ["BARO_DEVID", "INS_ACC2_ID", "INS_GYR2_ID", "COMPASS_DEV_ID", "INS_GYR_ID", "INS_ACCEL_FILTER"]
  // Zero will do as a value, since sorting looks at kind and instance alone.
  const listed = decodeDeviceId(ids.map(id => ({ id, value: 0 }))).map(({ parameter }) => parameter)
  expect(listed).toEqual(["INS_GYR_ID", "INS_GYR2_ID", "INS_ACC2_ID", "COMPASS_DEV_ID", "BARO_DEVID"])
})
