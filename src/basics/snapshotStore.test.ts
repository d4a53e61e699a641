import { expect, test, vi } from "vitest"
import { createSnapshotStore, deepFreeze, freezeClone, readonlySet } from "./snapshotStore"

type State = { text: string; size: number; list: string[]; more?: { deep: number[] } | undefined }
const initial = (): State => ({ text: "", size: Number.NaN, list: [] })

test("publishes a new snapshot for each change, and the same one without", () => {
  const store = createSnapshotStore(initial())
  const seen: unknown[] = []
  const note = () => seen.push(store.getSnapshot())
  store.subscribe(note)
  const unsubscribe = store.subscribe(note)
  const before = store.getSnapshot()
  store.replace("text", "")
  store.replace("size", Number.NaN)
  store.replace("list", before.list)
  store.replace("more", undefined)
  expect(seen).toEqual([])
  expect(store.getSnapshot()).toBe(before)
  store.replace("list", [])
  store.replace("more", { deep: [1] })
  expect(seen).toEqual([initial(), { ...initial(), more: { deep: [1] } }])
  unsubscribe()
  store.replace("text", "unheard")
  expect(seen).toHaveLength(2)
})

test("lets nobody change what it published", () => {
  const more = { deep: [1] }
  const store = createSnapshotStore({ ...initial(), more })
  more.deep.push(2)
  expect(store.getSnapshot().more?.deep).toEqual([1])
  expect(() => store.getSnapshot().more?.deep.push(2)).toThrow()
})

test("tells every listener, also behind a broken one", () => {
  vi.spyOn(console, "error").mockImplementation(() => {})
  const store = createSnapshotStore(initial())
  const heard: string[] = []
  const stop = store.subscribe(() => {
    stop()
    stopSecond()
    store.subscribe(() => heard.push("late"))
    throw new Error("A screen is broken.")
  })
  const stopSecond = store.subscribe(() => heard.push("second"))
  store.replace("text", "a")
  expect(heard).toEqual(["second"])
  store.replace("text", "b")
  expect(heard).toEqual(["second", "late"])
})

test("freezes and copies plain data with the functions and bytes in it", () => {
  const action = () => {}
  const source = { action, bytes: Uint8Array.of(1), list: [{ a: 1 }] }
  const copy = freezeClone(source)
  source.bytes[0] = 9
  expect(copy).toEqual({ action, bytes: Uint8Array.of(1), list: [{ a: 1 }] })
  expect(Object.isFrozen(copy.list[0])).toBe(true)
  expect(Object.isFrozen(source)).toBe(false)
  expect(deepFreeze(source)).toBe(source)
})

test("makes sets that can't grow", () => {
  const items = [1, 2, 2, 3]
  const set = readonlySet(items)
  items.push(4)
  const passed: unknown[] = []
  set.forEach((value, key, view) => {
    passed.push([value, key, view === set])
  })
  expect([set.size, set.has(2), set.has(4), "add" in set]).toEqual([3, true, false, false])
  expect([...set]).toEqual([1, 2, 3])
  expect(passed).toEqual([1, 2, 3].map(value => [value, value, true]))
})
