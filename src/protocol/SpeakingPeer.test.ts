/*
 * Plays timed packets from numbered ports into a fresh SpeakingPeer and notes for each the port if
 * it was admitted and a dash if not, so one short string tells the course of a case. The last
 * character must also be the port that answers go to, so a case has to end with an admitted
 * packet: a final dash would become NaN.
 */
import { expect, test } from "vitest"
import { encodeFrame } from "../../test/vehicle/wire"
import { SpeakingPeer } from "./SpeakingPeer"

const TRACKER = 5
const QUADROTOR = 2
const heartbeat = (system: number, type = QUADROTOR) =>
  encodeFrame("HEARTBEAT", { type, autopilot: 3, mavlink_version: 3 }, { system, component: 1, sequence: 0 })
const attitude = (system: number) => encodeFrame("ATTITUDE", {}, { system, component: 1, sequence: 0 })

/**
 * The time is handed to admits as its clock, so hours of silence would cost the test nothing.
 */
type Packet = readonly [atMs: number, port: number, bytes: Uint8Array]

// The edge of the silence is 5000 ms: at 4999 the new port is still refused, and as a refusal
// doesn't renew the time last heard, 5000 lets it in. In the third case the silence is long
// enough, but system 2 isn't system 1, so port 2 stays out and port 1 is still heard at 9200.
test.each<[string, readonly Packet[], string]>([
  [
    "stays with the first vehicle",
    [
      [0, 1, heartbeat(1)],
      [500, 2, heartbeat(1)],
      [4000, 1, attitude(1)],
    ],
    "1-1",
  ],
  [
    "follows a vehicle to its new port",
    [
      [0, 1, heartbeat(1)],
      [4999, 2, heartbeat(1)],
      [5000, 2, heartbeat(1)],
    ],
    "1-2",
  ],
  [
    "never gives its place to another system",
    [
      [0, 1, heartbeat(1)],
      [9000, 2, heartbeat(2)],
      [9100, 2, attitude(2)],
      [9200, 1, attitude(1)],
    ],
    "1--1",
  ],
  [
    "a tracker that speaks first holds no vehicle off",
    [
      [0, 1, heartbeat(9, TRACKER)],
      [100, 2, heartbeat(1)],
    ],
    "12",
  ],
])("%s", (_name, packets, admitted) => {
  const peer = new SpeakingPeer()
  // The packets must go in by order of time, because each admitted one changes the state that the
  // next is judged by.
  const heard = packets.map(([atMs, port, bytes]) =>
    peer.admits({ host: "a", port }, bytes, atMs) ? port : "-",
  )
  expect(heard.join("")).toBe(admitted)
  expect(peer.address?.port).toBe(Number(admitted.at(-1)))
})
