// A serial port that the browser lends to the page.

import { sleep } from "../../basics/deadlines"
import { errorText } from "../../basics/errorText"
import { BaseTransport } from "../../protocol/BaseTransport"
import { DISCONNECT_WAIT_MS, ignoreFailure } from "./closing"

export type WebSerialTransportOptions = {
  /** A function is asked again at each connect. When absent, the user picks a port. */
  readonly port?: SerialPort | (() => SerialPort | undefined)
  readonly baudRate: number
  readonly bufferSize?: number
  /** Told of the port before it is opened. */
  readonly onPortSelected?: (port: SerialPort) => void
}

/** The serial port of the vehicle's link: a browser's port, or a path on the desktop. Empty for any other link. */
export type SerialLinkInUse = { readonly port?: SerialPort; readonly path?: string }

const UNKNOWN_ERROR = "Unknown Web Serial error."

export class WebSerialTransport extends BaseTransport {
  readonly #options: WebSerialTransportOptions
  #port: SerialPort | undefined
  #reader: ReadableStreamDefaultReader<Uint8Array> | undefined
  #writer: WritableStreamDefaultWriter<Uint8Array> | undefined
  #reading: Promise<void> | undefined

  constructor(id: string, options: WebSerialTransportOptions) {
    super("web-serial", id)
    this.#options = options
  }

  static isSupported(): boolean {
    return typeof navigator !== "undefined" && "serial" in navigator
  }

  async disconnect(): Promise<void> {
    this.disconnectRequested = true
    // A port that is being opened can only be closed once it is open.
    await Promise.race([this.connectSettled(), sleep(DISCONNECT_WAIT_MS)])
    const reader = this.#reader
    const readingEnds = Promise.all([ignoreFailure(() => reader?.cancel()), this.#reading])
    await Promise.race([readingEnds, sleep(DISCONNECT_WAIT_MS)])
    this.#reading = undefined
    this.#releaseStreams()
    let reason = "Serial port closed."
    try {
      await this.#port?.close()
    } catch (thrown) {
      reason = `Serial port close failed: ${errorText(thrown, "unknown error")}`
    }
    this.#forgetResolvedPort()
    this.setStatus({ kind: "disconnected", reason })
  }

  async send(bytes: Uint8Array): Promise<void> {
    if (!this.#writer) throw new Error("WebSerialTransport is not connected.")
    try {
      await this.#writer.write(bytes)
    } catch (thrown) {
      this.fail(thrown, "Serial write failed.")
      throw thrown
    }
  }

  protected async open(): Promise<void> {
    this.#port = this.#portFromOptions() ?? this.#port
    if (!this.#port && !WebSerialTransport.isSupported()) {
      const message = "Web Serial is not available in this browser."
      this.setStatus({ kind: "error", message })
      throw new Error(message)
    }
    this.disconnectRequested = false
    this.setStatus({ kind: "connecting" })
    let opened: SerialPort | undefined
    try {
      const port = this.#port ?? (await navigator.serial.requestPort())
      this.#port = port
      this.#stopIfUnwanted()
      this.#options.onPortSelected?.(port)
      opened = await this.#openPort(port)
      this.#stopIfUnwanted()
      if (!opened.readable || !opened.writable)
        throw new Error("Selected serial port does not expose readable/writable streams.")
      this.#reader = opened.readable.getReader()
      this.#writer = opened.writable.getWriter()
    } catch (thrown) {
      this.#releaseStreams()
      await ignoreFailure(() => opened?.close())
      this.#forgetResolvedPort()
      this.fail(thrown, UNKNOWN_ERROR)
      throw thrown
    }
    this.setStatus({ kind: "connected" })
    this.#reading = this.#readAll(opened)
  }

  /** After the board was plugged in again, an old handle no longer opens: one more try with the current one. */
  async #openPort(port: SerialPort): Promise<SerialPort> {
    const { baudRate, bufferSize } = this.#options
    const settings = bufferSize === undefined ? { baudRate } : { baudRate, bufferSize }
    try {
      await port.open(settings)
      return port
    } catch (thrown) {
      if (this.disconnectRequested) throw thrown
      await ignoreFailure(() => port.close())
      const current = this.#portFromOptions() ?? port
      this.#port = current
      await current.open(settings)
      return current
    }
  }

  async #readAll(port: SerialPort): Promise<void> {
    while (this.#reader) {
      try {
        const { value, done } = await this.#reader.read()
        if (done) break
        if (value && value.length > 0) this.deliver(value)
      } catch (thrown) {
        if (this.disconnectRequested) return
        if (this.#readOnAfterBreak(port, thrown)) continue
        this.fail(thrown, UNKNOWN_ERROR)
        break
      }
    }
    if (this.disconnectRequested) return
    this.#releaseStreams()
    if (this.getStatus().kind === "connected")
      this.setStatus({ kind: "disconnected", reason: "Serial read loop ended." })
  }

  /** A break on the line spoils the stream, not the port: a new reader goes on. */
  #readOnAfterBreak(port: SerialPort, thrown: unknown): boolean {
    if (!isBreakReceived(errorText(thrown, "")) || !port.readable) return false
    try {
      this.#reader?.releaseLock()
      this.#reader = port.readable.getReader()
      return true
    } catch {
      return false
    }
  }

  #releaseStreams(): void {
    // Releasing a reader with a read under way makes that read fail, and the loop then ends.
    for (const lock of [this.#reader, this.#writer]) void ignoreFailure(() => lock?.releaseLock())
    this.#reader = undefined
    this.#writer = undefined
  }

  #portFromOptions(): SerialPort | undefined {
    const { port } = this.#options
    return typeof port === "function" ? port() : port
  }

  #forgetResolvedPort(): void {
    if (typeof this.#options.port === "function") this.#port = undefined
  }

  #stopIfUnwanted(): void {
    if (this.disconnectRequested) throw new Error("Web Serial connect aborted by disconnect.")
  }
}

export function isBreakReceived(message: string): boolean {
  return /break received/i.test(message)
}
