// The filters of the rate controllers that go with one cutoff of the gyro.
import { rounded } from "../../../basics/numbers"
import { deepFreeze } from "../../../basics/snapshotStore"

export type GyroFilterRow = { readonly id: string; readonly rule: string; readonly value: number }

const FLTT_ROLL_PITCH_HZ = 50
const FLTT_YAW_HZ = 30
const D_TERM_CEILING = 0.75

export const GYRO_FILTER_PROP_HINTS = deepFreeze([
  { label: "5 in", hz: 90 },
  { label: "10 in", hz: 60 },
  { label: "15 in", hz: 40 },
])

type Rule = { readonly rule: string; readonly from: (gyroHz: number) => number }

/**
 * Rounds to one decimal: a gyro cutoff of 85 Hz divided by 4 is 21.25 and gives 21.3.
 */
const divided = (by: number): Rule => ({ rule: `gyro / ${by}`, from: gyroHz => rounded(gyroHz / by, 1) })
const fixed = (hz: number): Rule => ({ rule: `fixed at ${hz} Hz`, from: () => hz })

/**
 * The order of these keys is the order of the rows and of FILTERS_FROM_GYRO_PARAM_IDS.
 */
const RULES: Readonly<Record<string, Rule>> = {
  INS_GYRO_FILTER: { rule: "the cutoff you entered", from: gyroHz => gyroHz },
  ATC_RAT_RLL_FLTD: divided(2),
  ATC_RAT_PIT_FLTD: divided(2),
  ATC_RAT_YAW_FLTD: divided(4),
  ATC_RAT_RLL_FLTT: fixed(FLTT_ROLL_PITCH_HZ),
  ATC_RAT_PIT_FLTT: fixed(FLTT_ROLL_PITCH_HZ),
  ATC_RAT_YAW_FLTT: fixed(FLTT_YAW_HZ),
  ATC_RAT_YAW_FLTE: fixed(2),
}

export const FILTERS_FROM_GYRO_PARAM_IDS: readonly string[] = Object.freeze(Object.keys(RULES))

const isCutoff = (hz: number) => Number.isFinite(hz) && hz > 0

export function buildFiltersFromGyro(cutoffHz: number): GyroFilterRow[] {
  // Zero, a negative number, NaN and infinity give no rows at all, so no filter is ever proposed
  // from them.
  if (!isCutoff(cutoffHz)) return []
  return Object.entries(RULES).map(([id, { rule, from }]) => ({
    id,
    rule,
    value: from(rounded(cutoffHz, 1)),
  }))
}

/**
 * Concerns only names that end in _FLTD; others give false. The ceiling itself is allowed: with a
 * gyro cutoff of 60 Hz it lies at 45 Hz, so 45 passes and 46 exceeds it.
 */
export function exceedsDTermCeiling(id: string, value: number, gyroHz: number): boolean {
  return id.endsWith("_FLTD") && Number.isFinite(value) && isCutoff(gyroHz) && value > D_TERM_CEILING * gyroHz
}
