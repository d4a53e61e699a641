// As much of WebUSB as flashing over DFU needs. A browser's devices have this shape, and so have the host's.

export type UsbSetup = {
  readonly requestType: "standard" | "class" | "vendor"
  /**
   * For "interface", WebUSB reads the interface number from the low byte of `index`, and that
   * interface must be claimed first.
   */
  readonly recipient: "device" | "interface" | "endpoint" | "other"
  readonly request: number
  readonly value: number
  readonly index: number
}

/** "ok", "stall" or "babble". */
export type UsbResult = { readonly status?: string | undefined }

export type UsbConfiguration = {
  readonly interfaces: readonly {
    readonly interfaceNumber: number
    readonly alternates: readonly {
      readonly alternateSetting: number
      /**
       * DFU is class 254 with subclass 1.
       */
      readonly interfaceClass: number
      readonly interfaceSubclass: number
      readonly interfaceName?: string | null | undefined
    }[]
  }[]
}

export type UsbDeviceFacts = {
  readonly productName?: string | null | undefined
  readonly serialNumber?: string | null | undefined
  /**
   * Null or missing while the device is unconfigured, so interfaces can't be looked up yet.
   */
  readonly configuration?: UsbConfiguration | null | undefined
}

/**
 * Order matters: open, select a configuration, claim an interface, then choose its alternate
 * setting.
 */
export type UsbDevice = UsbDeviceFacts & {
  open(): Promise<void>
  close(): Promise<void>
  selectConfiguration(value: number): Promise<void>
  claimInterface(interfaceNumber: number): Promise<void>
  releaseInterface(interfaceNumber: number): Promise<void>
  selectAlternateInterface(interfaceNumber: number, alternateSetting: number): Promise<void>
  /**
   * A stall resolves with that status instead of rejecting, and `data` may hold fewer than
   * `length` bytes.
   */
  controlTransferIn(
    setup: UsbSetup,
    length: number,
  ): Promise<UsbResult & { readonly data?: DataView | undefined }>
  controlTransferOut(setup: UsbSetup, data?: ArrayBuffer): Promise<UsbResult>
}
