// An operation is the record that it takes and the record that it returns, both made from the catalogues:
//   operation(["sessionId", { mode: enumSchema(["resume", "fresh"]) }], "TaskHandle")
import { CONTRACT_INPUT_FIELDS } from "./inputFields"
import { CONTRACT_RESULT_SCHEMAS } from "./results"
import { type FieldSchemas, type RecordSchema, type Schema, strictObjectSchema } from "./schema"

type InputFields = typeof CONTRACT_INPUT_FIELDS
type Results = typeof CONTRACT_RESULT_SCHEMAS

/** A name from the catalogue, or a field with a schema of its own. */
type Field = keyof InputFields | FieldSchemas

type SchemasOf<Fields> = Fields extends readonly [infer First, ...infer Rest]
  ? (First extends keyof InputFields ? Pick<InputFields, First> : First) & SchemasOf<Rest>
  : unknown

export function operation<const Fields extends readonly Field[], Result extends keyof Results>(
  fields: Fields,
  result: Result,
): { readonly input: RecordSchema<SchemasOf<Fields>>; readonly output: Results[Result] } {
  const entries = fields.flatMap<[string, Schema<unknown>]>(field =>
    typeof field === "string" ? [[field, CONTRACT_INPUT_FIELDS[field]]] : Object.entries(field),
  )
  const input = strictObjectSchema(Object.fromEntries(entries)) as RecordSchema<SchemasOf<Fields>>
  return Object.freeze({ input, output: CONTRACT_RESULT_SCHEMAS[result] })
}

/** The operations of one service under their full names, "<service>.<operation>". */
export function service<const Name extends string, Operations extends object>(
  name: Name,
  operations: Operations,
) {
  const entries = Object.entries(operations).map(([key, entry]) => [`${name}.${key}`, entry])
  return Object.fromEntries(entries) as {
    readonly [Key in keyof Operations & string as `${Name}.${Key}`]: Operations[Key]
  }
}
