/*
 * Checks parameter backups from end to end: one backup is made from a small list of live values,
 * written in three forms, read back and compared with another live list. The tools and that backup
 * are built once, when the module loads, and the tests share them without changing them. Further
 * tables cover the texts that the parser refuses and the category into which each parameter id
 * falls.
 */
import { expect, test } from "vitest"
import { COPTER } from "../../../test/support/ParameterBench"
import type { ParameterEntry } from "../../contracts/parameters"
import { createParameterBackupTools } from "./createParameterBackupTools"
import { isInternalUseOnlyParameter, parameterImportExclusionCategory } from "./importExclusion"

/**
 * A fixed clock keeps the exported text the same on each run. Months count from zero, so 4 is May,
 * as the header expected below shows.
 */
const tools = createParameterBackupTools({ nowUnixMs: () => Date.UTC(2024, 4, 1, 12) })

/**
 * Rounded to single precision, so that 0.135 is held as the nearest 32-bit float and the tests
 * meet the long decimals that the text forms have to shorten.
 */
const live = (id: string, value: number, more: Partial<ParameterEntry> = {}): ParameterEntry => ({
  id,
  value: Math.fround(value),
  index: 0,
  count: 5,
  ...more,
})
/**
 * Only three of the eight may reach the backup. STAT_RUNTIME falls out as a statistic, BROKEN as
 * not finite and GPS_TYPE as a second name; FORMAT_VERSION and FENCE_TOTAL have neither alias nor
 * definition, so isKeptByFirmware is what must drop them.
 */
const PARAMETERS = [
  live("STAT_RUNTIME", 1234),
  live("FORMAT_VERSION", 120),
  live("FENCE_TOTAL", 5),
  live("BROKEN", Number.NaN),
  live("GPS1_TYPE", 1, { paramType: 2 }),
  live("GPS_TYPE", 1, { aliasedFrom: "GPS1_TYPE" }),
  live("ATC_RAT_RLL_P", 0.135),
  live("ANGLE_MAX", 123.456789),
]
/**
 * The flight mode holds a line break on purpose: written as it stands, its rest would be a line of
 * its own and read back as a parameter EVIL with the value 1.
 */
const backup = tools.createParameterBackup({
  vehicle: { ...COPTER, systemId: 7, flightMode: "Loiter\nEVIL,1" },
  hardware: { uartsFile: { status: "idle", path: "", mappings: [] } },
  parameters: PARAMETERS,
})

test("a backup holds each parameter once, and reads back from every form with the same values", () => {
  // Sorted by id, unlike the list above, because a backup is sorted both when it is made and when
  // it is read.
  const saved = [
    ["ANGLE_MAX", Math.fround(123.456789)],
    ["ATC_RAT_RLL_P", Math.fround(0.135)],
    ["GPS1_TYPE", 1],
  ]
  for (const text of [
    tools.serializeParameterBackup(backup),
    tools.serializeParameterBackupAsParm(backup),
    tools.serializeParameterBackupAsParams(backup),
  ]) {
    // JSON carries the kind of vehicle in a field; the two text forms carry it only in their "#
    // Firmware:" line.
    const { firmware, parameters } = tools.parseParameterBackup(text)
    expect(firmware).toBe("ArduCopter")
    // The text forms give back the double 0.135, JSON the longer decimal of the float. Rounding
    // both to single precision makes them equal.
    expect(parameters.map(({ id, value }) => [id, Math.fround(value)])).toEqual(saved)
  }
  // No board and no app details were given, so their header parts are missing altogether. The last
  // line ends with a line break too.
  expect(tools.serializeParameterBackupAsParm(backup)).toBe(`# Corvane Configurator
# Exported: 2024-05-01T12:00:00.000Z
# Firmware: ArduCopter
# Vehicle: sysid=7 compid=1 mode=Loiter EVIL,1
# Parameters: 3
ANGLE_MAX,123.45679
ATC_RAT_RLL_P,0.135
GPS1_TYPE,1
`)
  expect(tools.serializeParameterBackupAsParams(backup)).toContain("\n7\t1\tATC_RAT_RLL_P\t0.135\t9\n")
})

test("a text file may part its fields in any way, and name no kind of vehicle", () => {
  // Covers a space, a comma and tabs between fields, a comment after a value, Windows line ends,
  // an empty line, numbers before the name and a line without an upper-case name. "ArduPilot" is
  // no kind that the parser knows, hence "Unknown".
  const text =
    "# Firmware: ArduPilot 4.6\nATC_RAT_RLL_P 0.135 # tuned\r\n\r\nATC_RAT_PIT_P,1.5e-1\n1\t1\tANGLE_MAX\t3000\t9\nnothing here\n"
  const { firmware, parameters } = tools.parseParameterBackup(text)
  expect(firmware).toBe("Unknown")
  expect(parameters).toEqual([
    { id: "ANGLE_MAX", value: 3000 },
    { id: "ATC_RAT_PIT_P", value: 0.15 },
    { id: "ATC_RAT_RLL_P", value: 0.135 },
  ])
})

// The messages are compared as substrings, so whatever the JSON engine adds after "not valid JSON:
// " doesn't matter. A single "{" is enough to have a text taken for JSON.
test.each([
  ["A,1\nB,2\nA,3", "Backup file lists A more than once (line 3)."],
  ["# nothing", "Backup file is empty or does not contain any NAME,VALUE entries."],
  ["{", "Backup file is not valid JSON: "],
  ['{"schemaVersion":1,"application":"Other","parameters":[]}', "Backup file does not match"],
  ['{"schemaVersion":1,"application":"Nimbrel","parameters":[{"id":"A"}]}', "Backup file does not match"],
])("refuses %j", (text, message) => expect(() => tools.parseParameterBackup(text)).toThrow(message))

test("a comparison tells what a backup would change", () => {
  // STAT_X is missing from the backup just as NEW is, yet must not be listed as new, since
  // statistics never enter a backup.
  const now = [live("ATC_RAT_RLL_P", 0.13501), live("GPS1_TYPE", 1), live("NEW", 1), live("STAT_X", 1)]
  expect(tools.deriveDraftValuesFromParameterBackup(now, backup)).toEqual({
    draftValues: { ATC_RAT_RLL_P: String(Math.fround(0.135)) },
    matchedCount: 2,
    changedCount: 1,
    unchangedCount: 1,
    unknownParameterIds: ["ANGLE_MAX"],
    newParameterIds: ["NEW"],
    excludedCount: 0,
  })
})

// The ids in the last row resemble those above but must stay without a category: COMPASS_OFS_W
// names no axis X, Y or Z, and SRX_A has no digit after SR.
test.each([
  ["SR0_POSITION SR12_X", "stream-rates"],
  ["MIS_TOTAL", "mission"],
  ["COMPASS_OFS_X COMPASS_DIA2_Z COMPASS_MOTCT COMPASS_SCALE3 INS_ACCOFFS_X INS_ACC2SCAL_Z", "calibration"],
  ["INS4_GYROFFS_Y INS_GYR3_CALTEMP INS_TCAL1_ACC1_X INS_TCAL1_TMAX AHRS_TRIM_X", "calibration"],
  ["COMPASS_PRIO1_ID ARSPD_OFFSET ARSPD2_OFFSET", "calibration"],
  ["MAV_SYSID SYSID_THISMAV SYSID_MYGCS SYSID_ENFORCE MAV_GCS_SYSID_HI MAV_OPTIONS", "identity"],
  ["INS_ENABLE_MASK EK3_IMU_MASK BRD_TYPE BARO_PROBE_EXT COMPASS_DISBLMSK", "board"],
  ["COMPASS_USE COMPASS_OFS_W INS_TCAL1_ENABLE AHRS_TRIM_W SRX_A", undefined],
])("files %s under %s", (ids, category) => {
  // The id is passed as the message too, so that a failure tells which one of the row it was.
  for (const id of ids.split(" ")) expect(parameterImportExclusionCategory(id), id).toBe(category)
  expect(isInternalUseOnlyParameter("BARO1_GND_PRESS")).toBe(true)
})
