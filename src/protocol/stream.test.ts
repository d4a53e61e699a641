// The traffic of a real flight, as a noisy link would bring it.
import { readFileSync } from "node:fs"
import { expect, test } from "vitest"
import { readTlog } from "../../test/support/readTlog"
import type { MavlinkEnvelope } from "../contracts/messages"
import { MavlinkCodec } from "./MavlinkCodec"
import { RecordingFrameFilter } from "./RecordingFrameFilter"

const frames = readTlog(readFileSync("test/recordings/flight.tlog"))

function countByType(envelopes: readonly MavlinkEnvelope[]): Record<string, number> {
  const counts: Record<string, number> = {}
  for (const { message } of envelopes) counts[message.type] = (counts[message.type] ?? 0) + 1
  return counts
}

/** Numbers that look random and are the same each time. */
function* numbers(): Generator<number, never> {
  for (let value = 1; ; ) {
    value = (value * 1103515245 + 12345) % 2 ** 31
    yield value >> 8
  }
}

test("reads every message that it knows, and nothing else", () => {
  const codec = new MavlinkCodec()
  expect(countByType(frames.flatMap(frame => codec.push(frame)))).toEqual({
    ATTITUDE: 236,
    BATTERY_STATUS: 236,
    GLOBAL_POSITION_INT: 237,
    GPS_RAW_INT: 236,
    HEARTBEAT: 30,
    HOME_POSITION: 1,
    MISSION_CURRENT: 237,
    PARAM_VALUE: 244,
    RC_CHANNELS: 236,
    SERVO_OUTPUT_RAW: 237,
    STATUSTEXT: 15,
    SYS_STATUS: 238,
    TIMESYNC: 3,
  })
})

test.each([1, 2])("reads no frame whose checksum is wrong in byte %i from the end", fromEnd => {
  const damaged = frames.map(frame => frame.with(-fromEnd, (frame.at(-fromEnd) ?? 0) ^ 1))
  expect(damaged.flatMap(frame => new MavlinkCodec().push(frame))).toEqual([])
})

test("misses none of them between noise, however the bytes are cut", () => {
  const random = numbers()
  const below = (limit: number) => random.next().value % limit
  const noise = () => Array.from({ length: below(40) }, () => below(256))
  const stream = Uint8Array.from(frames.flatMap(frame => [...frame, ...noise()]))
  const codec = new MavlinkCodec()
  const envelopes: MavlinkEnvelope[] = []
  for (let start = 0; start < stream.length; ) {
    const end = start + 1 + below(300)
    envelopes.push(...codec.push(stream.subarray(start, end)))
    start = end
  }
  const clean = new MavlinkCodec()
  expect(countByType(envelopes)).toEqual(countByType(frames.flatMap(frame => clean.push(frame))))
})

test("records all frames, also of messages that we don't know, but not the start of a cut one", () => {
  const filter = new RecordingFrameFilter()
  const [first = new Uint8Array(), ...rest] = frames
  expect([first.subarray(5), ...rest].flatMap(bytes => filter.push(bytes))).toEqual(rest)
})
