// How fast the protocol layer reads and writes, on the traffic of a real flight. A busy link carries some kilobytes
// a second; a recording is read as fast as this allows.
import { readFileSync } from "node:fs"
import { MavlinkCodec } from "../src/protocol/MavlinkCodec"
import { readTlog } from "../test/support/readTlog"
import { benchSpeed } from "./figures"

const frames = readTlog(readFileSync("test/recordings/flight.tlog"))
const known = frames.filter(frame => new MavlinkCodec().push(frame).length > 0)
const stream = Uint8Array.from(known.flatMap(frame => [...frame]))
const envelopes = new MavlinkCodec().push(stream)
const codec = new MavlinkCodec()

benchSpeed("Messages: decoded", stream.length, () => codec.push(stream))
benchSpeed("Messages: encoded", stream.length, () => envelopes.map(envelope => codec.encode(envelope)))
