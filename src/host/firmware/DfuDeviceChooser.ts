// Lends the page one STM32 in DFU mode, and no other USB device. The page flashes; the host only moves the bytes.
// The device is closed when the page that opened it goes away.
import { errorText } from "../../basics/errorText"
import type { DfuDevice } from "../../contracts/desktop"
import type { UsbDevice, UsbDeviceFacts } from "../../contracts/usb"
import { DFU_PRODUCT_ID, STM_USB_VENDOR_ID } from "../../firmware/bootloaderNumbers"
import type { RequestHandlers } from "../bridge/answerRequest"
import type { BridgeSender } from "../bridge/BridgeSender"
import { requireMainWindow } from "../bridge/senderChecks"
import type { AttachedUsbDevice, ListUsbDevices } from "./usbAccess"
import { whenGone } from "./whenGone"

/**
 * The longest that a scan waits for the names of a device. The devices are asked side by side, so
 * several slow ones don't add up.
 */
const SCAN_MS = 3000
const ONLY_MAIN_WINDOW = "DFU 操作仅允许主窗口。"
const OFFLINE = "DFU 端口已离线，请刷新。"

/**
 * Whoever is `owner` may use the device. `close` gives up the claim at once and closes the device
 * in the background.
 */
type Opened = { readonly owner: BridgeSender; readonly device: UsbDevice; readonly close: () => void }

export class DfuDeviceChooser {
  readonly #listUsbDevices: ListUsbDevices
  /**
   * What the last scan found, already narrowed to DFU devices. Choosing and opening look nowhere
   * else, so an id that was not in it is refused.
   */
  #scanned: readonly AttachedUsbDevice[] = []
  /**
   * The scan under way, if there is one. Requests that come meanwhile share its result.
   */
  #scanning: Promise<readonly DfuDevice[]> | undefined
  /** Connecting opens and closes a device, which would break a flash. So it happens once for each. */
  readonly #connected = new Map<string, Promise<UsbDevice>>()
  /**
   * One choice per page, held weakly so that it doesn't keep a page's sender in memory.
   */
  readonly #selected = new WeakMap<BridgeSender, string>()
  #opened: Opened | undefined
  /**
   * Settles when the latest closing is over, and never rejects. Opening waits for it, so that a
   * device isn't opened while it is still being closed.
   */
  #closed: Promise<void> = Promise.resolve()

  constructor(listUsbDevices: ListUsbDevices) {
    this.#listUsbDevices = listUsbDevices
  }

  readonly handlers: RequestHandlers = {
    "firmware.dfuScan": async sender => {
      requireMainWindow(sender, ONLY_MAIN_WINDOW)
      // Cleared after a failure too, or later scans would get the same old rejection.
      this.#scanning ??= this.#scan().finally(() => {
        this.#scanning = undefined
      })
      return this.#scanning
    },
    "firmware.dfuSelect": async (sender, deviceId) => {
      requireMainWindow(sender, ONLY_MAIN_WINDOW)
      // `#find` throws before anything is stored, so a refused id leaves the earlier choice as it
      // was.
      this.#selected.set(sender, this.#find(deviceId).deviceId)
    },
    "firmware.dfuOpen": sender => this.#open(sender),
    "firmware.dfuSelectConfiguration": async (sender, value) => {
      const device = this.#deviceOf(sender)
      await device.selectConfiguration(value)
      return factsOf(device)
    },
    "firmware.dfuClaimInterface": (sender, number) => this.#deviceOf(sender).claimInterface(number),
    "firmware.dfuSelectAlternate": (sender, number, setting) =>
      this.#deviceOf(sender).selectAlternateInterface(number, setting),
    "firmware.dfuControlIn": async (sender, setup, length) => {
      const { status, data } = await this.#deviceOf(sender).controlTransferIn(setup, length)
      // The view may cover just a part of its buffer, so offset and length go along. Without data,
      // `bytes` is left out altogether.
      return { status, ...(data && { bytes: new Uint8Array(data.buffer, data.byteOffset, data.byteLength) }) }
    },
    "firmware.dfuControlOut": async (sender, setup, bytes) => {
      // Copying a typed array first gives a buffer with exactly these bytes. The `buffer` of the
      // original could be larger than the part that is meant.
      const { status } = await this.#deviceOf(sender).controlTransferOut(setup, new Uint8Array(bytes).buffer)
      return { status }
    },
    "firmware.dfuClose": async sender => {
      // A page that doesn't own the device closes nothing, but still waits for a closing that is
      // under way.
      if (this.#opened?.owner === sender) this.#opened.close()
      await this.#closed
    },
  }

  async #scan(): Promise<readonly DfuDevice[]> {
    this.#scanned = (await this.#listUsbDevices()).filter(
      ({ vendorId, productId }) => vendorId === STM_USB_VENDOR_ID && productId === DFU_PRODUCT_ID,
    )
    // Forgets devices that are no longer attached, so that one that comes back under the same id
    // after this scan is connected anew.
    for (const id of this.#connected.keys()) {
      if (!this.#scanned.some(({ deviceId }) => deviceId === id)) this.#connected.delete(id)
    }
    return Promise.all(this.#scanned.map(attached => this.#describe(attached)))
  }

  /** One that can't be asked for its names is listed without: opening it will say what is missing. */
  async #describe(attached: AttachedUsbDevice): Promise<DfuDevice> {
    // Resolves to `undefined` rather than failing, so a device that doesn't answer is listed by
    // its id alone. `unref` keeps the timer from holding up the end of the process. The connecting
    // itself goes on and stays in `#connected` for a later scan or opening.
    const late = new Promise<undefined>(resolve => setTimeout(resolve, SCAN_MS, undefined).unref())
    const device = await Promise.race([this.#connect(attached), late]).catch(() => undefined)
    const { productName, serialNumber } = device ?? {}
    return {
      deviceId: attached.deviceId,
      ...(productName && { productName }),
      ...(serialNumber && { serialNumber }),
    }
  }

  /**
   * Keeps the promise and not the finished device, so a scan and an opening at the same moment
   * share one connection. A failure removes the entry, and the next call tries again.
   */
  #connect({ deviceId, connect }: AttachedUsbDevice): Promise<UsbDevice> {
    const device =
      this.#connected.get(deviceId) ??
      connect().catch((failure: unknown) => {
        this.#connected.delete(deviceId)
        throw failure
      })
    this.#connected.set(deviceId, device)
    return device
  }

  async #open(owner: BridgeSender): Promise<UsbDeviceFacts> {
    requireMainWindow(owner, ONLY_MAIN_WINDOW)
    const gone = whenGone(owner)
    // If nothing was chosen, or the device has gone from the last scan, `#find` throws before
    // `catch` is attached, so the page gets the offline message without the advice on drivers.
    const device = await this.#connect(this.#find(this.#selected.get(owner))).catch(explainOpening)
    await this.#closed
    // From here to where `#opened` is set nothing is awaited, so of two openings that waited
    // together just one gets through.
    if (this.#opened) throw new Error("已有固件刷写正在进行。")
    // A signal that has already aborted doesn't fire its event again, so a page that went during
    // the waits above has to be noticed here.
    gone.throwIfAborted()
    const opening = device.open().catch(explainOpening)
    const close = () => {
      // Left in place, this listener would run again when the page goes, and would drop a device
      // that the same page had opened since.
      gone.removeEventListener("abort", close)
      this.#opened = undefined
      // Waits for the opening first, since the page may go in the middle of it. If the opening
      // failed, `device.close` is skipped.
      this.#closed = opening.then(() => device.close()).catch(() => {})
    }
    // Recorded before the opening is done, so that others are refused and a page that goes
    // meanwhile still has its device closed.
    this.#opened = { owner, device, close }
    gone.addEventListener("abort", close)
    await opening
    return factsOf(device)
  }

  #find(id: string | undefined): AttachedUsbDevice {
    const attached = this.#scanned.find(({ deviceId }) => deviceId === id)
    if (!attached) throw new Error(OFFLINE)
    return attached
  }

  /**
   * Also refuses when nothing is open, as `undefined` is no sender. It throws at once, so handlers
   * that aren't `async` throw too instead of returning a rejected promise.
   */
  #deviceOf(sender: BridgeSender): UsbDevice {
    if (this.#opened?.owner !== sender) throw new Error("请选择 DFU 端口。")
    return this.#opened.device
  }
}

const factsOf = ({ productName, serialNumber, configuration }: UsbDevice): UsbDeviceFacts => ({
  productName,
  serialNumber,
  configuration,
})

/**
 * Returns `never`, so that `.catch(explainOpening)` leaves the type of the awaited value
 * unchanged.
 */
function explainOpening(cause: unknown): never {
  const advice = "无法打开 DFU 设备。请确认它仍连接；Windows 需要 WinUSB 驱动，Linux 需要 udev 规则。"
  throw new Error(`${advice}（${errorText(cause, "USB")}）`, { cause })
}
