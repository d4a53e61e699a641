// The vehicle's parameters as the log repeats them: once at its start, and again whenever one changes.

import type { LogParameter } from "../../contracts/logReview"
import { compareNames } from "./compareNames"
import { type ParsedLog, recordsOf } from "./ParsedLog"
import { plainNumber } from "./plainValues"
import { recordTimes } from "./times"

export type ParameterChange = {
  /** On the log's own clock, in seconds. */
  readonly time?: number
  readonly id: string
  readonly old: number
  readonly value: number
}

type ParameterRecord = { readonly index: number; readonly name: string; readonly value: number }

/**
 * The last value in log order wins, and `changes` counts the steps between differing neighbours:
 * 1, 1, 0 gives the value 0 and one change.
 */
export function readParameters(log: ParsedLog): readonly LogParameter[] {
  const defaults = recordsOf(log, "PARM").column("Default")
  const parameters = new Map<string, LogParameter>()
  for (const { index, name, value } of parameterRecords(log)) {
    const earlier = parameters.get(name)
    // `index` is the record's place among all PARM records, not among those yielded, so it still
    // fits this column after skipped ones.
    const logged = defaults[index] ?? Number.NaN
    // A later record without a default must not erase the one already known.
    const defaultValue = Number.isNaN(logged) ? earlier?.defaultValue : plainNumber(logged)
    parameters.set(name, {
      name,
      value,
      ...(defaultValue === undefined ? {} : { defaultValue }),
      changes: (earlier?.changes ?? 0) + (earlier && earlier.value !== value ? 1 : 0),
    })
  }
  return [...parameters.values()].sort((one, other) => compareNames(one.name, other.name))
}

/**
 * The first record of a name only sets its starting value, and a repeat of the same value is no
 * change. A parameter that goes 1, 0, 1 yields two entries, each with the value just before it as
 * `old`.
 */
export function parameterChanges(log: ParsedLog): readonly ParameterChange[] {
  const times = recordTimes(recordsOf(log, "PARM"))
  const latest = new Map<string, number>()
  const changes: ParameterChange[] = []
  for (const { index, name, value } of parameterRecords(log)) {
    const old = latest.get(name)
    latest.set(name, value)
    if (old === undefined || old === value) continue
    const time = times[index] ?? Number.NaN
    changes.push({ ...(Number.isNaN(time) ? {} : { time }), id: name, old, value })
  }
  return changes
}

/** Nothing when the parameter is missing or changed during the log. */
export function stableParameterValue(log: ParsedLog, wanted: string): number | undefined {
  let stable: number | undefined
  for (const { name, value } of parameterRecords(log)) {
    if (name !== wanted) continue
    // The first differing value ends the search, so a parameter that later returns to its old
    // value still counts as changed.
    if (stable !== undefined && stable !== value) return undefined
    stable = value
  }
  return stable
}

/** One "name,value" a line. A name that no vehicle could have stays out: it would break the file. */
export function formatParameterFile(parameters: readonly LogParameter[]): string {
  return parameters
    .filter(({ name }) => /^[A-Z0-9_]+$/.test(name))
    .map(({ name, value }) => `${name},${value}`)
    .join("\r\n")
}

/**
 * Yields the usable PARM records in log order and skips those without a name or a number. Every
 * reader here goes through it, so all compare values that `plainNumber` has treated alike.
 */
function* parameterRecords(log: ParsedLog): Generator<ParameterRecord> {
  const records = recordsOf(log, "PARM")
  const names = records.texts("Name")
  const values = records.column("Value")
  for (let index = 0; index < records.count; index++) {
    const name = names(index)
    const value = values[index] ?? Number.NaN
    if (name !== undefined && !Number.isNaN(value)) yield { index, name, value: plainNumber(value) }
  }
}
