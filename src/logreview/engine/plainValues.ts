// A log's values as people read them. The vehicle's 0.2 is 0.20000000298023224 in 32 bits, and 35 hundredths
// multiplied out are 0.35000000000000003: whatever is shown or exported passes through here. Limits are compared
// with the values as they were read.
import { rounded } from "../../basics/numbers"
import type { LogValue } from "../../contracts/logReview"
import { shortestValueText } from "../../parameters/values"
import type { RecordList } from "./RecordList"

/** The longest scaled whole number, a longitude, has so many. */
const SCALED_DIGITS = 10
/** So many survive a multiplication in 64 bits. */
const SOUND_DIGITS = 15
const TIME_FIELDS = new Set(["TimeUS", "TimeMS"])

export function plainNumber(value: number): number {
  if (Number.isInteger(value) || !Number.isFinite(value)) return value
  if (Math.fround(value) !== value) return Number(value.toPrecision(SOUND_DIGITS))
  // A position may fit 32 bits by chance, and must not lose its last digit for that.
  return Number(value.toPrecision(SCALED_DIGITS)) === value ? value : Number(shortestValueText(value))
}

export function plainValue<Value extends LogValue>(value: Value): Value | number {
  return typeof value === "number" ? plainNumber(value) : value
}

/** As exact as the log's own clock, which counts microseconds. */
export function plainSeconds(seconds: number): number {
  return rounded(seconds, 6)
}

/** Writes a record as one line: every field but its time, with its name. */
export function recordDescriber(records: RecordList): (index: number) => string {
  const fields = records.fieldNames
    .filter(name => !TIME_FIELDS.has(name))
    .map(name => ({ name, read: records.values(name) }))
  return index => fields.map(({ name, read }) => `${name}: ${plainValue(read(index)) ?? ""}`).join(" · ")
}
