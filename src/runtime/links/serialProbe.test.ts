import { expect, test } from "vitest"
import { encodeFrame } from "../../../test/vehicle/wire"
import { detectMavlinkPort } from "./serialProbe"

/** A port that says this much as soon as it is open. */
function portSaying(...bytes: readonly number[]) {
  const opened: string[] = []
  const port = {
    readable: undefined as ReadableStream<Uint8Array> | undefined,
    writable: undefined as WritableStream<Uint8Array> | undefined,
    open: async ({ baudRate }: SerialOptions) => {
      opened.push(`open at ${baudRate}`)
      port.readable = new ReadableStream({ start: stream => stream.enqueue(Uint8Array.from(bytes)) })
      port.writable = new WritableStream()
    },
    close: async () => void opened.push("close"),
  }
  return { opened, port: port as unknown as SerialPort }
}

const heartbeat = (type: number) =>
  encodeFrame("HEARTBEAT", { type, autopilot: 3 }, { system: 1, component: 1, sequence: 0 })

test("of several ports the first with a vehicle counts, and each is closed again", async () => {
  const groundStation = portSaying(...heartbeat(6))
  const vehicle = portSaying(1, 2, 3, ...heartbeat(2))
  const never = portSaying(...heartbeat(2))
  const ports = [groundStation, vehicle, never].map(({ port }) => port)
  const { mavlinkPort, results } = await detectMavlinkPort(ports, 115200, 100)
  expect(mavlinkPort).toBe(vehicle.port)
  expect(results.map(({ hasMavlink }) => hasMavlink)).toEqual([false, true])
  expect(vehicle.opened).toEqual(["open at 115200", "close"])
  expect([groundStation.opened.at(-1), never.opened]).toEqual(["close", []])
})
