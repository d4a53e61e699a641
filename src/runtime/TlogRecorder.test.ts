/*
 * Checks what ends up in the saved file and which state the recorder shows on the way there. The
 * tests connect the link, start, record small frames and stop, then compare the files in the
 * bench's list. By delaying or breaking the save, or by changing the link while a start is
 * waiting, they reach the cases where data or a recording could get lost.
 */
import { expect, test } from "vitest"
import { settle } from "../../test/support/FakeScheduler"
import { TlogRecorder } from "./TlogRecorder"

const frame = (length: number, fill = 7) => new Uint8Array(length).fill(fill)

/** A recorder whose files land in a list, unless a test breaks the disk. */
function bench(maxBytes?: number) {
  const files: { name: string; bytes: Uint8Array }[] = []
  const disk = { broken: false, save: Promise.resolve() }
  const recorder = new TlogRecorder({
    now: () => new Date(2026, 0, 2, 3, 4, 5).getTime(),
    prepare: async () => true,
    save: async (name, bytes) => {
      // Read at the time of the call, so a test can put in a promise that holds the save open.
      await disk.save
      if (disk.broken) throw new Error("disk full")
      files.push({ name, bytes })
    },
    ...(maxBytes !== undefined && { maxBytes }),
  })
  return { recorder, files, disk }
}

test("writes each frame after its time in microseconds", async () => {
  const { recorder, files } = bench()
  // Nothing has started yet, so this frame is dropped and the file below lacks its three bytes.
  recorder.record(frame(3), 1)
  await expect(recorder.start()).rejects.toThrow("请先连接飞控。")
  recorder.setConnected(true)
  await recorder.start()
  recorder.record(frame(2), 1_700_000_000_123.5)
  recorder.record(frame(2), -1)
  recorder.record(frame(2), Number.NaN)
  await recorder.stop()
  expect(files.map(({ name }) => name)).toEqual(["2026-01-02-03-04-05.tlog"])
  const [file] = files
  // The time takes eight bytes, highest first, hence 16 hex digits: 1,700,000,000,123.5 ms become
  // 1,700,000,000,123,500 µs. The two frames with unusable times leave no trace.
  expect(Buffer.from(file?.bytes ?? []).toString("hex")).toBe(
    `${1_700_000_000_123_500n.toString(16).padStart(16, "0")}0707`,
  )
})

test("a link that drops ends the recording, and a stop waits until it is saved", async () => {
  const { recorder, files, disk } = bench()
  let finish = () => {}
  disk.save = new Promise(resolve => {
    finish = resolve
  })
  recorder.setConnected(true)
  await recorder.start()
  recorder.record(frame(5), 1)
  recorder.setConnected(false)
  // The dropped link has already begun the save, so this stop() waits for that same one instead of
  // writing a second file.
  const stopped = recorder.stop().then(() => files.length)
  await settle()
  expect(recorder.getSnapshot()).toMatchObject({ active: false, busy: true })
  finish()
  expect(await stopped).toBe(1)
})

test("stops at the limit, keeps the frame that reached it, and goes on saying so", async () => {
  const { recorder, files } = bench(100)
  recorder.setConnected(true)
  await recorder.start()
  // Each record takes 8 + 30 bytes, so the total goes 38, 76, 114. The third passes 100 and ends
  // the recording at once, and the last two frames are ignored.
  for (let count = 0; count < 5; count++) recorder.record(frame(30), 1)
  await recorder.stop()
  expect(files[0]?.bytes).toHaveLength(114)
  expect(recorder.getSnapshot()).toMatchObject({ frames: 3, bytes: 0, pending: false })
  expect(recorder.getSnapshot().message).toContain("已达到单次 32 MB 上限，记录已停止。")
})

test("a failed save loses nothing", async () => {
  const { recorder, files, disk } = bench()
  recorder.setConnected(true)
  await recorder.start()
  recorder.record(frame(4, 1), 1)
  recorder.record(frame(4, 2), 2)
  disk.broken = true
  await recorder.stop()
  // Each stop() tries the save again with the same records, so a second failure must not lose them
  // either.
  await recorder.stop()
  expect(recorder.held().closing).toContain("记录会丢失")
  expect(recorder.getSnapshot()).toMatchObject({
    pending: true,
    bytes: 24,
    error: "tlog 保存失败，数据已保留，请重试保存：disk full",
  })
  await expect(recorder.start()).rejects.toThrow("请先重试保存上一份 tlog。")
  disk.broken = false
  await recorder.stop()
  // Two records of 8 + 4 bytes each make 24, all in one file.
  expect(files.map(({ bytes }) => bytes.length)).toEqual([24])
  expect(recorder.getSnapshot()).toMatchObject({ pending: false, error: "" })
})

test("does not start on a link that changed while the user chose a folder", async () => {
  const { recorder } = bench()
  recorder.setConnected(true)
  const started = recorder.start()
  recorder.setConnected(false)
  // The link is up again before the folder question is answered, so looking at the connection
  // alone would not notice the change.
  recorder.setConnected(true)
  await expect(started).rejects.toThrow("连接已变化，请重新开启记录。")
  expect(recorder.getSnapshot().active).toBe(false)
})

test("whoever has lost sight of the question for a folder is asked again, and one recording begins", async () => {
  const answers: ((hasFolder: boolean) => void)[] = []
  const prepare = () => new Promise<boolean>(resolve => answers.push(resolve))
  const recorder = new TlogRecorder({ now: Date.now, prepare, save: async () => {} })
  recorder.setConnected(true)
  const starts = [recorder.start(), recorder.start()]
  // Waiting for the folder does not count as busy, so the second start() asks as well.
  expect([answers.length, recorder.getSnapshot().busy]).toEqual([2, false])
  for (const answer of answers) answer(true)
  // The start that resumes second finds a recording active and returns without an error.
  await Promise.all(starts)
  expect(recorder.getSnapshot()).toMatchObject({ active: true, error: "" })
})
