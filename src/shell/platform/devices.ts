// The serial ports and USB devices that a plain browser lends to the page. Where it has none, the lists are
// empty and the choosers give nothing.
import { detectMavlinkPort } from "../../runtime/links/serialProbe"
import { WebSerialTransport } from "../../runtime/links/WebSerialTransport"
import { ARDUPILOT_USB_PRODUCT_IDS, ARDUPILOT_USB_VENDOR_ID } from "../../runtime/links/WebUsbSerialTransport"

// TypeScript takes both for granted.
const browserSerial = (): Serial | undefined => globalThis.navigator?.serial
const browserUsb = (): USB | undefined => globalThis.navigator?.usb

const FLIGHT_CONTROLLERS: readonly USBDeviceFilter[] = ARDUPILOT_USB_PRODUCT_IDS.map(productId => ({
  vendorId: ARDUPILOT_USB_VENDOR_ID,
  productId,
}))

export const devices = {
  serialSupported: () => WebSerialTransport.isSupported(),
  getWebSerialNavigator: browserSerial,
  /** Those that the user has already granted. */
  getAvailableWebSerialPorts: async (): Promise<readonly SerialPort[]> =>
    (await browserSerial()?.getPorts()) ?? [],
  getWebSerialPortInfo: (port: SerialPort | undefined): SerialPortInfo | undefined => port?.getInfo(),
  detectMavlinkPort,
  usbSupported: () => browserUsb() !== undefined,
  grantedUsbDevices: async (): Promise<readonly USBDevice[]> => (await browserUsb()?.getDevices()) ?? [],
  /** Asks the user for a flight controller. */
  chooseUsbDevice: async (): Promise<USBDevice | undefined> =>
    browserUsb()?.requestDevice({ filters: [...FLIGHT_CONTROLLERS] }),
} as const

export type Devices = typeof devices
