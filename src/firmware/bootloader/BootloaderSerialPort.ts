// A line to a bootloader over a serial port that a plain browser has granted.
import { errorText } from "../../basics/errorText"
import { DEFAULT_BOOTLOADER_BAUD } from "../bootloaderNumbers"
import { type BootloaderIo, ReceivedBytes } from "./BootloaderIo"

const CLOSED = "serial port closed mid-read"

/**
 * One loop reads from the port for as long as it is open and fills #received, from which read
 * takes exact numbers of bytes.
 */
export class BootloaderSerialPort implements BootloaderIo {
  readonly #port: SerialPort
  readonly #reader: ReadableStreamDefaultReader<Uint8Array> | undefined
  readonly #received = new ReceivedBytes({
    closed: CLOSED,
    overlap: "已有 Bootloader 读取进行中。",
    timeout: count => `serial read timed out waiting for ${count} bytes`,
  })
  readonly #reading: Promise<void>
  /**
   * Why the loop broke off. It is set before #received closes, so that a read rejected by the
   * closing already finds it.
   */
  #failure: Error | undefined

  private constructor(port: SerialPort) {
    this.#port = port
    // A port that can't be read leaves this undefined. #readAll then records that as the failure,
    // and the first read reports it.
    this.#reader = port.readable?.getReader()
    this.#reading = this.#readAll()
  }

  static async open(port: SerialPort): Promise<BootloaderSerialPort> {
    await port.open({ baudRate: DEFAULT_BOOTLOADER_BAUD })
    // Only an open port has its streams, so the object is made afterwards.
    return new BootloaderSerialPort(port)
  }

  read(count: number, timeoutMs: number): Promise<Uint8Array> {
    return this.#received.read(count, timeoutMs).catch((failure: unknown) => {
      // Without a failure of the port the error passes unchanged, so a timeout keeps its class.
      throw this.#failure ?? failure
    })
  }

  async write(bytes: Uint8Array): Promise<void> {
    const writer = this.#port.writable?.getWriter()
    if (!writer) throw new Error("serial port not writable")
    // The lock is given back even after an error; otherwise the next getWriter would throw.
    await writer.write(bytes).finally(() => writer.releaseLock())
  }

  async flushInput(): Promise<void> {
    await nextTurn()
    this.#received.clear()
  }

  async close(): Promise<void> {
    // The order matters: the cancel ends the loop, the loop gives its lock back, and only a port
    // with unlocked streams can be closed.
    this.#received.close(CLOSED)
    await this.#reader?.cancel().catch(() => {})
    await this.#reading
    await this.#port.close().catch(() => {})
  }

  async #readAll(): Promise<void> {
    try {
      if (!this.#reader) throw new Error("serial port not readable")
      for (let piece = await this.#reader.read(); !piece.done; piece = await this.#reader.read()) {
        this.#received.add(piece.value)
      }
    } catch (cause) {
      this.#failure = new Error(errorText(cause, "serial read pump failed"), { cause })
    }
    this.#received.close(CLOSED)
    this.#reader?.releaseLock()
  }
}

/** Lets input that is under way arrive. Not by a timer: a hidden tab runs one a second, and there are thousands. */
function nextTurn(): Promise<void> {
  const { port1, port2 } = new MessageChannel()
  return new Promise(resolve => {
    port1.onmessage = () => {
      port1.close()
      resolve()
    }
    port2.postMessage(undefined)
  })
}
