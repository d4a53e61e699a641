/*
 * Checks the offset with one place that is shifted and brought back to nine decimals, and with one
 * at latitude 60 that must come back unchanged.
 */
import { expect, test } from "vitest"
import { Gcj02Offset } from "./gcj02Offset"

test("a place in China is shifted, and found again", () => {
  const shifted = Gcj02Offset.forward({ lat: 39.915, lon: 116.404 })
  expect(shifted).toEqual({ lat: expect.closeTo(39.9164043, 6), lon: expect.closeTo(116.4102445, 6) })
  expect(Gcj02Offset.inverse(shifted)).toEqual({
    lat: expect.closeTo(39.915, 9),
    lon: expect.closeTo(116.404, 9),
  })
})

test("a place outside China stays", () => {
  expect(Gcj02Offset.forward({ lat: 60, lon: 116 })).toEqual({ lat: 60, lon: 116 })
})
