/*
 * Drives the inspector against a simulated vehicle and a clock that moves only when a test moves
 * it. Most cases send encoded frames, let time pass so that a tick publishes, and then read the
 * snapshot or the saved files. The sequence tracker and the screen's choices are also tried
 * directly. Between them the cases fix how loss is counted, what the files contain, when a
 * recording ends and which requests are refused.
 */
import { expect, test } from "vitest"
import { meetVehicle } from "../../../test/support/meetVehicle"
import { encodeFrame } from "../../../test/vehicle/wire"
import { wholeNumbers } from "../../basics/numbers"
import { sealFrame } from "../../protocol/frame"
import { InspectorChoices } from "./InspectorChoices"
import { InspectorController } from "./InspectorController"
import { createSequenceTracker, trackSequence } from "./sequenceTracking"

/**
 * Sets up a connected, active inspector whose files land in a map. The helper file finds one by
 * the start of its name, as the rest holds a time, and gives an empty text if there is none.
 */
async function meet() {
  const meeting = await meetVehicle({ parameters: { A: 1 } })
  const files = new Map<string, string>()
  const inspector = new InspectorController({
    scheduler: meeting.clock,
    saveText: (name, text) => files.set(name, text),
  })
  inspector.attach(meeting.runtime)
  inspector.setExpertMode(true)
  inspector.setActive(true)
  const file = (start: string) => [...files].find(([name]) => name.startsWith(start))?.[1] ?? ""
  const row = (key: string) => inspector.getSnapshot().stats.find(stats => stats.key === key)
  return { ...meeting, inspector, file, row }
}

const camera = (sequence: number) => ({ system: 1, component: 100, sequence })

// In the first two cases 12 and 13 are missing. At 75 neither is given up yet; at 76, which is 64
// past 12, the first one is. In the third case 12 arrives late and just 13 is lost.
test.each([
  ["a gap is not yet a loss", [10, 11, ...wholeNumbers(14, 75)], 0],
  ["until the stream is well past it", [10, 11, ...wholeNumbers(14, 76)], 1],
  ["a late frame was not lost", [10, 11, 14, 12, ...wholeNumbers(15, 100)], 1],
  ["the numbers wrap", [254, 255, ...wholeNumbers(0, 100)], 0],
])("%s", (_, numbers, dropped) => {
  const tracker = createSequenceTracker()
  for (const number of numbers) trackSequence(tracker, number)
  expect(tracker.dropped).toBe(dropped)
})

test("messages that nobody knows are no loss, and neither is what passed while the screen was away", async () => {
  const { clock, vehicle, inspector, row } = await meet()
  // Frames with odd numbers get a message ID that nobody knows. They must count for the sequence
  // but not as ATTITUDE.
  const say = (sequence: number) => {
    const frame = encodeFrame("ATTITUDE", { roll: 1 }, camera(sequence))
    if (sequence % 2 === 1) {
      // Byte 8 lies within the message ID of a MAVLink 2 frame. The checksum covers it, so the
      // frame has to be sealed again or it would be rejected as damaged.
      frame[8] = 0x70
      sealFrame(frame, frame[1] ?? 0, 99)
    }
    vehicle.sayBytes(frame)
  }
  // Leaves out 5, the one real loss of this test. The numbers 90 to 119 are passed over later,
  // while the inspector is off.
  for (const sequence of wholeNumbers(0, 89)) if (sequence !== 5) say(sequence)
  inspector.setActive(false)
  inspector.setActive(true)
  for (const sequence of wholeNumbers(120, 209)) say(sequence)
  clock.pass(500)
  // Of each run the 45 even numbers are ATTITUDE, so 90 in all, or 30 Hz over three seconds. The
  // sender's total is 89 + 90 = 179 frames.
  expect(row("1:100:ATTITUDE")).toMatchObject({ count: 90, rateHz: 30 })
  expect(inspector.getSnapshot().sourceHealth.find(({ id }) => id === "1:100")).toMatchObject({
    received: 179,
    dropped: 1,
  })
  // Moves the window past the whole burst, so the rate falls to zero while the row itself remains.
  clock.pass(3000)
  expect(row("1:100:ATTITUDE")?.rateHz).toBe(0)
})

test("the files hold what came, also during a pause and after the link, and never a signing key", async () => {
  const { clock, vehicle, inspector, file, row } = await meet()
  const key = "1:100:OPTICAL_FLOW:quality"
  inspector.addPlot({ key, systemId: 1, componentId: 100, type: "OPTICAL_FLOW", field: "quality" })
  inspector.startRecording()
  // The wall clock jumps after the recording began but before anything is heard. The files must
  // show the corrected time, which startMs holds.
  clock.correctWallClock(3_600_000)
  const startMs = clock.nowUnixMs()
  // This number is beyond what a JavaScript number holds exactly, so it must appear in the files
  // as text.
  vehicle.sayBytes(encodeFrame("OPTICAL_FLOW", { time_usec: 2n ** 63n + 1n, quality: 3 }, camera(0)))
  vehicle.sayBytes(encodeFrame("SETUP_SIGNING", { secret_key: new Uint8Array(32).fill(77) }, camera(1)))
  clock.pass(500)
  inspector.setPaused(true)
  // Comes during the pause: the published count stays at 1, yet the plot's file below holds the
  // value 4 half a second after the first.
  vehicle.sayBytes(encodeFrame("OPTICAL_FLOW", { quality: 4 }, camera(2)))
  clock.pass(500)
  expect(row("1:100:OPTICAL_FLOW")?.count).toBe(1)
  // Detaching comes before the exports, to show that the data outlives the link.
  inspector.detach()
  inspector.exportPlotCsv(key)
  inspector.exportSnapshot()
  inspector.downloadRecording()

  expect(file("mavlink-plot-OPTICAL_FLOW-quality-2023-11-14T")).toBe(
    `timestamp,value\n${startMs},3\n${startMs + 500},4`,
  )
  const recording = JSON.parse(file("mavlink-recording-"))
  expect(recording).toMatchObject({ kind: "stream-recording", capped: false, maxMessages: null })
  expect(recording.messages[0]).toMatchObject({
    t: startMs,
    componentId: 100,
    sequence: 0,
    type: "OPTICAL_FLOW",
  })
  // The snapshot was frozen by the pause after the first message, so the large number is in both
  // files. The pattern looks for the repeated 77 of the signing key.
  for (const text of [file("mavlink-recording-"), file("mavlink-snapshot-")]) {
    expect(text).toContain('"9223372036854775809"')
    expect(text).not.toMatch(/ 77,\s+77,/)
  }
  expect(inspector.getSnapshot()).toMatchObject({
    recording: false,
    notice: expect.stringContaining("连接已结束"),
  })
})

test("a recording stops by itself when it is full", async () => {
  const { vehicle, inspector } = await meet()
  const frame = encodeFrame("FILE_TRANSFER_PROTOCOL", { payload: new Uint8Array(251).fill(1) }, camera(0))
  inspector.startRecording()
  // No time passes here, so the count in the snapshot can come only from the stop itself. 64,000
  // frames exceed 16 MiB once a frame is longer than 262 bytes.
  for (let sent = 0; sent < 64_000; sent++) vehicle.sayBytes(frame)
  // Rounded up, because the frame that reaches the limit is still kept.
  expect(inspector.getSnapshot()).toMatchObject({
    recording: false,
    recordedCount: Math.ceil(2 ** 24 / frame.length),
    recordingCapped: false,
    notice: "录制已停止，已采集消息保留，可下载。",
  })
})

test("asks for a rate, and sends nothing that would blind the program unasked", async () => {
  const { clock, vehicle, inspector } = await meet()
  const intervals = () => vehicle.heard("COMMAND_LONG").filter(({ command }) => command === 511)
  // Connecting may already have asked for intervals, so only commands after this count are
  // compared.
  const before = intervals().length
  // Message 0 can't be disabled even with the confirmation given, while message 30 below fails
  // just for lack of it.
  await expect(inspector.request("disable", 0, 0, true)).rejects.toThrow("不能禁用")
  await expect(inspector.request("stream", 0, 0.1)).rejects.toThrow("不能低于 1 Hz")
  await expect(inspector.request("disable", 30, 0)).rejects.toThrow("请确认禁用影响")
  // The request waits for the vehicle's answer, which needs the clock to move, so both run
  // together. Awaiting the request alone would hang.
  await Promise.all([inspector.request("stream", 30, 3), clock.passAsync(100)])
  // 3 Hz is sent as an interval in microseconds: 1,000,000 / 3, rounded to 333,333.
  expect(intervals().slice(before)).toMatchObject([{ params: [30, 333_333, 0, 0, 0, 0, 0] }])
  expect(inspector.getSnapshot().notice).toBe("ATTITUDE：飞控已接受流速设置请求。请以实际收到的消息为准。")
  // One per second would be too slow for message 0, so the request is carried out at a faster rate
  // and the notice says so.
  await Promise.all([inspector.request("stream", 0, 1), clock.passAsync(100)])
  expect(inspector.getSnapshot().notice).toContain("已改为每 0.25 秒一次")
  // A refusal by the vehicle doesn't reject the promise, unlike the checks above. It ends up as
  // the error in the snapshot.
  await Promise.all([inspector.request("once", 9999, 0), clock.passAsync(100)])
  expect(inspector.getSnapshot()).toMatchObject({
    pending: false,
    error: expect.stringContaining("msg 9999：请求被拒绝"),
  })
})

test("a row that was found by a field opens, and stays closed for that search once the user closes it", async () => {
  const { clock, row } = await meet()
  clock.pass(1000)
  const attitude = row("1:1:ATTITUDE")
  if (!attitude) throw new Error("No attitude was heard")
  const choices = new InspectorChoices()
  // Types the text into the search of this sender's group and tells whether the row is then open.
  const isOpenFor = (text: string) => choices.searches.set("rx:1:1", text) && choices.isOpen("rx", attitude)
  // "atti" matches the message's name, which doesn't open the row. " ROLL" finds a field,
  // regardless of case and the leading space.
  expect([isOpenFor("atti"), isOpenFor(" ROLL")]).toEqual([false, true])
  choices.toggle("rx", attitude)
  // Closing holds for "roll", though it was typed as " ROLL" before. Another field opens the row
  // again, and an empty search leaves it closed.
  expect([isOpenFor("roll"), isOpenFor("yaw"), isOpenFor("")]).toEqual([false, true, false])
})
