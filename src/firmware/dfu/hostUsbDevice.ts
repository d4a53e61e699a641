// The DFU device that the desktop host holds, in the shape of one that a browser lends.
import { viewOf } from "../../basics/bytes"
import type { DfuDeviceBridge } from "../../contracts/desktop"
import type { UsbDevice, UsbDeviceFacts } from "../../contracts/usb"

/** Stands for the device that was last named with `dfuSelect`. */
export function hostUsbDevice(bridge: DfuDeviceBridge): UsbDevice {
  let facts: UsbDeviceFacts = {}
  return {
    get productName() {
      return facts.productName
    },
    get configuration() {
      return facts.configuration
    },
    async open() {
      facts = await bridge.dfuOpen()
    },
    async selectConfiguration(value) {
      facts = await bridge.dfuSelectConfiguration(value)
    },
    claimInterface: bridge.dfuClaimInterface,
    selectAlternateInterface: bridge.dfuSelectAlternate,
    async controlTransferIn(setup, length) {
      const { status, bytes } = await bridge.dfuControlIn(setup, length)
      return { status, data: bytes && viewOf(bytes) }
    },
    controlTransferOut: (setup, data) => bridge.dfuControlOut(setup, new Uint8Array(data ?? [])),
    // Closing releases it.
    releaseInterface: async () => {},
    close: bridge.dfuClose,
  }
}
