// The USB devices of this machine. The package brings native code, so it is loaded only when somebody looks for one.
import type { UsbDevice } from "../../contracts/usb"

export type AttachedUsbDevice = {
  /** Another one each time the device is plugged in. */
  readonly deviceId: string
  readonly vendorId: number
  readonly productId: number
  /** Opens the device for a moment, to read its names. */
  readonly connect: () => Promise<UsbDevice>
}

export type ListUsbDevices = () => Promise<readonly AttachedUsbDevice[]>

/** The package gives a transfer one second. A chip that erases a sector may not answer for several. */
const TRANSFER_TIMEOUT_MS = 30_000

export const listUsbDevices: ListUsbDevices = async () => {
  const { getDeviceList, WebUSBDevice } = await import("usb")
  return getDeviceList().map(device => ({
    deviceId: `${device.busNumber}-${device.deviceAddress}`,
    vendorId: device.deviceDescriptor.idVendor,
    productId: device.deviceDescriptor.idProduct,
    async connect() {
      const connected = await WebUSBDevice.createInstance(device)
      device.timeout = TRANSFER_TIMEOUT_MS
      return connected
    },
  }))
}
