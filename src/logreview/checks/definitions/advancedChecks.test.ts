/*
 * Simulated flights with known properties go through the advanced checks, and the first piece of
 * evidence must give those properties back. Every log takes the same path: it is built, opened,
 * and run over its full length with the advanced checks switched on. Further tests cover a
 * response logged too slowly to be trusted, a log without data, and the choice of the longest
 * flight.
 */
import { expect, test } from "vitest"
import { beginLog, shakenFlight, steeredFlight, turningFlight } from "../../../../test/support/analysisLogs"
import type { LogBuilder } from "../../../../test/support/LogBuilder"
import { openLogDocument } from "../../engine/LogDocument"
import { runAutomaticChecks } from "../runAutomaticChecks"
import { ADVANCED_CHECKS } from "./advancedChecks"
import { longestArmedSpan } from "./advancedKit"

function run(log: LogBuilder, checks: readonly string[]) {
  const document = openLogDocument(log.build())
  // The log without data may have no length, so the range gets at least a millisecond.
  const range = { start: 0, end: Math.max(0.001, document.end - document.start) }
  return runAutomaticChecks(document, range, { checks, advanced: true }).results
}

/**
 * Several rows share these builders, and each row calls build() on them again.
 */
const shaken = shakenFlight()
const steered = steeredFlight({ agility: 1.4 })

// The second argument of closeTo is a number of decimals: 0 allows 0.5 either way, -1 allows 5,
// and none means 0.005. The agility of 1.4 given to the steered flight returns in pid.tune-review.
test.each<[string, LogBuilder, object]>([
  ["spectrum.coverage", shaken, { value: 18, field: "GyrX" }],
  ["spectrum.peaks", shaken, { value: expect.closeTo(132, 0), unit: "Hz" }],
  ["filter.prediction", shaken, { value: expect.closeTo(-35, -1), unit: "dB" }],
  ["filter.model-delay", shaken, { value: expect.closeTo(3, 0), detail: expect.stringContaining("@ 10 Hz") }],
  [
    "filter.measured-delay",
    shaken,
    { value: expect.closeTo(3, 1), detail: expect.stringContaining("@ 11.719 Hz") },
  ],
  ["pid.tracking", steered, { signal: "PIDR", unit: "deg/s", field: "Tar" }],
  ["pid.response", steered, { value: 9, detail: "有效2秒反卷积片段；激励范围 20–57.869 deg/s" }],
  ["pid.spectrum", steered, { signal: "PIDR.Tar", value: expect.closeTo(1.5625) }],
  ["pid.tune-review", steered, { value: expect.closeTo(1.4) }],
  ["compass.fit", turningFlight(), { signal: "MAG[0]", value: expect.closeTo(Math.hypot(5, 13, 18)) }],
])("%s finds what was put into the flight", (id, log, first) => {
  const [result] = run(log, [id])
  expect([result?.status, result?.evidence[0]]).toMatchObject(["INFO", first])
})

test.each([
  ["as fast as the loop", 1, false],
  ["ten times a second, which hides how it shakes", 40, true],
])("the response of a loop that was logged %s", (_name, logEvery, doubted) => {
  const [result] = run(steeredFlight({ agility: 1.9, logEvery }), ["pid.response"])
  expect(result?.limitations.some(text => text.includes("阶跃响应不可信"))).toBe(doubted)
})

test("an empty log is skipped by all, and fails none", () => {
  const results = run(beginLog(), ["compass.fit", ...ADVANCED_CHECKS.map(({ id }) => id)])
  // Keeps the offenders instead of counting them, so a failure shows which check it was.
  expect(results.filter(({ status, error }) => status !== "SKIP" || error)).toEqual([])
})

test("intervals that touch are one flight, and of two as long the earlier counts", () => {
  // Gives 10–20, 20–25 and 40–55 s. The first two merge into 10–25, which is 15 s like the last,
  // and the earlier one wins.
  const armed = [10, 20, 40].map((start, index) => ({ start, end: start + ([10, 5, 15][index] ?? 0) }))
  const span = longestArmedSpan({ scope: { mode: "armed", armed, note: "" }, range: { start: 0, end: 99 } })
  expect(span).toEqual({ start: 10, end: 25 })
})
