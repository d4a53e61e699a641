/*
 * Checks the lookups and validators of six parameter tables against the workbook, which is read
 * from disk once and then shared by all tests. Most cases are table rows: an id and a value, with
 * the release, the value before the change or the monitor type where the check depends on them,
 * and last the expected reason, where undefined means accepted. Lookups are pinned to workbook row
 * numbers and list lengths, so a workbook with other rows needs new expectations here even if the
 * code has not changed.
 */
import { beforeAll, describe, expect, test } from "vitest"
import { loadWorkbookFromDisk } from "../../../test/support/workbook"
import { lookupBatteryReference, validateBatteryValue } from "./battery"
import { NO_VERDICT } from "./featureTable"
import { LOGGING_PARAMETER_IDS, lookupLoggingReference, validateLoggingValue } from "./logging"
import { lookupMotorReference, validateMotorValue } from "./motors"
import { lookupOsdReference, osdScreenParameterIds, validateOsdValue } from "./osd"
import { lookupSerialReference, validateSerialValue } from "./serialPorts"
import { lookupVtxReference, validateVtxValue } from "./vtx"

// Vitest builds the test.each tables before this hook runs, so they may hold literals but no
// lookups. Only the test bodies can count on a loaded workbook.
beforeAll(loadWorkbookFromDisk)

/**
 * Both must equal the pinned release of their line exactly, since releaseLine compares whole
 * strings. When a pin moves, these move too, or the cases fail for want of a reference.
 */
const OLD = "4.6.3"
const NEW = "4.7.1"
/**
 * Builds the full message from the id, a full-width colon and the reason. An undefined reason
 * stays undefined, which is how the validators report an accepted value.
 */
const refusal = (id: string, reason: string | undefined) => reason && `${id}：${reason}`

describe("OSD", () => {
  // The two MSP_OPTIONS cases start from 16, a bit that the table does not define. 18 keeps it and
  // adds 2, so it passes; 2 alone would clear it and is refused.
  test.each([
    ["OSD_CHAN", 4, undefined, "不在参数枚举中。"],
    ["OSD_CELL_COUNT", -1, undefined, undefined],
    ["OSD_CELL_COUNT", 2.5, undefined, "步进应为 1。"],
    ["OSD_W_BATVOLT", 10.5, undefined, undefined],
    ["OSD_W_SNR", 11, undefined, "超出参数范围。"],
    ["OSD1_ACRVOLT_X", 60, undefined, "超出参数范围。"],
    ["OSD1_ALTITUDE_X", 2.5, undefined, "坐标和开关必须是整数。"],
    ["MSP_OPTIONS", 16 + 2, 16, undefined],
    ["MSP_OPTIONS", 2, 16, "必须保留未定义位。"],
    ["RCMAP_ROLL", 1, undefined, "参数表未收录此版本的定义。"],
  ])("judges %s = %d, which was %s: %s", (id, value, current, reason) => {
    expect(validateOsdValue(id, value, NEW, current)).toBe(refusal(id, reason))
  })

  // The last argument lifts the range limit elsewhere, but the font has a fixed limit of its own
  // that it must not lift.
  test("limits the font whatever the user confirmed", () => {
    expect(validateOsdValue("OSD_FONT", 5, NEW, 0, true)).toBe("OSD_FONT：只允许 0–4 的整数。")
  })

  test("lists the parameters of a screen in table order", () => {
    const ids = osdScreenParameterIds(1, OLD)
    // Called without a version, the function must give the same first 88 ids as for the older
    // release. Nothing is claimed here about the ids after them.
    expect(ids.slice(0, 88)).toEqual(osdScreenParameterIds(1).slice(0, 88))
    expect([ids[0], ids[87]]).toEqual(["OSD1_ACRVOLT_EN", "OSD1_FENCE_Y"])
    expect(ids.indexOf("OSD1_CHAN_MAX")).toBe(ids.indexOf("OSD1_CELLVOLT_Y") + 1)
    // A screen without parameters gives an empty list, not undefined, so callers can loop over it.
    expect(osdScreenParameterIds(5, NEW)).toEqual([])
    expect(lookupOsdReference("OSD1_FENCE_Y")).toMatchObject({ row: 3023, maximum: 21, title: "FENCE_Y" })
  })
})

describe("battery", () => {
  // From 4.7 on, the monitor type selects the entry: 4 and 28 lead to different rows for the same
  // id, and 7 to none. At the older release type 28 makes no difference and the plain id is the
  // key. 4.7.0 finds nothing because only 4.7.1 is pinned.
  test.each([
    ["BATT2_VOLT_MULT", NEW, 4, { key: "BATT2_VOLT_MULT (AP_BattMonitor_Analog)", row: 472 }],
    ["BATT2_VOLT_MULT", NEW, 28, { key: "BATT2_VOLT_MULT (AP_BattMonitor_AD7091R5)", row: 471 }],
    ["BATT2_VOLT_MULT", NEW, 7, undefined],
    ["BATT_VOLT_MULT", OLD, 28, { key: "BATT_VOLT_MULT", row: 412 }],
    ["BATT_MONITOR", OLD, 0, { options: { length: 28 } }],
    ["BATT_MONITOR", NEW, 0, { options: { length: 31 } }],
    ["BATT9_ARM_VOLT", OLD, 0, { row: 831, step: 0.1, unit: "volt" }],
    ["BATT_CAPACITY", "4.7.0", 0, undefined],
  ])("reads %s at %s with monitor %d", (id, version, monitor, expected) => {
    const reference = lookupBatteryReference(id, { version, monitor })
    // toMatchObject compares only the fields that a case names. It cannot express a missing
    // reference, hence the second branch.
    if (expected) expect(reference).toMatchObject(expected)
    else expect(reference).toBeUndefined()
  })

  // Pin 5 is refused at the older release, where the table has neither a minimum nor this value in
  // its list. 1510 fails because 1510 / 50 = 30.2 steps. 0 passes for MOT_BAT_VOLT_MAX because it
  // switches the compensation off before the range is looked at.
  test.each([
    ["BATT_VOLT_MULT", 10, NEW, 7, "所选版本和数据来源没有对应参数依据。"],
    ["BATT_CURR_MULT", 11, NEW, 4, "超出参数表范围。"],
    ["BATT_MONITOR", 31, OLD, 4, "不在所选版本的数据来源列表中。"],
    ["BATT_CURR_PIN", 5, OLD, 4, "引脚值无效。"],
    ["BATT_CURR_PIN", 5, NEW, 4, undefined],
    ["BATT_CAPACITY", 1510, NEW, 4, "步进应为 50。"],
    ["MOT_BAT_VOLT_MAX", 0, NEW, undefined, undefined],
  ])("judges %s = %d at %s with monitor %s: %s", (id, value, version, monitor, reason) => {
    const context = monitor === undefined ? { version } : { version, monitor }
    expect(validateBatteryValue(id, value, context)).toBe(refusal(id, reason))
  })
})

describe("logging", () => {
  // In INS_LOG_BAT_OPT bit 3 is undocumented. Going from 9 to 11 keeps it, going to 3 drops it,
  // and 11 without a known current value counts as newly setting it. LOG_BITMASK may lose bit 31
  // for the noise analysis value 2242261, but not for 1.
  test.each([
    ["LOG_FILE_MB_FREE", 5, OLD, undefined, "超出参数表范围。"],
    ["LOG_FILE_MB_FREE", 5, NEW, undefined, undefined],
    ["INS_LOG_BAT_CNT", 2000, NEW, undefined, "步进应为 32。"],
    ["INS_LOG_BAT_OPT", 11, NEW, 9, undefined],
    ["INS_LOG_BAT_OPT", 3, NEW, 9, "不能更改参数表未定义的位。"],
    ["INS_LOG_BAT_OPT", 11, NEW, undefined, "不能更改参数表未定义的位。"],
    ["LOG_BITMASK", 2242261, NEW, 2 ** 31, undefined],
    ["LOG_BITMASK", 1, NEW, 2 ** 31, "不能更改参数表未定义的位。"],
    ["GPS_SBP_LOGMASK", 3, NEW, undefined, "不在参数表枚举中。"],
    ["LOG_REPLAY", 1, "4.5.7", undefined, "当前版本没有参数表依据。"],
  ])("judges %s = %d at %s, which was %s: %s", (id, value, version, current, reason) => {
    expect(validateLoggingValue(id, value, version, current)).toBe(refusal(id, reason))
  })

  test("documents everything that it offers", () => {
    // A missing reference yields undefined, which toBeGreaterThan rejects. The id given to expect
    // names the culprit in the failure.
    for (const id of LOGGING_PARAMETER_IDS)
      expect(lookupLoggingReference(id, OLD)?.row, id).toBeGreaterThan(0)
  })
})

describe("motors", () => {
  // 4294967295 is 2^32 - 1, bits 0 to 31 all set, the largest value that the documented bits
  // allow; one more is refused. 1000.5 passes at the older release because no step of 1 is
  // documented there.
  test.each([
    ["SERVO17_FUNCTION", 165, OLD, "不在所选版本的枚举中。"],
    ["SERVO17_FUNCTION", 165, NEW, undefined],
    ["MOT_SPIN_ARM", 0.12, NEW, undefined],
    ["MOT_SPIN_ARM", 0.3, NEW, "超出参数表范围。"],
    ["MOT_PWM_MIN", 1000.5, OLD, undefined],
    ["MOT_PWM_MIN", 1000.5, NEW, "步进应为 1。"],
    ["SERVO_BLH_MASK", 4294967295, NEW, undefined],
    ["SERVO_BLH_MASK", 4294967296, NEW, "位掩码无效。"],
    ["FRAME_TYPE", 16, OLD, "不在所选版本的枚举中。"],
  ])("judges %s = %d at %s: %s", (id, value, version, reason) => {
    expect(validateMotorValue(id, value, version)).toBe(refusal(id, reason))
  })

  test("leaves other parameters to others", () => {
    // The symbol must stay distinct from undefined, which would mean that the value was accepted.
    expect(validateMotorValue("MOT_THST_HOVER", 1, NEW)).toBe(NO_VERDICT)
    expect(lookupMotorReference("SERVO9_TRIM", OLD)).toMatchObject({ row: 4881, minimum: 800, step: 1 })
    expect(lookupMotorReference("SERVO33_TRIM", OLD)).toBeUndefined()
  })
})

describe("serial ports", () => {
  // Bit 13 (8192) is not in the option list: 8193 carries it along and passes, 1 would clear it
  // and is refused.
  test.each([
    ["SERIAL1_PROTOCOL", 50, OLD, undefined, "不在所选版本的枚举中。"],
    ["SERIAL1_PROTOCOL", 50, NEW, undefined, undefined],
    ["SERIAL2_BAUD", 0, OLD, undefined, undefined],
    ["SERIAL2_BAUD", 0, NEW, undefined, "超出参数表范围。"],
    ["SERIAL_PASSTIMO", -1, OLD, undefined, "超出参数表范围。"],
    ["SERIAL3_OPTIONS", 8193, NEW, 8192, undefined],
    ["SERIAL3_OPTIONS", 1, NEW, 8192, "不能改变未收录的选项位。"],
    ["SERIAL3_OPTIONS", 2147483648, NEW, 0, "位掩码无效。"],
    ["BRD_SER8_RTSCTS", 0, NEW, undefined, "不在所选版本的枚举中。"],
    ["SERIAL10_BAUD", 57, NEW, undefined, "参数表未收录。"],
    ["SERIAL2_PROTOCOL", 2, undefined, undefined, "参数参考版本无效。"],
  ])("judges %s = %d at %s, which was %s: %s", (id, value, version, current, reason) => {
    expect(validateSerialValue(id, value, version, current)).toBe(refusal(id, reason))
  })

  // 99 would be no valid choice, so this shows that the value is not judged at all, although the
  // lookup knows the parameter.
  test("explains OSD_TYPE, but leaves judging it to others", () => {
    expect(lookupSerialReference("OSD_TYPE", OLD)?.options).toHaveLength(6)
    expect(validateSerialValue("OSD_TYPE", 99, OLD)).toBe(NO_VERDICT)
  })
})

describe("video transmitter", () => {
  // The last flag admits band 11 only when user bands are present; the same value is accepted or
  // refused by it alone.
  test.each([
    ["VTX_FREQ", 5800, undefined, false, "参数表标记为只读。"],
    ["VTX_BAND", 11, undefined, false, "不在参数枚举中。"],
    ["VTX_BAND", 11, undefined, true, undefined],
    ["VTX_POWER", 2.5, undefined, false, "请输入整数。"],
    ["VTX_OPTIONS", 257, 256, false, undefined],
    ["VTX_OPTIONS", 1, 256, false, "保留未定义位，不得更改。"],
    ["VTX_TYPES", 16, 0, false, "保留未定义位，不得更改。"],
    ["VTX_BND1_REPL", 11, undefined, false, "不在参数枚举中。"],
    ["VTX_BND2_CH3", -2, undefined, false, "超出参数范围。"],
    ["VTX_PWRTBL7", 1, undefined, false, "没有已核对的参数定义。"],
  ])("judges %s = %d, which was %s, with user bands %s: %s", (id, value, current, userBands, reason) => {
    expect(validateVtxValue(id, value, NEW, current, userBands)).toBe(refusal(id, reason))
  })

  test("tells where a parameter comes from", () => {
    expect(lookupVtxReference("VTX_BND2_CH8", OLD)).toMatchObject({
      source: "firmware",
      row: 277,
      unit: "MHz",
    })
    expect(lookupVtxReference("VTX_OPTIONS", OLD)).toMatchObject({
      source: "workbook",
      row: 5890,
      bitmask: true,
    })
  })
})
