// What a plain browser lends to the page: serial ports and USB devices, granted by the user one by one. The page
// remembers which one it uses, which ones have had a vehicle behind them, and how the user calls them.
import { libraryClock } from "../../../runtime/libraryClock"
import type { PortDetection } from "../../../runtime/links/serialProbe"
import type { Devices } from "../../platform/devices"
import type { SerialPortEntry } from "../operations"
import {
  checkSerialName,
  loadSerialNames,
  matchSavedSerialNames,
  needsSerialNamePrompt,
  type SavedSerialName,
  serialSignature,
  storeSerialNames,
  upsertSavedSerialName,
  withSerialName,
} from "./serialNames"

const BAUD_RATE = 115200

export class BrowserPorts {
  readonly #devices: Devices
  #serialPort: SerialPort | undefined
  #usbDevice: USBDevice | undefined
  #grantedPorts: readonly SerialPort[] = []
  #saved = loadSerialNames()
  readonly #names = new WeakMap<SerialPort, SavedSerialName>()
  readonly #mavlinkPorts = new WeakSet<SerialPort>()
  readonly #promptedPorts = new WeakSet<SerialPort>()
  #probeQueue: Promise<unknown> = Promise.resolve()

  constructor(devices: Devices) {
    this.#devices = devices
  }

  // ---- Serial ports

  readonly list = async (): Promise<readonly SerialPortEntry[]> => {
    await this.#readGranted()
    return this.#grantedPorts.map((port, index) => {
      const name = this.#names.get(port)?.name ?? ""
      const { usbVendorId, usbProductId } = port.getInfo()
      const usb = usbVendorId !== undefined && `USB ${hex(usbVendorId)}:${hex(usbProductId)}`
      const state = this.#mavlinkPorts.has(port) ? "MAVLink 已确认" : "协议未确认"
      const label = [name || `未命名接口 ${index + 1}`, usb, state].filter(Boolean).join(" · ")
      return { id: String(index), name, label, selected: port === this.#serialPort }
    })
  }

  readonly select = (id: string | number): void => {
    this.#serialPort = this.#grantedPorts[Number(id)]
  }

  readonly use = (port: SerialPort): void => {
    this.#serialPort = port
  }

  /** Lets the user grant a port. */
  readonly bind = async (): Promise<void> => {
    const serial = this.#devices.getWebSerialNavigator()
    if (!serial) throw new Error("浏览器不支持 Web Serial，请使用桌面端或支持串口的浏览器。")
    this.#serialPort = await serial.requestPort()
    await this.list()
  }

  /** Selects the port with a vehicle behind it. */
  async identify(): Promise<void> {
    const ports = await this.#devices.getAvailableWebSerialPorts()
    const { mavlinkPort } = await this.#queueMavlinkPortDetection(ports)
    if (!mavlinkPort)
      throw new Error("未收到 MAVLink 心跳。端口可能是 SLCAN、被占用或尚未输出数据，不能仅凭静默判断。")
    this.#serialPort = mavlinkPort
    matchSavedSerialNames(ports, this.#saved, this.#names, serialSignature)
    this.#mavlinkPorts.add(mavlinkPort)
  }

  /** The port for a connect: the selected one, the only one, or the one that the user grants now. */
  async choosePort(): Promise<SerialPort> {
    await this.#readGranted()
    if (!this.#serialPort) {
      if (this.#grantedPorts.length > 1) throw new Error("存在多个已授权串口，请在连接设置中选择。")
      this.#serialPort = this.#grantedPorts[0]
    }
    if (!this.#serialPort) await this.bind()
    if (!this.#serialPort) throw new Error("请先选择串口。")
    return this.#serialPort
  }

  /** Fails when no vehicle is heard on the port. */
  async confirmVehicle(port: SerialPort): Promise<void> {
    const { mavlinkPort } = await this.#queueMavlinkPortDetection([port])
    if (!mavlinkPort)
      throw new Error(
        "所选串口未收到 MAVLink 心跳，请在连接设置中重新选择端口或识别 MAVLink 端口。未收到心跳不代表该端口一定是 SLCAN。",
      )
    this.#mavlinkPorts.add(port)
  }

  /** One after the other: two probes would take the port from each other. */
  #queueMavlinkPortDetection(ports: readonly SerialPort[]): Promise<PortDetection> {
    const detection = this.#probeQueue.then(() => this.#devices.detectMavlinkPort(ports, BAUD_RATE))
    this.#probeQueue = detection.catch(() => {})
    return detection
  }

  async #readGranted(): Promise<void> {
    this.#grantedPorts = await this.#devices.getAvailableWebSerialPorts()
    if (this.#serialPort)
      this.#serialPort = presentHandle(this.#serialPort, this.#grantedPorts, serialSignature)
    matchSavedSerialNames(this.#grantedPorts, this.#saved, this.#names, serialSignature)
  }

  // ---- Names

  readonly name = (): string => (this.#serialPort && this.#names.get(this.#serialPort)?.name) ?? ""

  readonly savedNames = (): readonly string[] => this.#saved.map(({ name }) => name)

  readonly rename = (typed: string): void => {
    const port = this.#serialPort
    if (!port) throw new Error("请先选择串口。")
    const name = checkSerialName(typed)
    const newId = () => libraryClock.nextId("serial")
    const entry = upsertSavedSerialName(
      this.#saved,
      this.#names.get(port),
      name,
      serialSignature(port),
      newId,
    )
    this.#names.set(port, entry)
    this.#saved = withSerialName(this.#saved, entry)
    storeSerialNames(this.#saved)
  }

  readonly takeNamingPrompt = (): boolean => {
    const port = this.#serialPort
    if (!port || this.#promptedPorts.has(port)) return false
    if (!needsSerialNamePrompt(this.#names.get(port), this.#saved, serialSignature(port))) return false
    this.#promptedPorts.add(port)
    return true
  }

  // ---- USB, where the browser has no serial ports

  /** Once chosen, the device stays for the life of the page. Nothing where the browser has no USB access. */
  async chooseUsbDevice(): Promise<USBDevice | undefined> {
    const granted = await this.#devices.grantedUsbDevices()
    if (this.#usbDevice) {
      this.#usbDevice = presentHandle(this.#usbDevice, granted, usbSignature)
    } else {
      if (granted.length > 1) throw new Error("存在多个已授权 USB 设备，请只保留需要连接的设备。")
      this.#usbDevice = granted[0] ?? (await this.#devices.chooseUsbDevice())
    }
    return this.#usbDevice
  }
}

/**
 * A board that restarts or is plugged in again gets a new handle from the browser, and its old one never opens
 * again. With two of a kind nobody can tell which one it was.
 */
function presentHandle<Handle>(
  known: Handle,
  granted: readonly Handle[],
  signatureOf: (handle: Handle) => string,
): Handle {
  if (granted.includes(known)) return known
  const [twin, ...others] = granted.filter(handle => signatureOf(handle) === signatureOf(known))
  return twin && others.length === 0 ? twin : known
}

const usbSignature = ({ vendorId, productId, serialNumber }: USBDevice): string =>
  [vendorId, productId, serialNumber].join(":")

const hex = (id: number | undefined): string => id?.toString(16) ?? ""
