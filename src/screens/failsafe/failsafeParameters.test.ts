import { expect, test } from "vitest"
import { stripBatteryPrefix } from "./failsafeParameters"

test.each([
  ["BATT_CAPACITY", "CAPACITY"],
  ["BATT16_LOW_VOLT", "LOW_VOLT"],
  ["BATTA_MONITOR", "MONITOR"],
  ["BATT1_CAPACITY", "BATT1_CAPACITY"],
  ["BATT17_CAPACITY", "BATT17_CAPACITY"],
  ["FS_BATT_ENABLE", "FS_BATT_ENABLE"],
])("%s is the setting %s", (id, setting) => {
  expect(stripBatteryPrefix(id)).toBe(setting)
})
