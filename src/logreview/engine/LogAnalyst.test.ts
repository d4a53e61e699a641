/*
 * Sends requests to an analyst as the screen would and checks the replies that it posts. Progress
 * and answers land in one list, so the last entry after a request is its answer and the entries
 * before it tell the progress. One generated flight serves both tests, and a second analyst that
 * never opens a log stands for the worker that computes spectra.
 */
import { expect, test } from "vitest"
import { shortFlight } from "../../../test/support/flightLog"
import type { LogReviewReply, LogReviewRequest, SensorPair, SpectrumReply } from "../../contracts/logReview"
import { LogAnalyst } from "./LogAnalyst"

/** Asks one question after the other, and gives the last reply to each. */
function startAnalyst() {
  const replies: LogReviewReply[] = []
  // The list of moved buffers is dropped here, so nothing is detached and a reply can serve as the
  // next request's arguments.
  const analyst = new LogAnalyst(reply => replies.push(reply))
  const ask = async (kind: string, args: unknown): Promise<LogReviewReply | undefined> => {
    // The cast lets a test send kinds that the contract does not know, such as "dance".
    await analyst.handle({ id: 1, kind, args } as LogReviewRequest)
    return replies.at(-1)
  }
  return { ask, replies }
}

const flight = shortFlight(3)
const open = { bytes: flight.buffer }
const noise = { noiseContext: { parameters: new Map(), firmware: [] } }

test("answers only what it can", async () => {
  const { ask } = startAnalyst()
  expect(await ask("dance", {})).toEqual({ id: 1, error: "请先打开日志。" })
  await ask("open", open)
  expect(await ask("dance", {})).toEqual({ id: 1, error: "未知日志操作。" })
  // Every object inherits a `constructor`, so a plain lookup would find one.
  expect(await ask("constructor", {})).toEqual({ id: 1, error: "未知日志操作。" })
  expect(await ask("sensor-pair", { sensor: "x" })).toEqual({
    id: 1,
    error: "未找到该传感器的连续采样数据。",
  })
  // This open fails, and the parameters below still come from the first log.
  expect(await ask("open", { text: "" })).toMatchObject({ error: expect.stringContaining("未找到可解析") })
  expect(await ask("export-parameters", {})).toEqual({
    id: 1,
    value: "INS_GYR_ID,2753028\r\nINS_RAW_LOG_OPT,8",
  })
})

test("opens a log, and compares a gyro before and after the filters without holding the log", async () => {
  const { ask, replies } = startAnalyst()
  await ask("open", open)
  expect(replies.filter(reply => "progress" in reply).at(-1)).toEqual({
    id: 1,
    progress: { completed: flight.length, total: flight.length },
  })
  const { value: pair } = (await ask("sensor-pair", { sensor: "raw:gyro:0" })) as { value: SensorPair }
  expect(pair.comparison?.stage).toBe("post")
  expect(pair.filterContext.log.messagesByType.get("ESC")?.numbers.get("RPM")?.length).toBe(1200)

  const worker = startAnalyst()
  const range = { start: 0, end: 3 }
  const asked = (await worker.ask("fft", { ...pair, ...noise, range, windowSize: 1024 })) as {
    value: SpectrumReply
  }
  const loudest = ({ psd, frequency }: Pick<SpectrumReply, "psd" | "frequency">) =>
    frequency[psd.x.indexOf(Math.max(...psd.x))]
  // Zero digits allow a difference of less than 0.5.
  expect(loudest(asked.value)).toBeCloseTo(132, 0)
  expect(worker.replies.at(-2)).toMatchObject({ progress: { completed: 8, total: 8 } })

  // A comparison without samples costs only a warning; the sensor's own spectrum still arrives.
  const comparison = { ...pair.sensor, segments: [] }
  expect(await worker.ask("fft", { ...pair, ...noise, comparison, range, windowSize: 1024 })).toMatchObject({
    value: { windows: 4, comparisonWarning: "配对采样无法计算：所选时间内没有该传感器数据。" },
  })
})
