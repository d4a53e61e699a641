/*
 * Drives the notifier with a fake clock, hand-drawn frames and a page object that counts the
 * snapshots built and the listener calls. Most tests build a fresh bench, emit a change, then draw
 * or let time pass and compare the counts. Since a frame and a timer may both be pending for one
 * change, the tests look at which comes first and whether the other is dropped.
 */
import { expect, test, vi } from "vitest"
import { FakeScheduler } from "../../test/support/FakeScheduler"
import { readySnapshot } from "../../test/support/readySnapshot"
import { SnapshotNotifier } from "./SnapshotNotifier"

/** Frames come when a test draws one. */
function bench() {
  const scheduler = new FakeScheduler()
  const frames = new Set<() => void>()
  const page = { isTableStreaming: false, built: 0, told: 0 }
  const notifier = new SnapshotNotifier({
    scheduler,
    requestFrame: draw => {
      frames.add(draw)
      return { cancel: () => void frames.delete(draw) }
    },
    isTableStreaming: () => page.isTableStreaming,
    reconcile: () => {},
    takeSnapshot: () => {
      page.built++
      return readySnapshot()
    },
  })
  notifier.subscribe(() => page.told++)
  // Subscribing already built and told one snapshot, so the counts start again at zero here.
  page.built = 0
  page.told = 0
  const draw = () => {
    for (const each of [...frames]) each()
  }
  return { scheduler, notifier, page, draw }
}

test("ten changes make one snapshot for the next frame", () => {
  const { notifier, page, draw, scheduler } = bench()
  for (let count = 0; count < 10; count++) notifier.emit()
  expect(page.told).toBe(0)
  draw()
  // The draw cancelled the 250 ms timer. Were it still pending, a second notification would come
  // now.
  scheduler.pass(1000)
  expect(page).toMatchObject({ built: 1, told: 1 })
})

test("a hidden window, which draws no frames, still hears within 250 ms", () => {
  const { notifier, page, scheduler } = bench()
  notifier.emit()
  scheduler.pass(249)
  expect(page.told).toBe(0)
  scheduler.pass(1)
  expect(page.told).toBe(1)
})

test("while the table streams, frames are left alone", () => {
  const { notifier, page, draw, scheduler } = bench()
  page.isTableStreaming = true
  notifier.emit()
  // No frame was requested while streaming, so there is nothing to draw and the timer alone tells.
  draw()
  expect(page.told).toBe(0)
  scheduler.pass(250)
  expect(page.told).toBe(1)
})

test("nested long work tells its end once, also when it fails", async () => {
  const { notifier, page, draw } = bench()
  const inner = () => notifier.runBulk(() => Promise.reject(new Error("inner")))
  await notifier.runBulk(async () => {
    notifier.emit()
    draw()
    // The failure brings the depth from 2 back to 1, so nothing is told until the outer work ends.
    await inner().catch(() => {})
    expect(page.told).toBe(0)
  })
  expect(page.told).toBe(1)
})

test("a listener that throws keeps nobody else from the snapshot", () => {
  const { notifier, page, draw } = bench()
  const log = vi.spyOn(console, "error").mockImplementation(() => {})
  let isReady = false
  notifier.subscribe(() => {
    if (isReady) throw new Error("broken screen")
  })
  let heard = 0
  notifier.subscribe(() => heard++)
  // The listener must not throw earlier, because subscribe() calls it outside the try that flush()
  // has.
  isReady = true
  notifier.emit()
  draw()
  // The second count includes the call made on subscribing; the first was reset by the bench.
  expect([page.told, heard]).toEqual([1, 2])
  expect(log).toHaveBeenCalledOnce()
  log.mockRestore()
})
