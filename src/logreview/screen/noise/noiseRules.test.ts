import { beforeAll, expect, test } from "vitest"
import { NOTCH_PARAMETERS } from "../../../../test/support/analysisLogs"
import { loadShippedWorkbook } from "../../../../test/support/workbook"
import type { NoiseAnalysis } from "../../../contracts/spectrum"
import { validateEditedValues } from "./noiseRules"

beforeAll(loadShippedWorkbook)

const exportable = { usable: true, exportable: true } as NoiseAnalysis
const recommended = {
  INS_HNTCH_FREQ: 80,
  INS_HNTCH_BW: 40,
  INS_GYRO_FILTER: 40,
  INS_HNTCH_HMNCS: 3,
  INS_HNTCH_OPTS: 22,
}

/** On a processor with room for exactly the recommended 24 notches. */
function validate(edits: Record<string, number>, changed = "") {
  const parameters = Object.entries(NOTCH_PARAMETERS).map(([name, value]) => ({
    name,
    value,
    changes: Number(name === changed),
  }))
  const values = new Map(Object.entries({ ...recommended, ...edits }))
  validateEditedValues(exportable, values, { parameters, firmware: ["ArduCopter V4.6.3"] }, { mcu: "F4" })
}

test.each([{}, { INS_HNTCH_BW: 155 }, { INS_HNTCH_HMNCS: 7, INS_HNTCH_OPTS: 7 }])("accepts %o", edits => {
  expect(() => validate(edits)).not.toThrow()
})

test.each([
  [{ INS_GYRO_FILTER: Number.NaN }, /^INS_GYRO_FILTER：请输入有效数值。$/],
  [{ INS_HNTCH_FREQ: 82 }, /5 Hz 的整数倍/],
  [{ INS_HNTCH_BW: 160 }, /两倍/],
  [{ INS_HNTCH_OPTS: 17 }, /互斥/],
  [{ INS_HNTCH_OPTS: 64 }, /互斥/],
  [{ INS_HNTCH_HMNCS: 0 }, /至少启用一个谐波/],
  [{ INS_HNTCH_HMNCS: 7 }, /超出容量/],
])("refuses %o", (edits, reason) => {
  expect(() => validate(edits)).toThrow(reason)
})

test("refuses a parameter that changed during the log", () => {
  expect(() => validate({}, "INS_HNTCH_BW")).toThrow("INS_HNTCH_BW：日志中该参数发生变化")
})
