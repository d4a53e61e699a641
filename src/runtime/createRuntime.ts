// Turns a choice of link into a runtime that is ready to connect. What stands in folders below this one, the
// simulated vehicles and the vehicle's services, comes in from outside.
//   const runtime = createRuntime({ kind: "tcp", target: "127.0.0.1:5760" }, { demoVehicles, services })
import type { SocketBridge } from "../contracts/desktop"
import type { Transport } from "../contracts/link"
import type { VehicleServiceMakers } from "../contracts/services"
import { COPTER_METADATA, PLANE_METADATA, ROVER_METADATA, SUB_METADATA } from "../metadata/profiles"
import { MavlinkCodec } from "../protocol/MavlinkCodec"
import { MavlinkSession, type MavlinkSessionOptions } from "../protocol/MavlinkSession"
import { ArduPilotRuntime } from "./ArduPilotRuntime"
import { demoMotionEnabled, readDemoParamOverrides } from "./demoSwitches"
import { DirectSocketsTcpTransport, DirectSocketsUdpTransport } from "./links/DirectSocketsTransport"
import { MockTransport } from "./links/MockTransport"
import { NativeSocketTransport } from "./links/NativeSocketTransport"
import { WebSerialTransport } from "./links/WebSerialTransport"
import { WebSocketTransport } from "./links/WebSocketTransport"
import { WebUsbSerialTransport } from "./links/WebUsbSerialTransport"
import { parseTcpTarget, parseUdpTarget } from "./linkTargets"

/**
 * These names are also the keys of demoVehicles and DEMO_LINK_IDS, so a new demo needs an entry in
 * both to compile.
 */
export type DemoKind = "demo" | "demo-plane" | "demo-rover" | "demo-sub"

export type LinkChoice =
  /** A port that the desktop host opens. */
  | { readonly kind: "native-serial"; readonly path: string; readonly baudRate: number }
  /** A port that the browser granted. Without one the user picks it. */
  | {
      readonly kind: "web-serial"
      readonly port?: SerialPort
      readonly onPortSelected?: (port: SerialPort) => void
    }
  | { readonly kind: "web-usb-serial"; readonly device?: USBDevice }
  | { readonly kind: "websocket"; readonly url: string }
  /** Targets as normalizeLinkAddress makes them. */
  | { readonly kind: "udp"; readonly target: string }
  | { readonly kind: "tcp"; readonly target: string }
  | { readonly kind: DemoKind }

/** What a link to a vehicle that isn't there needs of it. */
export type DemoScript = {
  readonly initialFrames: readonly Uint8Array[]
  /**
   * Takes the bytes of one send and returns the frames that answer it, an empty list for no
   * answer.
   */
  readonly respondToOutbound: (bytes: Uint8Array) => readonly Uint8Array[]
  /** Returns what ends it. */
  readonly attachDynamicEmitter: (emit: (frame: Uint8Array) => void) => () => void
}

export type DemoScriptOptions = {
  readonly parameterOverrides?: ReadonlyMap<string, number | null>
  readonly dynamicCadenceMs?: number
  readonly guidedMotionCadenceMs?: number
}

/**
 * A maker is needed for each demo kind, but only the chosen one is called, and only when its
 * transport is made.
 */
export type RuntimeSurroundings = {
  readonly demoVehicles: Readonly<Record<DemoKind, (options: DemoScriptOptions) => DemoScript>>
  readonly services?: Partial<VehicleServiceMakers>
}

/**
 * 262,144 bytes. At 115200 baud, with ten bits on the wire per byte, some 11,520 bytes arrive per
 * second, so the buffer holds over 20 seconds of data while the page is too busy to read.
 */
const WEB_SERIAL_BUFFER_BYTES = 256 * 1024
const DEFAULT_TCP_TARGET = { host: "127.0.0.1", port: 5760 }

const DEMO_LINK_IDS: Readonly<Record<DemoKind, string>> = {
  demo: "mock-arducopter",
  "demo-plane": "mock-arduplane",
  "demo-rover": "mock-ardurover",
  "demo-sub": "mock-ardusub",
}

export function createRuntime(
  link: LinkChoice,
  { demoVehicles, services = {} }: RuntimeSurroundings,
  sessionOptions?: MavlinkSessionOptions,
): ArduPilotRuntime {
  // Comes first because it can throw: a native-serial link without the desktop bridge ends here,
  // before a session exists.
  const transport = createTransport(link, demoVehicles)
  const session = new MavlinkSession(transport, new MavlinkCodec(), undefined, sessionOptions)
  // Copter metadata goes in twice, by itself and under its kind. The table has no entry for the
  // kind Unknown.
  return new ArduPilotRuntime(session, COPTER_METADATA, {
    services,
    metadataByVehicle: {
      ArduCopter: COPTER_METADATA,
      ArduPlane: PLANE_METADATA,
      ArduRover: ROVER_METADATA,
      ArduSub: SUB_METADATA,
    },
  })
}

/** On the desktop the host opens sockets and ports; a browser must have its own. */
export function createTransport(
  link: LinkChoice,
  demoVehicles: RuntimeSurroundings["demoVehicles"],
): Transport {
  // Looked up at each call. It is undefined in a plain browser, and that alone decides between
  // host sockets and the browser's own below.
  const bridge: SocketBridge | undefined = globalThis.nimbrelDesktop?.socket
  switch (link.kind) {
    case "native-serial": {
      // Unlike UDP and TCP, a port given by its path has no browser counterpart to fall back on.
      if (!bridge) throw new Error("桌面串口服务不可用。")
      const { kind, path, baudRate } = link
      return new NativeSocketTransport("desktop-serial", { bridge, kind, path, baudRate })
    }
    case "web-serial": {
      // Takes the kind out, so that only the transport's own options are passed on: the port, if
      // one was granted, and the callback.
      const { kind: _, ...choice } = link
      const speed = { baudRate: 115200, bufferSize: WEB_SERIAL_BUFFER_BYTES }
      return new WebSerialTransport("browser-serial", { ...choice, ...speed })
    }
    case "web-usb-serial": {
      const { kind: _, ...choice } = link
      return new WebUsbSerialTransport("browser-usb-serial", { ...choice, portIndex: 0, readSize: 4096 })
    }
    case "websocket":
      return new WebSocketTransport("browser-websocket", { url: link.url })
    case "udp": {
      const target = parseUdpTarget(link.target)
      // The host takes either form of target as parsed, bound or with a remote end, so this comes
      // before the two are told apart.
      if (bridge) return new NativeSocketTransport("browser-udp", { bridge, kind: "udp", ...target })
      // A target without a remoteHost only listens and goes on unchanged. The other form has its
      // remoteHost renamed to remoteAddress, as the browser's sockets call it.
      if (!("remoteHost" in target)) return new DirectSocketsUdpTransport("browser-udp", target)
      const { remoteHost: remoteAddress, remotePort } = target
      return new DirectSocketsUdpTransport("browser-udp", { remoteAddress, remotePort })
    }
    case "tcp": {
      const { host, port: remotePort } = parseTcpTarget(link.target) ?? DEFAULT_TCP_TARGET
      if (bridge)
        return new NativeSocketTransport("browser-tcp", { bridge, kind: "tcp", remoteHost: host, remotePort })
      return new DirectSocketsTcpTransport("browser-tcp", { remoteAddress: host, remotePort })
    }
    // Only the demo kinds are left here. A new kind of link without a case of its own would fail
    // to compile, since demoVehicles has no such key.
    default:
      return createDemoTransport(link.kind, demoVehicles[link.kind])
  }
}

function createDemoTransport(
  kind: DemoKind,
  makeVehicle: (options: DemoScriptOptions) => DemoScript,
): Transport {
  const parameterOverrides = readDemoParamOverrides()
  // The two spreads leave a key out altogether when its switch is off or there are no overrides,
  // so the maker never sees it set to undefined.
  const vehicle = makeVehicle({
    dynamicCadenceMs: 7000,
    ...(demoMotionEnabled() && { guidedMotionCadenceMs: 250 }),
    ...(parameterOverrides && { parameterOverrides }),
  })
  // Frames stay whole (chunkSize 0) and follow each other by 2 ms. When a send is answered by
  // three frames, they are due 20, 22 and 24 ms after the answer is ready.
  return new MockTransport(DEMO_LINK_IDS[kind], {
    initialFrames: vehicle.initialFrames,
    // Called through the vehicle, so that a script written as an object with methods keeps its
    // "this".
    respondToOutbound: bytes => vehicle.respondToOutbound(bytes),
    dynamicEmitter: emit => vehicle.attachDynamicEmitter(emit),
    frameIntervalMs: 2,
    responseDelayMs: 20,
    chunkSize: 0,
  })
}
