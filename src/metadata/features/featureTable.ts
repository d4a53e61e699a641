// Six screens edit parameters by tables of their own, pinned to one release of each line: OSD, batteries,
// logging, motors, serial ports, video transmitters. Each table is a choice of entries of the workbook, read as
// Copter documents them. This file holds what the tables and their checks share.

import { withoutUndefined } from "../../basics/records"
import type { ParameterOption } from "../../contracts/profiles"
import type { FeatureReference, ReleaseLine, TableReference } from "../../contracts/reference"
import { parseNumber, parseOptions, parseRange, selectVersionText } from "../cells"
import { REFERENCE_RELEASES, RELEASE_LINES } from "../releases"
import { isOutside } from "../workbook"
import { isAvailableIn, type WorkbookCells, workbookEntry } from "../workbookData"

/** What a check answers about a parameter that is not its to judge. */
export const NO_VERDICT = Symbol("no verdict")

/** Nothing accepts the value; a text says why it is refused. */
export type Refusal = string | undefined

export type FeatureFacts = {
  readonly reference: FeatureReference
  readonly title: string
  readonly values: readonly ParameterOption[]
  readonly bits: readonly ParameterOption[]
  readonly readonly: boolean
  readonly row: number
}

export const releaseLine = (version: string | undefined): ReleaseLine | undefined =>
  RELEASE_LINES.find(line => REFERENCE_RELEASES[line] === version)

/** Nothing when the release lacks the parameter. */
export function readFeature(
  id: string,
  release: ReleaseLine | undefined,
  key = id,
): FeatureFacts | undefined {
  const entry = workbookEntry(key)
  if (!release || entry?.copterRow === undefined) return undefined
  if (!isAvailableIn(entry.versions.Copter, release)) return undefined
  return readCells(id, entry.cells, { vehicle: "Copter", version: release }, entry.copterRow)
}

export function readCells(
  id: string,
  cells: Partial<WorkbookCells>,
  context: TableReference,
  row: number,
): FeatureFacts {
  const read = (column: keyof WorkbookCells) => selectVersionText(cells[column], context)
  const values = parseOptions(read("values"))
  const bits = parseOptions(read("bitmask"))
  const reference = withoutUndefined({
    id,
    description: read("description"),
    notes: read("notes"),
    unit: read("units"),
    ...parseRange(read("range")),
    step: parseNumber(read("increment")),
    options: values,
  })
  return { reference, title: read("title"), values, bits, readonly: read("readOnly") === "True", row }
}

/** For the tables with one list: the bits where a parameter has any, otherwise the listed values. */
export function valuesOrBits({ values, bits }: FeatureFacts): {
  readonly bitmask: boolean
  readonly options: readonly ParameterOption[]
} {
  const bitmask = bits.length > 0
  return { bitmask, options: bitmask ? bits : values }
}

export function isFloat32(value: number): boolean {
  return Number.isFinite(Math.fround(value))
}

export function isOutOfRange(
  value: number,
  { minimum, maximum }: FeatureReference,
  allowed: boolean,
): boolean {
  return !allowed && isOutside(value, minimum, maximum)
}

/** The reason when a value lies between two steps. Floats never hit a step exactly. */
export function stepProblem(value: number, step: number | undefined, tolerance = 1e-5): Refusal {
  if (step === undefined) return undefined
  const steps = value / step
  return Math.abs(steps - Math.round(steps)) > tolerance ? `步进应为 ${step}。` : undefined
}

export function isListed(value: number, options: readonly ParameterOption[]): boolean {
  return options.some(option => option.value === value)
}

/** The value with every documented bit set. Words of 64 bits: bit 31 and up are in use. */
export function documentedMask(bits: readonly ParameterOption[]): bigint {
  return bits
    .filter(({ value }) => Number.isInteger(value) && value >= 0 && value <= 63)
    .reduce((mask, { value }) => mask | (1n << BigInt(value)), 0n)
}

/** A write may change documented bits alone: the others mean something to the firmware, though not to us. */
export function keepsUndocumentedBits(
  value: number,
  currentValue: number | undefined,
  bits: readonly ParameterOption[],
): boolean {
  const undocumented = ~documentedMask(bits)
  const current = currentValue !== undefined && isBitSet(currentValue) ? BigInt(currentValue) : 0n
  return (BigInt(value) & undocumented) === (current & undocumented)
}

export function isBitSet(value: number): boolean {
  return Number.isSafeInteger(value) && value >= 0
}
