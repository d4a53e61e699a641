/*
 * Gives both readers hand-written hex tables. A well-formed table must come out the same from the
 * strict and the lenient one. For a broken table the strict one must throw, and the lenient one
 * must keep the stated number of entries or, where no number is stated, throw too.
 */
import { expect, test } from "vitest"
import { decodeParamPack, decodeParamPackStrict } from "./paramPack"

/**
 * Trailing or doubled spaces leave empty pieces. Unfiltered, each would parse to NaN, which a
 * Uint8Array stores as an extra 0 byte.
 */
const bytes = (hex: string) =>
  Uint8Array.from(hex.split(" ").filter(Boolean), pair => Number.parseInt(pair, 16))

const HEADER = "1C 67 02 00 02 00 "
/**
 * 03 is a 4-byte integer without a default, 50 keeps 0 characters and adds 6 ("RATE_A"), and 64 00
 * 00 00 is 100.
 */
const RATE_A = "03 50 52 41 54 45 5F 41 64 00 00 00 "
/**
 * 14 is a float with a default, 05 keeps "RATE_" and adds one character (42, "B"), then come 1.5
 * and its default 2.
 */
const RATE_B = "14 05 42 00 00 C0 3F 00 00 00 40 "

test.each([
  ["as it comes", HEADER + RATE_A + RATE_B],
  ["with filler bytes between its entries", `${HEADER}00 00 ${RATE_A}00 ${RATE_B}00`],
])("reads a table %s", (_name, hex) => {
  // A view into a larger buffer, as bytes from a link often are.
  const pack = decodeParamPackStrict(bytes(`FF FF FF ${hex}`).subarray(3))
  expect(pack).toMatchObject({ withDefaults: true, numParams: 2, totalParams: 2 })
  // RATE_A carries no default in its bytes. As the table is one with defaults, its own value 100
  // stands in for it.
  expect(pack.entries).toEqual([
    { name: "RATE_A", value: 100, paramType: 6, nonDefault: false, defaultValue: 100 },
    { name: "RATE_B", value: 1.5, paramType: 9, nonDefault: true, defaultValue: 2 },
  ])
  expect([...pack.nonDefaultParamIds]).toEqual(["RATE_B"])
  expect([...pack.defaultsByParamId]).toEqual([
    ["RATE_A", 100],
    ["RATE_B", 2],
  ])
  expect(decodeParamPack(bytes(hex))).toEqual(pack)
})

// How many entries a lenient reader still finds; none where it fails too.
test.each([
  ["another file", "1D 67 02 00 02 00", "Not a param.pck (bad magic)", undefined],
  ["a part of a table", `1C 67 0A 00 0C 00 ${RATE_A}`, "Invalid param.pck full-table counts", 1],
  ["fewer entries than promised", HEADER + RATE_A, "Incomplete param.pck table", 1],
  ["more entries than promised", `1C 67 01 00 01 00 ${RATE_A}${RATE_B}`, "Extra param.pck entries", 2],
  ["a default on a filler byte", `${HEADER}10 ${RATE_A}`, "Invalid param.pck flags", 1],
  ["a default where none belong", `1B 67 02 00 02 00 ${RATE_A}${RATE_B}`, "Unexpected param.pck default", 2],
  ["an unknown type", `${HEADER}${RATE_A}05 00 41`, "Unknown param.pck type", 1],
  ["a cut value", (HEADER + RATE_A + RATE_B).slice(0, -3), "Truncated param.pck value", 1],
  ["a cut entry", `${HEADER}${RATE_A}03`, "Truncated param.pck entry", 1],
  [
    "a name without its beginning",
    `${HEADER}03 53 52 41 54 45 5F 41 64 00 00 00`,
    "Invalid or duplicate param.pck name",
    1,
  ],
  [
    "a name that comes twice",
    `${HEADER}${RATE_A}03 05 41 64 00 00 00`,
    "Invalid or duplicate param.pck name",
    2,
  ],
  ["a value that is no number", `${HEADER}04 00 41 00 00 C0 7F`, "Non-finite param.pck value", 1],
])("refuses %s", (_name, hex, message, lenientEntries) => {
  expect(() => decodeParamPackStrict(bytes(hex))).toThrow(message)
  // The magic is checked in either mode, so there the lenient reader throws as well. Elsewhere it
  // stops at a cut or unknown entry, but keeps one with a bad name or value and reads on.
  if (lenientEntries === undefined) expect(() => decodeParamPack(bytes(hex))).toThrow(message)
  else expect(decodeParamPack(bytes(hex)).entries).toHaveLength(lenientEntries)
})
