/*
 * Small logs made in memory are opened as real documents and run through the check machinery, from
 * the armed intervals up to a whole report. Most tests go the same way: flight() turns a few
 * samples into a LogDocument, an AnalysisContext narrows it to a selection, and the signals,
 * episodes or outcomes that come out are compared with numbers worked out by hand. The tests of
 * the run put their own short list of checks in place of the catalogue, so that a failure, a
 * duplicate and an overlong evidence list can be staged at will. The last ones look parameters up
 * in the workbook, which has to be loaded first.
 */
import { beforeAll, expect, test } from "vitest"
import { LogBuilder } from "../../../test/support/LogBuilder"
import { loadWorkbookFromDisk } from "../../../test/support/workbook"
import type { AutoCheckOptions, CheckOutcome } from "../../contracts/logChecks"
import { type LogDocument, openLogDocument } from "../engine/LogDocument"
import { AnalysisContext } from "./AnalysisContext"
import { AUTOMATIC_CHECK_IDS } from "./catalogue"
import { defineCheck, formatCheckNumber, makeOutcome } from "./checkDefinition"
import { checkSignals, counterIncreaseCheck, thresholdCheck } from "./commonChecks"
import { counterSteps, findEpisodes } from "./episodes"
import { plainEvidence, rangeEvidence } from "./evidence"
import { workbookDefinitionsForLog } from "./parameterReference"
import { runAutomaticChecks } from "./runAutomaticChecks"
import { unitFactor } from "./signalUnits"
import { LOG_CHECK_WORKBOOK_EXCERPT } from "./workbookExcerpt"

// Vitest waits for the promise of a hook before it starts a test. The tables of test.each and the
// constants below are built earlier, while the module loads, so they must not need the workbook.
beforeAll(loadWorkbookFromDisk)

type Samples = readonly (readonly [second: number, value: number])[]

/** A log from 0 to 100 s with these arm states and these values of BAT[0].Volt. */
function flight({
  arm = [],
  ev = [],
  volts = [],
}: {
  /**
   * Pairs of second and ArmState, where 1 is armed and 0 disarmed.
   */
  arm?: Samples
  /**
   * Pairs of second and event id. In the table below, 10 begins an armed interval and 11 tells
   * that there is none.
   */
  ev?: Samples
  volts?: Samples
}): LogDocument {
  // TimeUS counts microseconds, hence the factor of 1e6 on all times given in seconds.
  const log = new LogBuilder()
    .define(1, "MSG", "QZ", "TimeUS,Message")
    .define(2, "ARM", "QB", "TimeUS,ArmState")
    .define(3, "EV", "QB", "TimeUS,Id")
    .define(4, "BAT", "QBf", "TimeUS,Inst,Volt")
    .define(5, "PARM", "QNf", "TimeUS,Name,Value")
  // These two messages pin the log to 0–100 s whatever samples are given, so seconds in a table
  // are also seconds since the log's start. The banner names vehicle and version.
  log.add("MSG", 0, "ArduCopter V4.6.3 (abc)").add("MSG", 100e6, "end")
  for (const [second, state] of arm) log.add("ARM", second * 1e6, state)
  for (const [second, id] of ev) log.add("EV", second * 1e6, id)
  // Q holds whole numbers, and a fraction of a second times 1e6 may miss one by a rounding error.
  for (const [second, value] of volts) log.add("BAT", Math.round(second * 1e6), 0, value)
  return openLogDocument(log.build())
}

// ---- What counts as flight

const WHOLE = { start: 0, end: 100 }

// Each row gives a log, a selection, and the scope as text: its mode, then its intervals. A bare
// "armed" means that the states are known but none of the selection was flown. "unknown" means
// that they cannot be told, as when the first state comes at 10 s but the selection begins at 0. A
// repeated armed state opens a new interval, hence 0-30 30-50 and not 0-50.
test.each<[string, Parameters<typeof flight>[0], [number, number], string]>([
  ["no arm state at all", {}, [0, 100], "unknown"],
  [
    "armed until the end",
    {
      arm: [
        [5, 0],
        [20, 1],
      ],
    },
    [0, 100],
    "armed 20-100",
  ],
  [
    "armed beyond the selection",
    {
      arm: [
        [5, 0],
        [20, 1],
      ],
    },
    [0, 80],
    "armed 20-80",
  ],
  ["disarmed all the time", { arm: [[0, 0]] }, [10, 60], "armed"],
  ["first heard of after the start", { arm: [[10, 0]] }, [0, 60], "unknown"],
  [
    "two states in a row",
    {
      arm: [
        [0, 1],
        [30, 1],
        [50, 0],
      ],
    },
    [0, 100],
    "armed 0-30 30-50",
  ],
  [
    "times that go back",
    {
      arm: [
        [20, 1],
        [5, 0],
      ],
    },
    [0, 100],
    "unknown",
  ],
  [
    "events serve without arm records",
    {
      ev: [
        [0, 11],
        [10, 10],
      ],
    },
    [0, 100],
    "armed 10-100",
  ],
  ["and not beside them", { arm: [[0, 0]], ev: [[10, 10]] }, [0, 100], "armed"],
])("flight time with %s", (_name, log, [start, end], expected) => {
  const { scope } = new AnalysisContext(flight(log), { start, end })
  expect([scope.mode, ...scope.armed.map(each => `${each.start}-${each.end}`)].join(" ")).toBe(expected)
})

test("the end of an interval belongs to it only when the log ends armed", () => {
  const document = flight({
    arm: [
      [0, 0],
      [20, 1],
    ],
  })
  // Nothing follows the last record of a log, so a sample at exactly 100 s would otherwise be
  // lost.
  expect(new AnalysisContext(document, WHOLE).intervalIndex(100, true)).toBe(0)
  // Here the selection cuts the flight at 80 s while it goes on, and the end stays outside.
  expect(new AnalysisContext(document, { start: 0, end: 80 }).intervalIndex(80, true)).toBe(-1)
})

// ---- Signals

test("a signal skips what is out of scope, and marks the break", () => {
  // Armed 0–10 and 20–100 s: the record at 15 s is out of scope, the one at 2 s in scope without a
  // value.
  const document = flight({
    arm: [
      [0, 1],
      [10, 0],
      [20, 1],
    ],
    volts: [
      [1, 12],
      [2, Number.NaN],
      [3, 11],
      [15, 9],
      [21, 10],
    ],
  })
  const context = new AnalysisContext(document, WHOLE)
  const [signal] = checkSignals(context, ["BAT"], ["Volt"], "V")
  // Only the NaN counts as missing; the 9 V at 15 s does not, being out of scope.
  expect(signal?.missing).toBe(1)
  expect([...(signal?.points.v ?? [])]).toEqual([12, 11, 10])
  expect([...(signal?.points.interval ?? [])]).toEqual([0, 0, 1])
  // Both kinds of gap mark the next point: the NaN the one at 3 s, the disarmed record the one at
  // 21 s.
  expect([...(signal?.points.breakBefore ?? [])]).toEqual([0, 1, 1])
  // The very same object comes back, so a signal is worked out once per context and must not be
  // changed by those who get it.
  expect(signal && context.signal(signal.stream, "Volt", "V", true)).toBe(signal)
  expect(signal && rangeEvidence(signal)[0]).toMatchObject({
    signal: "BAT[0].Volt",
    value: "最小 10 · 平均 11 · 最大 12",
  })
})

test("a signal says why it has no points", () => {
  const backwards = new AnalysisContext(
    flight({
      volts: [
        [5, 12],
        [4, 12],
      ],
    }),
    WHOLE,
  )
  const [stream] = backwards.list(["BAT"])
  // The absent field is named although the times go back as well: that reason comes first.
  expect(stream && backwards.signal(stream, "Curr", "A").reason).toBe("缺少 BAT[0].Curr")
  expect(stream && backwards.signal(stream, "Volt", "V").reason).toBe("BAT[0] 时间戳倒序，不能确定区间归属")
})

test.each([
  ["rad", "deg", 180 / Math.PI],
  ["\u03bcT", "mG", 10],
  ["m/s/s", "m/s^2", 1],
  ["satellites", "1", 1],
  ["记录值", "V", 1],
  ["A", "V", undefined],
])("%s asked for in %s", (logged, wanted, factor) => {
  // Logged values are multiplied by the factor, so 1 μT becomes 10 mG. Units that cannot be
  // converted give undefined, not 1.
  expect(unitFactor(logged, wanted)).toBe(factor)
})

// ---- Episodes and counters

const points = (t: readonly number[], v: readonly number[], breaks: readonly number[] = []) => ({
  t: Float64Array.from(t),
  v: Float64Array.from(v),
  interval: new Int32Array(t.length),
  breakBefore: Uint8Array.from(t, (_, index) => (breaks.includes(index) ? 1 : 0)),
})

test("an episode ends with a silence of three steps, and peaks furthest from 0", () => {
  // The usual step is 0.1 s. From 0.3 to 0.7 s is four steps of silence, which splits the episode
  // although the condition accepts every sample.
  const times = [0, 0.1, 0.2, 0.3, 0.7, 0.8, 0.9]
  const found = findEpisodes(points(times, [3, -5, 4, 1, 1, 1, 1]), () => true)
  expect(found.map(({ start, end, samples, peak }) => [start, end, samples, peak])).toEqual([
    [0, 0.3, 4, -5],
    [0.7, 0.9, 3, 1],
  ])
})

test("a counter counts its rises, but none across a break", () => {
  // 0→2 adds 2, 2→2 nothing, 2→1 is a reset that adds nothing, and 1→4 adds 3: 5 in all.
  expect(counterSteps(points([0, 1, 2, 3, 4], [0, 2, 2, 1, 4]))).toMatchObject({ total: 5, resets: 1 })
  expect(counterSteps(points([0, 1], [0, 2], [1])).total).toBe(0)
})

test.each([
  [3, "3"],
  [0.0625, "0.063"],
  [-0.0004, "0"],
  [Number.NaN, "—"],
])("writes %d as %s", (value, text) => {
  // Three decimals at most, without trailing zeros, and a tiny negative number does not become
  // "-0".
  expect(formatCheckNumber(value)).toBe(text)
})

test("only complete data can pass", () => {
  const context = new AnalysisContext(
    flight({
      volts: [
        [1, 12],
        [2, 12.1],
        [3, 12],
      ],
    }),
    WHOLE,
  )
  // Of 12, 12.1 and 12 V only the middle one exceeds 12.05, which makes one episode.
  const threshold = {
    exceeds: (volts: number) => volts > 12.05,
    status: "WARN",
    detail: "高",
    recommendation: "看",
  } as const
  const judge = (fields: readonly string[], over = threshold) =>
    thresholdCheck(context, checkSignals(context, ["BAT"], fields, "V"), over)
  // With nothing to find, the completeness of the data alone decides between PASS and SKIP.
  const calm = { ...threshold, exceeds: () => false }
  expect(judge(["Volt"])).toMatchObject({
    status: "WARN",
    summary: "检测到 1 段符合条件的记录。",
    recommendations: ["看"],
  })
  expect(judge(["Volt"], calm).status).toBe("PASS")
  expect(judge(["Volt", "VoltR"], calm)).toMatchObject({ status: "SKIP", limitations: ["缺少 BAT[0].VoltR"] })
  // No signal has a point here, so the reason moves from the limitations into the summary.
  expect(judge(["VoltR"], calm)).toMatchObject({ status: "SKIP", summary: "缺少 BAT[0].VoltR" })
  // 12→12.1 is the rise; the fall back to 12 is a reset. VoltR is not in the log and is left out.
  expect(counterIncreaseCheck(context, ["BAT"], ["Volt", "VoltR"], "次数").summary).toBe("次数增加 0.1。")
})

// ---- The run

const check = (id: string, run: () => CheckOutcome) => defineCheck(id, "?", "日志与配置", "…", run)
/**
 * More than the 150 entries that a report keeps of one check.
 */
const many = Array.from({ length: 200 }, (_, index) => plainEvidence("X", index, index, ""))
const CHECKS = [
  check("log.identity", () =>
    makeOutcome("INFO", "ok", [...many, plainEvidence("X", 0, Number.NaN, "")], ["a", "a"]),
  ),
  check("log.integrity", () => {
    throw new Error("kaputt")
  }),
  { ...check("pid.tracking", () => makeOutcome("PASS", "ok")), advanced: true as const },
]
const run = (options: AutoCheckOptions, report?: (done: number, total: number) => void) =>
  runAutomaticChecks(flight({}), WHOLE, options, report, CHECKS)

test("a run goes through the catalogue in order, whatever fails on the way", () => {
  const progress: string[] = []
  // Asked for in the wrong order and one of them twice: the results still follow the catalogue,
  // and the total is 2.
  const report = run({ checks: ["log.integrity", "log.identity", "log.integrity"] }, (done, total) => {
    progress.push(`${done}/${total}`)
  })
  expect(progress.join(" ")).toBe("0/2 1/2 2/2")
  const [identity, integrity] = report.results
  // Of 201 entries the one with a NaN time is not counted. The limitation "a", given twice,
  // appears once, followed by the note on the shortened list.
  expect([identity?.evidence.length, identity?.evidenceTotal, identity?.limitations]).toEqual([
    150,
    200,
    ["a", "共 200 条证据，报告保留前 150 条；可缩小时间范围查看其余记录。"],
  ])
  expect(integrity).toMatchObject({ status: "SKIP", summary: "检查未完成：kaputt", error: "kaputt" })
  // A check that throws counts both as skipped and as an error, so these numbers overlap and do
  // not add up to the selection.
  expect(report.coverage).toEqual({ selected: 2, evaluated: 1, skipped: 1, notApplicable: 0, errors: 1 })
  expect(Object.keys(report.counts)).toEqual(["FAIL", "WARN", "INFO", "PASS", "SKIP", "NOT_APPLICABLE"])
})

test("advanced checks run only when they are asked for", () => {
  // Without the option the check still has a result, but a skipped one.
  const statusWith = (advanced: boolean) => run({ checks: ["pid.tracking"], advanced }).results[0]?.status
  expect([statusWith(true), statusWith(false)]).toEqual(["PASS", "SKIP"])
})

test.each([
  [[], "至少选择一项检查。"],
  [["log.identity", "x"], "未知自动检查：x"],
])("refuses %j", (checks, message) => {
  // A bad selection throws before there is a report, unlike a check that fails during the run.
  expect(() => run({ checks })).toThrow(message)
})

test("the order of all checks is fixed", () => {
  // A set drops duplicates, so an id listed twice would lower the size.
  expect(new Set(AUTOMATIC_CHECK_IDS).size).toBe(52)
  expect([AUTOMATIC_CHECK_IDS[34], AUTOMATIC_CHECK_IDS[43]]).toEqual(["battery.load", "spectrum.coverage"])
})

// ---- The workbook

test.each([
  ["one release of Copter", ["ArduCopter V4.6.3 (a)"], 1],
  ["two releases", ["ArduCopter V4.6.3 (a)", "ArduCopter V4.7.0 (a)"], 0],
  ["a Plane", ["ArduPlane V4.6.3 (a)"], 0],
  ["no banner", [], 0],
])("looks up the parameters of a log from %s", (_name, banners, expected) => {
  const log = new LogBuilder()
    .define(1, "MSG", "QZ", "TimeUS,Message")
    .define(2, "PARM", "QNf", "TimeUS,Name,Value")
  // The second name is in no row of the workbook and has to be missing from the result even when
  // the release is known.
  log.add("PARM", 0, "MOT_PWM_MAX", 2000).add("PARM", 0, "NO_SUCH_NAME", 1)
  for (const banner of banners) log.add("MSG", 1e6, banner)
  const found = workbookDefinitionsForLog(openLogDocument(log.build()), { start: 0, end: 1 })
  expect(found.map(({ name, maximum }) => [name, maximum])).toEqual(expected ? [["MOT_PWM_MAX", 2000]] : [])
})

test("the excerpt names the rows of the workbook", () => {
  const rows = ["BATT_LOW_VOLT", "BATT9_CRT_VOLT", "SERVO10_FUNCTION", "SERVO2_FUNCTION", "SERVO9_FUNCTION"]
  expect(LOG_CHECK_WORKBOOK_EXCERPT.size).toBe(71)
  expect(rows.map(name => LOG_CHECK_WORKBOOK_EXCERPT.get(name)?.row)).toEqual([397, 835, 4727, 4777, 4877])
})
