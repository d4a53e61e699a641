// A schema checks a value from outside and returns a checked copy of it. Checking stops at the first problem,
// and the error tells where that is:
//   const Point = strictObjectSchema({ x: numberSchema(), name: nullableSchema(stringSchema(16)) })
//   type Point = Infer<typeof Point>
//   Point.parse({ x: 1 }) // fails at $.name: a field that holds nothing is null, never absent
import { isRecord } from "../../basics/records"

export type ContractIssue = {
  /** "$" is the value itself; below it, for example, $.target.board.vendorId or $.rows[3]. */
  readonly path: string
  readonly code: "type" | "unknown-field" | "missing" | "range" | "format" | "enum"
  readonly expected: string
}

export class ContractValidationError extends Error {
  override readonly name = "ContractValidationError"
  readonly code = "INVALID_CONTRACT"
  readonly issues: readonly ContractIssue[]

  constructor(issue: ContractIssue) {
    super("Contract validation failed")
    this.issues = [issue]
  }
}

export function failAt(path: string, code: ContractIssue["code"], expected: string): never {
  throw new ContractValidationError({ path, code, expected })
}

export type Schema<Value> = { readonly parse: (value: unknown, path?: string) => Value }

export type Infer<Of> = Of extends Schema<infer Value> ? Value : never

export type FieldSchemas = Readonly<Record<string, Schema<unknown>>>

export type RecordSchema<Fields> = Schema<{ readonly [Name in keyof Fields]: Infer<Fields[Name]> }>

export const createSchema = <Value>(check: (value: unknown, path: string) => Value): Schema<Value> =>
  Object.freeze({ parse: (value: unknown, path = "$") => check(value, path) })

export function stringSchema(maximumLength = 4096, pattern?: RegExp): Schema<string> {
  const wholeText = pattern && new RegExp(`^(?:${pattern.source})$`, pattern.flags.replace(/[gmy]/g, ""))
  return createSchema((value, path) => {
    if (typeof value !== "string") failAt(path, "type", "string")
    if (value.length > maximumLength) failAt(path, "range", `at most ${maximumLength} UTF-16 code units`)
    if (wholeText && !wholeText.test(value)) failAt(path, "format", "documented string syntax")
    return value
  })
}

/** Both bounds are allowed. */
export function numberSchema(
  minimum = -Number.MAX_VALUE,
  maximum = Number.MAX_VALUE,
  integer = false,
): Schema<number> {
  const range = `${integer ? "safe integer " : ""}${minimum}..${maximum}`
  return createSchema((value, path) => {
    if (typeof value !== "number" || !Number.isFinite(value)) failAt(path, "type", "finite number")
    if (value < minimum || value > maximum || (integer && !Number.isSafeInteger(value)))
      failAt(path, "range", range)
    return value
  })
}

export const integerSchema = (minimum: number, maximum: number) => numberSchema(minimum, maximum, true)

export const booleanSchema = (): Schema<boolean> =>
  createSchema((value, path) => (typeof value === "boolean" ? value : failAt(path, "type", "boolean")))

export const literalSchema = <const Value extends string | null>(only: Value): Schema<Value> =>
  createSchema((value, path) => (value === only ? only : failAt(path, "enum", String(only))))

export const enumSchema = <const Text extends string>(texts: readonly Text[]): Schema<Text> =>
  createSchema((value, path) => texts.find(text => text === value) ?? failAt(path, "enum", texts.join(",")))

export const nullableSchema = <Value>(inner: Schema<Value>): Schema<Value | null> =>
  createSchema((value, path) => (value === null ? null : inner.parse(value, path)))

export function listSchema<Value>(element: Schema<Value>, maximumEntries = 65536): Schema<readonly Value[]> {
  return createSchema((value, path) => {
    if (!Array.isArray(value)) failAt(path, "type", "array")
    if (value.length > maximumEntries) failAt(path, "range", `at most ${maximumEntries} entries`)
    // Unlike map(), this does not step over gaps.
    return Array.from(value, (entry, index) => element.parse(entry, `${path}[${index}]`))
  })
}

/** Exactly these fields. Only a record's own fields count, so "constructor" is a name like any other. */
export function strictObjectSchema<Fields extends FieldSchemas>(fields: Fields): RecordSchema<Fields> {
  const declared = new Map(Object.entries(fields))
  return createSchema((value, path) => {
    if (!isRecord(value)) failAt(path, "type", "object")
    for (const name of Object.keys(value))
      if (!declared.has(name)) failAt(`${path}.${name}`, "unknown-field", "declared field")
    const checked: Record<string, unknown> = {}
    for (const [name, schema] of declared) {
      const at = `${path}.${name}`
      if (!Object.hasOwn(value, name)) failAt(at, "missing", "required field (null where allowed)")
      checked[name] = schema.parse(value[name], at)
    }
    return checked as Infer<RecordSchema<Fields>>
  })
}

/** The first variant that accepts. Why the others did not is never told. */
export function unionSchema<Variants extends readonly Schema<unknown>[]>(
  ...variants: Variants
): Schema<Infer<Variants[number]>> {
  return createSchema((value, path) => {
    for (const variant of variants) {
      try {
        return variant.parse(value, path) as Infer<Variants[number]>
      } catch (error) {
        if (!(error instanceof ContractValidationError)) throw error
      }
    }
    return failAt(path, "type", "one documented variant")
  })
}

export function refinedSchema<Value>(
  inner: Schema<Value>,
  holds: (value: Value) => boolean,
  description: string,
): Schema<Value> {
  return createSchema((value, path) => {
    const checked = inner.parse(value, path)
    return holds(checked) ? checked : failAt(path, "format", description)
  })
}

/** Equal in every field. For results of the same schema only: their fields stand in the same order. */
export const sameCheckedValue = <Value>(one: Value, other: Value): boolean =>
  JSON.stringify(one) === JSON.stringify(other)

/** One schema under several names, for a catalogue. */
export const named = <Value, const Name extends string>(schema: Schema<Value>, names: readonly Name[]) =>
  Object.fromEntries(names.map(name => [name, schema])) as Record<Name, Schema<Value>>
