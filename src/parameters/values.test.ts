/*
 * Pins down how values compare and how they read as text, mostly with numbers passed through
 * Math.fround, as a vehicle would return them. The last table sends each value through all three
 * formatters, since each gives up precision at a different point.
 */
import { expect, test } from "vitest"
import {
  alteredWholeNumber,
  formatParameterNumber,
  formatParameterValue,
  NUMERIC_TEXT_PATTERN,
  parameterValuesEqual,
  shortestValueText,
} from "./values"

/**
 * Any type but REAL32, which is 9, compares exactly; no type at all compares as a float.
 */
const INT32 = 6

test.each([
  ["a float as it returns", 0.1, Math.fround(0.1), undefined, true],
  ["gains that differ in the last digit", 0.0036, 0.00365, 9, false],
  ["large floats that a vehicle can't tell apart", 16777216, 16777217, undefined, true],
  ["a broken value", Number.NaN, Number.NaN, 9, true],
  ["masks that differ by one bit", 16777216, 16777217, INT32, false],
])("tells whether a vehicle holds a value: %s", (_name, a, b, paramType, expected) => {
  expect(parameterValuesEqual(a, b, paramType)).toBe(expected)
})

// 16777217 has no 32-bit float of its own and lands on 16777216, while 4294967296 is a power of
// two and survives. 0.1 changes as well, but isn't whole, so nothing is reported.
test("knows the whole numbers that would arrive as others", () => {
  expect([16777216, 16777217, 4294967296, 0.1].map(alteredWholeNumber)).toEqual([
    undefined,
    16777216,
    undefined,
    undefined,
  ])
})

// A pattern that tries every split of these digits needs far longer than any test may take.
test("a million digits before a letter are no number", () => {
  expect(NUMERIC_TEXT_PATTERN.test(`${"1".repeat(1_000_000)}x`)).toBe(false)
})

// [value, step, as the eye sees it, as a status line has it, as a file keeps it]
test.each([
  [3, undefined, "3", "3", "3"],
  [Math.fround(0.1), undefined, "0.10", "0.1", "0.1"],
  [Math.fround(0.135), 0.005, "0.135", "0.135", "0.135"],
  [Math.fround(1.5), 0.001, "1.5", "1.5", "1.5"],
  [Math.fround(0.0036), undefined, "0.0036", "0.0036", "0.0036"],
  [Math.fround(123.456789), undefined, "123.4568", "123.456787", "123.45679"],
  [Math.fround(1e-7), undefined, "1e-7", "0", "1e-7"],
  [-0.5, undefined, "-0.50", "-0.5", "-0.5"],
])("writes %s", (value, step, forTheEye, forAStatusLine, forAFile) => {
  // Only this text depends on the step: 0.001 makes 1.5 read "1.5" instead of "1.50".
  expect(formatParameterValue(value, step)).toBe(forTheEye)
  // Six decimals turn 1e-7 into "0.000000", which is trimmed to "0".
  expect(formatParameterNumber(value)).toBe(forAStatusLine)
  expect(shortestValueText(value)).toBe(forAFile)
  // Only the file's text must lead back to the same float; the other two may lose digits.
  expect(Math.fround(Number(forAFile))).toBe(Math.fround(value))
})
