// Which link the user chose last, and where it led, kept in the browser from one start to the next. A storage
// that is switched off or refuses costs the memory, nothing else.
import {
  DirectSocketsTcpTransport,
  DirectSocketsUdpTransport,
} from "../../runtime/links/DirectSocketsTransport"
import { readStored, readStoredJson, writeStored } from "../../ui/pageStorage"
import { devices } from "./devices"

export type TransportMode =
  | "demo"
  | "demo-plane"
  | "demo-rover"
  | "demo-sub"
  | "websocket"
  | "web-serial"
  | "web-usb-serial"
  | "udp"
  | "tcp"

type PortInfo = Pick<SerialPortInfo, "usbVendorId" | "usbProductId">

/**
 * The keys and the mode names are what earlier visits left in storage. Changing one makes the page
 * forget the value kept under it.
 */
const TRANSPORT_MODE_STORAGE_KEY = "nimbrel:transport-mode"
const WEBSOCKET_URL_STORAGE_KEY = "nimbrel:websocket-url"
const SERIAL_PORT_INFO_STORAGE_KEY = "nimbrel:web-serial-port"
const DEFAULT_WEBSOCKET_URL = "ws://127.0.0.1:14550"

export function createTransportSelection() {
  // A page keeps the sockets that it has when it loads.
  const nativeSocketsAvailable = globalThis.nimbrelDesktop?.socket !== undefined
  // Settled once when the selection is built, unlike serial support, which callers pass in at each
  // question.
  const tcpSupported = nativeSocketsAvailable || DirectSocketsTcpTransport.isSupported()
  const udpSupported = nativeSocketsAvailable || DirectSocketsUdpTransport.isSupported()

  /** Android has no driver for flight controllers, so there the page speaks to their USB port itself. */
  const webUsbSerialSupported = (serialAvailable: boolean): boolean =>
    devices.usbSupported() && (!serialAvailable || isAndroidPlatform())

  // USB comes first because `webUsbSerialSupported` already gives way to serial ports where those
  // work. With both present, Android gets "web-usb-serial" and other systems "web-serial"; with
  // neither, "demo" is left.
  function defaultTransportMode(serialAvailable: boolean): TransportMode {
    if (webUsbSerialSupported(serialAvailable)) return "web-usb-serial"
    return serialAvailable ? "web-serial" : "demo"
  }

  function readStoredTransportMode(serialAvailable: boolean): TransportMode {
    // The record type makes the compiler ask for an entry whenever a mode is added to
    // `TransportMode`.
    const offered: Readonly<Record<TransportMode, boolean>> = {
      demo: true,
      "demo-plane": true,
      "demo-rover": true,
      "demo-sub": true,
      websocket: true,
      "web-serial": serialAvailable,
      "web-usb-serial": webUsbSerialSupported(serialAvailable),
      udp: udpSupported,
      tcp: tcpSupported,
    }
    const stored = readStored(TRANSPORT_MODE_STORAGE_KEY)
    const modes = Object.keys(offered) as TransportMode[]
    // The stored text is only compared with the known modes and never used as a key, so nonsense
    // or nothing finds no match. A stored "tcp" without TCP support gives the default too, but
    // stays in storage and counts again once TCP is offered.
    return modes.find(mode => mode === stored && offered[mode]) ?? defaultTransportMode(serialAvailable)
  }

  return {
    DEFAULT_TCP_TARGET: "127.0.0.1:5760",
    DEFAULT_UDP_TARGET: ":14550",
    DEFAULT_WEBSOCKET_URL,
    TRANSPORT_MODE_STORAGE_KEY,
    WEBSOCKET_URL_STORAGE_KEY,
    UDP_TARGET_STORAGE_KEY: "nimbrel:udp-target",
    TCP_TARGET_STORAGE_KEY: "nimbrel:tcp-target",
    SERIAL_PORT_INFO_STORAGE_KEY,
    nativeSocketsAvailable,
    tcpSupported,
    udpSupported,
    isAndroidPlatform,
    webUsbSerialSupported,
    defaultTransportMode,
    readStoredTransportMode,
    persistTransportMode: (mode: TransportMode) => writeStored(TRANSPORT_MODE_STORAGE_KEY, mode),
    persistWebsocketUrl: (url: string) => writeStored(WEBSOCKET_URL_STORAGE_KEY, url),
    persistTarget: writeStored,
    readStoredWebsocketUrl: () => readStoredTarget(WEBSOCKET_URL_STORAGE_KEY, DEFAULT_WEBSOCKET_URL),
    readStoredTarget,
    readStoredSerialPortInfo,
    persistSerialPortInfo,
    sameSerialPortInfo,
    probeSerialPort,
  } as const
}

/**
 * A platform named by the browser's hints decides alone, and must be the whole word. Only without
 * it is the user agent searched, as in "Linux; Android 15". The defaults cover a missing
 * navigator.
 */
export function isAndroidPlatform(): boolean {
  const { userAgent = "", userAgentData }: Partial<NavigatorWithHints> = globalThis.navigator ?? {}
  const platform = userAgentData?.platform
  return platform ? /^android$/i.test(platform) : /android/i.test(userAgent)
}

type NavigatorWithHints = Navigator & { readonly userAgentData: { readonly platform?: string } }

function readStoredTarget(key: string, fallback: string): string {
  // With `||` a blank entry counts as none: "   " trims to "" and gives the fallback.
  return readStored(key)?.trim() || fallback
}

function readStoredSerialPortInfo(): PortInfo | undefined {
  const stored = readStoredJson(SERIAL_PORT_INFO_STORAGE_KEY)
  // Null has to be excluded by itself, because its `typeof` is also "object". The ids inside are
  // not checked.
  return typeof stored === "object" && stored !== null ? stored : undefined
}

/** A port without ids can't be told from others, so none is remembered. */
function persistSerialPortInfo({ usbVendorId, usbProductId }: PortInfo): void {
  // One id other than 0 is enough to remember the port. Otherwise undefined is written, which
  // removes the earlier entry.
  const info = usbVendorId || usbProductId ? JSON.stringify({ usbVendorId, usbProductId }) : undefined
  writeStored(SERIAL_PORT_INFO_STORAGE_KEY, info)
}

/**
 * Undefined matches nothing, not even another undefined, so with nothing stored no port passes for
 * the known one.
 */
function sameSerialPortInfo(a: PortInfo | undefined, b: PortInfo | undefined): boolean {
  return (
    a !== undefined && b !== undefined && a.usbVendorId === b.usbVendorId && a.usbProductId === b.usbProductId
  )
}

/** The granted port that was used last, or else the first. */
async function probeSerialPort(
  serialAvailable: boolean,
  stored: PortInfo | undefined,
): Promise<{ readonly port?: SerialPort; readonly matched: boolean }> {
  if (!serialAvailable) return { matched: false }
  // A list that can't be read counts as an empty one.
  const ports = await devices.getAvailableWebSerialPorts().catch(() => [])
  // With ports 1/2 and 1/3 granted and 1/3 stored, the second is returned as matched. With nothing
  // stored the first is returned with `matched` false, which tells the caller that it is only a
  // guess. Of two devices with equal ids, the earlier in the list wins.
  const known = ports.find(port => sameSerialPortInfo(devices.getWebSerialPortInfo(port), stored))
  const port = known ?? ports[0]
  return { ...(port && { port }), matched: known !== undefined }
}
