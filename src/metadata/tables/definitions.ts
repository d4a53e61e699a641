// Parameter definitions are written as rows of a table: id, label, what applies to it, description.
import type { ParameterDefinition, ParameterOption } from "../../contracts/profiles"
import { type NameTable, optionsFromTable } from "./nameTable"

export type DefinitionFields = {
  readonly unit?: string
  /** Both ends are allowed values. One number alone is a lower limit. */
  readonly range?: readonly [minimum: number, maximum?: number]
  readonly step?: number
  readonly names?: NameTable
  readonly options?: readonly ParameterOption[]
  /** The names are those of bits. */
  readonly bits?: true
  readonly reboot?: true
  readonly notes?: readonly string[]
  readonly visibleWhen?: NonNullable<ParameterDefinition["visibleWhen"]>
  readonly enableGate?: true
}

export type DefinitionRow = readonly [
  id: string,
  label: string,
  fields: DefinitionFields,
  description: string,
]

export type Definitions = Readonly<Record<string, ParameterDefinition>>

/** The definitions of one category. What all rows share is written once; a row's own fields win. */
export function definitions(
  category: string,
  rows: readonly DefinitionRow[],
  shared: DefinitionFields = {},
): Definitions {
  return Object.fromEntries(
    rows.map(([id, label, fields, description]) => [
      id,
      { id, label, description, category, ...definitionFields({ ...shared, ...fields }) },
    ]),
  )
}

// A field that does not apply must be a missing key: later overrides are laid over whole records.
function definitionFields(fields: DefinitionFields): Partial<ParameterDefinition> {
  const { unit, range, step, names, bits, reboot, notes, visibleWhen, enableGate } = fields
  const [minimum, maximum] = range ?? []
  const options = names ? optionsFromTable(names) : fields.options
  return {
    ...(unit !== undefined && { unit }),
    ...(minimum !== undefined && { minimum }),
    ...(maximum !== undefined && { maximum }),
    ...(step !== undefined && { step }),
    ...(options && { options }),
    ...(bits && { bitmask: true }),
    ...(reboot && { rebootRequired: true }),
    ...(notes && { notes }),
    ...(visibleWhen && { visibleWhen }),
    ...(enableGate && { enableGate: true }),
  }
}
