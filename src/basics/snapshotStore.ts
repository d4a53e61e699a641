// State that nobody can change behind its owner's back. A model keeps what it publishes in a store: readers get
// one frozen record, the same one until something changes, and the owner swaps in changed fields one by one.
import { callSafely } from "./ListenerSet"

export type SnapshotStore<State extends object> = {
  /** The very same record until something changes. */
  readonly getSnapshot: () => Readonly<State>
  /** Calls after each change. Returns what ends it. */
  readonly subscribe: (listener: () => void) => () => void
  /** Sets one field to a frozen copy of the value. The value that it already holds is no change. */
  readonly replace: <Key extends keyof State>(key: Key, value: State[Key]) => void
}

export function createSnapshotStore<State extends object>(initial: State): SnapshotStore<State> {
  const listeners = new Set<() => void>()
  let snapshot: Readonly<State> = freezeClone(initial)
  return Object.freeze({
    getSnapshot: () => snapshot,
    subscribe: (listener: () => void) => {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    replace: <Key extends keyof State>(key: Key, value: State[Key]) => {
      if (Object.is(snapshot[key], value)) return
      snapshot = Object.freeze({ ...snapshot, [key]: freezeClone(value) })
      // Whoever comes or goes meanwhile does so from the next change on.
      for (const listener of [...listeners]) callSafely(listener, undefined)
    },
  })
}

/** A copy that nobody can change, of a value that stays as it is. */
export function freezeClone<Value>(value: Value): Value {
  return deepFreeze(cloneValue(value))
}

/** Freezes the value itself, with everything in it. */
export function deepFreeze<Value>(value: Value): Value {
  // The platform refuses to freeze bytes.
  if (typeof value !== "object" || value === null || ArrayBuffer.isView(value)) return value
  for (const part of Object.values(value)) deepFreeze(part)
  return Object.freeze(value)
}

/** For plain data: records, lists, bytes and single values. Functions are carried, not copied. */
export function cloneValue<Value>(value: Value): Value {
  return cloneAny(value) as Value
}

function cloneAny(value: unknown): unknown {
  if (typeof value !== "object" || value === null) return value
  if (Array.isArray(value)) return value.map(cloneAny)
  if (value instanceof Uint8Array) return value.slice()
  return Object.fromEntries(Object.entries(value).map(([key, part]) => [key, cloneAny(part)]))
}

export type ReadonlySetView<Member> = ReadonlySet<Member>

/** A set that can't grow: of the values as they are now. */
export function readonlySet<Member>(items: Iterable<Member>): ReadonlySetView<Member> {
  const members = new Set(items)
  const view: ReadonlySetView<Member> = Object.freeze({
    size: members.size,
    has: (value: Member) => members.has(value),
    values: () => members.values(),
    keys: () => members.keys(),
    entries: () => members.entries(),
    [Symbol.iterator]: () => members[Symbol.iterator](),
    forEach: (call: (value: Member, key: Member, set: ReadonlySet<Member>) => void, context?: unknown) => {
      for (const member of members) call.call(context, member, member, view)
    },
  })
  return view
}
