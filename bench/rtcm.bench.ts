// How many megabytes a second go through the search for correction frames. A base sends a few kilobytes.
import { bench } from "vitest"
import { joinBytes } from "../src/basics/bytes"
import { RtcmFrameExtractor } from "../src/screens/positioning/rtcm"
import { CORRECTIONS, cutEvery } from "../test/support/corrections"

const good = joinBytes(Array(256).fill(CORRECTIONS))
let seed = 1

measure("good frames", good)
measure(
  "random bytes",
  good.map(() => (seed = (seed * 48271) % 0x7fffffff)),
)
measure(
  "false starts",
  good.map((_, at) => (at % 2 ? 0x03 : 0xd3)),
)

function measure(name: string, bytes: Uint8Array): void {
  const chunks = cutEvery(4096, bytes)
  let fastestMs = Number.POSITIVE_INFINITY
  const timed = () => {
    const extractor = new RtcmFrameExtractor()
    const startMs = performance.now()
    for (const chunk of chunks) extractor.push(chunk)
    fastestMs = Math.min(fastestMs, performance.now() - startMs)
  }
  const tell = (_task: unknown, mode?: string) => {
    if (mode === "run") console.log(`${Math.round(bytes.length / fastestMs / 1000)} MB of ${name} per second`)
  }
  bench(`RTCM: ${name}`, timed, { teardown: tell })
}
