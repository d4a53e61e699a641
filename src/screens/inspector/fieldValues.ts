// The fields of any message as text, and as numbers to plot.

import { isFiniteNumber } from "../../basics/numbers"
import type { InspectedMessage } from "./statistics"

export type FieldRow = {
  readonly key: string
  readonly value: string
  readonly type: string
  readonly plottable: boolean
}

/**
 * The type names the message and is not one of its fields, so rows, JSON and copies of fields go
 * without it.
 */
export const fieldsOf = ({ type: _, ...fields }: InspectedMessage): Readonly<Record<string, unknown>> =>
  fields

export function messageFieldRows(message: InspectedMessage): readonly FieldRow[] {
  return Object.entries(fieldsOf(message)).map(([key, value]) => ({
    key,
    value: formatFieldValue(value),
    type: fieldValueType(value),
    plottable: isPlottableValue(value),
  }))
}

export const messageFieldsJson = (message: InspectedMessage): string =>
  JSON.stringify(fieldsOf(message), bigIntegersAsText, 2)

/** JSON has no numbers of 64 bits. */
export const bigIntegersAsText = (_key: string, value: unknown): unknown =>
  typeof value === "bigint" ? String(value) : value

/**
 * Arrays are formatted element by element by the same rules, so a null inside one also shows as a
 * dash. Fractions are rounded to four places, so 0.123456 reads 0.1235; the JSON keeps the full
 * value.
 */
export function formatFieldValue(value: unknown): string {
  if (value === undefined || value === null) return "—"
  if (typeof value === "number" && !Number.isInteger(value)) return String(Number(value.toFixed(4)))
  if (Array.isArray(value)) return `[${value.map(formatFieldValue).join(", ")}]`
  return typeof value === "object" ? JSON.stringify(value, bigIntegersAsText) : String(value)
}

/**
 * Judged by the value at hand, not by the message's definition: 2.0 is "int" and 2.5 is "float",
 * so the label of one field can change between messages.
 */
export function fieldValueType(value: unknown): string {
  if (value === undefined || value === null) return "empty"
  if (typeof value === "bigint") return "uint64"
  if (typeof value === "number") return Number.isInteger(value) ? "int" : "float"
  if (typeof value === "boolean") return "bool"
  if (Array.isArray(value)) return "array"
  return typeof value === "object" ? "object" : "string"
}

/**
 * Booleans plot as 0 and 1. Large 64-bit integers lose their last digits as numbers, which a curve
 * can bear but the text forms avoid.
 */
export function toPlotValue(value: unknown): number | undefined {
  if (typeof value === "bigint" || typeof value === "boolean") return Number(value)
  return isFiniteNumber(value) ? value : undefined
}

export const isPlottableValue = (value: unknown): boolean => toPlotValue(value) !== undefined

export function formatByteRate(bytesPerSec: number): string {
  // Written as a negation so that NaN and infinity end here too, along with zero and negative
  // rates.
  if (!(Number.isFinite(bytesPerSec) && bytesPerSec > 0)) return "0 B/s"
  // Steps are of 1024: 1536 gives 1.5 kB/s.
  if (bytesPerSec < 1024) return `${Math.round(bytesPerSec)} B/s`
  return bytesPerSec < 1024 ** 2
    ? `${(bytesPerSec / 1024).toFixed(1)} kB/s`
    : `${(bytesPerSec / 1024 ** 2).toFixed(1)} MB/s`
}
