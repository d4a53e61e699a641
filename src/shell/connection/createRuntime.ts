// Turns a choice of link into a runtime that is ready to connect.
//   const runtime = createRuntime({ kind: "tcp", target: "127.0.0.1:5760" }, recording, { turningMotors, vehicleStarts })
//   await runtime.connect()
import type { Transport } from "../../contracts/link"
import { COPTER_METADATA, PROFILES } from "../../metadata/profiles"
import { MavlinkCodec } from "../../protocol/MavlinkCodec"
import { DEFAULT_IDENTITY, MavlinkSession, type MavlinkSessionOptions } from "../../protocol/MavlinkSession"
import { FrameSigner } from "../../protocol/signing"
import { ArduPilotRuntime, type RuntimeOptions } from "../../runtime/ArduPilotRuntime"
import { browserScheduler } from "../../runtime/browserScheduler"
import { SentCommands } from "../../runtime/commands/SentCommands"
import {
  DirectSocketsTcpTransport,
  DirectSocketsUdpTransport,
} from "../../runtime/links/DirectSocketsTransport"
import { NativeSocketTransport } from "../../runtime/links/NativeSocketTransport"
import { WebSerialTransport } from "../../runtime/links/WebSerialTransport"
import { WebSocketTransport } from "../../runtime/links/WebSocketTransport"
import { WebUsbSerialTransport } from "../../runtime/links/WebUsbSerialTransport"
import { createDemoTransport } from "../../simulator/demoTransport"
import { demoMotionEnabled, readDemoParamOverrides } from "./demoSwitches"
import { parseTcpTarget, parseUdpTarget, withoutBrackets } from "./linkTargets"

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
  | { readonly kind: "demo" | "demo-plane" | "demo-rover" | "demo-sub" }

const WEB_SERIAL_BUFFER_BYTES = 256 * 1024
const DEFAULT_TCP_TARGET = { host: "127.0.0.1", port: 5760 }

/** For as long as the page lives. A vehicle takes a time that it has seen before for a replay. */
const signedTimes = new Map<number, number>()

/** The answer to a command may come over the next link. */
const sentCommands = new SentCommands(DEFAULT_IDENTITY.componentId, browserScheduler)

export function createRuntime(
  link: LinkChoice,
  sessionOptions: MavlinkSessionOptions | undefined,
  /** They outlive the link: a motor that the last one left turning is stopped over the next. */
  outliving: Required<Pick<RuntimeOptions, "turningMotors" | "vehicleStarts">>,
): ArduPilotRuntime {
  const session = new MavlinkSession(
    createTransport(link),
    new MavlinkCodec(new FrameSigner(signedTimes)),
    undefined,
    sessionOptions,
  )
  const options = { metadataByVehicle: PROFILES, sentCommands, ...outliving }
  return new ArduPilotRuntime(session, COPTER_METADATA, options)
}

/** On the desktop the host opens sockets and ports; a browser must have its own. */
export function createTransport(link: LinkChoice): Transport {
  const bridge = globalThis.nimbrelDesktop?.socket
  switch (link.kind) {
    case "native-serial": {
      if (!bridge) throw new Error("桌面串口服务不可用。")
      const { kind, path, baudRate } = link
      return new NativeSocketTransport("desktop-serial", { bridge, kind, path, baudRate })
    }
    case "web-serial": {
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
      if (bridge) return new NativeSocketTransport("browser-udp", { bridge, kind: "udp", ...target })
      if (!("remoteHost" in target)) return new DirectSocketsUdpTransport("browser-udp", target)
      const { remoteHost: remoteAddress, remotePort } = target
      return new DirectSocketsUdpTransport("browser-udp", { remoteAddress, remotePort })
    }
    case "tcp": {
      const { host, port: remotePort } = parseTcpTarget(link.target) ?? DEFAULT_TCP_TARGET
      const remoteHost = withoutBrackets(host)
      if (bridge)
        return new NativeSocketTransport("browser-tcp", { bridge, kind: "tcp", remoteHost, remotePort })
      return new DirectSocketsTcpTransport("browser-tcp", { remoteAddress: remoteHost, remotePort })
    }
    default: {
      const parameterOverrides = readDemoParamOverrides()
      return createDemoTransport(link.kind, {
        ...(parameterOverrides && { parameterOverrides }),
        ...(!demoMotionEnabled() && { guidedMotionCadenceMs: 0 }),
      })
    }
  }
}
