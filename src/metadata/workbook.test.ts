/*
 * Checks the reference workbook from loading to judging values: which vehicle and version a
 * firmware maps to, how a cell's text is cut down to one version, and what a lookup returns. The
 * loaded workbook is state shared by the whole module, so the first test ends by loading it
 * properly, and the later group loads it before its own cases. The last test sends recorded
 * vehicle defaults through lookup and validation to find entries that contradict real values.
 */
import { readFileSync } from "node:fs"
import { beforeAll, describe, expect, test } from "vitest"
import { loadWorkbookFromDisk } from "../../test/support/workbook"
import type { TableReference } from "../contracts/reference"
import { selectVersionText } from "./cells"
import { NEWEST_LINE } from "./releases"
import {
  lookupWorkbookReference,
  nearestWorkbookContext,
  validateWorkbookValue,
  workbookContextFromFirmware,
  workbookEntryToDefinition,
} from "./workbook"
import { loadWorkbook, workbookState } from "./workbookData"

/** "Copter 4.6" or "Plane 4.7 monitor 28". */
function context(text: string): TableReference {
  // The third word is either "helicopter" or just the word "monitor", and only the fourth carries
  // the number. "Plane 4.7 monitor 28" therefore gives monitor 28 and no isHelicopter.
  const [vehicle, version, more, monitor] = text.split(" ")
  const isHelicopter = more === "helicopter" && { isHelicopter: true }
  // Spreading false or undefined adds no key, so a context without these extras has just a vehicle
  // and a version.
  return { vehicle, version, ...isHelicopter, ...(monitor && { monitor: Number(monitor) }) } as TableReference
}

test("tells a failed load, accepts every value meanwhile, and can be tried again", async () => {
  // The loader rejects, yet this await does not throw: the failure ends up in the state, where the
  // next line reads it.
  await loadWorkbook(() => Promise.reject(new Error("disk gone")))
  expect(workbookState()).toEqual({ phase: "failed", reason: "disk gone" })
  // The workbook's range for this parameter is 0 to 3, so 99 passes only because there is nothing
  // loaded to judge it by.
  expect(validateWorkbookValue("ACRO_BAL_PITCH", 99, context("Copter 4.6"))).toBeUndefined()
  await loadWorkbookFromDisk()
  expect(workbookState()).toEqual({ phase: "ready" })
})

// The strict lookup accepts 4.99.1 as the newest known line, but gives up on another major
// version. The nearest one still answers there: 5.0.0 gets the newest line and 3.6.12 gets 4.6. A
// version such as 4.6rc1, or a vehicle other than Copter and Plane, gives neither.
test.each([
  ["ArduCopter", "4.6.3", "Copter 4.6", "Copter 4.6"],
  ["ArduCopter", "4.99.1", `Copter ${NEWEST_LINE}`, `Copter ${NEWEST_LINE}`],
  ["ArduCopter", "5.0.0", undefined, `Copter ${NEWEST_LINE}`],
  ["ArduCopter", "3.6.12", undefined, "Copter 4.6"],
  ["ArduPlane V4.7.1 (4a2c81f3)", "ArduPlane V4.7.1 (4a2c81f3)", "Plane 4.7", "Plane 4.7"],
  ["ArduCopter", "4.6rc1", undefined, undefined],
  ["ArduRover", "4.6.3", undefined, undefined],
  ["ArduCopter", undefined, undefined, undefined],
])("%s with %s is documented as %s, and at best as %s", (name, version, documented, nearest) => {
  const expected = (text: string | undefined) => (text ? context(text) : undefined)
  expect(workbookContextFromFirmware(name, version)).toEqual(expected(documented))
  expect(nearestWorkbookContext(name, version)).toEqual(expected(nearest))
})

// A label such as "Copter 4.6 + Plane 4.6:" opens a part for those versions, with an ordinary or a
// full-width colon, and parts may share a line. A label without a vehicle counts for both, so
// Plane 4.7 gets b and c, joined by a line break. Text without labels holds everywhere, and a dash
// or （无） means empty.
test.each([
  ["Copter 4.6 + Plane 4.6: a\nCopter 4.7 + Plane 4.7: b", "Plane 4.7", "b"],
  ["Copter 4.6 + Plane 4.6：甲 Copter 4.7 + Plane 4.7：乙", "Copter 4.6", "甲"],
  ["lost 4.6 : a\nPlane 4.7: b\n4.6 + 4.7: c", "Plane 4.7", "b\nc"],
  ["4.6: （无）\n4.7: 1 to 20000000", "Copter 4.6", ""],
  [" — ", "Copter 4.6", ""],
  ["same in all ", "Copter 4.6", "same in all"],
])("cuts %j down to %s", (cell, where, expected) => {
  expect(selectVersionText(cell, context(where))).toBe(expected)
})

describe("with the workbook", () => {
  // Loading here lets this group run by itself, without the test above that also leaves the
  // workbook ready.
  beforeAll(loadWorkbookFromDisk)

  // Each case lists only the fields that matter, and { length: 4 } checks how many options there
  // are without spelling them out. FS_EKF_THRESH shows that range and options depend on both
  // vehicle and version. BATT_VOLT_MULT needs the monitor to choose a driver's entry in 4.7, but
  // has a single entry in 4.6. Without the helicopter flag, ATC_RAT_PIT_P resolves to the
  // multicopter entry.
  test.each([
    ["ACRO_BAL_PITCH", "Copter 4.6", { sourceRow: 8, minimum: 0, maximum: 3, step: 0.1, options: [] }],
    ["ACRO_RP_EXPO", "Copter 4.7", { sourceRow: 11, translationRow: 14, minimum: -0.5 }],
    ["AHRS_TRIM_X", "Plane 4.6", { sourceRow: 73, minimum: -0.1745, maximum: 0.1745, unit: "radians" }],
    ["ADSB_OPTIONS", "Plane 4.6", { bitmask: true, options: { length: 4 } }],
    ["ADSB_OPTIONS", "Plane 4.7", { bitmask: true, options: { length: 5 } }],
    ["FS_EKF_THRESH", "Copter 4.6", { range: "", sourceRow: 1952, options: { length: 3 } }],
    ["FS_EKF_THRESH", "Copter 4.7", { range: "0.0 to 1.0", options: { length: 4 } }],
    ["FS_EKF_THRESH", "Plane 4.7", { range: "0.6 to 1.0", options: { length: 3 } }],
    ["SERVO1_FUNCTION", "Plane 4.7", { sourceRow: 5216, options: { length: 147 } }],
    ["BTN_FUNC1", "Copter 4.7", { options: { length: 135 } }],
    ["TCAL_TEMP_MAX", "Copter 4.6", { readOnly: true, volatile: true }],
    ["TECS_SINK_MAX", "Plane 4.6", { sourceRow: 6154 }],
    ["SERIAL9_PROTOCOL", "Copter 4.6", { rebootRequired: true }],
    ["BATT_VOLT_MULT", "Copter 4.7 monitor 28", { key: "BATT_VOLT_MULT (AP_BattMonitor_AD7091R5)" }],
    ["BATT_VOLT_MULT", "Plane 4.7 monitor 4", { key: "BATT_VOLT_MULT (AP_BattMonitor_Analog)" }],
    ["BATT_VOLT_MULT", "Copter 4.6 monitor 28", { key: "BATT_VOLT_MULT" }],
    ["ATC_RAT_PIT_FLTD", "Copter 4.7 helicopter", { minimum: 0 }],
    ["ATC_RAT_PIT_P", "Copter 4.6", { key: "ATC_RAT_PIT_P (AC_AttitudeControl_Multi)" }],
  ])("%s of %s reads %j", (id, where, expected) => {
    expect(lookupWorkbookReference(id, context(where))).toMatchObject({ available: true, id, ...expected })
  })

  // Only the last case is ambiguous: two drivers document the parameter in 4.7, and the context
  // names no monitor to choose between them.
  test.each([
    ["a Plane parameter on Copter", "ACRO_LOCKING", "Copter 4.6", undefined],
    ["what came with 4.7, on 4.6", "Q_P_D_ACC_P", "Plane 4.6", undefined],
    ["what went with 4.7", "Q_P_ACCZ_P", "Plane 4.7", undefined],
    ["an unknown parameter", "NO_SUCH", "Plane 4.7", undefined],
    ["several drivers to choose from", "BATT_VOLT_MULT", "Copter 4.7", { length: 2 }],
  ])("has no answer for %s", (_name, id, where, ambiguous) => {
    const reference = lookupWorkbookReference(id, context(where))
    // A failed lookup still has a title and an options list, both empty, so a caller can read them
    // without checking first.
    expect(reference).toMatchObject({ available: false, title: "", options: [] })
    // In the other cases the key itself must be absent; a key holding undefined would fail.
    if (ambiguous) expect(reference).toMatchObject({ ambiguous })
    else expect(reference).not.toHaveProperty("ambiguous")
  })

  // A read-only parameter is refused whatever the value. An unknown one is accepted, since nothing
  // speaks against it. ARMING_SKIPCHK takes -1 here, although a bitmask judged by a plain
  // definition refuses negative numbers.
  test.each([
    ["ACRO_BAL_PITCH", Number.NaN, "请输入有效数值。"],
    ["ACRO_BAL_PITCH", 3.1, "数值超出工作簿范围 0 to 3。"],
    ["TCAL_TEMP_MAX", 1, "该参数由固件管理，不能修改。"],
    ["ACRO_TRAINER", 3, "请选择工作簿列出的枚举值。"],
    ["ADSB_OPTIONS", 1.5, "位掩码须为非负整数。"],
    ["ADSB_OPTIONS", 1024, undefined],
    ["ACRO_RP_EXPO", 0.25, undefined],
    ["ARMING_SKIPCHK", -1, undefined],
    ["NO_SUCH", 1e9, undefined],
  ])("judges %s = %d: %s", (id, value, reason) => {
    const where = context("Copter 4.7")
    expect(validateWorkbookValue(id, value, where)).toBe(reason && `${id}：${reason}`)
  })

  // Being absent from the list is no reason to refuse these, but a range still binds: 0.12 lies
  // within 0 to 0.2 and 12 does not.
  test.each([
    ["MOT_SPIN_ARM", 0.12, undefined],
    ["MOT_SPIN_ARM", 12, "数值超出工作簿范围 0 to 0.2。"],
    ["BATT2_VOLT_PIN", 18, undefined],
    ["SERIAL2_BAUD", 420, undefined],
  ])("takes the listed values for examples: %s = %d gives %s", (id, value, reason) => {
    expect(validateWorkbookValue(id, value, context("Copter 4.6"))).toBe(reason && `${id}：${reason}`)
  })

  test("makes a definition without empty fields", () => {
    const definition = workbookEntryToDefinition(
      lookupWorkbookReference("BATT2_MONITOR", context("Copter 4.7")),
    )
    expect(definition).toMatchObject({ id: "BATT2_MONITOR", category: "BATT2", rebootRequired: true })
    // The keys are checked directly, because a field holding undefined would still count as
    // present.
    expect(Object.keys(definition ?? {})).not.toContain("minimum")
    expect(workbookEntryToDefinition(lookupWorkbookReference("NO_SUCH", undefined))).toBeUndefined()
  })
  // As ArduPilot 4.7 reported them while it was being made, with some names that the release gave up.
  test.each([
    ["Copter", 36],
    ["Plane", 18],
  ] as const)("refuses no default of a recorded %s, and lacks %d superseded names", (vehicle, superseded) => {
    // The path starts from this test's own location, so the working directory does not matter.
    const file = new URL("../../test/recordings/parameterDefaults.json", import.meta.url)
    const defaults: Record<string, number> = JSON.parse(readFileSync(file, "utf8"))[vehicle]
    const lacking: string[] = []
    const refused: string[] = []
    for (const [id, value] of Object.entries(defaults)) {
      // Battery parameters need a monitor number, or those that several drivers share would be
      // ambiguous and count as lacking. 4 is the analog voltage and current monitor.
      const monitor = id.startsWith("BATT") ? { monitor: 4 } : {}
      const reference = { vehicle, version: "4.7", ...monitor } as const
      const { available, readOnly, volatile } = lookupWorkbookReference(id, reference)
      // A name that the workbook lacks is counted here and cannot be refused below, as nothing
      // documents it.
      if (!available) lacking.push(id)
      const reason = validateWorkbookValue(id, value, reference, true)
      // Read-only and volatile parameters are left out because a refusal there need not say
      // anything about the default.
      if (reason && !readOnly && !volatile) refused.push(`${reason} ${value}`)
    }
    // Collecting the refusals first shows all of them in one failure, each with its reason and
    // value.
    expect(refused).toEqual([])
    expect(lacking).toHaveLength(superseded)
  })
})
