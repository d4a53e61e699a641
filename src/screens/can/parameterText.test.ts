/*
 * Checks how typed text becomes a parameter's value, and how that text compares with the range a
 * node reports. The first table sends the text through the parser and its result through the
 * formatter, so one expected string is either the value as it will be shown or the message of the
 * refusal. The second table calls the range test alone, with text that parses.
 */
import { expect, test } from "vitest"
import { errorText } from "../../basics/errorText"
import type { CanValue } from "../../contracts/services"
import { formatCanParameterValue } from "../../runtime/can/canValues"
import { isOutsideNodeRange, parseCanParameterValue } from "./parameterText"

const whole = (int64: string): CanValue => ({ tag: "int64", int64 })
const real = (value: number): CanValue => ({ tag: "real32", real32: Math.fround(value) })
const text: CanValue = { tag: "string", string: "" }
const parameter = (value: CanValue) => ({ index: 0, name: "A", value, lastFetchedAtMs: 0 })

test.each<[string, CanValue, string]>([
  [" 007 ", whole("0"), "7"],
  ["9223372036854775807", whole("0"), "9223372036854775807"],
  ["9223372036854775808", whole("0"), "超出 int64 范围。"],
  ["+5", whole("0"), "请输入完整整数。"],
  ["", whole("0"), "请输入完整整数。"],
  [".5", real(0), "0.5"],
  ["5.", real(Number.NaN), "5"],
  ["0x10", real(0), "请输入完整数值。"],
  ["1e39", real(0), "超出 real32 范围。"],
  ["TRUE", { tag: "bool", bool: false }, "true"],
  ["yes", { tag: "bool", bool: false }, "布尔值仅接受 true / false 或 1 / 0。"],
  [" a ", text, " a "],
  ["飞".repeat(43), text, "字符串不能超过 128 UTF-8 字节。"],
  ["1", { tag: "empty" }, "节点未报告可编辑类型。"],
])("%j for %j gives %j", (typed, current, expected) => {
  let outcome: string
  try {
    outcome = formatCanParameterValue(parseCanParameterValue(typed, parameter(current)))
  } catch (refusal) {
    outcome = errorText(refusal, "")
  }
  expect(outcome).toBe(expected)
})

// As a number, 9007199254740993 would round to the limit 9007199254740992 and seem to be inside.
// Rounded to 32 bits, 0.7 is a little less than 0.7, so the typed text must be rounded too.
test.each<[string, CanValue, CanValue, boolean]>([
  ["9007199254740993", whole("0"), whole("9007199254740992"), true],
  ["-1", whole("0"), whole("5"), true],
  ["0.1", real(0.1), real(0.7), false],
  ["0.7", real(0.1), real(0.7), false],
  ["0.71", real(0.1), real(0.7), true],
  ["9", whole("0"), real(1), false],
])("%s is outside %j to %j: %s", (typed, minValue, maxValue, expected) => {
  // The value has the type of the lower limit, so the last row ignores its real32 maximum.
  expect(isOutsideNodeRange(typed, { ...parameter(minValue), minValue, maxValue })).toBe(expected)
})
