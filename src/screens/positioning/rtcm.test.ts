import { expect, test } from "vitest"
import { CORRECTIONS, cutEvery } from "../../../test/support/corrections"
import { joinBytes } from "../../basics/bytes"
import { crc24q, fragmentRtcmForMavlink, RtcmFrameExtractor, sequenceAfter } from "./rtcm"

const EMPTY = [0xd3, 0, 0, 0x47, 0xea, 0x4b]

function extract(bytes: Uint8Array, chunkSize: number) {
  const extractor = new RtcmFrameExtractor()
  const frames = cutEvery(chunkSize, bytes).flatMap(chunk => extractor.push(chunk))
  return { frames, ...extractor }
}

test("the checksum has its published check value", () => {
  expect(crc24q(new TextEncoder().encode("123456789"))).toBe(0xcde703)
})

test.each([1, 700, 10_000])("frames are found behind noise, in chunks of %i bytes", chunkSize => {
  const { frames, ...counters } = extract(joinBytes([[1, 0xd3, 2, 0xff], CORRECTIONS]), chunkSize)
  expect(joinBytes(frames)).toEqual(CORRECTIONS)
  const types = new Map([1005, 1006, 1033, 1077].map(type => [type, type === 1077 ? 7 : 1]))
  expect(counters).toEqual({ crcErrors: 1, discarded: 3, types })
})

// [what comes, frames, checksum errors, bytes dropped]
test.each([
  ["a second preamble", [0xd3, ...EMPTY], 1, 0, 1],
  ["a wrong checksum", EMPTY.with(5, 0), 0, 1, 5],
  ["a good frame inside a bad one", [0xd3, 0, 3, ...EMPTY], 1, 1, 2],
  ["a frame whose end is still to come", EMPTY.slice(0, 5), 0, 0, 0],
])("%s", (_name, bytes, count, crcErrors, discarded) => {
  const frames = Array(count).fill(Uint8Array.from(EMPTY))
  expect(extract(Uint8Array.from(bytes), 100)).toEqual({ frames, crcErrors, discarded, types: new Map() })
})

// [frame length, sequence, each message as sequence.fragment:length, the next sequence]
test.each([
  [180, 3, "3:180", 4],
  [360, 3, "3.0:180 3.1:180 3.2:0", 4],
  [721, 31, "31.0:180 31.1:180 31.2:180 31.3:180 0:1", 1],
])("a frame of %i bytes is cut for the vehicle", (length, sequence, expected, next) => {
  const frame = new Uint8Array(length)
  const messages = fragmentRtcmForMavlink(frame, sequence).map(
    ({ flags, len }) => `${flags >> 3}${flags & 1 ? `.${(flags >> 1) & 3}` : ""}:${len}`,
  )
  expect([messages.join(" "), sequenceAfter(frame, sequence)]).toEqual([expected, next])
})
