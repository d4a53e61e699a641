/*
 * Checks how ports are listed and how saved names find their way back to them. The listing test
 * goes through the whole of describeDesktopPorts. The others hand plain objects and arrays to the
 * name functions, so they need neither a browser port nor page storage.
 */
import { expect, test } from "vitest"
import type { NativeSerialPortInfo } from "../../../contracts/desktop"
import { describeDesktopPorts } from "./desktopPorts"
import {
  checkSerialName,
  matchSavedSerialNames,
  needsSerialNamePrompt,
  type SavedSerialName,
  upsertSavedSerialName,
  withSerialName,
} from "./serialNames"

test("the likeliest flight controller stands first, and ports count as people do", () => {
  // COM7 has rank 0 for "MAVLink", COM4 and COM12 have rank 1, and COM3 and COM10 have rank 2.
  // Within a rank the digits are compared as numbers, so COM3 comes before COM10.
  const ports: NativeSerialPortInfo[] = [
    { path: "COM10", friendlyName: "USB Serial" },
    { path: "COM3" },
    { path: "COM12", manufacturer: "ArduPilot" },
    { path: "COM4", friendlyName: "ArduPilot ChibiOS (COM4)" },
    { path: "COM7", friendlyName: "Board MAVLink (COM7)" },
  ]
  expect(describeDesktopPorts(ports).map(({ label }) => label)).toEqual([
    "COM7 · Board MAVLink",
    "COM4 · ArduPilot ChibiOS",
    "COM12 · ArduPilot",
    "COM3",
    "COM10 · USB Serial",
  ])
})

const entry = (name: string, signature = "1:2:", id = name): SavedSerialName => ({ id, name, signature })

// Ports are told by their signatures: two ports of the same make have the same one.
test.each<[string, readonly string[], readonly SavedSerialName[], readonly (string | undefined)[]]>([
  ["a port finds its name again", ["1:2:", "3:4:"], [entry("GPS")], ["GPS", undefined]],
  ["twins find none", ["1:2:", "1:2:"], [entry("GPS")], [undefined, undefined]],
  ["two names for one make are too many", ["1:2:"], [entry("GPS"), entry("数传")], [undefined]],
  ["a port without ids is like any other", ["::"], [entry("GPS", "::")], [undefined]],
])("%s", (_name, signatures, saved, names) => {
  // The WeakMap tells ports apart by object, so each signature gets an object of its own, even
  // where two are equal.
  const ports = signatures.map(signature => ({ signature }))
  const portNames = new WeakMap<{ readonly signature: string }, SavedSerialName>()
  matchSavedSerialNames(ports, saved, portNames, ({ signature }) => signature)
  expect(ports.map(port => portNames.get(port)?.name)).toEqual(names)
})

test("a renamed port keeps its id, and a known name is used again", () => {
  const saved = [entry("GPS", "1:2:", "a"), entry("GPS", "3:4:", "b")]
  const rename = (current: SavedSerialName | undefined, name: string) =>
    upsertSavedSerialName(saved, current, name, "1:2:", () => "new").id
  // The entry being renamed gives its id "b". Without one, "GPS" matches only the first entry,
  // because the second has another signature. "数传" matches neither, so newId is called.
  expect([rename(saved[1], "数传"), rename(undefined, "GPS"), rename(undefined, "数传")]).toEqual([
    "b",
    "a",
    "new",
  ])
})

test("the user is asked for a name only where none is known", () => {
  const saved = [entry("GPS")]
  const asks = [
    needsSerialNamePrompt(undefined, saved, "3:4:"),
    needsSerialNamePrompt(undefined, saved, "1:2:"),
    needsSerialNamePrompt(entry("GPS"), [], "1:2:"),
  ]
  expect(asks).toEqual([true, false, false])
})

test("a name has up to 64 characters, and the oldest of more than 100 goes", () => {
  expect(checkSerialName(` ${"x".repeat(64)} `)).toHaveLength(64)
  for (const name of [" ", "x".repeat(65)]) expect(() => checkSerialName(name)).toThrow("1–64 字")
  const full = Array.from({ length: 100 }, (_, index) => entry(`${index}`))
  // With "new" there are 101 entries, and the cut from the front drops "0".
  const kept = withSerialName(full, entry("new")).map(({ name }) => name)
  expect([kept.length, kept[0], kept.at(-1)]).toEqual([100, "1", "new"])
})
