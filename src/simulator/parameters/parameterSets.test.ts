/*
 * Checks the four parameter sets as they stand once the modules have loaded. Their sizes and the
 * computed OSD places are compared with fixed numbers, and every value is put through the
 * validation that a write gets. That validation needs the workbook, which is loaded from disk
 * first.
 */
import { beforeAll, expect, test } from "vitest"
import { loadWorkbookFromDisk } from "../../../test/support/workbook"
import { PROFILES } from "../../metadata/profiles"
import { validateParameterValue } from "../../metadata/validateParameterValue"
import { lookupWorkbookReference } from "../../metadata/workbook"
import {
  DEMO_COPTER_PARAMETERS,
  DEMO_PLANE_PARAMETERS,
  DEMO_ROVER_PARAMETERS,
  DEMO_SUB_PARAMETERS,
} from "./parameterSets"

beforeAll(loadWorkbookFromDisk)

test.each([
  ["copter", DEMO_COPTER_PARAMETERS, 1248],
  ["plane", DEMO_PLANE_PARAMETERS, 1475],
  ["rover", DEMO_ROVER_PARAMETERS, 1273],
  ["sub", DEMO_SUB_PARAMETERS, 1253],
])("the %s has all its parameters", (_name, parameters, count) => {
  expect(parameters.size).toBe(count)
})

// A column has 14 rows and the next one starts 8 further right. CLIMBEFF is thus the 15th item to
// be placed, and XTRACK, in row 13 of the fourth column, the 55th.
test.each([
  ["an item with a place of its own", "BAT_VOLT", 1, 14],
  ["the first item without one", "ACRVOLT", 1, 1],
  ["the last of the first column", "CELLVOLT", 1, 14],
  ["the top of the second column", "CLIMBEFF", 9, 1],
  ["the last item", "XTRACK", 25, 13],
])("the OSD layout places %s, on every screen", (_name, item, x, y) => {
  for (const screen of [1, 2, 3, 4]) {
    expect(DEMO_COPTER_PARAMETERS.get(`OSD${screen}_${item}_X`)).toBe(x)
    expect(DEMO_COPTER_PARAMETERS.get(`OSD${screen}_${item}_Y`)).toBe(y)
  }
})

// What a user finds on a simulated vehicle must be something that he could have written himself.
test.each([
  ["ArduCopter", DEMO_COPTER_PARAMETERS, "Copter"],
  ["ArduPlane", DEMO_PLANE_PARAMETERS, "Plane"],
  ["ArduRover", DEMO_ROVER_PARAMETERS, undefined],
  ["ArduSub", DEMO_SUB_PARAMETERS, undefined],
] as const)("every value of %s passes the checks of a write", (firmware, parameters, vehicle) => {
  // Refusals are collected and compared at the end, so that one run shows them all.
  const refusals: string[] = []
  for (const [id, value] of parameters) {
    const definition = PROFILES[firmware].parameters[id]
    // A parameter that the profile doesn't know is checked without a definition.
    const request = { id, value, paramType: 9, ...(definition && { definition }) }
    refusals.push(validateParameterValue(request) ?? "")
    // Rover and sub name no vehicle here, so the list is empty and only the check above applies to
    // them.
    for (const version of vehicle ? (["4.6", "4.7"] as const) : []) {
      const tableReference = { vehicle: vehicle ?? "Copter", version }
      const { readOnly, volatile } = lookupWorkbookReference(id, tableReference)
      // The firmware alone writes these.
      if (!readOnly && !volatile) refusals.push(validateParameterValue({ ...request, tableReference }) ?? "")
    }
  }
  expect(refusals.filter(refusal => refusal !== "")).toEqual([])
})
