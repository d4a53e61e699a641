/*
 * Checks the profiles of the four ArduPilot vehicles as finished data: every test reads PROFILES
 * by firmware name and looks at the assembled parameters, not at the lists they are built from.
 * Counts catch a definition that was lost or added, single rows pin down values that are easy to
 * break, and the last test holds the overrides for Copter 4.7 against the profile they change. The
 * tests share no state and need no order.
 */
import { expect, test } from "vitest"
import { RC_LOGIC_FUNCTION_OPTIONS } from "../tables/auxFunctions"
import { COPTER_47_OVERRIDES, PROFILES } from "."

// The counts are exact, so adding or removing one definition, category, preset or setup section
// means changing the row of that vehicle too.
test.each([
  ["ArduCopter", { definitions: 918, categories: 25, presets: 15, setupSections: 11 }],
  ["ArduPlane", { definitions: 587, categories: 40, presets: 4, setupSections: 7 }],
  ["ArduRover", { definitions: 243, categories: 20, presets: 3, setupSections: 7 }],
  ["ArduSub", { definitions: 303, categories: 18, presets: 4, setupSections: 7 }],
] as const)("%s is complete, and every definition has its category", (firmware, counts) => {
  const profile = PROFILES[firmware]
  const definitions = Object.values(profile.parameters)
  // One comparison of all four counts lets a failure show every number that is off at once.
  expect({
    definitions: definitions.length,
    categories: Object.keys(profile.categories).length,
    presets: Object.keys(profile.presets).length,
    setupSections: profile.setupSections.length,
  }).toEqual(counts)
  // The functions of the receiver's channels name their screen instead of a category.
  const unfiled = definitions.filter(({ category }) => !profile.categories[category])
  expect(unfiled.every(({ category }) => category === "receiver")).toBe(true)
  expect(definitions.filter(({ description }) => description === "")).toEqual([])
})

test.each([
  [
    "the limits and the step of a gain",
    "ArduCopter",
    "ATC_RAT_RLL_D",
    { minimum: 0, maximum: 0.05, step: 0.0001 },
  ],
  ["a lower limit alone", "ArduCopter", "BATT_LOW_VOLT", { minimum: 0, maximum: undefined, unit: "V" }],
  [
    "the first of two gimbals without a number",
    "ArduCopter",
    "MNT1_PITCH_MIN",
    { label: "Pitch Min", minimum: -90 },
  ],
  ["the second gimbal with its number", "ArduCopter", "MNT2_RETRACT_X", { label: "Retract 2 Roll" }],
  ["the name of a serial port", "ArduSub", "BRD_SER1_RTSCTS", { label: "Telemetry 1 Flow Control" }],
  ["the second notch", "ArduCopter", "INS_HNTC2_FREQ", { label: "Notch frequency floor 2", minimum: 10 }],
  ["the highest GPS type on offer", "ArduPlane", "GPS_TYPE", { maximum: 26 }],
  ["a wind vane that is switched off", "ArduRover", "WNDVN_TEMP_PIN", { minimum: -1 }],
  ["a descent as fast as the climb", "ArduSub", "PILOT_SPEED_DN", { minimum: 0 }],
  ["an enable gate", "ArduCopter", "RCL1_FUNC", { enableGate: true, options: RC_LOGIC_FUNCTION_OPTIONS }],
] as const)("knows %s", (_name, firmware, id, expected) => {
  // A key expected as undefined is dropped first, because toMatchObject would look for the key
  // itself and definitions leave such keys out. The BATT_LOW_VOLT row therefore compares its
  // minimum and unit.
  expect(PROFILES[firmware].parameters[id]).toMatchObject(
    Object.fromEntries(Object.entries(expected).filter(([, value]) => value !== undefined)),
  )
})

// Spreading an object copies keys that hold undefined as well: { ...{ step: 1 }, ...{ step:
// undefined } } loses the 1.
test("leaves out what does not apply, so that later changes cannot erase it", () => {
  for (const { parameters } of Object.values(PROFILES))
    for (const definition of Object.values(parameters))
      expect(Object.values(definition), definition.id).not.toContain(undefined)
})

test.each([
  ["ArduCopter", "ARMING_CHECK", [0, 1], true],
  ["ArduPlane", "ARMING_CHECK", [0, 9], true],
  ["ArduRover", "ARMING_CHECK", [0], true],
  ["ArduSub", "ARMING_CHECK", [0], true],
  ["ArduPlane", "ARMING_SKIPCHK", [0, 18], false],
  ["ArduRover", "ARMING_SKIPCHK", [0], false],
  ["ArduRover", "WNDVN_DIR_PIN", [-1], true],
  ["ArduRover", "AHRS_ORIENTATION", [41], false],
  ["ArduSub", "BATT_FS_LOW_ACT", [1], false],
] as const)("%s %s: the values %j are offered: %s", (firmware, id, values, offered) => {
  // A parameter without options counts as offering nothing, which fails a row marked true and
  // satisfies one marked false.
  const options = PROFILES[firmware].parameters[id]?.options ?? []
  for (const value of values) expect(options.some(option => option.value === value)).toBe(offered)
})

test("firmware 4.7 changes only parameters that the profile has, and lists every choice", () => {
  const { parameters } = PROFILES.ArduCopter
  for (const [id, override] of Object.entries(COPTER_47_OVERRIDES)) {
    const before = parameters[id]?.options?.length ?? 0
    expect(parameters[id], id).toBeDefined()
    // An override without options is passed over here; with options, its list may not be shorter
    // than the profile's.
    if (override.options) expect(override.options.length, id).toBeGreaterThanOrEqual(before)
  }
  expect(COPTER_47_OVERRIDES.BATT_FS_LOW_ACT?.options?.[0]?.label).toBe("Warn only")
})
