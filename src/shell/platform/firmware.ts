// What the page's surroundings offer for flashing: ports, USB, unpacking and fingerprints.
import { md5 } from "@noble/hashes/legacy.js"
import { fromBase64 } from "../../basics/bytes"
import { BootloaderSerialPort } from "../../firmware/bootloader/BootloaderSerialPort"
import { flashSegmentsOverDfu } from "../../firmware/dfu/runDfuFlash"
import { ElrsOptions } from "../../firmware/elrs/ElrsOptions"
import { flashElrsReceiver } from "../../firmware/elrs/flashElrsImage"
import { describeBootloaderImage } from "../../firmware/images/describeFirmwareImage"
import { inflateZlib } from "../../firmware/streams"
import { browserScheduler } from "../../runtime/browserScheduler"
import { devices } from "./devices"

/**
 * Text becomes UTF-8. Decoding doesn't throw on malformed bytes but puts replacement characters in
 * their place.
 */
const codec = {
  encode: (text: string) => new TextEncoder().encode(text),
  decode: (bytes: Uint8Array) => new TextDecoder().decode(bytes),
}

/**
 * The desktop bridge is read once, when this runs, so it has to be in place by then.
 */
export function createFirmwareAdapters() {
  const elrs = new ElrsOptions({ md5: text => md5(codec.encode(text)), random: Math.random, codec })
  return {
    patchElrsFirmwareOptions: elrs.patchElrsFirmwareOptions,
    flashElrsReceiver,
    describeBootloaderImage,
    browserFirmwareHost,
    inflateZlib,
    defaultRequestPort,
    defaultListPorts: devices.getAvailableWebSerialPorts,
    flashSegmentsOverDfu,
    isWebUsbSupported: devices.usbSupported,
    bridge: globalThis.nimbrelDesktop?.firmware,
  } as const
}

/**
 * The members below come after those of `base` and replace any of the same name.
 */
function browserFirmwareHost<Base extends object>(base: Base) {
  return {
    ...base,
    openPort: BootloaderSerialPort.open,
    onConnect,
    decodeBase64: fromBase64,
    codec,
    scheduler: browserScheduler,
    // Where there is no dialogue to ask with, the answer counts as a refusal.
    confirm: (text: string) => globalThis.confirm?.(text) ?? false,
    log: (message: string, ...details: readonly unknown[]) => console.info(`[flash] ${message}`, ...details),
  }
}

/** Tells of each granted port that is plugged in. Older browsers name it beside the event's target. */
function onConnect(listener: (port: SerialPort) => void): () => void {
  // Held for both calls, so the listener is removed from the object it was added to. Without Web
  // Serial nothing is registered, and the returned function does nothing.
  const serial = devices.getWebSerialNavigator()
  const hear = (event: Event & { readonly port?: SerialPort }) => {
    const port = event.port ?? (event.target as SerialPort | null)
    if (port) listener(port)
  }
  serial?.addEventListener("connect", hear)
  return () => serial?.removeEventListener("connect", hear)
}

/**
 * Being async, it reports missing support as a rejection, like a chooser that the user closes.
 * Browsers open the chooser only on a user's action, so nothing is awaited before it.
 */
async function defaultRequestPort(): Promise<SerialPort> {
  const serial = devices.getWebSerialNavigator()
  if (!serial)
    throw new Error("Web Serial is not available in this browser. Use Chrome/Edge or the desktop app.")
  return serial.requestPort()
}
