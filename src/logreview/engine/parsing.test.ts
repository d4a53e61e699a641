/*
 * Checks both log parsers from the outside: each case builds a small log in memory, parses it and
 * compares the records as words, together with the count of skipped bytes. Binary logs come from
 * LogBuilder, which puts definitions, records and raw bytes one after the other, so the order of
 * its calls is the order in the stream. Text logs are plain strings behind a format line. The last
 * test follows the progress reports of both parsers.
 */
import { expect, test } from "vitest"
import { LogBuilder } from "../../../test/support/LogBuilder"
import { type ParsedLog, recordsOf } from "./ParsedLog"
import { parseDataFlashBinary } from "./parseDataFlashBinary"
import { parseDataFlashText } from "./parseDataFlashText"

/**
 * A function rather than a shared builder, because the cases go on adding to what they get.
 */
const parameters = () => new LogBuilder().define(10, "PARM", "QNf", "TimeUS,Name,Value")

/** Every record as "FIELD=value" words. */
function written(log: ParsedLog, name: string): readonly string[] {
  // Goes through the names that the records themselves report, so a wrong, missing or additional
  // field shows up in the words as well as a wrong value.
  const records = recordsOf(log, name)
  return Array.from({ length: records.count }, (_, index) =>
    records.fieldNames.map(field => `${field}=${records.values(field)(index)}`).join(" "),
  )
}

// Each row holds a title, the log, the expected PARM records and the bytes that belong to no
// record. A cut-off end counts too: the five bytes of the unfinished record are never stepped
// over, but added as the rest when the loop stops.
test.each<[string, LogBuilder, string[], number]>([
  [
    "reads a record by its format",
    parameters().add("PARM", 5, "RATE", 1.5),
    ["TimeUS=5 Name=RATE Value=1.5"],
    0,
  ],
  [
    "passes over what a record has beyond its fields",
    new LogBuilder().define(10, "PARM", "B", "A", 8).add("PARM", 1).add("PARM", 2),
    ["A=1", "A=2"],
    0,
  ],
  [
    "goes on behind stray bytes",
    parameters().raw(1, 0xa3, 2).add("PARM", 5, "A", 1),
    ["TimeUS=5 Name=A Value=1"],
    3,
  ],
  [
    "takes nothing for a record whose second sync byte is wrong",
    parameters().raw(0xa3, 0x94, 10).add("PARM", 5, "A", 1),
    ["TimeUS=5 Name=A Value=1"],
    3,
  ],
  [
    "finds a record inside the bytes of one that nobody defined",
    parameters().raw(0xa3, 0x95, 99).add("PARM", 5, "A", 1),
    ["TimeUS=5 Name=A Value=1"],
    3,
  ],
  [
    "counts the whole rest when the last record is cut off",
    parameters().add("PARM", 5, "A", 1).raw(0xa3, 0x95, 10, 0, 0),
    ["TimeUS=5 Name=A Value=1"],
    5,
  ],
  [
    "drops a record whose end was lost, and finds the one behind it",
    parameters()
      .add("PARM", 5, "A", 1)
      .raw(0xa3, 0x95, 10, 6, 0, 0, 0)
      .add("PARM", 7, "C", 3)
      .add("PARM", 8, "D", 4),
    ["TimeUS=5 Name=A Value=1", "TimeUS=7 Name=C Value=3", "TimeUS=8 Name=D Value=4"],
    7,
  ],
  [
    "refuses a format with an unknown character",
    new LogBuilder().define(10, "PARM", "Bx", "A,B", 5).raw(0xa3, 0x95, 10, 1, 1),
    [],
    5,
  ],
  [
    "refuses a format whose fields do not fit",
    new LogBuilder().define(10, "PARM", "Q", "A", 6).raw(0xa3, 0x95, 10, 1, 1, 1),
    [],
    6,
  ],
  [
    "names fields beyond the columns by their position",
    new LogBuilder().define(10, "PARM", "BBB", "A").add("PARM", 1, 2, 3),
    ["A=1 f1=2 f2=3"],
    0,
  ],
  [
    "takes columns of any name",
    new LogBuilder().define(10, "PARM", "BBB", "name,constructor,__proto__").add("PARM", 1, 2, 3),
    ["name=1 constructor=2 __proto__=3"],
    0,
  ],
])("binary: %s", (_name, builder, records, skipped) => {
  const log = parseDataFlashBinary(builder.build())
  expect(written(log, "PARM")).toEqual(records)
  expect(log.skippedBytes).toBe(skipped)
})

test("binary: a format holds only for the records after it", () => {
  const log = new LogBuilder()
    .define(10, "ATT", "BB", "A,B")
    .add("ATT", 1, 2)
    .define(10, "ATT", "H", "B")
    .add("ATT", 700)
  const records = recordsOf(parseDataFlashBinary(log.build()), "ATT")
  // The second format has no A, so its record answers undefined instead of reading a byte at the
  // old place.
  expect([records.values("A")(0), records.values("A")(1)]).toEqual([1, undefined])
  // B moves from the second byte to the start and grows to two bytes. 700 does not fit into one
  // byte, so it can only come out right through the new layout.
  expect([...records.column("B")]).toEqual([2, 700])
  expect([...records.where(index => index === 1).column("B")]).toEqual([700])
})

// Some expected values hang on the exact arithmetic: 35 * 0.01 gives 0.35000000000000003, while 35
// / 100 would give 0.35. 2^53 + 3 lies halfway between two doubles and goes to the even one, 2^53
// + 4. The byte 0x9c is 156, which is -100 when signed.
test.each<[string, string, number | bigint | string, unknown]>([
  ["a scaled value by multiplying", "c", 35, 0.35000000000000003],
  ["a latitude", "L", -338_688_000, -33.8688],
  ["a flight mode as a signed number", "M", 0x9c, -100],
  ["a large time as the nearest number", "Q", 2n ** 53n + 3n, 9007199254740996],
  ["a negative long number", "q", -5n, -5],
  ["a float of two bytes", "g", 0x3555, 0.333251953125],
  ["a text that fills its field", "n", "ABCD", "ABCD"],
])("binary: reads %s", (_name, format, stored, expected) => {
  const log = parseDataFlashBinary(new LogBuilder().define(10, "X", format, "A").add("X", stored).build())
  expect(recordsOf(log, "X").values("A")(0)).toBe(expected)
})

test("binary: bytes above ASCII are windows-1252", () => {
  // 0x80 tells windows-1252 from Latin-1, 0x81 has no character of its own and stays U+0081, and
  // the closing zero ends the text.
  const log = new LogBuilder().define(10, "X", "n", "A").raw(0xa3, 0x95, 10, 0x80, 0x81, 0xe9, 0)
  expect(written(parseDataFlashBinary(log.build()), "X")).toEqual(["A=€\u0081é"])
})

// The last number counts the characters of the refused lines without their line ends, so "X,5,1"
// costs 5.
test.each<[string, string, string[], number]>([
  ["reads values in column order", "X, 5, 1.5, up", ["T=5 V=1.5 W=up"], 0],
  ["keeps commas of a closing text, each with one blank", "X,5,1,a,b,  c", ["T=5 V=1 W=a, b, c"], 0],
  ["passes over comments and empty lines", "# X,5\r\n\r\nX,0x10,-1e2,up\r\n", ["T=16 V=-100 W=up"], 0],
  [
    "keeps a record whose number is none",
    "X,5,NaN,up\nX,6,-nan,down",
    ["T=5 V=NaN W=up", "T=6 V=NaN W=down"],
    0,
  ],
  ["refuses a line with a text for a number", "X,5,1.5.2,up", [], 12],
  ["refuses a line with a value too few", "X,5,1", [], 5],
  ["refuses a line with a blank number", "X,5, ,up", [], 8],
  ["refuses a line whose message nobody defined", "Y,5,1,up", [], 8],
])("text: %s", (_name, lines, records, skipped) => {
  const log = parseDataFlashText(`FMT, 10, 0, X, QfZ, T, V, W\n${lines}`)
  expect(written(log, "X")).toEqual(records)
  expect(log.skippedBytes).toBe(skipped)
})

test.each([
  ["[1, -2, 3]", ["A=1,-2,3 B=7"]],
  ["[1, NaN]", []],
  ["[1, [2]]", []],
])("text: takes %s as a list only when all of it are numbers", (list, records) => {
  // B stands behind the list to show that commas inside the brackets do not shift the later
  // columns.
  expect(written(parseDataFlashText(`FMT,10,0,X,aB,A,B\nX,${list},7`), "X")).toEqual(records)
})

test("text: a flight mode may be a number or a name", () => {
  const log = parseDataFlashText("FMT,10,0,MODE,QMB,T,Mode,Num\nMODE,1,Loiter,5\nMODE,2,9,9")
  expect(written(log, "MODE")).toEqual(["T=1 Mode=Loiter Num=5", "T=2 Mode=9 Num=9"])
  // As a column the mode must be numeric, so the name turns into NaN there, while values() above
  // still gives it as written.
  expect([...recordsOf(log, "MODE").column("Mode")]).toEqual([Number.NaN, 9])
})

test("both tell how far they are, and end with everything", () => {
  // Zeros never form a sync pair, so the parser advances byte by byte and reports at the first
  // place at or behind each step.
  const bytes = new Uint8Array(2_500_000)
  const reports: string[] = []
  parseDataFlashBinary(bytes, (done, total) => reports.push(`${done}/${total}`))
  parseDataFlashText("#\n#\n", (done, total) => reports.push(`${done}/${total}`))
  // The text is far shorter than one step: its first line reports 2 of 4, the second stays silent,
  // and the end is reported once more.
  expect(reports.join(" ")).toBe("0/2500000 1048576/2500000 2097152/2500000 2500000/2500000 2/4 4/4")
})
