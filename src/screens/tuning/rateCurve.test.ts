import { expect, test } from "vitest"
import { rateExpoCurve } from "./rateCurve"

test.each([
  ["reaches the full rate at full stick", 1, 0.5, 360],
  ["bends between", 0.5, 0.5, 120],
  ["is straight without expo", -0.5, 0, -180],
  ["is straight again from 0.95 on", 0.5, 0.95, 180],
  ["ends at full stick", 1.5, 0.2, 360],
])("%s", (_name, stick, expo, expected) => {
  expect(rateExpoCurve(stick, 360, expo)).toBeCloseTo(expected, 9)
})
