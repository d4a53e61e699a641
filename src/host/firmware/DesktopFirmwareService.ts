// Everything that the page asks of the host about firmware: lists and files from the server, a flash over a serial
// port, and a DFU device. Ports and USB come in as arguments, so that tests can bring boards of their own.

import { FIRMWARE_SERVER_ORIGIN } from "../../basics/outsideAddresses"
import { isRecord } from "../../basics/records"
import { steadyNowMs } from "../../basics/steadyClock"
import type { FlashProgress, NativeSerialPortInfo, SerialFlashRequest } from "../../contracts/desktop"
import { requireUsbPort } from "../../firmware/bootloader/SocketChannel"
import { MAX_FIRMWARE_FILE_BYTES } from "../../firmware/images/limits"
import { progressFilter } from "../../firmware/timing"
import type { RequestHandlers } from "../bridge/answerRequest"
import { isMainWindow } from "../bridge/senderChecks"
import { NativeSerialTransport } from "../links/NativeSerialTransport"
import type { NativeSocketManager } from "../links/NativeSocketManager"
import { DfuDeviceChooser } from "./DfuDeviceChooser"
import { FirmwareServer } from "./FirmwareServer"
import { flashOverNativeSerial } from "./flashOverNativeSerial"
import { readManifestInWorker } from "./manifestByBoard"
import { type ListUsbDevices, listUsbDevices } from "./usbAccess"
import { whenGone } from "./whenGone"

/**
 * Both members are functions rather than lists, so what is plugged in gets looked up at the time
 * of a request and not when the service is made.
 */
export type AttachedDevices = {
  readonly listSerialPorts: () => Promise<readonly NativeSerialPortInfo[]>
  readonly listUsbDevices: ListUsbDevices
}

export const MACHINE_DEVICES: AttachedDevices = {
  listSerialPorts: NativeSerialTransport.listPorts,
  listUsbDevices,
}

/** Beside the file that this code is built into. */
const MANIFEST_WORKER = "manifestWorker.js"

export function desktopFirmwareService(
  sockets: NativeSocketManager,
  devices: AttachedDevices,
): RequestHandlers {
  // The server fetches the packed manifest and leaves the unpacking to this callback, which passes
  // the bytes to the worker script.
  const server = new FirmwareServer(FIRMWARE_SERVER_ORIGIN, packed =>
    readManifestInWorker(new URL(MANIFEST_WORKER, import.meta.url), packed),
  )
  // Shared by all windows that use this service: one serial flash at a time, whichever port it is
  // for.
  let isFlashing = false
  return {
    ...new DfuDeviceChooser(devices.listUsbDevices).handlers,
    "firmware.list": (_sender, boardId, vehicletype) => server.listBoardFirmware(boardId, vehicletype),
    "firmware.listDronecanNode": (_sender, boardId) => server.listDronecanFirmware(boardId),
    "firmware.download": (_sender, address) => server.downloadFirmware(address),
    // There is nothing to switch: the browser is started so that no window's timers ever slow down.
    "firmware.setDfuActive": async (sender, active) => {
      if (!isMainWindow(sender) || typeof active !== "boolean") throw new Error("无效的 DFU 状态。")
    },
    "firmware.flashSerial": async (sender, request) => {
      // This check and the next throw before the `try`, so a refused request never reaches the
      // `finally` and can't clear the flag of the flash that is running.
      if (!isMainWindow(sender) || !isFlashRequest(request)) throw new Error("无效的固件刷写请求。")
      if (isFlashing) throw new Error("已有固件刷写正在进行。")
      // Nothing is awaited between the test and this line, so two requests that arrive together
      // can't both get past it.
      isFlashing = true
      const gone = whenGone(sender)
      const isWorthSending = progressFilter(steadyNowMs)
      // Progress for a page that is gone is dropped. The flash doesn't wait for the page to take
      // it, and `request.id` tells the page which flash it belongs to.
      const forward: FlashProgress = (phase, ratio) => {
        if (!gone.aborted && isWorthSending(phase, ratio))
          void sender.emit("flashProgress", request.id, phase, ratio)
      }
      try {
        // The path comes from the page, so it has to match a USB port in a list taken just now. A
        // refusal here still passes the `finally`, which frees the service for the next request.
        requireUsbPort(await devices.listSerialPorts(), request.path)
        // The `await` matters: with a bare `return` the `finally` would run while the flash is
        // still going, and a second one could start.
        return await flashOverNativeSerial(sockets, request, forward, gone)
      } finally {
        isFlashing = false
      }
    },
  }
}

/**
 * The request arrives unchecked from the page. A missing `extf` counts as empty and passes, since
 * its least size is 0, but `null` gets no default and is refused.
 */
function isFlashRequest(request: unknown): request is SerialFlashRequest {
  if (!isRecord(request) || !isRecord(request.image)) return false
  const { boardId, image, extf = new Uint8Array() } = request.image
  const hasSize = (bytes: unknown, least: number) =>
    bytes instanceof Uint8Array && bytes.length >= least && bytes.length <= MAX_FIRMWARE_FILE_BYTES
  // `Number.isInteger` already turns away a board id such as "1013" that is text; `Number()` after
  // it just satisfies the type checker. The id may have 1 to 64 characters after "firmware-".
  return (
    typeof request.id === "string" &&
    /^firmware-[a-zA-Z0-9-]{1,64}$/.test(request.id) &&
    typeof request.path === "string" &&
    Number.isInteger(boardId) &&
    Number(boardId) > 0 &&
    hasSize(image, 1) &&
    hasSize(extf, 0)
  )
}
