// Data that comes through JSON unchanged. Checking it runs none of its code: a getter is refused, not called.
import { createSchema, failAt } from "./schema"

const MAX_DEPTH = 64

export const plainDataSchema = createSchema((value, path): unknown => {
  checkPlainData(value, path)
  return value
})

export function checkPlainData(value: unknown, path = "$"): void {
  checkValue(value, path, new Set())
}

/** Read by code points, a text shows a surrogate only where it has no partner. */
export const isWellFormedText = (text: string): boolean => !/\p{Surrogate}/u.test(text)

/** `above`: the records and lists on the way down from the root. */
function checkValue(value: unknown, path: string, above: Set<object>): void {
  if (above.size > MAX_DEPTH) refuse(path)
  if (isPlainScalar(value)) return
  if (typeof value !== "object" || value === null || above.has(value)) refuse(path)
  above.add(value)
  if (Array.isArray(value)) checkList(value, path, above)
  else checkRecord(value, path, above)
  above.delete(value)
}

function isPlainScalar(value: unknown): boolean {
  if (typeof value === "string") return isWellFormedText(value)
  if (typeof value === "number") return Number.isFinite(value) && !Object.is(value, -0)
  return value === null || typeof value === "boolean"
}

function checkList(list: readonly unknown[], path: string, above: Set<object>): void {
  // Indices come first among the keys, so "length" stands at this place only when no element is missing.
  const keys = Reflect.ownKeys(list)
  const isDense = keys.length === list.length + 1 && keys.at(-1) === "length"
  if (Object.getPrototypeOf(list) !== Array.prototype || !isDense) refuse(path)
  for (let index = 0; index < list.length; index++) checkMember(list, index, `${path}[${index}]`, above)
}

function checkRecord(record: object, path: string, above: Set<object>): void {
  const prototype = Object.getPrototypeOf(record)
  if (prototype !== Object.prototype && prototype !== null) refuse(path)
  for (const name of Reflect.ownKeys(record)) {
    if (typeof name !== "string") refuse(path)
    const at = `${path}.${name}`
    if (name === "__proto__" || !isWellFormedText(name)) refuse(at)
    checkMember(record, name, at, above)
  }
}

function checkMember(owner: object, key: string | number, path: string, above: Set<object>): void {
  const member = Object.getOwnPropertyDescriptor(owner, key)
  if (!member?.enumerable || !("value" in member)) refuse(path)
  checkValue(member.value, path, above)
}

function refuse(path: string): never {
  failAt(path, "type", "plain finite JSON data; no handles, functions, accessors or cycles")
}
