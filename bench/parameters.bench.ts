// How long it takes from opening a link until all 1,363 parameters of a copter are there, over a TCP link on this
// machine that loses nothing. The vehicle speaks as soon as it is linked.
import { afterAll, beforeAll } from "vitest"
import { TcpTransport } from "../src/host/links/TcpTransport"
import { COPTER_METADATA } from "../src/metadata/profiles"
import { MavlinkCodec } from "../src/protocol/MavlinkCodec"
import { MavlinkSession } from "../src/protocol/MavlinkSession"
import { ArduPilotRuntime } from "../src/runtime/ArduPilotRuntime"
import { recordedCopter } from "../test/support/recordedCopter"
import { ScriptedVehicle } from "../test/vehicle/ScriptedVehicle"
import { type Listening, listenTcp } from "../test/vehicle/sockets"
import { benchTime } from "./figures"

const vehicle = new ScriptedVehicle({ parameters: recordedCopter })
let link: Listening

beforeAll(async () => {
  link = await listenTcp(vehicle)
})
afterAll(async () => {
  await link.close()
  vehicle.close()
})

for (const strategy of ["param-pack", "parameter-protocol"] as const)
  benchTime(
    `Parameters: from connect to a complete table, ${strategy === "param-pack" ? "as one file" : "value by value"}`,
    async () => {
      const transport = new TcpTransport("bench", { host: "127.0.0.1", port: link.port })
      const runtime = new ArduPilotRuntime(new MavlinkSession(transport, new MavlinkCodec()), COPTER_METADATA)
      await runtime.connect()
      vehicle.reboot(0)
      await runtime.requestParameterList({ strategy })
      const { downloaded } = await runtime.waitForParameterSync()
      if (downloaded !== vehicle.parameters.size) throw new Error(`Only ${downloaded} parameters arrived`)
      await runtime.disconnect()
      runtime.destroy()
    },
    // The scripted vehicle paces single values, and takes longer than that by itself.
    strategy === "param-pack" ? { under: 300 } : undefined,
  )
