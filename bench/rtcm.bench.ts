// How many megabytes a second go through the search for correction frames. A base sends a few kilobytes.
import { joinBytes } from "../src/basics/bytes"
import { RtcmFrameExtractor } from "../src/screens/positioning/rtcm"
import { CORRECTIONS, cutEvery } from "../test/support/corrections"
import { type Aim, benchSpeed } from "./figures"

const good = joinBytes(Array(256).fill(CORRECTIONS))
let seed = 1

measure("good frames", good, { atLeast: 50 })
measure(
  "random bytes",
  good.map(() => (seed = (seed * 48271) % 0x7fffffff)),
)
measure(
  "false starts",
  good.map((_, at) => (at % 2 ? 0x03 : 0xd3)),
)

function measure(name: string, bytes: Uint8Array, aim?: Aim): void {
  const chunks = cutEvery(4096, bytes)
  const extract = () => {
    const extractor = new RtcmFrameExtractor()
    for (const chunk of chunks) extractor.push(chunk)
  }
  benchSpeed(`RTCM: ${name}`, bytes.length, extract, aim)
}
