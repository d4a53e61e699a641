/*
 * Checks that parameterReference picks the documented release from the firmware version and adds
 * the monitor of the battery that the name belongs to. Without a stored monitor the plain
 * reference remains, and an undocumented release gives nothing.
 */
import { expect, test } from "vitest"
import { readySnapshot } from "../../test/support/readySnapshot"
import { parameterReference } from "./tableReference"

const copter = { vehicle: "Copter", version: "4.6" }

test.each([
  ["BATT2_CAPACITY", "4.6.3", { ...copter, monitor: 4 }],
  ["BATTA_CAPACITY", "4.6.3", { ...copter, monitor: 3 }],
  ["BATT_CAPACITY", "4.6.3", copter],
  ["RC1_MIN", "4.6.3", copter],
  ["RC1_MIN", "3.6.12", undefined],
])("what is documented about %s in firmware %s", (id, firmwareVersion, reference) => {
  // Takes `hardware` out so that only its board is replaced below.
  const { hardware, ...snapshot } = readySnapshot({ BATT2_MONITOR: 4, BATTA_MONITOR: 3, RC1_MIN: 1000 })
  const board = { firmwareVersion, ftpSupported: true } as NonNullable<typeof hardware.board>
  expect(parameterReference({ ...snapshot, hardware: { ...hardware, board } }, id)).toEqual(reference)
})
