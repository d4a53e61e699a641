import { expect, test, vi } from "vitest"
import { shortFlight } from "../../../test/support/flightLog"
import type { SensorSummary } from "../../contracts/spectrum"
import { LogAnalyst } from "../engine/LogAnalyst"
import { LogReviewController } from "./LogReviewController"
import type { LogWorker } from "./LogReviewWorkerClient"
import { planSpectrumImport } from "./planSpectrumImport"

/** Works like a worker, without a thread. It answers only while nobody holds it. */
class InlineWorker implements LogWorker {
  static held = false
  onmessage: LogWorker["onmessage"] = null
  onerror: LogWorker["onerror"] = null
  onmessageerror: LogWorker["onmessageerror"] = null
  ended = false
  readonly #analyst = new LogAnalyst(reply => {
    if (!this.ended) this.onmessage?.({ data: structuredClone(reply) } as MessageEvent)
  })

  postMessage(...[request, moved]: Parameters<LogWorker["postMessage"]>): void {
    const received = structuredClone(request, { transfer: moved })
    if (!InlineWorker.held) queueMicrotask(() => void this.#analyst.handle(received))
  }

  terminate(): void {
    this.ended = true
  }

  die(): void {
    const fail = this.onerror as (() => void) | null
    fail?.()
  }
}

function startReview() {
  InlineWorker.held = false
  const workers: InlineWorker[] = []
  const review = new LogReviewController(() => {
    workers.push(new InlineWorker())
    return workers.at(-1) as InlineWorker
  })
  return { review, workers, running: () => workers.filter(worker => !worker.ended).length }
}

const long = shortFlight(75)
const file = (name = "flight.BIN", bytes = long) => ({
  name,
  size: bytes.length,
  arrayBuffer: async () => bytes.slice().buffer,
})

test("a long log gets its spectrum by itself", async () => {
  const { review, running } = startReview()
  await review.open(file())
  const { status, importPlan, fft, fileHash, fftBusy, summary } = review.getSnapshot()
  expect([status, fftBusy, fft?.sensor.id, fft?.comparison?.sensor.id]).toEqual([
    "ready",
    false,
    "raw:gyro:0",
    "raw:gyro:1",
  ])
  expect(importPlan).toMatchObject({ eligible: true, range: { start: 20, end: expect.closeTo(55, 1) } })
  expect([fileHash?.length, summary?.skippedBytes, running()]).toEqual([64, 0, 1])
})

test.each([
  ["flight.tlog", 5, "请选择 DataFlash .bin 或 .log 文件。"],
  ["flight.bin", 0, "文件为空或超过当前 512 MiB 解析上限。"],
  ["flight.bin", 536_870_913, "文件为空或超过当前 512 MiB 解析上限。"],
  ["flight.bin", 3, "未找到可解析的 DataFlash 数据，请选择 .bin 或带 FMT 定义的 .log 文件。"],
])("refuses %s of %i bytes", async (name, size, error) => {
  const { review, running } = startReview()
  await review.open({ name, size, arrayBuffer: async () => new ArrayBuffer(3) })
  expect(review.getSnapshot()).toMatchObject({ status: "error", error })
  expect(running()).toBe(0)
})

test("a log that still grows can't be read, and is refused in the user's language", async () => {
  const { review } = startReview()
  const grown = new DOMException("The requested file could not be read", "NotReadableError")
  await review.open({ name: "flight.bin", size: 3, arrayBuffer: () => Promise.reject(grown) })
  expect(review.getSnapshot()).toMatchObject({ status: "error", error: expect.stringContaining("仍在写入") })
})

test("a second file ends everything of the first", async () => {
  const { review, workers, running } = startReview()
  const first = review.open(file("first.bin"))
  await review.open(file("second.bin", shortFlight(2)))
  await first
  expect(review.getSnapshot()).toMatchObject({ status: "ready", fileName: "second.bin", error: "" })
  expect([workers[0]?.ended, running()]).toEqual([true, 1])
})

test("a worker that dies takes the log with it, and every later request fails at once", async () => {
  const { review, workers } = startReview()
  await review.open(file())
  InlineWorker.held = true
  const waiting = review.exportParameters()
  workers[0]?.die()
  await expect(waiting).rejects.toThrow("日志处理线程异常，请重新打开文件。")
  expect(review.getSnapshot()).toMatchObject({ status: "error", error: "日志处理线程异常，请重新打开文件。" })
  expect(review.getSnapshot()).not.toHaveProperty("summary")
  await expect(review.exportParameters()).rejects.toThrow("请先打开日志。")
})

test("a worker that dies while it opens a log says so too", async () => {
  const { review, workers } = startReview()
  InlineWorker.held = true
  const opening = review.open(file())
  await vi.waitFor(() => expect(workers.length).toBe(1))
  workers[0]?.die()
  await opening
  expect(review.getSnapshot()).toMatchObject({ status: "error", error: "日志处理线程异常，请重新打开文件。" })
})

test("cancelling gives up the file while it loads, and later only the spectrum", async () => {
  const { review, running } = startReview()
  const opening = review.open(file())
  review.cancel()
  await opening
  expect(review.getSnapshot()).toMatchObject({ status: "empty", error: "已取消日志解析。", fileName: "" })
  await review.open(file("a.bin", shortFlight(2)))
  const computing = review.fft("raw:gyro:0", { start: 0, end: 2 }, 256)
  review.cancel()
  await computing
  expect(review.getSnapshot()).toMatchObject({
    status: "ready",
    fftBusy: false,
    error: "已取消 FFT 计算，日志仍可查看。",
  })
  expect(review.getSnapshot()).not.toHaveProperty("fft")
  expect(running()).toBe(1)
})

test("of two spectra only the second one arrives", async () => {
  const { review, running } = startReview()
  await review.open(file("a.bin", shortFlight(2)))
  const range = { start: 0, end: 2 }
  await Promise.all([review.fft("raw:gyro:0", range, 256), review.fft("raw:gyro:1", range, 512)])
  expect(review.getSnapshot().fft?.windowSize).toBe(512)
  expect(running()).toBe(1)
})

test("an answer about a log that is gone is a failure", async () => {
  const { review } = startReview()
  await review.open(file("a.bin", shortFlight(2)))
  const answer = review.analyze("hardware", { start: 0, end: 1 })
  review.close()
  await expect(answer).rejects.toThrow("操作已取消。")
})

const gyro = (start: number, end: number) => ({ start, end }) as SensorSummary

test.each([
  [60, gyro(0, 60), { start: 20, end: 40 }, false, "有效区间须大于 30 秒"],
  [30, gyro(0, 30), { start: 0, end: 30 }, false, "有效区间须大于 30 秒"],
  [100, gyro(10, 95), { start: 20, end: 80 }, true, "自动计算中间区间频谱"],
  [100, gyro(60, 95), { start: 20, end: 80 }, false, "覆盖须大于 30 秒"],
  [100, undefined, { start: 20, end: 80 }, false, "没有明确的滤波前陀螺仪采样"],
])("plans the spectrum of a log of %i s", (duration, stream, range, eligible, notice) => {
  const plan = planSpectrumImport(duration, stream)
  expect(plan).toEqual({ range, eligible, notice: expect.stringContaining(notice) })
})
