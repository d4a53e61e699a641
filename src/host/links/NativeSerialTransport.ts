// A serial port of this machine: a flight controller on USB, a telemetry radio, a built-in port.
import type { SerialPort } from "serialport"
import type { NativeSerialPortInfo } from "../../contracts/desktop"
import { NativeTransport } from "./NativeTransport"

export type SerialOptions = { readonly path: string; readonly baudRate: number }

/** Makes a port that is not open yet. */
export type SerialPortFactory = (options: SerialOptions) => SerialPort | Promise<SerialPort>

/** Half a second of the slowest radio. Waiting after each piece of a firmware would take longer than its answer. */
const MOST_IN_PORT = 512

/** Loaded when it is first needed, so that the window does not wait for it. */
const serialLibrary = async () => (await import("serialport")).SerialPort

export class NativeSerialTransport extends NativeTransport {
  protected override readonly unknownFailure = "Unknown native serial error."
  readonly #options: SerialOptions
  readonly #createPort: SerialPortFactory
  #port: SerialPort | undefined
  /** When the port can take more. */
  #ready: Promise<void> = Promise.resolve()
  /** Since we last waited until all had left. */
  #givenBytes = 0

  constructor(
    id: string,
    options: SerialOptions,
    createPort: SerialPortFactory = async ({ path, baudRate }) =>
      new (await serialLibrary())({ path, baudRate, autoOpen: false }),
  ) {
    super("native-serial", id)
    this.#options = options
    this.#createPort = createPort
  }

  static async listPorts(): Promise<readonly NativeSerialPortInfo[]> {
    const library = await serialLibrary()
    return (await library.list()).map(portInfo)
  }

  /**
   * Done when the port has taken the bytes. It is never filled: what waits in one gets old, and as long as a write waits
   * for room, the library doesn't read.
   */
  send(bytes: Uint8Array): Promise<void> {
    const port = this.#port
    if (!port?.isOpen) return Promise.reject(notConnected())
    const copy = Buffer.from(bytes)
    const taken = this.#ready.then(() => writeTo(port, copy))
    this.#givenBytes += copy.length
    const isEnough = this.#givenBytes >= MOST_IN_PORT
    if (isEnough) this.#givenBytes = 0
    this.#ready = taken.then(
      () => (isEnough ? drain(port) : undefined),
      () => undefined,
    )
    return taken
  }

  setPaused(paused: boolean): void {
    if (paused) this.#port?.pause()
    else this.#port?.resume()
  }

  protected async doConnect(givenUp: AbortSignal): Promise<void> {
    const port = await this.#createPort(this.#options)
    await new Promise<void>((resolve, reject) => {
      port.open(failure => (failure ? reject(failure) : resolve()))
    })
    if (givenUp.aborted) {
      await closePort(port)
      throw new Error("NativeSerial connect aborted by disconnect.")
    }
    this.#port = port
    this.#ready = Promise.resolve()
    closeOnHangUp(port)
    runPromisesEachTurn(port)
    port.on("data", (chunk: Buffer) => this.deliver(chunk))
    port.on("error", failure => this.failed(failure))
    port.on("close", () => {
      if (this.#port !== port) return
      this.#port = undefined
      this.ended("Serial port closed.")
    })
  }

  protected async doDisconnect(): Promise<string> {
    const port = this.#port
    this.#port = undefined
    if (!port) return "NativeSerial transport already disconnected."
    if (port.isOpen) await closePort(port)
    return "Serial port closed."
  }
}

const notConnected = () => new Error("NativeSerialTransport is not connected.")

function writeTo(port: SerialPort, bytes: Buffer): Promise<void> {
  return new Promise((resolve, reject) => {
    if (port.isOpen) port.write(bytes, failure => (failure ? reject(failure) : resolve()))
    else reject(notConnected())
  })
}

/** A port that is closed drains no more, and doesn't say so. */
function drain(port: SerialPort): Promise<void> {
  return new Promise(resolve => {
    const end = () => {
      port.off("close", end)
      resolve()
    }
    port.once("close", end)
    port.drain(end)
  })
}

/**
 * On Linux and macOS a port whose cable was pulled reads as empty, and the library then reads again for ever: by
 * itself it notices only while a read is waiting. Call this before reading starts, as the newest wait holds.
 */
function closeOnHangUp(port: SerialPort): void {
  if (!port.port || !("poller" in port.port)) return
  port.port.poller.once("disconnect", () => {
    if (port.isOpen) port.close()
  })
}

/**
 * Since Node 26.4 what waits for a promise doesn't run after the library's native callbacks: what arrived would lie there
 * until something else happens in this process. After an immediate it runs, as it did after everything before. This one
 * wakes nobody and keeps no process alive.
 */
function runPromisesEachTurn(port: SerialPort): void {
  if (port.isOpen || port.closing) setImmediate(runPromisesEachTurn, port).unref()
}

function closePort(port: SerialPort): Promise<void> {
  return new Promise((resolve, reject) => port.close(failure => (failure ? reject(failure) : resolve())))
}

type ListedPort = { readonly [Name in keyof NativeSerialPortInfo]?: string | null | undefined }

/** The library leaves unknown values undefined or null; here they are missing. */
function portInfo(port: ListedPort & { readonly path: string }): NativeSerialPortInfo {
  const { path, friendlyName, manufacturer, serialNumber, vendorId, productId } = port
  return {
    path,
    ...(friendlyName && { friendlyName }),
    ...(manufacturer && { manufacturer }),
    ...(serialNumber && { serialNumber }),
    ...(vendorId && { vendorId }),
    ...(productId && { productId }),
  }
}
