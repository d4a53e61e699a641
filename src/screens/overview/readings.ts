// A value becomes a reading: its text, and whether it may still be believed. A value that is too old, or that
// never came, is shown as "—", never as the last known number.

import { isFiniteNumber } from "../../basics/numbers"
import type { OverviewReading } from "../../contracts/pages"
import { OVERVIEW_VALUE_TTL_MS } from "./quickFields"

/** Makes readings for one moment. Numbers get at most so many decimals, two unless it is said. */
export type ReadingMaker = (
  value: number | string | boolean | undefined,
  observedAt: number | undefined,
  unit: string,
  decimals?: number,
) => OverviewReading

/** Without a connected vehicle, every reading is missing. */
export function readingsAt(nowMs: number, connected: boolean): ReadingMaker {
  return (value, observedAt, unit, decimals = 2) => {
    const isMissing = value === undefined || (typeof value === "number" && !isFiniteNumber(value))
    if (!connected || isMissing || observedAt === undefined) return { text: "—", unit, state: "missing" }
    if (!isCurrent(observedAt, nowMs)) return { text: "—", unit, observedAt, state: "stale" }
    const text = typeof value === "number" ? shortNumber(value, decimals) : String(value)
    return { value, text, unit, observedAt, state: "valid" }
  }
}

/** A time in the future is no better than one long ago. */
export function isCurrent(observedAt: number, nowMs: number): boolean {
  const ageMs = nowMs - observedAt
  return ageMs >= 0 && ageMs <= OVERVIEW_VALUE_TTL_MS
}

/** The number behind a reading that may be believed. */
export function numberOf({ value }: OverviewReading): number | undefined {
  return isFiniteNumber(value) ? value : undefined
}

/** Without zeros at the end, and without a minus before nothing: 12.50 is 12.5, and -0.00 is 0. */
function shortNumber(value: number, decimals: number): string {
  return String(Number(value.toFixed(decimals)))
}
