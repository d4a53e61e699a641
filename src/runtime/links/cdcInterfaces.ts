// Where a USB device keeps its serial ports. Each is a pair: a control interface (class 2) that takes the line
// settings, and behind it a data interface (class 10) with a bulk endpoint in each direction.

export type CdcSerialInterface = {
  readonly interfaceNumber: number
  readonly alternateSetting: number
  readonly inEndpoint: number
  readonly outEndpoint: number
  readonly inPacketSize: number
  readonly controlInterfaceNumber?: number
}

const CDC_CONTROL_CLASS = 2
const CDC_DATA_CLASS = 10

export function findCdcInterfaces(configuration: USBConfiguration): CdcSerialInterface[] {
  const found: CdcSerialInterface[] = []
  let control: { readonly controlInterfaceNumber?: number } = {}
  for (const { interfaceNumber, alternate, alternates } of configuration.interfaces) {
    for (const setting of alternates.length > 0 ? alternates : [alternate]) {
      if (setting.interfaceClass === CDC_CONTROL_CLASS) control = { controlInterfaceNumber: interfaceNumber }
      if (setting.interfaceClass !== CDC_DATA_CLASS) continue
      const bulk = setting.endpoints.filter(({ type }) => type === "bulk")
      const incoming = bulk.find(({ direction }) => direction === "in")
      const outgoing = bulk.find(({ direction }) => direction === "out")
      if (!incoming || !outgoing) continue
      found.push({
        interfaceNumber,
        alternateSetting: setting.alternateSetting,
        inEndpoint: incoming.endpointNumber,
        outEndpoint: outgoing.endpointNumber,
        inPacketSize: incoming.packetSize,
        ...control,
      })
      control = {}
    }
  }
  return found
}

/** The wanted one, else the first. */
export function selectCdcInterface(
  interfaces: readonly CdcSerialInterface[],
  index: number,
): CdcSerialInterface | undefined {
  return interfaces[index] ?? interfaces[0]
}

/** Whole packets: a transfer that ends inside one would fail. */
export function usbReadLength(size: number, packetSize: number): number {
  if (!(packetSize > 0)) return Math.max(1, Math.floor(size))
  return Math.max(1, Math.ceil(size / packetSize)) * packetSize
}

const hints: readonly (readonly [RegExp, string])[] = [
  [
    /busy|in use|claimed/i,
    " — another driver or tab already owns this interface. Close other GCS software, or unplug and replug the board.",
  ],
  [/access denied|permission|not allowed/i, " — USB permission was refused for this device."],
  [/no device selected|device unavailable|disconnected/i, " — the board was unplugged or reset."],
]

/** The platform's message, and what it means for the user. */
export function describeUsbClaimError(thrown: unknown): string {
  const message = thrown instanceof Error ? thrown.message : String(thrown)
  return message + (hints.find(([pattern]) => pattern.test(message))?.[1] ?? "")
}
