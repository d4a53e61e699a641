// The value of a node's parameter as the user types it. An int64 never passes through a number.

import type { CanNodeParameter, CanValue } from "../../contracts/services"
import { refuse } from "../../editing/guards"

const LONGEST_STRING_BYTES = 128

/** As the type that the parameter has now. Throws what is wrong with the text; the node's range is not tested. */
export function parseCanParameterValue(text: string, { value }: CanNodeParameter): CanValue {
  switch (value.tag) {
    case "int64":
      return parseInt64(text.trim())
    case "real32":
      return parseReal32(text.trim())
    case "bool":
      return parseBool(text.trim().toLowerCase())
    case "string":
      if (new TextEncoder().encode(text).length > LONGEST_STRING_BYTES)
        throw new Error("字符串不能超过 128 UTF-8 字节。")
      return { tag: "string", string: text }
    default:
      throw new Error("节点未报告可编辑类型。")
  }
}

/** For a text that parses. A limit of another type than the value's says nothing. */
export function isOutsideNodeRange(text: string, { value, minValue, maxValue }: CanNodeParameter): boolean {
  const [min, max] = [minValue, maxValue].map(limit =>
    limit?.tag === value.tag ? amountOf(limit) : undefined,
  )
  // Rounded as it is written: the limit 0.1 of a node is a little more than the 0.1 that the user types.
  const wanted = value.tag === "int64" ? BigInt(text) : Math.fround(Number(text))
  return (min !== undefined && wanted < min) || (max !== undefined && wanted > max)
}

function amountOf(value: CanValue): bigint | number | undefined {
  if (value.tag === "int64") return BigInt(value.int64)
  return value.tag === "real32" ? value.real32 : undefined
}

function parseInt64(text: string): CanValue {
  refuse(/^-?\d+$/.test(text) ? "" : "请输入完整整数。")
  const whole = BigInt(text)
  refuse(BigInt.asIntN(64, whole) === whole ? "" : "超出 int64 范围。")
  return { tag: "int64", int64: whole.toString() }
}

function parseReal32(text: string): CanValue {
  refuse(/^[+-]?(\d+(\.\d*)?|\.\d+)(e[+-]?\d+)?$/i.test(text) ? "" : "请输入完整数值。")
  const real32 = Math.fround(Number(text))
  refuse(Number.isFinite(real32) ? "" : "超出 real32 范围。")
  return { tag: "real32", real32 }
}

function parseBool(text: string): CanValue {
  refuse(["true", "false", "0", "1"].includes(text) ? "" : "布尔值仅接受 true / false 或 1 / 0。")
  return { tag: "bool", bool: text === "true" || text === "1" }
}
