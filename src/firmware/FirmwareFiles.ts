// What the firmware screen picks from: files, USB serial ports and DFU devices. On the desktop the host lists ports
// and devices; a browser shows only those that the user has granted. The choice outlasts the screen.
import type { DesktopBridge } from "../contracts/desktop"
import type { UsbDevice } from "../contracts/usb"
import { DFU_PRODUCT_ID, STM_USB_VENDOR_ID } from "./bootloaderNumbers"
import { hostUsbDevice } from "./dfu/hostUsbDevice"
import { MAX_FIRMWARE_FILE_BYTES } from "./images/limits"

export type PortChoice = { readonly id: string; readonly label: string }

export type FirmwarePlatform = {
  readonly getDesktopBridge: () => DesktopBridge | undefined
  readonly files: {
    readonly readBytes: (file: Blob) => Promise<Uint8Array>
    readonly downloadBinaryFile: (name: string, bytes: Uint8Array) => void
  }
  readonly devices: {
    readonly getWebSerialNavigator: () => Serial | undefined
    readonly getAvailableWebSerialPorts: () => Promise<readonly SerialPort[]>
    readonly grantedUsbDevices: () => Promise<readonly USBDevice[]>
  }
}

export type ChosenDevices = {
  /** On the desktop, the port's path. */
  readonly portId: string
  readonly browserPort: SerialPort | undefined
  readonly dfuDevice: UsbDevice | undefined
}

export class FirmwareFiles {
  readonly #platform: FirmwarePlatform
  /** A browser's ports have no names. Each gets a number, and keeps it. */
  readonly #portIds = new Map<SerialPort, string>()
  #listedPorts = new Map<string, SerialPort>()
  #listedDfuDevices = new Map<string, USBDevice>()
  #chosen: ChosenDevices = { portId: "", browserPort: undefined, dfuDevice: undefined }

  constructor(platform: FirmwarePlatform) {
    this.#platform = platform
  }

  get chosen(): ChosenDevices {
    return this.#chosen
  }

  async read(file: Blob): Promise<Uint8Array> {
    if (file.size > MAX_FIRMWARE_FILE_BYTES) throw new Error("固件不能超过 64 MiB。")
    return this.#platform.files.readBytes(file)
  }

  downloadLocal(name: string, bytes: Uint8Array): void {
    this.#platform.files.downloadBinaryFile(name, bytes)
  }

  // ---- Serial ports

  async ports(): Promise<readonly PortChoice[]> {
    const bridge = this.#platform.getDesktopBridge()
    if (bridge) {
      const ports = (await bridge.listSerialPorts()).filter(port => port.vendorId)
      return ports.map(port => ({
        id: port.path,
        label: joined(port.path, port.friendlyName ?? port.manufacturer),
      }))
    }
    const granted = (await this.#platform.devices.getAvailableWebSerialPorts()).filter(isOnUsb)
    this.#listedPorts = new Map(granted.map(port => [this.#idOf(port), port]))
    return [...this.#listedPorts].map(([id, port]) => {
      const { usbVendorId = 0, usbProductId = 0 } = port.getInfo()
      return { id, label: `USB ${usbVendorId.toString(16)}:${usbProductId.toString(16)}` }
    })
  }

  selectPort(portId: string): void {
    this.#chosen = { ...this.#chosen, portId, browserPort: this.#listedPorts.get(portId) }
  }

  async requestPort(): Promise<string> {
    const serial = this.#platform.devices.getWebSerialNavigator()
    if (!serial) throw new Error("浏览器不支持 Web Serial。")
    const port = await serial.requestPort()
    if (!isOnUsb(port)) throw new Error("请选择 USB 串口。")
    const id = this.#idOf(port)
    this.#listedPorts.set(id, port)
    this.selectPort(id)
    return id
  }

  #idOf(port: SerialPort): string {
    const id = this.#portIds.get(port) ?? String(this.#portIds.size)
    this.#portIds.set(port, id)
    return id
  }

  // ---- DFU devices

  async dfuPorts(): Promise<readonly PortChoice[]> {
    const bridge = this.#platform.getDesktopBridge()
    if (bridge) return (await bridge.firmware.dfuScan()).map(device => dfuChoice(device.deviceId, device))
    const granted = (await this.#platform.devices.grantedUsbDevices()).filter(
      ({ vendorId, productId }) => vendorId === STM_USB_VENDOR_ID && productId === DFU_PRODUCT_ID,
    )
    this.#listedDfuDevices = new Map(
      granted.map((device, index) => [device.serialNumber || `dfu-${index}`, device]),
    )
    return [...this.#listedDfuDevices].map(([id, device]) => dfuChoice(id, device))
  }

  async selectDfuPort(id: string): Promise<void> {
    this.#chosen = { ...this.#chosen, dfuDevice: undefined }
    if (id === "") return
    const bridge = this.#platform.getDesktopBridge()?.firmware
    await bridge?.dfuSelect(id)
    const dfuDevice = bridge ? hostUsbDevice(bridge) : this.#listedDfuDevices.get(id)
    if (!dfuDevice) throw new Error("DFU 端口已离线，请刷新。")
    this.#chosen = { ...this.#chosen, dfuDevice }
  }

  async requestDfuPort(): Promise<string> {
    const usb: USB | undefined = globalThis.navigator?.usb
    if (!usb) throw new Error("浏览器不支持 WebUSB。")
    const dfuDevice = await usb.requestDevice({
      filters: [{ vendorId: STM_USB_VENDOR_ID, productId: DFU_PRODUCT_ID }],
    })
    await this.dfuPorts()
    this.#chosen = { ...this.#chosen, dfuDevice }
    const listed = [...this.#listedDfuDevices]
    return listed.find(([id, device]) => device === dfuDevice || id === dfuDevice.serialNumber)?.[0] ?? ""
  }
}

const isOnUsb = (port: SerialPort) => port.getInfo().usbVendorId !== undefined
const joined = (...parts: readonly (string | null | undefined)[]) => parts.filter(Boolean).join(" · ")

function dfuChoice(
  id: string,
  { productName, serialNumber }: Pick<UsbDevice, "productName" | "serialNumber">,
): PortChoice {
  return { id, label: joined(productName || "STM32 DFU", serialNumber) }
}
