/*
 * Fits compasses on made-up flights whose error is known beforehand. `measure` bends the true
 * field into what the compass reports, and the fit has to come back with the parameters that undo
 * it. Other cases check that a fit which does not hold up offers no parameters, and that a flight
 * which cannot be fitted is refused with its reason. The lookup of the earth's field is checked on
 * its own.
 */
import { expect, test } from "vitest"
import { logMicros, type Turning, turningFlight } from "../../../../test/support/analysisLogs"
import type { LogBuilder } from "../../../../test/support/LogBuilder"
import type { MagFitOptions } from "../../../contracts/logAnalyses"
import { openLogDocument } from "../LogDocument"
import { lookupEarthField } from "./earthField"
import { fitCompassRange } from "./fitCompass"

const fitted = (log: LogBuilder, options?: MagFitOptions) =>
  fitCompassRange(openLogDocument(log.build()), { start: 0, end: 60 }, options)

/**
 * Parameters are the inverse of the error: a compass that reads 45 too little on x needs an offset
 * of +45.
 */
const shifted: Turning = { measure: ([x, y, z]) => [x - 45, y + 17, z - 7] }

// North, east and down in mG. South of the magnetic equator the field points up, hence the
// negative last part.
test.each([
  [41.538128, -148.450769, [227.08, 53.006, 387.268]],
  [-30.78705, 104.800267, [232.74, -28.398, -519.563]],
])("the earth's field at %d, %d", (latitude, longitude, field) => {
  expect(lookupEarthField(latitude, longitude)).toEqual(field.map(part => expect.closeTo(part, 2)))
})

// The last column names only the parameters to compare, without their COMPASS_ prefix. For the
// scale, the compass reads 1.25x - 45, and 0.8 times (reading + 45) gives x back. For soft iron,
// reading x plus 0.2 times reading z leaves 0.96x / 0.96, which is x again.
test.each<[string, Turning, MagFitOptions, Record<string, number>]>([
  ["offsets", shifted, {}, { OFS_X: 45, OFS_Y: -17, OFS_Z: 7, SCALE: 1 }],
  [
    "offsets behind a logged scale",
    { ...shifted, parameters: { COMPASS_SCALE: 1.2 } },
    {},
    { OFS_X: 45, SCALE: 1 },
  ],
  [
    "a scale",
    { measure: ([x, y, z]) => [1.25 * x - 45, 1.25 * y, 1.25 * z] },
    { model: "scale" },
    { OFS_X: 45, SCALE: 0.8, DIA_X: 1 },
  ],
  [
    "soft iron",
    { measure: ([x, y, z]) => [(x - 0.2 * z) / 0.96, y / 1.1, (z - 0.2 * x) / 0.96] },
    { model: "iron" },
    { DIA_X: 1, DIA_Y: 1.1, ODI_X: 0, ODI_Y: 0.2, ODI_Z: 0 },
  ],
  [
    "the motors' field",
    { measure: ([x, y, z], amperes) => [x, y - 2 * amperes, z] },
    { motor: "current" },
    { OFS_Y: 0, MOT_X: 0, MOT_Y: 2, MOTCT: 2 },
  ],
])("finds %s", (_name, turning, options, truth) => {
  const { recommendations } = fitted(turningFlight(turning), options)
  // A parameter that was not recommended becomes undefined here and fails the comparison.
  const found = Object.keys(truth).map(
    name => recommendations.find(({ id }) => id === `COMPASS_${name}`)?.value,
  )
  expect(found).toEqual(Object.values(truth).map(value => expect.closeTo(value, 3)))
})

// The error is already below what counts as worth correcting, so the result is not valid although
// samples and curves are there.
test("a compass that is right gets curves from the log's start, but no parameters", () => {
  const result = fitted(turningFlight({ measure: ([x, y, z]) => [x - 5, y - 13, z + 18] }))
  expect(result).toMatchObject({ valid: false, recommendations: [], samples: 601 })
  expect(result.curves.map(({ points }) => points[0]?.[0])).toEqual([0, 0, 0, 0])
})

// Each case is meant for another check: no real improvement, a remainder too large for the earth's
// field, and a matrix that fits well but has a negative diagonal.
test.each<[string, Turning, MagFitOptions]>([
  [
    "an error that no model explains",
    { measure: ([x, y, z]) => [x - 5, y - 13, z + 18 + 60 * Math.sin(x)] },
    {},
  ],
  ["more error than it may leave", { measure: ([x, y, z]) => [x - 200, y, 4 * z] }, {}],
  ["a mirrored compass", { measure: ([x, y, z]) => [-x, y, z] }, { model: "iron" }],
])("offers no parameters for %s", (_name, turning, options) => {
  const result = fitted(turningFlight(turning), options)
  expect(result).toMatchObject({ valid: false, recommendations: [] })
  expect(result.warnings.join()).toContain("不提供参数导出。")
})

test("a parameter that is first logged after the first sample holds from the start", () => {
  const log = turningFlight({ ...shifted, parameters: { COMPASS_SCALE: undefined } })
  expect(fitted(log).warnings).toEqual(["日志缺少 COMPASS_SCALE，无法确定原缩放校准。"])
  // The same builder is used again, now with the parameter added behind the samples.
  expect(fitted(log.add("PARM", logMicros(4), "COMPASS_SCALE", 1)).valid).toBe(true)
})

test.each<[string, LogBuilder, MagFitOptions, string]>([
  ["a hover", turningFlight({ boldness: 0 }), {}, "方向覆盖不足（1 个方向格）"],
  [
    "a calibration that changes",
    turningFlight().add("PARM", logMicros(9), "COMPASS_DIA_X", 1),
    {},
    "参数发生变化",
  ],
  ["a compass that is not there", turningFlight(), { instance: 1 }, "需要 MAG"],
  ["a throttle that is not there", turningFlight(), { motor: "throttle" }, "不足 60 条"],
])("refuses %s", (_name, log, options, reason) => {
  // Empty curves tell a refusal before the fit from a fit that was made and then rejected.
  expect(fitted(log, options)).toMatchObject({
    valid: false,
    curves: [],
    warnings: [expect.stringContaining(reason)],
  })
})
