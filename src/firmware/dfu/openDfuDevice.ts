// From a USB device to the channel of its DFU interface. An STM32 offers several memories as alternate settings of
// that interface: the flash, the option bytes, and more. Only the flash is wanted.
import type { UsbConfiguration, UsbDevice, UsbSetup } from "../../contracts/usb"
import {
  DFU_DEFAULT_TRANSFER_SIZE,
  DFU_FUNCTIONAL_DESCRIPTOR_TYPE,
  DFU_INTERFACE_CLASS,
  DFU_INTERFACE_SUBCLASS,
  STM_USB_VENDOR_ID,
  USB_CONFIGURATION_DESCRIPTOR_VALUE,
  USB_GET_DESCRIPTOR,
} from "../bootloaderNumbers"
import type { DfuChannel } from "./DfuSeFlasher"

export type DfuDeviceHandle = {
  readonly device: UsbDevice
  readonly deviceName: string
  readonly iface: DfuChannel
  /**
   * The interface's own name, which `parseDfuMemoryLayout` later turns into sectors. It is empty
   * when the device gives no name, and then no sectors come out.
   */
  readonly memoryLayoutName: string
  readonly transferSize: number
  /** Never fails. */
  readonly close: () => Promise<void>
}

/**
 * An upper bound for the answer. A device with a shorter descriptor sends just what it has.
 */
const DESCRIPTOR_BYTES = 4096

export async function requestDfuDevice(): Promise<UsbDevice> {
  const usb: USB | undefined = globalThis.navigator?.usb
  if (!usb) throw new Error("This browser does not support WebUSB. Use Chrome or Edge to flash over DFU.")
  const dfu = { classCode: DFU_INTERFACE_CLASS, subclassCode: DFU_INTERFACE_SUBCLASS }
  // One matching filter is enough, so the second also admits devices of that vendor that don't
  // show a DFU interface at this point.
  return usb.requestDevice({ filters: [dfu, { vendorId: STM_USB_VENDOR_ID }] })
}

/**
 * The order matters: a device must be open before it is configured, configured before an interface
 * is claimed, and claimed before its alternate setting changes. Any failure on the way closes the
 * device again and reaches the caller unchanged.
 */
export async function openDfuDevice(device: UsbDevice): Promise<DfuDeviceHandle> {
  const closeDevice = () => device.close().catch(() => {})
  try {
    await device.open()
    // Read after `open`, because `hostUsbDevice` learns its facts there. A device that is already
    // configured keeps its configuration.
    if (!device.configuration) await device.selectConfiguration(1)
    const { interfaceNumber, alternateSetting, name } = findFlashInterface(device.configuration)
    await device.claimInterface(interfaceNumber)
    // An interface starts out in setting 0, so this request is needed for the others alone.
    if (alternateSetting !== 0) await device.selectAlternateInterface(interfaceNumber, alternateSetting)
    return {
      device,
      deviceName: device.productName || "DFU device",
      iface: controlChannel(device, interfaceNumber),
      memoryLayoutName: name,
      transferSize: await readDfuTransferSize(device).catch(() => DFU_DEFAULT_TRANSFER_SIZE),
      async close() {
        // A device that was unplugged or has reset itself makes this fail. The error is dropped so
        // that the closing below still happens.
        await device.releaseInterface(interfaceNumber).catch(() => {})
        await closeDevice()
      },
    }
  } catch (failure) {
    await closeDevice()
    throw failure
  }
}

/**
 * Walks the raw configuration descriptor for the DFU functional one. A refused read or a missing
 * entry gives the default, and `openDfuDevice` does the same for a read that throws.
 */
export async function readDfuTransferSize(device: UsbDevice): Promise<number> {
  const request = { request: USB_GET_DESCRIPTOR, value: USB_CONFIGURATION_DESCRIPTOR_VALUE, index: 0 }
  const setup: UsbSetup = { requestType: "standard", recipient: "device", ...request }
  const { status, data } = await device.controlTransferIn(setup, DESCRIPTOR_BYTES)
  if (status !== "ok" || !data) return DFU_DEFAULT_TRANSFER_SIZE
  // Each descriptor begins with its length and its type.
  for (let at = 0; at + 7 <= data.byteLength && data.getUint8(at) >= 2; at += data.getUint8(at)) {
    if (data.getUint8(at + 1) === DFU_FUNCTIONAL_DESCRIPTOR_TYPE) {
      // Two bytes, low one first: 0x00 0x08 at offset 5 is 2048. The loop's bound of seven bytes
      // keeps this read inside the data, and its minimum length of 2 keeps a zero length from
      // looping forever. A stated size of 0 becomes the default.
      return data.getUint16(at + 5, true) || DFU_DEFAULT_TRANSFER_SIZE
    }
  }
  return DFU_DEFAULT_TRANSFER_SIZE
}

function findFlashInterface(configuration: UsbConfiguration | null | undefined) {
  const byInterface = (configuration?.interfaces ?? []).map(({ interfaceNumber, alternates }) =>
    alternates
      .filter(
        one => one.interfaceClass === DFU_INTERFACE_CLASS && one.interfaceSubclass === DFU_INTERFACE_SUBCLASS,
      )
      .map(({ alternateSetting, interfaceName }) => ({
        interfaceNumber,
        alternateSetting,
        name: interfaceName ?? "",
      })),
  )
  // At most one setting per interface, the first whose name marks the flash.
  const named = byInterface.flatMap(
    found => found.find(({ name }) => name.startsWith("@Internal Flash")) ?? [],
  )
  // With flash on interfaces 0 and 1, the one on 1 wins. Without such a name, the first DFU
  // setting found is taken.
  const chosen = named.at(-1) ?? byInterface.flat()[0]
  if (chosen) return chosen
  throw new Error(
    "No DFU interface found on this USB device. Is the board in DFU mode (re-plugged into the bootloader)?",
  )
}

function controlChannel(device: UsbDevice, index: number): DfuChannel {
  const target = { requestType: "class", recipient: "interface", index } as const
  return {
    async controlOut(request, value, data) {
      // The copy gives a buffer of exactly these bytes, even when `data` is a window into a larger
      // one.
      const payload = data.length > 0 ? new Uint8Array(data).buffer : undefined
      const { status } = await device.controlTransferOut({ ...target, request, value }, payload)
      if (status !== "ok") throw new Error(`DFU control OUT failed (${status ?? "no status"})`)
    },
    async controlIn(request, value, length) {
      const { status, data } = await device.controlTransferIn({ ...target, request, value }, length)
      if (status !== "ok" || !data) throw new Error(`DFU control IN failed (${status ?? "no status"})`)
      // A view, not a copy. It can be shorter than `length` when the device sends less.
      return new Uint8Array(data.buffer, data.byteOffset, data.byteLength)
    },
  }
}
