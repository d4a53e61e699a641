/*
 * Checks three promises of the analysis tabs: a late answer is not shown, a compass file holds
 * only accepted values, and the PID export keeps its layout. The first runs `ExtraAnalysisView`
 * against a frame reduced to what it calls, with answers released by hand. The other two call the
 * export functions directly; the PID one first analyses a log built for the purpose.
 */
import { beforeAll, expect, test } from "vitest"
import { steeredFlight } from "../../../../test/support/analysisLogs"
import { loadWorkbookFromDisk } from "../../../../test/support/workbook"
import type { LogReviewState, OpenedLog } from "../../../contracts/logReview"
import { openLogDocument } from "../../engine/LogDocument"
import { analyzePidRange } from "../../engine/pid/analyzePid"
import type { ReviewFrame, ReviewTab } from "../ReviewTab"
import { ExtraAnalysisView } from "./ExtraAnalysisView"
import { magFitParameterFile } from "./magFitParameters"
import { exportPidCsv } from "./pid/exportPidCsv"

// The compass file test looks its parameter up in the workbook, which must be loaded by then.
beforeAll(loadWorkbookFromDisk)

/**
 * The empty summary still counts as an open log: without one, `run` would return before asking
 * anything.
 */
const state = { fileName: "flight.bin", summary: {} as OpenedLog } as LogReviewState

test.each<[string, (tab: ReviewTab) => void, boolean]>([
  ["is shown when nothing has changed", () => {}, true],
  ["is dropped after another range was chosen", tab => tab.enter?.(), false],
  ["is dropped after another tab was chosen", tab => tab.leave?.(), false],
  ["is dropped after another file was chosen", tab => tab.reset(state), false],
])("a result %s", async (_name, meanwhile, shown) => {
  // Each question leaves its resolver here, so the test decides when the answer comes.
  const answers: ((result: string) => void)[] = []
  const frame = {
    review: { getSnapshot: () => state },
    timeRange: () => ({ start: 0, end: 1 }),
    redraw: () => {},
  }
  const view = new ExtraAnalysisView<string>(frame as ReviewFrame, {
    id: "mag",
    title: "",
    analyze: () => new Promise(resolve => answers.push(resolve)),
    draw: result => result,
  })
  // `run` asks its question before it first waits, so `answers[0]` exists when `meanwhile` acts.
  // Entering again adds a second question, which stays unanswered; only the first is awaited.
  const running = view.run()
  meanwhile(view.tab)
  answers[0]?.("the answer")
  await running
  expect(String(view.tab.draw({} as OpenedLog)).includes("the answer")).toBe(shown)
})

test("a compass file holds only values that the workbook accepts, whatever the log is called", () => {
  const file = (name: string, value: number) =>
    magFitParameterFile(
      name,
      { valid: true, recommendations: [{ id: "COMPASS_OFS_X", value, reason: "" }] },
      { vehicle: "Copter", version: "4.6" },
    )
  // The line breaks are gone from the name, so "ARMING_CHECK,0" stays within the comment line and
  // does not become a parameter.
  expect(file("a\r\nARMING_CHECK,0\n.bin", 44.5)).toBe(
    "# aARMING_CHECK,0.bin · Copter 4.6\nCOMPASS_OFS_X,44.5\n",
  )
  expect(file("a.bin", 4000)).toBeUndefined()
})

test("the PID table has its sections in order, and an empty cell where there is no value", () => {
  const range = { start: 0, end: 10 }
  const analysis = analyzePidRange(openLogDocument(steeredFlight().build()), range)
  // Quotes are removed so that a plain split at commas finds the cells.
  const rows = exportPidCsv("f.bin", range, analysis).replaceAll('"', "").split("\r\n")
  // The fourth cell names the section. A `Set` keeps the order of first appearance, and the
  // heading row supplies the leading "section".
  expect([...new Set(rows.map(row => row.split(",")[3]))].join(" ")).toBe(
    "section time_display statistics histogram step closed_loop psd throttle_psd",
  )
  // The two commas after the 0 enclose the missing value.
  expect(rows).toContain("f.bin,0,10,closed_loop,delay,0,,ms,Hz")
})
