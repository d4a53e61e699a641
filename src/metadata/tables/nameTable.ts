// Names of a setting's values, or of the bits of a mask, in the order in which they are offered.
import type { ParameterOption } from "../../contracts/profiles"

/** Whole number to name. A value without a name is missing. */
export type NameTable = ReadonlyMap<number, string>

/** Makes a table from entries such as "-1 None": the value, one blank, the name. */
export function names(...entries: readonly string[]): NameTable {
  return new Map(
    entries.map(entry => {
      const blank = entry.indexOf(" ")
      return [Number(entry.slice(0, blank)), entry.slice(blank + 1)] as const
    }),
  )
}

/** Entries for a run of values whose names differ in a number alone ("#"), which counts up with the value. */
export function numbered(first: number, last: number, name: string, firstNumber = first): string[] {
  return Array.from(
    { length: last - first + 1 },
    (_, index) => `${first + index} ${name.replace("#", String(firstNumber + index))}`,
  )
}

/** The same table with some entries changed or added. */
export function withNames(table: NameTable, ...entries: readonly string[]): NameTable {
  return new Map([...table, ...names(...entries)])
}

/** The same table without some of its values. */
export function withoutNames(table: NameTable, ...values: readonly number[]): NameTable {
  return new Map([...table].filter(([value]) => !values.includes(value)))
}

/** The choices of a parameter: one for each name, smallest value first. */
export function optionsFromTable(table: NameTable): ParameterOption[] {
  return [...table].map(([value, label]) => ({ value, label })).sort((a, b) => a.value - b.value)
}

/** The name of a value; the fallback and the number where it has none; "Unknown" without a value. */
export function nameOf(table: NameTable, value: number | undefined, fallback: string): string {
  if (value === undefined) return "Unknown"
  return table.get(value) ?? `${fallback} ${value}`
}
