// Turns what the user chose and typed into a link that can be opened, or says what is wrong with it.
import { normalizeLinkAddress } from "../../runtime/connection/normalizeLinkAddress"
import {
  DirectSocketsTcpTransport,
  DirectSocketsUdpTransport,
} from "../../runtime/links/DirectSocketsTransport"
import { WebSerialTransport } from "../../runtime/links/WebSerialTransport"
import type { LinkChoice } from "./createRuntime"
import type { LinkKind, LinkSettings } from "./operations"
import type { BrowserPorts } from "./serial/BrowserPorts"

const DEFAULT_BAUD_RATE = 115200

/**
 * Being async, it reports a bad address as a rejection, like a failed port choice, and never
 * throws at the call itself.
 */
export async function chooseLink(
  kind: LinkKind,
  settings: LinkSettings,
  browserPorts: Pick<BrowserPorts, "choosePort" | "chooseUsbDevice" | "use">,
): Promise<LinkChoice> {
  const { url = "", host = "", localPort, port = "", path, baudRate = DEFAULT_BAUD_RATE } = settings
  // localPort wins over port wherever it is set.
  const address = { url, host, port: localPort ?? port }
  switch (kind) {
    case "tcp":
      return { kind, target: normalizeLinkAddress(kind, address) }
    case "udp":
      return { kind, target: normalizeLinkAddress(kind, { ...address, udpMode: "listen" }) }
    case "udpout":
      return { kind: "udp", target: normalizeLinkAddress("udp", { ...address, udpMode: "client" }) }
    case "websocket":
      return { kind, url: normalizeLinkAddress(kind, address) }
    case "serial":
      // Without the desktop's bridge the browser lets the user pick the port, and the path and
      // baud rate from the settings are not used here. With it, the path must already be chosen.
      if (!globalThis.nimbrelDesktop)
        return { kind: "web-serial", port: await browserPorts.choosePort(), onPortSelected: browserPorts.use }
      if (!path) throw new Error("请在连接设置中选择串口。")
      // The setting may come as typed text, and the link wants a number.
      return { kind: "native-serial", path, baudRate: Number(baudRate) }
    case "webusb": {
      const device = await browserPorts.chooseUsbDevice()
      // The device key is left out entirely when none was chosen.
      return { kind: "web-usb-serial", ...(device && { device }) }
    }
    default:
      // The remaining kinds need no address or port.
      return { kind }
  }
}

/** The kinds that can be offered here, each with its label. */
export function offeredLinks(): readonly (readonly [LinkKind, string])[] {
  // The two browser entries exclude each other: WebUSB is offered only where Web Serial is not
  // supported, and the desktop gets neither. TCP and UDP need the desktop's sockets or the
  // browser's Direct Sockets.
  const desktop = globalThis.nimbrelDesktop
  const hasTcp = desktop?.socket !== undefined || DirectSocketsTcpTransport.isSupported()
  const hasUdp = desktop?.socket !== undefined || DirectSocketsUdpTransport.isSupported()
  const kinds: readonly (readonly [LinkKind, string, boolean])[] = [
    // The desktop lists each serial port of its own.
    ["serial", "WebSerial", !desktop && WebSerialTransport.isSupported()],
    ["webusb", "WebUSB", !desktop && !WebSerialTransport.isSupported()],
    ["tcp", "TCP", hasTcp],
    ["udp", "UDP", hasUdp],
    ["udpout", "UDP 客户端", hasUdp],
    ["websocket", "WebSocket", true],
    ["demo", "模拟连接 · 多旋翼", true],
    ["demo-plane", "模拟连接 · 固定翼", true],
  ]
  // The third entry of each row only decides whether the row stays, and is dropped from the
  // result.
  return kinds.filter(([, , isOffered]) => isOffered).map(([kind, label]) => [kind, label])
}
