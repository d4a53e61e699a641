// Gives the firmware controller its way to the outside: through the desktop host where there is one, and otherwise
// through what a plain browser offers.

import { md5 } from "@noble/hashes/legacy.js"
import { bytesToHex } from "@noble/hashes/utils.js"
import { fromBase64 } from "../basics/bytes"
import { FIRMWARE_SERVER_ORIGIN } from "../basics/outsideAddresses"
import { steadyNowMs } from "../basics/steadyClock"
import type { DesktopBridge } from "../contracts/desktop"
import { listBoardIds } from "../metadata/boardCatalogue"
import { libraryClock } from "../runtime/libraryClock"
import type { BootloaderIo } from "./bootloader/BootloaderIo"
import { BootloaderSerialPort } from "./bootloader/BootloaderSerialPort"
import { requireUsbPort, type SerialSocket, SocketChannel } from "./bootloader/SocketChannel"
import { BrowserFirmwareServer } from "./builds/BrowserFirmwareServer"
import { flashSegmentsOverDfu } from "./dfu/runDfuFlash"
import { FirmwareFiles, type FirmwarePlatform } from "./FirmwareFiles"
import { inflateZlib } from "./streams"
import { FirmwareUpdateController } from "./update/FirmwareUpdateController"

export type FirmwareWorkflow = { readonly session: FirmwareUpdateController; readonly files: FirmwareFiles }

/** `disconnect` must end the link even while the controller is busy. */
export function createFirmwareWorkflow(
  platform: FirmwarePlatform,
  disconnect: () => Promise<void>,
): FirmwareWorkflow {
  // There are three cases: no bridge, a bridge with firmware functions, and a bridge without them.
  // In the last, ports come from the bridge while lists and downloads go through the browser's
  // server class.
  const bridge = platform.getDesktopBridge()
  const desktop = bridge?.firmware
  const files = new FirmwareFiles(platform)
  const server = new BrowserFirmwareServer()
  const session = new FirmwareUpdateController({
    targets: listBoardIds(),
    // The desktop wraps its list in an object, while the browser server returns the bare array.
    list: async boardId => (desktop ? (await desktop.list(boardId)).entries : server.list(boardId)),
    async download(address) {
      // Comes before the choice between desktop and browser, so the rule holds for both ways. A
      // refusal reaches the caller as a rejected promise.
      requireOfficialAddress(address)
      return (desktop ?? server).download(address)
    },
    inflate: inflateZlib,
    base64: fromBase64,
    // With `fatal`, bytes that aren't valid UTF-8 throw instead of turning into replacement
    // characters.
    decode: bytes => new TextDecoder("utf-8", { fatal: true }).decode(bytes),
    md5: bytes => bytesToHex(md5(bytes)),
    now: steadyNowMs,
    disconnect,
    async openSerial() {
      // The choice is read when the port is opened, not when the workflow is made, so the latest
      // one counts. Where there is a bridge, a chosen browser port is ignored.
      const { portId, browserPort } = files.chosen
      if (bridge) return openBridgeChannel(bridge, portId)
      if (!browserPort) throw new Error("请选择 USB 串口。")
      return BootloaderSerialPort.open(browserPort)
    },
    async dfu({ segments }, progress) {
      const device = files.chosen.dfuDevice
      if (!device) throw new Error("请选择 DFU 端口。")
      // Set before the device is touched, and taken back in `finally` after success and failure
      // alike. In a plain browser both calls do nothing.
      await desktop?.setDfuActive(true)
      return flashSegmentsOverDfu(segments, progress, { fullErase: true, device }).finally(() =>
        desktop?.setDfuActive(false),
      )
    },
    ...(desktop?.flashSerial && {
      // The key exists only where the desktop offers the function: spreading undefined adds
      // nothing. The path is read at the call, like the other choices.
      flashSerial: (image, progress) =>
        desktop.flashSerial({ id: newFlashId(), path: files.chosen.portId, image }, progress),
    }),
  })
  return { session, files }
}

const newFlashId = () => `firmware-${libraryClock.nextId("flash")}`

/**
 * Origin and path must both fit: "/Copter/stable/board/file.apj" passes, a "/Sub/" folder or
 * another file ending doesn't. A query isn't part of `pathname`, so it can't supply the ending.
 */
function requireOfficialAddress(address: string): void {
  const { origin, pathname } = new URL(address)
  if (origin !== FIRMWARE_SERVER_ORIGIN || !/^\/(Copter|Plane|Rover)\/.*\.(apj|hex|abin)$/.test(pathname)) {
    throw new Error("仅允许官方 Copter / Plane / Rover 固件地址。")
  }
}

/** For a host that lends its ports but doesn't flash by itself. */
async function openBridgeChannel(
  { socket, listSerialPorts }: DesktopBridge,
  path: string,
): Promise<BootloaderIo> {
  // Comes before the subscription and the socket, so a refusal here leaves nothing to undo.
  requireUsbPort(await listSerialPorts(), path)
  // One id ties together the subscription, the open, the sends and the close of this socket.
  const id = newFlashId()
  let unsubscribe = () => {}
  const port: SerialSocket = {
    async open(options, { onFrame, onStatus }) {
      // Subscribing comes first, so that a frame or status that arrives during the open finds its
      // listener. If the open fails, the listener is removed again before the error goes on.
      unsubscribe = socket.subscribe(id, onFrame, onStatus)
      await socket.open(id, options).catch((failure: unknown) => {
        unsubscribe()
        throw failure
      })
    },
    send: bytes => socket.send(id, bytes),
    // The subscription ends even if closing fails. Before an open, `unsubscribe` is still the
    // empty function, so closing then does no harm.
    close: () => socket.close(id).finally(unsubscribe),
  }
  const channel = new SocketChannel(port, {
    overlap: "已有 Bootloader 读取进行中。",
    timeout: () => "Bootloader 响应超时，请确认端口及 Bootloader 模式。",
  })
  // The channel is handed out only once it is open; from then on the caller has to close it.
  await channel.open(path)
  return channel
}
