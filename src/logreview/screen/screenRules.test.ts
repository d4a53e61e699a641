/*
 * Pins rules that the log screen and its charts rely on: how a time window moves, which ranges are
 * allowed, how numbers are written, how axes are laid out, how fields are found and explained.
 * Nearly all of it is values in and values out, with no page and no log. The tests share no state,
 * so each can be read and run alone.
 */
import { expect, test } from "vitest"
import { formatLogNumber, formatTickNumber } from "../../ui/charts/numbers"
import { automaticSpan, layAxes, narrowestChart } from "../../ui/charts/seriesScale"
import { zoomSpan } from "../../ui/charts/zoomSpan"
import { matchingFields, presetFields, withField } from "./data/fieldChoice"
import { lookupLogMessageField } from "./fieldHelp/logMessageDocs"
import { statusLine } from "./frameMarkup"
import { aroundEvidence, checkRange, pan, zoomIn } from "./timeWindow"

// The width is halved around the cursor, then the window is moved back into the log. At cursor 0,
// 50 s would run from -25 to 25 and becomes 0 to 50. In the last row 7.5 lies before the old
// start, so only the log limits the window, not the range before it.
test.each([
  ["whole log, cursor at its start", { start: 0, end: 100 }, 0, { start: 0, end: 50 }],
  ["whole log, cursor at its end", { start: 0, end: 100 }, 100, { start: 50, end: 100 }],
  ["a part", { start: 10, end: 20 }, 10, { start: 7.5, end: 12.5 }],
])("zooms in: %s", (_name, range, cursor, expected) => {
  expect(zoomIn(range, 100, cursor)).toEqual(expected)
})

test("moves by half its width, and stops at the ends", () => {
  // At the edge the window stays whole instead of shrinking. Below, 70 to 90 moves by 10, half its
  // width of 20, and just reaches the end.
  expect(pan({ start: 0, end: 20 }, 100, -1)).toEqual({ start: 0, end: 20 })
  expect(pan({ start: 70, end: 90 }, 100, 1)).toEqual({ start: 80, end: 100 })
})

// An end may exceed the log by a rounding error: one millionth of a second passes, ten millionths
// do not. An empty range, a negative start and NaN are refused.
test.each([
  [{ start: 0, end: 100.000001 }, true],
  [{ start: 0, end: 100.00001 }, false],
  [{ start: 5, end: 5 }, false],
  [{ start: -1, end: 5 }, false],
  [{ start: Number.NaN, end: 5 }, false],
])("a range of %j in a log of 100 s: %s", (range, allowed) => {
  // An accepted range comes back as it was given, so the tiny excess is not cut off.
  if (allowed) expect(checkRange(range, 100)).toEqual(range)
  else expect(() => checkRange(range, 100)).toThrow("时间区间须在日志时长内")
})

// The calls run while the table is built, so a title shows the text already written. The pair
// 9999.9999 and 10000 shows that the switch to an exponent depends on the value before rounding.
test.each([
  [formatLogNumber(123456), "1.23456e+5"],
  [formatLogNumber(123456, true, true), "1.235e+5"],
  [formatLogNumber(123456, false), "123456"],
  [formatLogNumber(-1.5e-7), "-0.00000015"],
  [formatLogNumber(1.5e21, false), "1500000000000000000000"],
  [formatTickNumber(0.0005), "5.0e-4"],
  [formatTickNumber(9999.9999), "10000"],
  [formatTickNumber(10000), "1.0e+4"],
  [formatTickNumber(0), "0"],
])("writes %s", (written, expected) => {
  expect(written).toBe(expected)
})

test("zooming never shows more than there is", () => {
  expect(zoomSpan([40, 60], 100, 0.5, [0, 100])).toEqual([0, 100])
  // Twice the width of 20 is 40. Spread evenly that would be -10 to 30, so it is moved to start at
  // 0. Above, the wanted width exceeds the limits and is cut to them.
  expect(zoomSpan([0, 20], 2, 0.5, [0, 100])).toEqual([0, 40])
})

test("a flat series gets air around it, and every axis its own column", () => {
  const flat = { id: "a", label: "a", unit: "", color: "#fff", points: [[1, 5]] as const }
  // A single point has equal lowest and highest values, a span without height. The 5 therefore
  // gets 0.08 on either side, compared after rounding to avoid floating-point noise.
  const span = automaticSpan(flat, { start: 0, end: 2 })
  expect(span.map(value => value.toFixed(2))).toEqual(["4.92", "5.08"])
  const { plot, axes } = layAxes([flat, flat, flat], 1000, 300)
  expect([plot.x, plot.x + plot.width, narrowestChart(8)]).toEqual([168, 908, 968])
  // The axes alternate between left and right. The third goes outside the first on the left, 76
  // further out: 168 - 76 = 92.
  expect(axes.map(({ side, line }) => `${side} ${line}`)).toEqual(["left 168", "right 908", "left 92"])
})

// One second is added on each side and cut at the ends of the log: 0.4 gives -0.6 to 1.4, shown as
// 0 to 1.4. Evidence at 150 s lies outside the log, and the whole log is shown instead.
test.each([
  [
    { start: 0.4, end: null },
    { start: 0, end: 1.4 },
  ],
  [
    { start: 40, end: 99.5 },
    { start: 39, end: 100 },
  ],
  [
    { start: 150, end: 150 },
    { start: 0, end: 100 },
  ],
])("evidence at %j in a log of 100 s is shown in %j", (evidence, range) => {
  expect(aroundEvidence(evidence, 100)).toEqual(range)
})

test("fields are found by message, instance and name, and no more than eight are plotted", () => {
  const fields = ["TimeUS", "I", "GyrX", "GyrY", "GyrZ", "AccX", "AccY"].map(name => ({
    name,
    numeric: true,
    unit: "",
    factor: 1,
  }))
  const imu = (instance: string) => ({ key: instance, name: "IMU", instance, count: 1, fields })
  // The words of the search may match the message, the instance and the field name, whatever their
  // case. Searching for "time" finds nothing although TimeUS is in the list, so that field is not
  // offered.
  expect(matchingFields(imu("0"), "imu 0 GYRX").map(({ name }) => name)).toEqual(["GyrX"])
  expect(matchingFields(imu("0"), "time")).toEqual([])
  const chosen = presetFields([imu("0"), imu("1")], ["IMU"])
  // Each instance contributes five fields, GyrX to AccY. The first fills places 0 to 4 and the
  // second begins at 5, so place 7 is its GyrZ, and its last two are cut off.
  expect([chosen.length, chosen[0]?.field, chosen[7]?.field]).toEqual([8, "GyrX", "GyrZ"])
  // With eight chosen, adding a ninth leaves the choice as it was. Removing one still works.
  expect(withField(chosen, { key: "1", field: "AccX" }, true)).toEqual(chosen)
  expect(withField(chosen, { key: "0", field: "GyrX" }, false)).toEqual(chosen.slice(1))
})

// The firmware texts narrow the help to a vehicle, whatever their case, and with none given both
// vehicles answer. "constructor" must find nothing, although every plain object inherits a
// property of that name.
test.each([
  ["PIDR", "I", ["arducopter V4.6.3"], ["Copter integral part of PID"]],
  ["IMU", "I", ["ArduPlane"], ["Plane IMU sensor instance number"]],
  ["BAT", "H", ["ArduPlane", "ArduCopter"], ["Copter health", "Plane health"]],
  ["BAT", "H", [], ["Copter health", "Plane health"]],
  ["ATT", "roll", [], []],
  ["ATT", "constructor", [], []],
])("the help of %s.%s in a log of %j", (message, name, firmware, expected) => {
  const found = lookupLogMessageField(message, name, firmware)
  expect(found.map(({ vehicle, field }) => `${vehicle} ${field.description}`)).toEqual(expected)
})

test("a refusal is told while a spectrum is being computed, beside its progress", () => {
  const file = { status: "ready", fileName: "a.bin", size: 1, progress: 1, error: "" } as const
  const line = String(statusLine({ ...file, fftBusy: true, fftProgress: 0.5 }, "区间无效"))
  // The `s` flag lets the dot cross line breaks in the markup. The pattern also demands the order:
  // the refusal first, then the progress.
  expect(line).toMatch(/区间无效.*FFT 计算/s)
})
