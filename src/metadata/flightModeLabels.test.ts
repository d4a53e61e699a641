/*
 * Checks how a mode number becomes its short text, including the fallbacks for unknown modes and
 * vehicles, and how many modes each list offers.
 */
import { expect, test } from "vitest"
import { COPTER_MODE_LABELS, modeAbbreviation, PLANE_MODE_LABELS } from "./flightModeLabels"

// Mode 25 tells the tables apart: a plane shows L2QL, while the copter's table has SYSI under that
// number. Mode 8 is absent for a copter and so comes back as its own digits.
test.each([
  ["a plane's own mode", "ArduPlane", 12, "LOIT"],
  ["a mode that is shown but not offered", "ArduPlane", 25, "L2QL"],
  ["a gap in the copter's table", "ArduCopter", 8, "8"],
  ["another vehicle, by the copter's table", "ArduRover", 4, "GUID"],
  ["no mode yet", "ArduCopter", undefined, "—"],
])("shortens %s", (_name, vehicle, mode, expected) => {
  expect(modeAbbreviation(vehicle, mode)).toBe(expected)
})

// The plane's count leaves out modes 16 and 25, which have abbreviations only. Offering them by
// mistake would make it 25.
test("offers the modes that can be chosen", () => {
  expect([COPTER_MODE_LABELS.length, PLANE_MODE_LABELS.length]).toEqual([26, 23])
})
