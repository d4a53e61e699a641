// A serial port of a plain browser. It says the same bytes whenever it is opened.
import { encodeFrame } from "../vehicle/wire"

export type PortLog = { readonly port: SerialPort; readonly calls: readonly string[] }

export function portSaying(bytes: Uint8Array, info: SerialPortInfo = {}): PortLog {
  const calls: string[] = []
  const port = {
    readable: null as ReadableStream<Uint8Array> | null,
    writable: null as WritableStream<Uint8Array> | null,
    getInfo: () => info,
    open: async ({ baudRate }: SerialOptions) => {
      if (port.readable) throw new Error("The port is already open.")
      calls.push(`open at ${baudRate}`)
      port.readable = new ReadableStream({ start: stream => stream.enqueue(bytes.slice()) })
      port.writable = new WritableStream()
    },
    close: async () => {
      calls.push("close")
      port.readable = null
      port.writable = null
    },
  }
  return { port: port as unknown as SerialPort, calls }
}

/** MAV_TYPE 2 is a quadrotor, 6 a ground station. */
export const heartbeatOf = (type: number): Uint8Array =>
  encodeFrame("HEARTBEAT", { type, autopilot: 3 }, { system: 1, component: 1, sequence: 0 })
