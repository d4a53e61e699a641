// Parameter values: when two of them are the same, and how they read as text. The vehicle keeps and sends
// every value as a 32-bit float or as a whole number, so 0.1 as we type it is never quite 0.1 as it returns.
import { MAV_PARAM_TYPE } from "../protocol/enumerations"

/** What may be typed as a value: an optional sign, digits with a point or without, an optional exponent. */
export const NUMERIC_TEXT_PATTERN = /^[+-]?(?:\d+(?:\.\d*)?|\.\d+)(?:e[+-]?\d+)?$/i

/** NaN for a text that is no number, such as the empty one. */
export const parseValueText = (text: string): number =>
  NUMERIC_TEXT_PATTERN.test(text.trim()) ? Number(text) : Number.NaN

/**
 * The one test for "the vehicle holds this value", used before, during and after writing. Without a
 * tolerance on purpose: a gain of 0.0036 and one of 0.00365 fly differently. A value that reads NaN equals itself,
 * or it could never be replaced.
 */
export function parameterValuesEqual(a: number, b: number, paramType?: number): boolean {
  if (Number.isNaN(a)) return Number.isNaN(b)
  return isFloatType(paramType) ? Math.fround(a) === Math.fround(b) : a === b
}

/**
 * Every value travels as a 32-bit float, whole numbers too. From 16777217 on some of them would arrive as
 * their neighbour; this tells which number that is, or nothing when the value arrives as it is.
 */
export function alteredWholeNumber(value: number): number | undefined {
  const received = Math.fround(value)
  return Number.isSafeInteger(value) && received !== value ? received : undefined
}

/** Whole numbers as they are, others with up to six decimals. For status lines. */
export function formatParameterNumber(value: number): string {
  return Number.isInteger(value) ? String(value) : value.toFixed(6).replace(/\.?0+$/, "")
}

/** For the eye: two decimals where they say it all, more where the value or its step is finer. */
export function formatParameterValue(value: number | undefined, step?: number): string {
  if (value === undefined || !Number.isFinite(value)) return "未知"
  if (Number.isInteger(value)) return String(value)
  const rounded = Number(value.toPrecision(7))
  const short = rounded.toFixed(2)
  const isFine = step !== undefined && step < 0.01
  const lost = Math.abs(Number(short) - rounded)
  return isFine || lost > Math.max(Math.abs(rounded) * 1e-7, 1e-12) ? String(rounded) : short
}

/** The shortest decimal that a vehicle reads back as the same value: 0.1, not 0.10000000149011612. */
export function shortestValueText(value: number): string {
  if (Number.isInteger(value)) return String(value)
  const single = Math.fround(value)
  // Any decimal of up to six digits survives 32 bits, so the search begins there: zeros at its end fall away.
  for (let digits = 6; digits <= 9; digits++) {
    const candidate = Number(single.toPrecision(digits))
    if (Math.fround(candidate) === single) return String(candidate)
  }
  return String(single)
}

const isFloatType = (paramType: number | undefined): boolean =>
  paramType === undefined || paramType === MAV_PARAM_TYPE.REAL32

/** The vehicle has said that it keeps the parameter as a whole number. */
export const isIntegerType = (paramType = 0): boolean =>
  paramType >= MAV_PARAM_TYPE.UINT8 && paramType < MAV_PARAM_TYPE.REAL32
