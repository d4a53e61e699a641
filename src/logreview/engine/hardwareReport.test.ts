/*
 * Builds a small log in memory, runs the hardware report over seconds 3 to 6 and checks which
 * results the range limits.
 */
import { expect, test } from "vitest"
import { beginLog, logMicros } from "../../../test/support/analysisLogs"
import { buildHardwareReport } from "./hardwareReport"
import { openLogDocument } from "./LogDocument"

test("trouble counts inside the range only; the firmware's words and changed parameters count everywhere", () => {
  const log = beginLog({ INS_USE2: 1, INS_POS1_X: 0 })
    .define(1, "WDOG", "QB", "TimeUS,Tsk")
    .define(2, "VIBE", "QI", "TimeUS,Clip")
    .add("WDOG", logMicros(1), 7)
    .add("VIBE", logMicros(4), 0)
    .add("VIBE", logMicros(5), 3)
    .add("PARM", logMicros(9), "INS_USE2", 0)
  // The WDOG record at second 1 lies before the range, so it adds neither a warning nor a detail.
  // The two Clip values inside it, 0 and 3, give the mean of 1.5.
  const report = buildHardwareReport(openLogDocument(log.build()), { start: 3, end: 6 })
  expect(report).toMatchObject({
    warnings: ["存在加速度计削波计数，请结合振动和采样记录检查。"],
    stats: [{ id: "VIBE.Clip", count: 2, mean: 1.5, max: 3 }],
    details: [{ type: "MSG", time: 0 }],
    changes: [{ time: 9, id: "INS_USE2", old: 1, value: 0 }],
  })
  expect(report.groups.flatMap(({ parameters }) => parameters.map(({ name }) => name))).toEqual(["INS_USE2"])
})
