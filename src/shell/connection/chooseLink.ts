// Turns what the user chose and typed into the address of a link, or says what is wrong with it.
import { normalizeLinkAddress } from "../../runtime/connection/normalizeLinkAddress"
import type { LinkChoice } from "./createRuntime"
import type { LinkKind, LinkSettings } from "./operations"

const DEFAULT_BAUD_RATE = 115200

export function chooseLink(kind: LinkKind, settings: LinkSettings): LinkChoice {
  const { url = "", host = "", localPort, port = "", path, baudRate = DEFAULT_BAUD_RATE } = settings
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
      if (!path) throw new Error("请在连接设置中选择串口。")
      return { kind: "native-serial", path, baudRate: Number(baudRate) }
    case "webusb":
      return { kind: "web-usb-serial" }
    default:
      return { kind }
  }
}
