// How much processor time the runtime takes for one minute of a real flight, its 1,363 parameters included, played
// ten times as fast with 20 screens that follow it. It should leave nearly all of the time to them.
import { readFileSync } from "node:fs"
import { gunzipSync } from "node:zlib"
import { bench } from "vitest"
import type { Transport } from "../src/contracts/link"
import { COPTER_METADATA } from "../src/metadata/profiles"
import { MavlinkCodec } from "../src/protocol/MavlinkCodec"
import { MavlinkSession } from "../src/protocol/MavlinkSession"
import { ArduPilotRuntime } from "../src/runtime/ArduPilotRuntime"
import { readTlog } from "../test/support/readTlog"
import { ONCE, record } from "./figures"

const SPEED = 10
const SUBSCRIBERS = 20
const FRAME_MS = 1000 / 60
const log = gunzipSync(readFileSync("test/recordings/minute.tlog.gz"))
const frames = readTlog(log)

bench("one minute of flight, ten times as fast, with 20 subscribers", replay, ONCE)

async function replay(): Promise<void> {
  let deliver: (bytes: Uint8Array) => void = () => {}
  const transport: Transport = {
    kind: "mock",
    id: "recording",
    getStatus: () => ({ kind: "connected" }),
    connect: async () => {},
    disconnect: async () => {},
    send: async () => {},
    onFrame: listener => {
      deliver = listener
      return () => {}
    },
    onStatus: listener => {
      listener({ kind: "connected" })
      return () => {}
    },
  }
  const session = new MavlinkSession(transport, new MavlinkCodec())
  const runtime = new ArduPilotRuntime(session, COPTER_METADATA, {
    requestFrame: draw => {
      const timer = setTimeout(draw, FRAME_MS)
      return { cancel: () => clearTimeout(timer) }
    },
  })
  let snapshots = 0
  const seen = new Set<unknown>()
  for (let count = 0; count < SUBSCRIBERS; count++)
    runtime.subscribe(({ parameters, liveVerification, vehicle }) => {
      snapshots++
      seen.add(parameters.length + liveVerification.escTelemetry.escs.length + Number(vehicle?.armed))
    })

  const before = process.cpuUsage()
  const startMs = performance.now()
  const firstUs = timeOf(0)
  for (let next = 0, at = 0; next < frames.length; ) {
    const playedUs = (performance.now() - startMs) * 1000 * SPEED
    for (; next < frames.length && timeOf(at) - firstUs <= playedUs; next++) {
      const frame = frames[next] ?? new Uint8Array()
      deliver(frame)
      at += 8 + frame.length
    }
    await new Promise(resolve => setTimeout(resolve, 2))
  }
  const { user, system } = process.cpuUsage(before)
  const parameters = runtime.getSnapshot().parameters.length
  runtime.destroy()
  if (parameters === 0 || snapshots === 0) throw new Error("The runtime has heard nothing")
  record("Runtime: processor time for a minute of flight", (user + system) / 1000, "ms")
}

function timeOf(record: number): number {
  return Number(log.readBigUInt64BE(record))
}
