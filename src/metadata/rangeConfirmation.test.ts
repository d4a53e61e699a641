/*
 * Checks the confirmation logic from its arithmetic up to the finished request. The ratio is
 * tested on its own first, with plain numbers; then whole assessments run against the workbook
 * read from disk, so a changed workbook row can fail them. Parameters listed there show how its
 * limits and options decide, while the made-up id X forces the fallback to a passed definition.
 */
import { beforeAll, expect, test } from "vitest"
import { loadWorkbookFromDisk } from "../../test/support/workbook"
import { assessRangeConfirmation, computeChangeRatio } from "./rangeConfirmation"

beforeAll(loadWorkbookFromDisk)

test.each([
  ["doubles", 2.5, 5, 2],
  ["halves", 2.5, 1.25, 0.5],
  ["doubles below zero", -2.5, -5, 2],
  ["goes to zero", 0.3, 0, 0],
  ["grows by half in the vehicle's own floats", 0.1, 0.15, 1.5],
  ["is too small to tell from zero there", 1e-50, 1.1e-50, 1.5],
  ["changes its sign", 2.5, -5, undefined],
  ["is whole before and after", 3, 10, undefined],
  ["is whole only before", 3, 10.5, 3.5],
  ["starts from zero", 0, 5.5, undefined],
  ["grows a little", 1, 1.4, undefined],
  ["was unknown", undefined, 1.4, undefined],
])("a value that %s: %d to %d is %s", (_name, from, to, ratio) => {
  // toBe compares without tolerance and tells 0 from -0, so the clamping to exactly 1.5 or 0.5 is
  // tested too.
  expect(computeChangeRatio(from, to)).toBe(ratio)
})

const copter = { vehicle: "Copter", version: "4.6" } as const
const definition = { id: "X", label: "标签", description: "text", category: "test", minimum: -5 }

test("asks with the facts of the workbook", () => {
  // The definition's minimum of -5 is passed as well, yet 0 is expected: the workbook's limits
  // win.
  expect(assessRangeConfirmation("ACRO_BAL_PITCH", 3.5, copter, definition, 1.5)).toMatchObject({
    outOfRange: true,
    changeRatio: 3.5 / 1.5,
    minimum: 0,
    range: "0 to 3",
    originalTitle: "Acro Balance Pitch",
    source: "Copter 4.6 · 工作簿第 8 行",
  })
})

test("asks with the definition where the workbook has no entry", () => {
  const request = assessRangeConfirmation("X", -6, copter, definition)
  expect(request).toMatchObject({
    outOfRange: true,
    range: "-5 ～ 未注明上限",
    title: "标签",
    originalDescription: "text",
    source: "当前参数元数据（工作簿未收录此版本）",
  })
  // Without a current value there is no ratio, and the key itself must be missing, not merely
  // undefined.
  expect(request).not.toHaveProperty("changeRatio")
})

test.each([
  ["a value outside the range that only 4.7 documents", "FS_EKF_THRESH", 8, "0 to 1"],
  ["a battery's limit below zero, which would protect nothing", "BATT2_LOW_VOLT", -5, "不小于 0"],
])("asks about %s", (_name, id, value, range) => {
  expect(assessRangeConfirmation(id, value, copter)).toMatchObject({ outOfRange: true, range })
})

// Each ratio here would be large enough to ask, such as 0.23 / 0.15 = 1.53, but options or a
// bitmask rule it out.
test.each([
  ["the limit itself, in the vehicle's own floats", "AHRS_TRIM_X", Math.fround(0.1745), undefined],
  ["a large change to a listed value", "ACRO_RP_EXPO", 0.5, 0.1],
  ["a large change where the listed values are examples", "ATC_INPUT_TC", 0.23, 0.15],
  ["a large change of a set of bits", "ADSB_OPTIONS", 8.5, 1],
  ["a value in range, without a current one", "ACRO_BAL_PITCH", 3, undefined],
])("does not ask about %s", (_name, id, value, current) => {
  expect(assessRangeConfirmation(id, value, copter, undefined, current)).toBeUndefined()
})
