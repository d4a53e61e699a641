/*
 * Runs the value check through a table of requests and the exact reason for each refusal. The
 * cases follow the order of the check: number type, stick channel, the context's reference table,
 * then the definition. The workbook is loaded once beforehand, because the cases with a
 * tableReference look things up in it. A last test covers how a definition is completed from what
 * is known about a sensor.
 */
import { beforeAll, expect, test } from "vitest"
import { loadWorkbookFromDisk } from "../../test/support/workbook"
import type { ParameterDefinition } from "../contracts/profiles"
import type { ParameterCheckRequest } from "../contracts/reference"
import { resolveParameterDefinition, validateParameterValue } from "./validateParameterValue"

beforeAll(loadWorkbookFromDisk)

const base = { id: "X", label: "X", description: "", category: "test" }
const limits: ParameterDefinition = { ...base, minimum: 0, maximum: 5, unit: "m" }
/**
 * The labels are empty because the refusal lists only the values.
 */
const choice: ParameterDefinition = { ...base, options: [0, 1, 2].map(value => ({ value, label: "" })) }
/**
 * Bit 40 is there because JavaScript's bitwise operators on numbers stop at 32 bits, so the mask
 * has to be checked with BigInt.
 */
const bits: ParameterDefinition = {
  ...base,
  bitmask: true,
  options: [0, 1, 3, 40].map(value => ({ value, label: "" })),
}
const copter = { vehicle: "Copter", version: "4.7" } as const

/**
 * The reason is written without the ID in front, and undefined means that the value is accepted.
 */
type Case = [name: string, request: Partial<ParameterCheckRequest>, reason: string | undefined]

/**
 * A case relies on the order of the checks. The stick case gives no value, so it gets 0 and is
 * refused although limits are lifted. OSD_FONT passes with 5 although its definition lists 0 to 2,
 * because the workbook has already decided. In the case for documented bits, 11 is 1 + 2 + 8, so
 * bits 0, 1, 3 and 40 are set.
 */
const cases: Case[] = [
  ["refuses infinity before all else", { value: Infinity, paramType: 2 }, "请输入有效的有限数值。"],
  ["refuses a fraction for an integer", { value: 127.5, paramType: 2 }, "该参数必须为整数。"],
  ["knows the limits of INT8", { value: 128, paramType: 2 }, "数值超出参数类型范围 -128～127。"],
  ["accepts the last UINT32", { value: 4294967295, paramType: 5 }, undefined],
  ["refuses what no 32-bit float holds", { value: 3.5e38 }, "数值超出飞控浮点参数范围。"],
  ["lets a 64-bit float be larger", { value: 3.5e38, paramType: 10 }, undefined],
  ["names the limit with its unit", { value: 6, definition: limits }, "不得大于 5 m。"],
  ["names the limit without one", { value: -1, definition: { ...base, minimum: 0 } }, "不得小于 0。"],
  ["lifts limits on request", { value: 6, definition: limits, allowOutOfRange: true }, undefined],
  ["keeps lists on request", { value: 3, definition: choice, allowOutOfRange: true }, "可选值为 0、1、2。"],
  [
    "takes a list of pins for examples",
    { value: 8, definition: { ...choice, id: "RNGFND1_PIN" } },
    undefined,
  ],
  ["accepts documented bits, also above bit 31", { value: 2 ** 40 + 11, definition: bits }, undefined],
  ["refuses an undocumented bit", { value: 4, definition: bits }, "包含未定义的选项位。"],
  ["refuses a negative set of bits", { value: -1, definition: bits }, "位掩码须为非负整数。"],
  [
    "never leaves a stick without a channel",
    { id: "RCMAP_ROLL", tableReference: copter, allowOutOfRange: true },
    "摇杆通道须为 1～16。",
  ],
  ["knows sensors by itself", { id: "INS_ACC2OFFS_X", value: 4 }, "不得大于 3.5 m/s²。"],
  ["accepts what nothing documents", { id: "NO_SUCH", value: 1e9 }, undefined],
  [
    "asks the workbook first, and nobody after it",
    { id: "OSD_FONT", value: 5, tableReference: copter, osd: { version: "4.7.1" }, definition: choice },
    undefined,
  ],
  [
    "asks the definition about what the workbook lacks",
    { id: "NO_SUCH", value: 6, tableReference: copter, definition: limits },
    "不得大于 5 m。",
  ],
  [
    "passes a serial port on from the motor table",
    { id: "SERIAL2_PROTOCOL", value: 0, motorVersion: "4.7.1", serial: { version: "4.7.1" } },
    "不在所选版本的枚举中。",
  ],
  [
    "passes what is neither motor nor port to the definition",
    { id: "X", value: 6, motorVersion: "4.7.1", serial: { version: "4.7.1" }, definition: limits },
    "不得大于 5 m。",
  ],
]

test.each(cases)("%s", (_name, request, reason) => {
  const id = request.id ?? "X"
  // The value 0 comes before the spread so that a case can replace it.
  expect(validateParameterValue({ value: 0, ...request, id })).toBe(reason && `${id}：${reason}`)
})

// The known step of 0.01 wins over the 7 passed in, while the given label stays and the unit is
// filled in.
test("completes an antenna position under its older name, with the step it knows", () => {
  const definition = resolveParameterDefinition("GPS_POS1_X", { ...base, label: "天线", step: 7 })
  expect(definition).toMatchObject({ label: "天线", unit: "m", step: 0.01 })
})
