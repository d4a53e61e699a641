// Finds out which serial port of a browser has a vehicle behind it, by listening for its heartbeat.

import { sleep } from "../../basics/deadlines"
import { MAV_TYPE } from "../../protocol/enumerations"
import { MavlinkCodec } from "../../protocol/MavlinkCodec"
import { ignoreFailure } from "./closing"
import { WebSerialTransport } from "./WebSerialTransport"

const PROBE_MS = 2500
const LOOK_EVERY_MS = 50

export type PortDetection = {
  readonly mavlinkPort?: SerialPort
  /** One for each port that was tried, in order. */
  readonly results: readonly { readonly port: SerialPort; readonly hasMavlink: boolean }[]
}

/** One port after another, up to the first with a vehicle. */
export async function detectMavlinkPort(
  ports: readonly SerialPort[],
  baudRate: number,
  timeoutMs = PROBE_MS,
  probe = probeSerialHeartbeat,
): Promise<PortDetection> {
  const results: { port: SerialPort; hasMavlink: boolean }[] = []
  for (const port of ports) {
    const hasMavlink = await probe(port, baudRate, timeoutMs)
    results.push({ port, hasMavlink })
    if (hasMavlink) return { mavlinkPort: port, results }
  }
  return { results }
}

/** A port that is busy, silent, at another rate or of another protocol has none. The port is closed again. */
export async function probeSerialHeartbeat(
  port: SerialPort,
  baudRate: number,
  timeoutMs = PROBE_MS,
): Promise<boolean> {
  const transport = new WebSerialTransport("serial-probe", { port, baudRate })
  const codec = new MavlinkCodec()
  let found = false
  const stop = transport.onFrame(bytes => {
    for (const { message } of codec.push(bytes))
      found ||= message.type === "HEARTBEAT" && message.vehicleType !== MAV_TYPE.GCS
  })
  try {
    await transport.connect()
    const openedMs = performance.now()
    // A hidden tab looks less often: only the clock tells when the time is up.
    while (!found && performance.now() - openedMs < timeoutMs) await sleep(LOOK_EVERY_MS)
    return found
  } catch {
    return false
  } finally {
    stop()
    await ignoreFailure(() => transport.disconnect())
  }
}
