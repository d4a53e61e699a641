/*
 * Pins the edge cases of the colour functions with literal inputs: codes that are nearly right,
 * ink on a light and a dark colour, a damaged record, and small pictures written out as RGBA
 * bytes.
 */
import { expect, test } from "vitest"
import { dominantColour, inkOn, normalizeColourCode, readOverrides } from "./colours"

test.each([
  [" #00ccff ", "#00CCFF"],
  ["00CCF", undefined],
  ["#00CCFFF", undefined],
  ["0x00CCFF", undefined],
])("%s is read as %s", (text, colour) => {
  expect(normalizeColourCode(text)).toBe(colour)
})

test.each([
  ["#D5FF40", "#000"],
  ["#0000FF", "#fff"],
])("text on %s is %s", (colour, ink) => {
  expect(inkOn(colour)).toBe(ink)
})

test("good colours survive in a damaged record", () => {
  expect(readOverrides({ panel: "#1a1b17", line: 7, other: "#000000" })).toEqual({ panel: "#1A1B17" })
  expect(readOverrides(null)).toEqual({})
})

// In the first row, 17 and 19 share their top four bits, so their box weighs 2 and averages 18,
// which is 12 in hex. 200 is alone in a box of weight 1.
test.each([
  ["the average of the fullest box", [17, 0, 0, 255, 19, 0, 0, 255, 200, 0, 0, 255], "#120000"],
  ["the first of two that are equally full", [16, 0, 0, 255, 200, 0, 0, 255], "#100000"],
  ["more weight for what is less transparent", [16, 0, 0, 100, 200, 0, 0, 255], "#C80000"],
  ["nothing for a transparent picture", [16, 0, 0, 0], undefined],
])("most of a picture: %s", (_name, pixels, colour) => {
  expect(dominantColour(Uint8ClampedArray.from(pixels))).toBe(colour)
})
