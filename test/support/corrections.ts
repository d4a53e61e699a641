// RTK corrections for tests: ten RTCM frames in 3,804 bytes, and the messages from which a real vehicle put them
// together again.
import { readFileSync } from "node:fs"
import { type Fields, FrameReader } from "../vehicle/wire"
import { readTlog } from "./readTlog"

export const CORRECTIONS = new Uint8Array(readFileSync("test/recordings/corrections.rtcm3"))

export const RECORDED_MESSAGES: readonly Fields[] = readTlog(readFileSync("test/recordings/positioning.tlog"))
  .flatMap(frame => new FrameReader().push(frame))
  .filter(({ name }) => name === "GPS_RTCM_DATA")
  .map(({ fields }) => fields)

/** The corrections that these GPS_RTCM_DATA messages carry. */
export const carriedBytes = (messages: readonly Fields[]): Uint8Array =>
  Uint8Array.from(messages.flatMap(({ data, len }) => [...(data as Uint8Array).subarray(0, Number(len))]))

export function cutEvery(size: number, bytes: Uint8Array): Uint8Array[] {
  return Array.from({ length: Math.ceil(bytes.length / size) }, (_, at) =>
    bytes.subarray(at * size, (at + 1) * size),
  )
}
