// A flight controller on USB where no driver makes it a serial port: the page speaks to its serial interface
// itself.

import { sleep } from "../../basics/deadlines"
import { succeeds } from "../../basics/succeeds"
import { BaseTransport } from "../../protocol/BaseTransport"
import {
  type CdcSerialInterface,
  describeUsbClaimError,
  findCdcInterfaces,
  selectCdcInterface,
  usbReadLength,
} from "./cdcInterfaces"
import { DISCONNECT_WAIT_MS, ignoreFailure } from "./closing"

/** What the device chooser offers. */
export const ARDUPILOT_USB_VENDOR_ID = 0x1209
export const ARDUPILOT_USB_PRODUCT_IDS: readonly number[] = Object.freeze([0x5740, 0x5741])

const CDC_SET_LINE_CODING = 0x20
const CDC_SET_CONTROL_LINE_STATE = 0x22
/** 115200 baud, 8 data bits, no parity, 1 stop bit. */
const CDC_LINE_CODING_115200_8N1 = Uint8Array.of(0x00, 0xc2, 0x01, 0x00, 0x00, 0x00, 0x08)
/**
 * Bit 0 is DTR and bit 1 is RTS, so both together make 1 + 2 = 3.
 */
const DTR_AND_RTS_ON = 3

export type WebUsbSerialTransportOptions = {
  /** A function is asked again at each connect. */
  readonly device?: USBDevice | (() => USBDevice | undefined)
  /** Told of the device before it is opened. */
  readonly onDeviceSelected?: (device: USBDevice) => void
  /** Which serial interface to prefer when there are several. 0 when absent. */
  readonly portIndex?: number
  /** In bytes. 512 when absent. */
  readonly readSize?: number
}

/**
 * Connecting claims a port, sets up its line and starts a read loop that runs until a failure or a
 * disconnect. Disconnecting first gives the open and the loop time to end, then releases what was
 * claimed, because they all use the same fields.
 */
export class WebUsbSerialTransport extends BaseTransport {
  readonly #options: WebUsbSerialTransportOptions
  #device: USBDevice | undefined
  #port: CdcSerialInterface | undefined
  /**
   * Stays undefined when the port has no control interface or claiming it failed, so closing
   * doesn't try to release what this link never held.
   */
  #claimedControl: number | undefined
  #reading: Promise<void> | undefined

  constructor(id: string, options: WebUsbSerialTransportOptions) {
    super("web-usb-serial", id)
    this.#options = options
  }

  async disconnect(): Promise<void> {
    this.disconnectRequested = true
    // What is just being claimed can only be let go afterwards.
    await Promise.race([this.connectSettled(), sleep(DISCONNECT_WAIT_MS)])
    // A pending transferIn ends when the board sends something or the transfer fails. After the
    // wait, closing goes ahead anyway, and the loop takes a failure that follows as its quiet end.
    await Promise.race([this.#reading, sleep(DISCONNECT_WAIT_MS)])
    this.#reading = undefined
    this.setStatus({ kind: "disconnected", reason: await this.#closeDevice() })
  }

  async send(bytes: Uint8Array): Promise<void> {
    // The port is already set while open still configures the line, so the status has to be
    // checked as well.
    if (!this.#device || !this.#port || this.getStatus().kind !== "connected")
      throw new Error("WebUsbSerialTransport is not connected.")
    const { status } = await this.#device.transferOut(this.#port.outEndpoint, bytes.slice())
    if (status === "stall") throw new Error("USB write stalled.")
  }

  protected async open(): Promise<void> {
    // A function that finds nothing falls back on the device of the last connect, as long as
    // #closeDevice hasn't dropped it.
    const device = this.#deviceFromOptions() ?? this.#device
    if (!device) {
      const message = "No USB device selected. Choose the flight controller first."
      this.setStatus({ kind: "error", message })
      throw new Error(message)
    }
    this.#device = device
    this.disconnectRequested = false
    this.setStatus({ kind: "connecting" })
    try {
      this.#options.onDeviceSelected?.(device)
      this.#port = await this.#claimPort(device)
      // Setting 0 is in force after a claim, so just the others have to be selected, and not
      // before the claim.
      if (this.#port.alternateSetting !== 0)
        await device.selectAlternateInterface(this.#port.interfaceNumber, this.#port.alternateSetting)
      // A disconnect during the claim has merely set the flag. Throwing here sends control to the
      // catch, which releases the interfaces.
      if (this.disconnectRequested) throw new Error("WebUSB connect aborted by disconnect.")
      await setUpLine(device, this.#port)
    } catch (thrown) {
      await this.#closeDevice()
      // The message passed on here carries its hint for the user, while the error rethrown below
      // stays as it came.
      this.fail(new Error(describeUsbClaimError(thrown)), "")
      throw thrown
    }
    this.setStatus({ kind: "connected" })
    // Not awaited, as the loop lasts as long as the link. disconnect waits for it through this
    // field.
    this.#reading = this.#readAll(device, this.#port)
  }

  async #claimPort(device: USBDevice): Promise<CdcSerialInterface> {
    if (!device.opened) await device.open()
    const configuration = device.configuration ?? device.configurations[0]
    if (!configuration) throw new Error("The USB device exposes no configuration.")
    if (!device.configuration) await device.selectConfiguration(configuration.configurationValue)
    const candidates = findCdcInterfaces(configuration)
    const preferred = selectCdcInterface(candidates, this.#options.portIndex ?? 0)
    if (!preferred)
      throw new Error(
        "No CDC serial interface on this USB device. Pick the flight controller, not a hub or adapter.",
      )
    const notes: string[] = []
    // With three candidates and portIndex 1 the order is second, first, third.
    for (const candidate of [preferred, ...candidates.filter(other => other !== preferred)]) {
      const failure = await this.#claim(device, candidate)
      // Compared with undefined because a failure may have an empty message.
      if (failure === undefined) return candidate
      notes.push(`interface ${candidate.interfaceNumber}: ${failure}`)
    }
    throw new Error(
      `Could not claim a serial interface on this device (${notes.join("; ")}). Something else already owns it: close other apps or browser tabs using the board, unplug and replug it, and try again. Some Android builds ship a driver that claims the port permanently — there is no way around that from a web page, so use the WebSocket bridge or the desktop app on those.`,
    )
  }

  /** Gives what went wrong. A port also works when only its control interface is taken. */
  async #claim(device: USBDevice, candidate: CdcSerialInterface): Promise<string | undefined> {
    const control = candidate.controlInterfaceNumber
    const claimed = control !== undefined && (await succeeds(device.claimInterface(control)))
    try {
      await device.claimInterface(candidate.interfaceNumber)
      this.#claimedControl = claimed ? control : undefined
      return undefined
    } catch (thrown) {
      // Gives back the control interface, so a candidate that failed doesn't keep it while the
      // next is tried.
      if (claimed) await ignoreFailure(() => device.releaseInterface(control))
      return thrown instanceof Error ? thrown.message : String(thrown)
    }
  }

  async #readAll(device: USBDevice, port: CdcSerialInterface): Promise<void> {
    const length = usbReadLength(this.#options.readSize ?? 512, port.inPacketSize)
    while (!this.disconnectRequested) {
      try {
        const { data, status } = await device.transferIn(port.inEndpoint, length)
        // Bytes that arrive after a disconnect was asked for are dropped.
        if (this.disconnectRequested) return
        // Lands in the catch below, which reports the link as disconnected and ends the loop.
        if (status === "stall") throw new Error("USB endpoint stalled.")
        // A transfer may succeed with zero bytes, which would reach listeners as an empty frame.
        if (data && data.byteLength > 0)
          this.deliver(new Uint8Array(data.buffer, data.byteOffset, data.byteLength).slice())
      } catch (thrown) {
        if (!this.disconnectRequested)
          this.setStatus({ kind: "disconnected", reason: describeUsbClaimError(thrown) })
        return
      }
    }
  }

  /** Leaves nothing claimed, so that others can use the board. Gives the reason that the closed link shows. */
  async #closeDevice(): Promise<string> {
    const device = this.#device
    const port = this.#port
    const control = this.#claimedControl
    // Cleared before the first await, so that send refuses from here on.
    this.#port = undefined
    this.#claimedControl = undefined
    if (typeof this.#options.device === "function") this.#device = undefined
    let reason = "USB serial link closed."
    if (!device?.opened) return reason
    if (control !== undefined) await ignoreFailure(() => device.releaseInterface(control))
    try {
      if (port) await device.releaseInterface(port.interfaceNumber)
    } catch (thrown) {
      // Kept as the reason, and the device is still closed below. If that fails too, the later
      // message replaces this one.
      reason = `Releasing the USB interface failed: ${describeUsbClaimError(thrown)}`
    }
    try {
      await device.close()
    } catch (thrown) {
      reason = `Closing the USB device failed: ${describeUsbClaimError(thrown)}`
    }
    return reason
  }

  #deviceFromOptions(): USBDevice | undefined {
    const { device } = this.#options
    return typeof device === "function" ? device() : device
  }
}

/** Boards that have no use for these settings may refuse them. */
async function setUpLine(device: USBDevice, port: CdcSerialInterface): Promise<void> {
  // The line requests go to the control interface. A port without one gets them on its data
  // interface.
  const index = port.controlInterfaceNumber ?? port.interfaceNumber
  const toInterface = { requestType: "class", recipient: "interface", index } as const
  const coding = { ...toInterface, request: CDC_SET_LINE_CODING, value: 0 }
  await ignoreFailure(() => device.controlTransferOut(coding, CDC_LINE_CODING_115200_8N1))
  const lineState = { ...toInterface, request: CDC_SET_CONTROL_LINE_STATE, value: DTR_AND_RTS_ON }
  await ignoreFailure(() => device.controlTransferOut(lineState))
}
