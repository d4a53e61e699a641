/*
 * Follows a preset from saving to use on another aircraft. Small readers stand in for the two
 * aircraft: detection runs against the one that the preset was saved on, and its dependencies are
 * then judged against the other. The frame class check, the inferred cell count and the move to
 * another serial port are tested on their own.
 */
import { expect, test } from "vitest"
import { inferBatteryCellCount } from "./aircraftFacts"
import { evaluateParameterPresetApplicability, evaluatePresetDependencies } from "./applicability"
import { detectPresetDependencies } from "./detectDependencies"
import { remapPresetSerialPort } from "./serialPorts"

/**
 * An id that isn't listed gives undefined, which is how a reader says that a parameter is unknown.
 */
const aircraft = (values: Record<string, number>) => (id: string) => values[id]
/**
 * Rounded to a 32-bit float, so 25.2 is no longer exactly 6 × 4.2 and the count has to hold up
 * against such small differences.
 */
const pack = (volts: number) => aircraft({ MOT_BAT_VOLT_MAX: Math.fround(volts) })

test.each([
  [[], 2, "ready", []],
  [[1, 2], 2, "ready", []],
  [[1], undefined, "caution", [expect.stringContaining("not known yet")]],
  [[1], 2, "blocked", ["This preset is intended for FRAME_CLASS 1 airframes, not FRAME_CLASS 2."]],
])("a preset for the frame classes %j on class %s is %s", (frameClasses, value, status, reasons) => {
  // An unknown class is tested as a parameter missing from the list, not as one with an undefined
  // value.
  const parameters = value === undefined ? [] : [{ id: "FRAME_CLASS", value }]
  expect(evaluateParameterPresetApplicability({ parameters }, { compatibility: { frameClasses } })).toEqual({
    status,
    reasons,
  })
})

test("dependencies are reported in the order of their classes, with what was known when saving", () => {
  // The ids are shuffled on purpose: calibration comes first though it is reported last, and
  // SERIAL10 stands before SERIAL2, which a sort as text would leave so.
  const report = detectPresetDependencies({
    paramIds:
      "COMPASS_OFS_X BATT_MONITOR SERIAL10_BAUD SERIAL2_BAUD XYZ_FOO BATT_LOW_VOLT PSC_JERK_XY SERIAL2_PROTOCOL".split(
        " ",
      ),
    readParameter: aircraft({ MOT_BAT_VOLT_MAX: 25.2, FRAME_CLASS: 1, FRAME_TYPE: 0 }),
    isRebootRequired: id => id === "BATT_MONITOR",
  })
  expect(report.dependencies.map(({ classId, detail }) => `${classId}: ${detail}`)).toEqual([
    "serial-port: 3 parameters on SERIAL2, SERIAL10",
    "battery-pack: 1 parameter, captured on a 6S pack",
    "airframe-tune: 1 parameter, captured on FRAME_CLASS 1 / FRAME_TYPE 0",
    "sensor-hardware: 1 parameter",
    "calibration: 1 parameter",
  ])
  // BATT_MONITOR is listed for the reboot although it already counts as sensor hardware.
  expect(report).toMatchObject({
    unclassifiedParamIds: ["XYZ_FOO"],
    rebootRequiredParamIds: ["BATT_MONITOR"],
  })
})

test.each([
  [
    "BATT_LOW_VOLT",
    pack(25.2),
    pack(16.8),
    "Saved for a 6S pack; this aircraft reads as 4S. The voltage thresholds in this preset will be wrong.",
  ],
  ["BATT_LOW_VOLT", pack(25.2), pack(25), undefined],
  ["BATT_LOW_VOLT", pack(25.2), pack(0), "does not report a cell count"],
  ["BATT_LOW_VOLT", pack(0), pack(0), "no recorded cell count"],
  [
    "FRAME_TYPE",
    aircraft({ FRAME_CLASS: 1 }),
    aircraft({ FRAME_CLASS: 2 }),
    "layout: saved on FRAME_CLASS 1, this aircraft is FRAME_CLASS 2.",
  ],
  ["MOT_THST_EXPO", aircraft({ FRAME_CLASS: 1 }), aircraft({}), "airframe; it does not transfer"],
])("what a preset with %s warns of on another aircraft (%#)", (id, savedOn, target, warning) => {
  // A single id gives a single dependency, so at most one reason can come back.
  const { dependencies } = detectPresetDependencies({ paramIds: [id], readParameter: savedOn })
  expect(evaluatePresetDependencies(dependencies, target)).toEqual(
    warning
      ? { status: "caution", reasons: [expect.stringContaining(warning)] }
      : { status: "ready", reasons: [] },
  )
})

// 4.2 V is one cell, below the least of 2, and 63 V is 15, above the most of 14. 20 V rounds to 5
// cells but lies 1 V from their 21 V, where 0.75 V is allowed. NaN fails the comparisons.
test.each([
  [4.2, undefined],
  [8.4, 2],
  [20, undefined],
  [58.8, 14],
  [63, undefined],
  [Number.NaN, undefined],
])("%d V are %s cells", (volts, cells) => {
  expect(inferBatteryCellCount(pack(volts))).toBe(cells)
})

test("moving a preset to another serial port moves that port only, and tells what the board lacks", () => {
  // The index serves as the value, so the expected lists also show that values stay with their
  // entries and in order.
  const values = ["SERIAL1_PROTOCOL", "SERIAL10_BAUD", "SERIAL1_OPTIONS"].map((paramId, value) => ({
    paramId,
    value,
  }))
  // SERIAL10_BAUD must stay although its name begins with "SERIAL1". The board knows
  // SERIAL4_PROTOCOL alone, so SERIAL4_OPTIONS is reported but still moved.
  expect(remapPresetSerialPort(values, 1, 4, new Set(["SERIAL4_PROTOCOL"]))).toEqual({
    values: ["SERIAL4_PROTOCOL", "SERIAL10_BAUD", "SERIAL4_OPTIONS"].map((paramId, value) => ({
      paramId,
      value,
    })),
    remapped: [
      { from: "SERIAL1_PROTOCOL", to: "SERIAL4_PROTOCOL" },
      { from: "SERIAL1_OPTIONS", to: "SERIAL4_OPTIONS" },
    ],
    missingOnTarget: ["SERIAL4_OPTIONS"],
  })
  // Moving a port onto itself isn't a move, so nothing is reported missing even though the board's
  // set is empty.
  expect(remapPresetSerialPort(values, 1, 1, new Set())).toEqual({
    values,
    remapped: [],
    missingOnTarget: [],
  })
})
