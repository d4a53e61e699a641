// Fixed numbers of the two ways into a board without firmware: the serial bootloader, and DFU over USB.

export const DEFAULT_BOOTLOADER_BAUD = 115200

export const DFU_INTERFACE_CLASS = 0xfe
export const DFU_INTERFACE_SUBCLASS = 1
export const STM_USB_VENDOR_ID = 0x0483
export const DFU_PRODUCT_ID = 0xdf11

/** Where a device tells how much it takes at a time. */
export const DFU_FUNCTIONAL_DESCRIPTOR_TYPE = 0x21
/** For a device that doesn't tell. */
export const DFU_DEFAULT_TRANSFER_SIZE = 2048

export const USB_GET_DESCRIPTOR = 6
/** Type 2 (configuration), index 0. */
export const USB_CONFIGURATION_DESCRIPTOR_VALUE = 0x0200
