/*
 * Checks the rate curves against numbers worked out beforehand. The copter's own curve comes
 * first, then the five foreign models, then the fit that turns such curves into one rate and one
 * expo. The tables of foreign curves start from one valid curve, ACTUAL, and each row replaces
 * only the fields it is about.
 */
import { expect, test } from "vitest"
import { fitAcroRateExpo, type RateCurveInput, rateCurveValue, rateExpoCurve } from "./rateCurve"

// The second row by hand: 360 * 0.5 * 0.5 / (1 - 0.5 * 0.5) = 90 / 0.75 = 120.
test.each([
  ["reaches the full rate at full stick", 1, 0.5, 360],
  ["bends between", 0.5, 0.5, 120],
  ["is straight without expo", -0.5, 0, -180],
  ["is straight again from 0.95 on", 0.5, 0.95, 180],
  ["ends at full stick", 1.5, 0.2, 360],
])("%s", (_name, stick, expo, expected) => {
  expect(rateExpoCurve(stick, 360, expo)).toBeCloseTo(expected, 9)
})

const ACTUAL: RateCurveInput = { model: "Actual", rate: 200, superRate: 600, expo: 0.3, limit: 1998 }
const BOUNDS = { minimumRate: 1, maximumRate: 1080, minimumExpo: -0.5, maximumExpo: 0.95 }

test.each<[Partial<RateCurveInput>, number, number]>([
  [{}, -0.5, -171.875],
  [{ superRate: 100 }, 0.5, 100],
  [{ limit: 500 }, 1, 500],
  [{ model: "Betaflight", rate: 1, superRate: 0.7 }, -0.5, -113.462],
  [{ model: "Betaflight", rate: 2.5, superRate: 0 }, 1, 1954],
  [{ model: "KISS", rate: 1, superRate: 0.7 }, 0.5, 119.231],
  [{ model: "KISS", rate: 1, superRate: 1, limit: 3000 }, 1, 1998],
  [{ model: "Raceflight", superRate: 100 }, 0.5, 116.25],
  [{ model: "Quick", rate: 1 }, -0.5, -134.831],
  [{ model: "Quick", rate: 1, quickExpo: true }, 0.5, 116.25],
])("the curve %j gives at %f the rate %f", (curve, stick, expected) => {
  expect(rateCurveValue(stick, { ...ACTUAL, ...curve })).toBeCloseTo(expected, 3)
})

test.each<[Partial<RateCurveInput>, string]>([
  [{ expo: 1.2 }, "请输入有效的"],
  [{ rate: Number.NaN }, "请输入有效的"],
  [{ model: "Betaflight", superRate: 1.2 }, "Super Rate 使用 0–1 数值。"],
])("the curve %j is refused", (curve, refusal) => {
  // The fit evaluates each curve's end before anything else, so the refusal of rateCurveValue
  // comes through it.
  expect(() => fitAcroRateExpo([{ ...ACTUAL, ...curve }], BOUNDS)).toThrow(refusal)
})

test("a fit tells how far it is off, and when it cannot reach a curve's end", () => {
  const fit = fitAcroRateExpo([ACTUAL, ACTUAL], BOUNDS)
  expect(fit).toMatchObject({ rate: 600, expo: 0.599, limited: false })
  expect([fit.rms.toFixed(2), fit.maxError.toFixed(2)]).toEqual(["1.82", "3.47"])
  // The ends are 600 and 500. Their mean of 550 meets neither, hence limited.
  expect(fitAcroRateExpo([ACTUAL, { ...ACTUAL, superRate: 500 }], BOUNDS)).toMatchObject({
    rate: 550,
    limited: true,
  })
  // The curve ends at 600 but the bounds stop the rate at 360, which counts as limited too.
  expect(fitAcroRateExpo([ACTUAL], { ...BOUNDS, maximumRate: 360 })).toMatchObject({
    rate: 360,
    expo: -0.17,
    limited: true,
  })
})
