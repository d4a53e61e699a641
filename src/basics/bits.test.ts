import { expect, test } from "vitest"
import { hasBit, withBit } from "./bits"

test.each([
  ["sets the highest bit", 1, 31, true, 2147483649],
  ["clears it", 2147483649, 31, false, 1],
  ["keeps the other bits", 6, 2, false, 2],
  ["reads a negative mask as its bits", -1, 0, false, 4294967294],
])("%s", (_name, mask, bit, on, expected) => {
  expect(hasBit(mask, bit)).toBe(!on)
  expect(withBit(mask, bit, on)).toBe(expected)
})
