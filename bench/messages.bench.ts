// How many messages a second the protocol layer reads and writes, on the traffic of a real flight. A busy link
// carries a few hundred; a recording is read as fast as this allows.
import { readFileSync } from "node:fs"
import { bench } from "vitest"
import { MavlinkCodec } from "../src/protocol/MavlinkCodec"
import { readTlog } from "../test/support/readTlog"

const frames = readTlog(readFileSync("test/recordings/flight.tlog"))
const known = frames.filter(frame => new MavlinkCodec().push(frame).length > 0)
const stream = Uint8Array.from(known.flatMap(frame => [...frame]))
const envelopes = new MavlinkCodec().push(stream)
const codec = new MavlinkCodec()

measure("decoded", () => codec.push(stream).length)
measure("encoded", () => {
  for (const envelope of envelopes) codec.encode(envelope)
  return envelopes.length
})

/** `work` says how many messages it went through. */
function measure(done: string, work: () => number): void {
  let messages = 0
  let spentMs = 0
  const timed = () => {
    const startMs = performance.now()
    messages += work()
    spentMs += performance.now() - startMs
  }
  const tell = (_task: unknown, mode?: string) => {
    if (mode === "run")
      console.log(
        `${Math.round((messages / spentMs) * 1000).toLocaleString("en")} messages ${done} per second`,
      )
    messages = 0
    spentMs = 0
  }
  bench(`messages ${done}`, timed, { teardown: tell })
}
