import { expect, test } from "vitest"
import { beginLog, type Steering, steeredFlight } from "../../../../test/support/analysisLogs"
import type { PidAnalysisOptions } from "../../../contracts/pidAnalysis"
import { openLogDocument } from "../LogDocument"
import { analyzePidRange } from "./analyzePid"
import { resampleUniform } from "./signals"
import { summarizeValues } from "./statistics"

const PLANE = "ArduPlane V4.6.3 (3fc7011a)"

function analyze(steering: Steering, options: PidAnalysisOptions = {}) {
  const analysis = analyzePidRange(
    openLogDocument(steeredFlight(steering).build()),
    { start: 1, end: 10 },
    options,
  )
  if (!("toolbox" in analysis)) throw new Error(analysis.warnings[0])
  return analysis
}

test("a loop that follows at once settles at its target, by the estimate and by measurement", () => {
  const { toolbox, steps, stepCount, rms } = analyze({})
  expect(toolbox.step?.metrics.steady).toBeGreaterThan(0.9)
  expect(toolbox.step?.metrics.steady).toBeLessThan(1.05)
  expect([stepCount, steps[0], rms]).toEqual([8, [0, 1], 0])
})

test("a loop that is 10 ms late shows it as latency and as phase", () => {
  const { amplitude, response } = analyze({ lag: 4 }).toolbox
  expect(amplitude[0]?.latency?.ms).toBeCloseTo(10)
  expect(response?.delay[20]).toBeCloseTo(10, 0)
})

test("times count from the log's start", () => {
  const { curves, toolbox } = analyze({})
  const times = [curves[0]?.points[0]?.[0], curves[0]?.points.at(-1)?.[0], toolbox.spectrum?.heat[0]?.start]
  expect(times).toEqual([1, 10, 1].map(time => expect.closeTo(time, 6)))
})

test.each<[string, Steering, string]>([
  ["a quick loop", { agility: 0.1 }, "平均短阶跃能较好跟随目标"],
  ["a loop that overshoots", { agility: 1.4 }, "重复阶跃显示明显超调"],
  ["a slack loop", { agility: 0.0075 }, "0.5 秒响应仍未充分跟随目标"],
  ["a loop at its limit", { flags: 1 }, "记录存在控制器限幅"],
  ["a loop that was held before take-off", { agility: 0.1, flags: 9 }, "平均短阶跃能较好跟随目标"],
  ["one late round", { lateRound: 900 }, "存在采样缺口"],
])("the advice on %s, which is deconvolved all the same", (_name, steering, beginning) => {
  const { advice, toolbox } = analyze(steering)
  expect([...advice.suggestions, ...advice.reasons][0]).toContain(beginning)
  expect(toolbox.step?.count).toBe(8)
})

test("without units nothing is compared", () => {
  const { toolbox, rms, stepCount } = analyze({ banner: PLANE })
  expect([toolbox.step, toolbox.response, rms, stepCount, toolbox.error.count]).toEqual([
    undefined,
    undefined,
    undefined,
    0,
    0,
  ])
})

test.each<[string, Steering, PidAnalysisOptions, number]>([
  ["a copter's share of 1", {}, {}, 62.5],
  ["a plane's percent", { banner: PLANE, throttle: 62 }, {}, 62.5],
  ["the user's scale", {}, { throttleScale: "percent" }, 2.5],
])("the throttle map goes by %s", (_name, steering, options, centre) => {
  const used = analyze(steering, options).toolbox.spectrum?.throttle.filter(({ count }) => count)
  expect(used?.map(({ value }) => value)).toEqual([centre])
})

test.each<[PidAnalysisOptions, string]>([
  [{ minInput: 30, maxInput: 20 }, "输入幅值上下限无效。"],
  [{ regularization: 0 }, "正则化应在"],
  [{ smoothing: 3 }, "平滑半径无效。"],
  [{ windowSize: 300 }, "无效 FFT 窗长。"],
  [{ stickField: "gone" }, "所选信号不在当前日志中"],
])("refuses %o", (options, reason) => {
  expect(() => analyze({}, options)).toThrow(reason)
})

test("a log without a loop says so", () => {
  const document = openLogDocument(beginLog().build())
  const { warnings, advice } = analyzePidRange(document, { start: 0, end: 0.001 })
  expect([warnings, advice.eligible]).toEqual([
    ["没有 PID 或 RATE 数据。请启用相应 PID 日志后重新记录。"],
    false,
  ])
})

test("resampling evens out jitter, but bridges neither a lost sample nor a step back", () => {
  const t = Float64Array.of(0, 1.5, 3, 5, 6, 2)
  const runs = resampleUniform({ t, x: t.map(time => 2 * time), y: t }, 1)
  expect(runs.map(({ x }) => [...x])).toEqual([[0, 2, 4, 6], [10, 12], [4]])
})

test("statistics go by sizes where they say so", () => {
  const { bins, ...figures } = summarizeValues(Float64Array.of(-7, 1, 1, 1))
  expect(figures).toEqual({
    count: 4,
    mean: -1,
    std: Math.sqrt(12),
    rms: Math.sqrt(13),
    mae: 2.5,
    p95: 1,
    min: -7,
    max: 1,
  })
  expect([bins[0], bins[39]?.probability]).toEqual([{ x: -6.9, probability: 0.25 }, 0.75])
})
