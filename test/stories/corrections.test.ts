// Corrections on their way to the vehicle, over links of every kind, with commands between them.
import { beforeAll, expect } from "vitest"
import { PositioningController } from "../../src/screens/positioning/PositioningController"
import { crc24q } from "../../src/screens/positioning/rtcm"
import { meetVehicle } from "../support/meetVehicle"
import { loadWorkbookFromDisk } from "../support/workbook"
import { playStories } from "./playStories"

beforeAll(loadWorkbookFromDisk)

const SET_MODE = 176
const PLENTY = 100_000
const FIRST_TYPE_BYTE = 0x43

playStories("corrections come young or not at all, and no command waits for them", 30, async story => {
  const { clock, vehicle, runtime } = await meetVehicle({}, {}, story.clock)
  await clock.passAsync(5000)

  const bytesPerS = story.pick([1000, 1500, 2500, 5000, PLENTY])
  const distanceMs = story.pick([5, 60, 400, 800])
  const jitterMs = story.pick([0, 0, 300])
  const loss = story.pick([0, 0, 0.1])
  const silent = story.pick(["", "", "", "TIMESYNC", "*"])
  const sourceBytesPerS = story.pick([300, 1000, 2000, 3000])
  story.tell(`${bytesPerS} bytes/s, ${distanceMs} ms away, ${jitterMs} ms more at times, ${loss} lost`)
  story.tell(`no answer to "${silent}", ${sourceBytesPerS} bytes/s of corrections`)

  const isLost = () => story.chance(loss)
  vehicle.wayUp = { bytesPerS, latencyMs: distanceMs / 2 }
  vehicle.whenHearing("*", { where: isLost, lose: true })
  // Echoes may also end only after a while.
  let echoes = story.pick([0, 0, 1, 10])
  if (silent) vehicle.whenSaying("TIMESYNC", { where: () => echoes-- <= 0, lose: true })
  if (silent === "*") vehicle.whenSaying("COMMAND_ACK", { lose: true })
  vehicle.whenSaying("*", { where: isLost, lose: true })
  vehicle.whenSaying("*", {
    get delayMs() {
      return distanceMs / 2 + story.random() * jitterMs
    },
  })

  const beganMs = clock.nowMs()
  let longestWaitMs = 0
  let oldestMs = 0
  let came = 0
  vehicle.onCommand(SET_MODE, ([, sentMs = 0]) => {
    longestWaitMs = Math.max(longestWaitMs, clock.nowMs() - beganMs - sentMs - distanceMs / 2)
    return 0
  })
  vehicle.on("GPS_RTCM_DATA", ({ data }) => {
    const madeMs = timeOf(data as Uint8Array)
    if (madeMs === undefined) return
    came++
    oldestMs = Math.max(oldestMs, clock.nowMs() - madeMs)
  })

  const positioning = new PositioningController(clock)
  positioning.attach(runtime)
  const start = () => positioning.startInjection("base", () => {})
  let token = start()
  let made = 0
  for (let second = 0; second < 30; second++) {
    if (bytesPerS !== PLENTY && story.chance(0.05)) {
      story.tell("starts anew")
      token = start()
    }
    for (let left = sourceBytesPerS; left > 0; made++) {
      const frame = correction(20 + Math.floor(story.random() * 700), clock.nowMs())
      left -= frame.length
      positioning.inject(frame, token).catch(() => {})
    }
    if (story.chance(0.3))
      runtime.sendCommand(SET_MODE, [1, clock.nowMs() - beganMs, 0, 0, 0, 0, 0]).catch(() => {})
    await clock.passAsync(1000, 20)
  }
  const { isUnanswered } = positioning.getSnapshot().injection
  await clock.passAsync(4000)
  positioning.detach()
  vehicle.close()

  expect(longestWaitMs, "the longest wait of a command").toBeLessThan(2500)
  expect(oldestMs, "the oldest correction").toBeLessThan(6000)
  if (loss > 0) return
  expect(isUnanswered, "the page says that nothing answers").toBe(silent === "*")
  if (bytesPerS === PLENTY && !silent) expect(came, "corrections that came").toBe(made)
})

/** A frame that tells when it was made. */
function correction(length: number, madeMs: number): Uint8Array {
  const frame = new Uint8Array(length)
  const view = new DataView(frame.buffer)
  frame.set([0xd3, (length - 6) >> 8, length - 6, FIRST_TYPE_BYTE])
  view.setFloat64(5, madeMs)
  const sum = crc24q(frame.subarray(0, -3))
  frame.set([sum >> 16, sum >> 8, sum], length - 3)
  return frame
}

/** Of a message that begins a frame. */
function timeOf(data: Uint8Array): number | undefined {
  if (data[0] !== 0xd3 || data[3] !== FIRST_TYPE_BYTE) return undefined
  return new DataView(data.buffer, data.byteOffset).getFloat64(5)
}
