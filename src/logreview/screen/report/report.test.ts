/*
 * Drives the report session, the two text exports and the comparison with sample reports, a fake
 * source and an in-memory store, so no log is analysed and no database opened. In the session
 * tests an analysis stays open until the test settles it by hand, which lets a test fail a run or
 * overtake it at a chosen moment. The export and comparison tests are plain calls whose exact
 * output is pinned.
 */
import { expect, test, vi } from "vitest"
import { sampleReport, sampleResult } from "../../../../test/support/sampleReport"
import type { AutoReport, Evidence } from "../../../contracts/logChecks"
import { compareAnalysisReports } from "./compareReports"
import { ReportSession, type ReportSource } from "./ReportSession"
import { analysisReportCsv, analysisReportMarkdown } from "./reportExports"
import type { ReportHistoryEntry } from "./reportHistory"

const RANGE = { start: 0, end: 10 }
/**
 * `end` is null even when a start is given, which is why the Markdown test expects "1.5–1.5 s": a
 * single moment is written as a span of no length.
 */
const evidence = (value: Evidence["value"], start: number | null = null): Evidence => ({
  signal: "MSG",
  start,
  end: null,
  value,
  unit: "",
  detail: "原文",
})

/** Each run waits until the test answers it. */
function startSession(refusal?: string) {
  // One item for each call of `analyze`, in the order of the calls, so `run(0)` is the first
  // analysis and `run(1)` the second.
  const runs: { resolve: (report: AutoReport) => void; reject: (error: Error) => void }[] = []
  const stored: ReportHistoryEntry[] = []
  const review = {
    getSnapshot: () => ({ fileName: "flight.bin", size: 9 }),
    automaticChecks: async () => [sampleResult()],
    analyze: () => new Promise((resolve, reject) => runs.push({ resolve, reject })),
  } as unknown as ReportSource
  const store = {
    // Hands out a copy, so that a later save does not alter a list the session already holds.
    listReportHistory: async () => (refusal ? Promise.reject(new Error(refusal)) : [...stored]),
    saveHistoryEntry: async (entry: ReportHistoryEntry) => {
      if (refusal) throw new Error(refusal)
      stored.push(entry)
      return entry
    },
    deleteReportHistory: async () => true as const,
  }
  // Polls, because the session may have other promises to wait for before it calls `analyze`. The
  // item at `index` does not exist until then.
  const run = (index: number) => vi.waitUntil(() => runs[index], { interval: 1, timeout: 30_000 })
  return { session: new ReportSession(review, store, () => {}), run, runs, stored }
}

test("a report is made once for a range, and stays when a later run fails", async () => {
  const { session, run, runs, stored } = startSession()
  const report = sampleReport()
  // Both are started together: the analysis settles only through `run(0)`, so waiting for `show`
  // alone first could never end.
  await Promise.all([session.show(RANGE), run(0).then(({ resolve }) => resolve(report))])
  // A new object with equal numbers. The session has to compare the values of a range, not its
  // identity, for the count of runs to stay at 1.
  await session.show({ ...RANGE })
  expect([runs.length, stored.length, session.chosenEntry?.report]).toEqual([1, 1, report])
  await Promise.all([session.run(), run(1).then(({ reject }) => reject(new Error("坏了")))])
  expect(session.state).toMatchObject({ report, running: false, message: "坏了" })
})

test.each<[string, (session: ReportSession) => void]>([
  ["log", session => session.reset()],
  ["range", session => void session.show({ start: 1, end: 10 })],
])("a run that another %s overtakes is neither shown nor stored", async (_name, moveOn) => {
  const { session, run, stored } = startSession()
  const shown = session.show(RANGE)
  const { resolve } = await run(0)
  // The order matters: the analysis is already under way when the session moves on, and its answer
  // comes only afterwards. The second `show` is not awaited, since nobody settles the analysis it
  // asks for.
  moveOn(session)
  resolve(sampleReport())
  await shown
  expect([session.state.report, stored]).toEqual([undefined, []])
})

test("a refused database costs the history, not the report", async () => {
  const { session, run } = startSession("拒绝")
  const report = sampleReport()
  await Promise.all([session.show(RANGE), run(0).then(({ resolve }) => resolve(report))])
  expect(session.state).toMatchObject({ report, message: "分析完成；历史保存失败：拒绝" })
})

/**
 * Holds what could break either format: a leading "=", a tag, a line break, "#" and "|". One item
 * has no time and one has, and the second check brings a source but no evidence of its own.
 */
const HOSTILE = sampleReport({
  results: [
    sampleResult({
      evidence: [evidence("=crash <img src=x>\n# a|b"), evidence(-2, 1.5)],
      limitations: ["甲", "乙"],
    }),
    sampleResult({ id: "log.time", sources: [{ title: "文档", url: "https://example.org/a_b" }] }),
  ],
})

test("a logged text stays text in Markdown", () => {
  // Asks only that these lines occur somewhere, not for their order or for the whole text. The
  // line break in the logged text has become a space, so the item stays on one line.
  expect(analysisReportMarkdown(HOSTILE, "my_flight.bin").split("\n")).toEqual(
    expect.arrayContaining([
      "文件：my\\_flight.bin",
      "- MSG：=crash \\<img src=x\\> \\# a\\|b ；原文",
      "- 1.5–1.5 s · MSG：-2 ；原文",
      "- 限制：乙",
      "- 依据：文档 https://example.org/a_b",
    ]),
  )
})

test("the table has a row for each item of evidence, or one without", () => {
  // Records are split at "\r\n", so the bare "\n" inside a cell survives. The text that starts
  // with "=" gets an apostrophe in front, while the number -2 stays as it is.
  expect(analysisReportCsv(HOSTILE).replaceAll('"', "").split("\r\n").slice(1)).toEqual([
    "1.0.1,gps.fix,定位？,PASS,正常,MSG,,,'=crash <img src=x>\n# a|b,,原文,甲\n乙,",
    "1.0.1,gps.fix,定位？,PASS,正常,MSG,1.5,,-2,,原文,甲\n乙,",
    "1.0.1,log.time,定位？,PASS,正常,,,,,,,,",
  ])
})

test("a comparison pairs checks by id, and numbers by what they measure", () => {
  const earlier = sampleReport({
    results: [sampleResult({ id: "gone" }), sampleResult({ status: "WARN", evidence: [evidence(5)] })],
  })
  const current = sampleReport({
    vehicle: "ArduPlane",
    results: [
      sampleResult({ evidence: [evidence(2), { ...evidence(7), unit: "m" }] }),
      sampleResult({ id: "new" }),
    ],
  })
  // Arrays must agree in length here, so exactly one metric is expected: 2 - 5 = -3. The 7 has the
  // unit "m", which no earlier item has, and drops out.
  expect(compareAnalysisReports(earlier, current)).toMatchObject({
    sameRules: true,
    sameVehicle: false,
    changes: [
      { before: "WARN", after: "PASS", changed: true, metrics: [{ before: 5, after: 2, delta: -3 }] },
      { id: "new", before: null, changed: true },
    ],
    removed: ["gone"],
  })
})
