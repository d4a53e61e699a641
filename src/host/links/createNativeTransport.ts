// Checks what the page asks for, and picks the link that it means.
import type { NativeSocketOpenOptions } from "../../contracts/desktop"
import { NativeSerialTransport } from "./NativeSerialTransport"
import type { NativeTransport } from "./NativeTransport"
import { TcpTransport } from "./TcpTransport"
import { UdpTransport } from "./UdpTransport"

const LOWEST_BAUD_RATE = 1200
const HIGHEST_BAUD_RATE = 2_000_000
/** Where ground stations listen for vehicles. */
const MAVLINK_PORT = 14550
/**
 * The range check is written as a negation, so that NaN is refused too: it fails both comparisons.
 */
const HIGHEST_PORT = 65_535

/**
 * Only builds the transport. Nothing is opened until connect is called, so a refusal here leaves
 * nothing to clean up. Serial links are picked first, as ports mean nothing to them.
 */
export function createNativeTransport(socketId: string, options: NativeSocketOpenOptions): NativeTransport {
  const { kind, remoteHost, remotePort, localPort } = options
  if (kind === "native-serial") return new NativeSerialTransport(socketId, serialOptions(options))
  // A UDP socket takes a higher number for another port.
  if ([remotePort, localPort].some(port => port !== undefined && !(port >= 0 && port <= HIGHEST_PORT)))
    throw new Error("端口必须是 1–65535 的整数")
  if (kind === "tcp") {
    if (!remoteHost || remotePort === undefined) {
      throw new Error("TCP sockets need a remote host and port.")
    }
    return new TcpTransport(socketId, { host: remoteHost, port: remotePort })
  }
  const bindHost = "0.0.0.0"
  // With a peer we can speak first, so any local port will do, and 0 lets the system choose one.
  // Without a peer, vehicles have to find us, so the port must be a known one.
  return remoteHost && remotePort !== undefined
    ? new UdpTransport(socketId, { bindHost, bindPort: localPort ?? 0, remoteHost, remotePort })
    : new UdpTransport(socketId, { bindHost, bindPort: localPort ?? MAVLINK_PORT })
}

function serialOptions({ path, baudRate }: NativeSocketOpenOptions): { path: string; baudRate: number } {
  const isRate =
    typeof baudRate === "number" &&
    Number.isInteger(baudRate) &&
    baudRate >= LOWEST_BAUD_RATE &&
    baudRate <= HIGHEST_BAUD_RATE
  // Trimming serves only this check. The path itself goes on unchanged.
  if (typeof path !== "string" || path.trim() === "" || !isRate) {
    throw new Error("请选择有效串口和波特率。")
  }
  return { path, baudRate }
}
