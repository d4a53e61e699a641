/*
 * Builds small logs record by record, opens them with the real parser and compares what the
 * document makes of them: groups, units, time span, parameters, events, tracks, tables and
 * exports. The later tests call the helpers for ranges, CSV and traces directly. TimeUS is written
 * in microseconds, while starts, ends and events are expected in seconds.
 */
import { expect, test } from "vitest"
import { LogBuilder } from "../../../test/support/LogBuilder"
import { formatCsv } from "./formatCsv"
import { type LogDocument, openLogDocument } from "./LogDocument"
import { stableParameterValue } from "./logParameters"
import { resolveLogRange } from "./times"
import { decimateMinMax, decimateSeries, sampleTrace, splitRuns } from "./traces"

const open = (log: LogBuilder): LogDocument => openLogDocument(log.build())
const SECOND = 1_000_000

/** With the records in which a log explains its units. */
function explained(): LogBuilder {
  // UNIT and MULT give a meaning to one character each, and FMTU then names one character per
  // column. With "s-#v" and "F--B", the fourth column of BAT has the unit "v" = V and the
  // multiplier "B" = 0.01.
  return new LogBuilder()
    .define(1, "UNIT", "QbZ", "TimeUS,Id,Label")
    .define(2, "MULT", "Qbd", "TimeUS,Id,Mult")
    .define(3, "FMTU", "QBNN", "TimeUS,FmtType,UnitIds,MultIds")
    .define(4, "MSG", "QZ", "TimeUS,Message")
    .add("UNIT", 0, "v".charCodeAt(0), "V")
    .add("UNIT", 0, "E".charCodeAt(0), "rad/s")
    .add("MULT", 0, "B".charCodeAt(0), Math.fround(0.01))
}

test("splits a message by the column that the log marks as its instance", () => {
  const log = explained()
    .define(10, "BAT", "QBBh", "TimeUS,I,Inst,Volt")
    .add("FMTU", 0, 10, "s-#v", "F--B")
    .add("BAT", 0, 7, 0, 1234)
    .add("BAT", 1, 7, 1, 1250)
    .add("BAT", 2, 7, 0, 1240)
  const { groups } = open(log)
  const batteries = groups.filter(group => group.name === "BAT")
  expect(batteries.map(({ key, count }) => `${key} ${count}`)).toEqual(['["BAT","0"] 2', '["BAT","1"] 1'])
  // The log holds 0.01 in single precision, about 0.00999999978, yet the factor has to be exactly
  // 0.01.
  expect(batteries[0]?.fields.at(-1)).toEqual({ name: "Volt", numeric: true, unit: "V", factor: 0.01 })
})

test("falls back to a well-known instance column in logs that explain nothing", () => {
  const log = new LogBuilder()
    .define(10, "IMU", "QBf", "TimeUS,I,GyrX")
    .add("IMU", 0, 1, 0)
    .add("IMU", 0, 0, 0)
  // Instance 1 is recorded first, but the groups are sorted.
  expect(open(log).groups.map(({ instance }) => instance)).toEqual(["", "0", "1"])
})

// Format "c" already means hundredths, so a multiplier of 0.01 must not be applied a second time:
// 1234 stays 12.34 and does not become 0.1234. An "h" has no scale of its own and needs the
// multiplier.
test.each([
  ["a scaled field keeps its scale", "c", "B", 1234, 12.34],
  ["a plain field gets the multiplier", "h", "B", 1234, 12.34],
  ["a scaled field that is to show the stored number", "c", "0", 1234, 1234],
])("%s", (_name, format, multiplier, stored, shown) => {
  const log = explained().define(10, "X", `Q${format}`, "TimeUS,V").add("FMTU", 0, 10, "sv", `F${multiplier}`)
  const document = open(log.add("X", 0, stored))
  expect(document.series('["X",""]', "V", { start: 0, end: 1 }).maximum).toBeCloseTo(shown, 9)
})

// The unit of PIDA depends on the firmware. A log that names both versions has no single right
// unit, so it falls back to a neutral label.
test.each([
  ["PIDA", "Tar", ["4.6.3"], "cm/s²"],
  ["PIDA", "Tar", ["4.7.0"], "m/s²"],
  ["PIDA", "Tar", ["4.6.3", "4.7.0"], "记录值"],
  ["PIDR", "Tar", ["4.6.3"], "deg/s"],
  ["CTUN", "ThO", ["4.6.3"], "%/100"],
])("knows the unit of %s.%s in firmware %j", (message, field, versions, unit) => {
  const log = explained().define(10, message, "Qf", `TimeUS,${field}`).add(message, 0, 1)
  for (const version of versions) log.add("MSG", 0, `ArduCopter V${version} (abc)`)
  expect(open(log).groups.find(({ name }) => name === message)?.fields[1]?.unit).toBe(unit)
})

/**
 * Added to the receiver's TimeMS, it puts those times days away from the 10 to 13 s of the other
 * records.
 */
const WEEK_MS = 302_400_000

// In the first case only the last GPS time is damaged. In the second, TimeMS is the satellites'
// clock and column T holds the log's own.
test.each<[string, string, (ms: number) => readonly (number | bigint)[]]>([
  ["a single damaged time", "TimeUS", ms => [ms === 13_000 ? 2n ** 60n : ms * 1000]],
  ["the satellites' time in logs of Copter 3.1", "TimeMS,Week,T", ms => [WEEK_MS + ms, 1800, ms]],
])("%s does not stretch the log", (_name, columns, values) => {
  const log = new LogBuilder()
    .define(10, "ATT", "IB", "TimeMS,A")
    .define(11, "GPS", "QQQ".slice(0, columns.split(",").length), columns)
  for (const ms of [10_000, 11_000, 12_000, 13_000]) log.add("ATT", ms, 1).add("GPS", ...values(ms))
  const { start, end } = open(log)
  expect([start, end]).toEqual([10, 13])
})

test.each([150_000, 500])(
  "a few damaged times among %i do not stretch the log, but a short burst belongs to it",
  count => {
    const log = new LogBuilder().define(10, "ATT", "QB", "TimeUS,A")
    // Spreads its records at the pace of `count` records in 15 s, so the long burst ends just
    // short of 215 s; hence the rounding below.
    const burst = (second: number, records: number) => {
      for (let index = 0; index < records; index++)
        log.add("ATT", second * SECOND + (index * 15 * SECOND) / count, 1)
    }
    // Ten records are few beside 150,000, yet they lie close together and so count as part of the
    // log. The single records at 40 s and 4000 s have no neighbours and are left out.
    burst(100, 10)
    burst(200, count)
    burst(40, 1)
    burst(4000, 1)
    const { start, end } = open(log)
    expect([start, Math.round(end)]).toEqual([100, 215])
  },
)

test("follows a parameter through the log", () => {
  const log = new LogBuilder().define(10, "PARM", "QNff", "TimeUS,Name,Value,Default")
  // Repeating 10 is no change; going to 12 and back makes two.
  for (const value of [10, 10, 12, 10]) log.add("PARM", 0, "B_GAIN", value, 11)
  log
    .add("PARM", 0, "BATT2_AMP", 1, Number.NaN)
    .add("PARM", 0, "BATT_AMP", -2, 0)
    .add("PARM", 0, "X,1\n", 3, 0)
  const document = open(log)
  expect(document.parameters.find(({ name }) => name === "B_GAIN")).toEqual({
    name: "B_GAIN",
    value: 10,
    defaultValue: 11,
    changes: 2,
  })
  // BATT_AMP comes before BATT2_AMP, though plain character order would put "2" before "_". The
  // name with a comma and a line break is left out, since it would break the lines of the file.
  expect(document.exportParameters()).toBe("B_GAIN,10\r\nBATT_AMP,-2\r\nBATT2_AMP,1")
  // B_GAIN ends at the value it began with but was different in between, so it has no stable
  // value.
  expect([
    stableParameterValue(document.log, "B_GAIN"),
    stableParameterValue(document.log, "BATT_AMP"),
  ]).toEqual([undefined, -2])
})

// Single precision stores 0.2 as about 0.200000003, and the reader should see 0.2. Shortening must
// not go too far: 16,777,218 keeps all its digits. "c" and "L" are scaled, so 35 becomes 0.35 and
// 1,490,078,125 becomes 149.0078125.
test("tables and exports hold the numbers that the vehicle meant", () => {
  const document = open(
    new LogBuilder()
      .define(10, "PARM", "QNff", "TimeUS,Name,Value,Default")
      .define(11, "X", "QfcLf", "TimeUS,Gain,Angle,Lng,Id")
      .add("PARM", 0, "GAIN", 0.2, 0.135)
      .add("X", 0, 0.2, 35, 1_490_078_125, 16_777_218),
  )
  expect(document.parameters).toEqual([{ name: "GAIN", value: 0.2, defaultValue: 0.135, changes: 0 }])
  expect(document.exportParameters()).toBe("GAIN,0.2")
  expect(document.table(document.groups.at(-1)?.key ?? "").rows).toEqual([
    [0, 0.2, 0.35, 149.0078125, 16_777_218],
  ])
})

test("lists events by time, and those without one first", () => {
  const log = new LogBuilder()
    .define(10, "MSG", "QZ", "TimeUS,Message")
    .define(11, "MODE", "QMBB", "TimeUS,Mode,ModeNum,Rsn")
    .define(12, "EV", "B", "Id")
    .add("MSG", 5 * SECOND, "Arming motors")
    .add("MODE", 3 * SECOND, 4, 4, 2)
    .add("EV", 10)
  // The log starts with the MODE record at 3 s, so the message at 5 s has time 2. EV has no time
  // column.
  expect(open(log).events).toEqual([
    { time: null, type: "EV", text: "Id: 10" },
    { time: 0, type: "MODE", text: "Mode: 4 · ModeNum: 4 · Rsn: 2" },
    { time: 2, type: "MSG", text: "Message: Arming motors" },
  ])
})

test("a track holds only places with a real fix", () => {
  const log = new LogBuilder().define(10, "GPS", "QBLLf", "TimeUS,Status,Lat,Lng,Alt")
  const place = [39_900_000, 116_300_000, 50] as const
  // The first record has too low a status, the second has status 3 but lies at 0, 0. Only the
  // third is a place.
  log
    .add("GPS", 0, 2, ...place)
    .add("GPS", 0, 3, 0, 0, 50)
    .add("GPS", SECOND, 3, ...place)
  expect(open(log).tracks).toEqual([
    {
      instance: "GPS",
      points: [{ time: 1, lat: expect.closeTo(3.99, 9), lon: expect.closeTo(11.63, 9), alt: 50 }],
    },
  ])
})

test("pages through a table, counts its range and exports it", () => {
  const log = new LogBuilder().define(10, "X", "QB", "TimeUS,V")
  for (let second = 0; second < 300; second++) log.add("X", second * SECOND, second % 100)
  const document = open(log)
  const key = '["X",""]'
  const ask = (offset: number, limit: number) => document.table(key, offset, limit, { start: 10, end: 290 })
  // Both ends of the range count, which makes 290 - 10 + 1 = 281 rows. A negative offset starts at
  // the first row, a limit of 1000 is cut to 200, and offset 280 leaves one row.
  expect([ask(-5, 1).rows, ask(-5, 1000).rows.length, ask(280, 100).rows.length, ask(0, 1).total]).toEqual([
    [[10 * SECOND, 10]],
    200,
    1,
    281,
  ])
  expect(document.exportTable(key, { start: 1, end: 2 })).toBe(
    '"TimeUS","V"\r\n"1000000","1"\r\n"2000000","2"',
  )
  // A bare name is no key; the key also holds the instance, even when that is empty.
  expect(() => document.table("X")).toThrow("日志消息类型不存在。")
  expect(() => document.series(key, "constructor", { start: 0, end: 1 })).toThrow("该字段不含数值数据。")
})

test("refuses a log that holds nothing but formats", () => {
  expect(() => open(new LogBuilder().define(10, "X", "B", "A"))).toThrow("未找到可解析的 DataFlash 数据")
  expect(() => openLogDocument("")).toThrow("未找到可解析的 DataFlash 数据")
})

// Ranges count from the log's start and come back on its own clock, here 50 s later. An end may
// pass the log's by 0.001 s and is then kept, not cut.
test.each([
  [
    { start: 0, end: 100.001 },
    { start: 50, end: 150.001 },
  ],
  [{ start: 0, end: 100.002 }, "分析区间超出日志时长。"],
  [{ start: -1, end: 5 }, "分析区间超出日志时长。"],
  [{ start: 5, end: 5 }, "请选择有效的起止时间，结束时间须大于开始时间。"],
])("a range %j of a log of 100 s", (range, expected) => {
  const resolve = () => resolveLogRange({ start: 50, end: 150 }, range)
  if (typeof expected === "string") expect(resolve).toThrow(expected)
  else expect(resolve()).toEqual(expected)
})

// Text that begins with "=" or "-" gets an apostrophe, so a spreadsheet shows it and does not
// compute it. The number -2 stays as it is, but -Infinity is treated like text.
test("no cell can become a formula", () => {
  const cells = ["=1+1", "-x", -2, Number.NEGATIVE_INFINITY, [1, 2], 'a "b"', undefined]
  expect(formatCsv([cells])).toBe(`"'=1+1","'-x","-2","'-Infinity","[1,2]","a ""b""",""`)
})

test("thinning keeps both ends and every spike", () => {
  const time = Float64Array.from({ length: 10_000 }, (_, index) => index)
  const value = time.map(index => (index === 4321 ? 99 : index === 8765 ? -99 : 0))
  for (const thinned of [decimateSeries({ time, value }, 100), decimateMinMax({ time, value }, 100)]) {
    // The target of 100 and room for both ends.
    expect(thinned.length).toBeLessThanOrEqual(102)
    expect(thinned).toEqual(
      expect.arrayContaining([
        [0, 0],
        [4321, 99],
        [8765, -99],
        [9999, 0],
      ]),
    )
  }
})

test("a trace is read between points, but not across a gap", () => {
  const trace = { time: Float64Array.of(0, 1, 5), value: Float64Array.of(2, 4, 8) }
  // 0.5 lies halfway between 2 and 4. 3 lies in the gap from 1 to 5, and 6 after the last point.
  expect([0, 0.5, 3, 6].map(at => sampleTrace(trace, at))).toEqual([2, 3, undefined, undefined])
})

test("parts points where a step is much longer or shorter than usual", () => {
  // The steps are 1, 1.1, 1.2, 1 and 0.7 against a usual 1. A step of 1.1 still passes; 1.2 and
  // 0.7 start a new run.
  const times = Float64Array.of(0, 1, 2.1, 3.3, 4.3, 5)
  const runs = splitRuns(times, 1).map(([start, end]) => [...times.subarray(start, end)])
  expect(runs).toEqual([[0, 1, 2.1], [3.3, 4.3], [5]])
  expect(splitRuns(new Float64Array(0), 1)).toEqual([])
})
