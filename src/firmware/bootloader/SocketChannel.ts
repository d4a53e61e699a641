// A line to a bootloader over a serial port of the desktop host. The host uses it itself; the page can, through the bridge.
import type { NativeSerialPortInfo, NativeSocketOpenOptions } from "../../contracts/desktop"
import type { TransportStatus } from "../../contracts/link"
import { DEFAULT_BOOTLOADER_BAUD } from "../bootloaderNumbers"
import { type BootloaderIo, type ReadTexts, ReceivedBytes } from "./BootloaderIo"

export type SerialSocket = {
  /** Leaves nothing behind when it fails. */
  readonly open: (
    options: NativeSocketOpenOptions,
    listeners: {
      readonly onFrame: (bytes: Uint8Array) => void
      readonly onStatus: (status: TransportStatus) => void
    },
  ) => Promise<void>
  readonly send: (bytes: Uint8Array) => Promise<void>
  readonly close: () => Promise<void>
}

const UNPLUGGED = "USB 串口已断开。"
const CLOSED = "USB 串口已关闭。"

export function requireUsbPort(ports: readonly NativeSerialPortInfo[], path: string): void {
  if (!ports.some(port => port.path === path && port.vendorId)) throw new Error("请选择当前可用的 USB 串口。")
}

export class SocketChannel implements BootloaderIo {
  readonly #socket: SerialSocket
  readonly #received: ReceivedBytes
  #closing: Promise<void> | undefined

  constructor(socket: SerialSocket, texts: Omit<ReadTexts, "closed">) {
    this.#socket = socket
    this.#received = new ReceivedBytes({ ...texts, closed: UNPLUGGED })
  }

  open(path: string): Promise<void> {
    return this.#socket.open(
      { kind: "native-serial", path, baudRate: DEFAULT_BOOTLOADER_BAUD },
      {
        onFrame: bytes => this.#received.add(bytes),
        onStatus: ({ kind }) => {
          if (kind === "error" || kind === "disconnected") this.#received.close(UNPLUGGED)
        },
      },
    )
  }

  read(count: number, timeoutMs: number): Promise<Uint8Array> {
    return this.#received.read(count, timeoutMs)
  }

  async write(bytes: Uint8Array): Promise<void> {
    if (this.#received.closed) throw new Error(CLOSED)
    await this.#socket.send(bytes).catch((cause: unknown) => {
      // A cable may be pulled during a write just as well as during a read.
      throw new Error(UNPLUGGED, { cause })
    })
  }

  flushInput(): void {
    this.#received.clear()
  }

  /** Every caller waits until the port is free. */
  close(): Promise<void> {
    this.#received.close(CLOSED)
    this.#closing ??= this.#socket.close()
    return this.#closing
  }
}
