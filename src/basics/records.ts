// Plain records and lists: telling them from other values, comparing and tidying them.

/** For values from outside. A list is no record. */
export function isRecord(value: unknown): value is Readonly<Record<string, unknown>> {
  return typeof value === "object" && value !== null && !Array.isArray(value)
}

/** For names from outside: "constructor" is a key of every record, and no entry of any. */
export const entryOf = <T>(record: Readonly<Record<string, T>>, name: string): T | undefined =>
  Object.hasOwn(record, name) ? record[name] : undefined

/** Whether both hold the very same things, so that whatever was made of the one serves for the other. */
export const sameItems = (one: readonly unknown[] | undefined, other: readonly unknown[]): boolean =>
  one?.length === other.length && other.every((item, index) => item === one[index])

// A field that does not apply is a missing key. This drops the keys that turned out to have no value, and keeps
// the order of the others.

type Present<T> = { [K in keyof T as undefined extends T[K] ? never : K]: T[K] } & {
  [K in keyof T as undefined extends T[K] ? K : never]?: Exclude<T[K], undefined>
}

export function withoutUndefined<T extends object>(record: T): Present<T> {
  // Asked for each of a table's parameters, where lists of entries would cost a display frame.
  const present: Record<string, unknown> = {}
  for (const name in record) if (record[name] !== undefined) present[name] = record[name]
  return present as Present<T>
}
